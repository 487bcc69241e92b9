/*
 * Shows one declaration with its value, the chain of custom properties behind it, and the means to
 * swap in another token or undo that. A declaration with a varName goes straight to the token
 * picker, while a hard-coded one is first split into literal parts, one of which has to be chosen
 * when there are several. The pick goes through useEdit to tools.swap; success closes the picker
 * and has the owner inspect the element again. Suggestions are worked out twice: for the row, to
 * learn whether there are any, and for the open picker, to list them.
 */
import { Pencil } from 'lucide-react';
import { type ReactNode, useMemo, useRef, useState } from 'react';
import { type LiteralPart, literalParts } from '../../../../common/canvas/css-value-parts.ts';
import type { CanvasChainLink, CanvasInspectedDeclaration } from '../../../../common/canvas/protocol.ts';
import { referenceTarget, shownPath } from '../../../../common/tokens/token-tree.ts';
import { Badge, Button, Icon } from '../../../kit/kit.ts';
import { suggestTokensForDeclaration } from '../../token-edits/suggestions.ts';
import { type CanvasTokenIndex, type CanvasTokenTools, placeOf } from '../../token-edits/token-tools.ts';
import { EditFailureNote } from './edit-failure.tsx';
import { sameColorAs } from './same-color.ts';
import { Swatch } from './swatch.tsx';
import { TokenPicker } from './token-picker.tsx';
import { useEdit } from './use-edit.ts';

interface CanvasTokenRowProps {
  declaration: CanvasInspectedDeclaration;
  tools: CanvasTokenTools;
  onChanged: () => void;
}

/** One declaration of the inspected element: where its value comes from, and which token could take its place. */
export function CanvasTokenRow({ declaration, tools, onChanged }: CanvasTokenRowProps) {
  const { property, rawValue, pseudo, varName, resolved, chain, sides } = declaration;
  const opener = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [picked, setPicked] = useState<LiteralPart | null>(null);
  const { isBusy, failure, run, clearFailure } = useEdit();
  // Empty for a declaration that already uses a token, because its reference is replaced as a
  // whole.
  const parts = varName === null ? literalParts(property, rawValue) : [];
  // An edit of several places joins to a longer string, so a change of text style doesn't put an
  // undo on each row it touched.
  const edit = tools.edits.find(({ undone, places }) => !undone && places.join() === placeOf(declaration));
  // A single part needs no question. With two or more this stays undefined until one is picked,
  // and the chooser stands in for the picker until then. For a token it is undefined throughout.
  const part = parts.length === 1 ? parts[0] : (picked ?? undefined);
  const { tokens, componentName } = tools;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the parts follow from the declaration
  const canChange = useMemo(
    () =>
      (varName === null ? parts : [undefined]).some(
        (one) => suggestTokensForDeclaration(declaration, tokens, tools, componentName, one).length > 0,
      ),
    [declaration, tokens, componentName],
  );

  // Opening and closing both forget the picked part and the last failure, so the next attempt
  // starts from the beginning.
  const turn = (next: boolean) => {
    setIsOpen(next);
    setPicked(null);
    clearFailure();
  };
  // After a failure the second callback doesn't run: the picker stays open with the part still
  // chosen, and another token can be tried.
  const swap = (toVar: string) =>
    run(
      () => tools.swap(declaration, toVar, part),
      () => {
        // Closes before the owner is told, as the new inspection may bring this row back with
        // another declaration.
        turn(false);
        onChanged();
      },
    );
  const name = (
    <>
      {pseudo && `${pseudo} `}
      <code>{property}</code>
      {sides && <span className="canvas-token-row__sides">{sides.join(', ')}</span>}
    </>
  );
  return (
    <li className="canvas-token-row">
      <div className="canvas-token-row__head">
        {canChange ? (
          <button
            ref={opener}
            type="button"
            className="canvas-token-row__property"
            aria-expanded={isOpen}
            title={
              varName === null
                ? 'Tokenize: replace this hard-coded value with a token, on this element only'
                : 'Point this element at a different token. Only this element changes; the token itself stays the same.'
            }
            onClick={() => turn(!isOpen)}
          >
            {name}
            <Icon icon={Pencil} size="small" />
          </button>
        ) : (
          <span>{name}</span>
        )}
        <span className="canvas-token-row__value">
          <Swatch value={resolved} />
          <span>{resolved}</span>
        </span>
        {edit && (
          <Button
            variant="secondary"
            size="small"
            className="canvas-token-row__undo"
            loading={isBusy}
            title={edit.label}
            onClick={() => run(() => tools.undo(edit.id), onChanged)}
          >
            Undo
          </Button>
        )}
        {varName === null && (
          <Badge size="xx-small" variant="warning" className="canvas-token-row__literal">
            {canChange ? 'Hard-coded · Tokenize' : 'Hard-coded'}
          </Badge>
        )}
      </div>
      {isOpen && parts.length > 1 && !picked && <PartChooser rawValue={rawValue} parts={parts} onPick={setPicked} />}
      {isOpen && (varName !== null || part) && (
        <TokenChoice
          declaration={declaration}
          tools={tools}
          part={part}
          intro={introFor(declaration, tools.componentName, part, parts.length)}
          saving={isBusy}
          opener={opener}
          onCancel={() => turn(false)}
          onPick={swap}
        />
      )}
      <EditFailureNote failure={failure} />
      {varName !== null && chain.length === 0 && !resolved && (
        <p className="canvas-panel__hint">
          <code>{varName}</code> isn’t defined anywhere — the component references a token that doesn’t exist.
        </p>
      )}
      {chain.length > 0 && <TokenChain chain={chain} tools={tools} />}
    </li>
  );
}

/**
 * Words the picker's introduction for three cases: another token for a token, a token for one part
 * of a value, and a token for the whole of it.
 */
function introFor(
  { varName, rawValue }: CanvasInspectedDeclaration,
  componentName: string,
  part: LiteralPart | undefined,
  partCount: number,
): string {
  if (varName !== null) {
    return `Pick a different token for this element. This edits ${componentName}'s stylesheet only; the token itself is not redefined.`;
  }
  // A lone part still gets the wording for parts if a var() stands beside it: for "8px" in
  // "calc(var(--gap) + 8px)" the sentence has to say that the rest stays.
  return part && part.kind !== 'whole' && (partCount > 1 || rawValue.includes('var('))
    ? `Replace ${part.text} in ${rawValue} with a token, on this element only. The rest stays as written.`
    : `Tokenize: replace the hard-coded ${rawValue} with an existing token, on this element only.`;
}

interface PartChooserProps {
  rawValue: string;
  parts: LiteralPart[];
  onPick: (part: LiteralPart) => void;
}

/**
 * Stands between opening the row and the token picker when a value has several parts. The pick is
 * kept in the row's state, which makes the part known and so replaces this chooser with the
 * picker.
 */
function PartChooser({ rawValue, parts, onPick }: PartChooserProps) {
  return (
    <div className="canvas-token-row__parts">
      <p className="canvas-panel__hint">
        Which part of <code>{rawValue}</code> should use a token? The rest stays as written.
      </p>
      {parts.map((part) => (
        <button
          key={`${part.kind} ${part.nth}`}
          type="button"
          className="canvas-token-picker__token"
          onClick={() => onPick(part)}
        >
          <Swatch value={part.text} isColor={part.kind === 'color'} />
          <code>{part.text}</code>
          <span className="canvas-token-value">{part.kind === 'color' ? 'colour' : 'size'}</span>
        </button>
      ))}
    </div>
  );
}

type PickerProps = React.ComponentProps<typeof TokenPicker>;

/**
 * Everything the picker takes except its items, which are worked out here from the declaration.
 */
interface TokenChoiceProps extends Omit<PickerProps, 'items'> {
  declaration: CanvasInspectedDeclaration;
  tools: CanvasTokenTools;
  part: LiteralPart | undefined;
}

/**
 * Mounted only while the row is open, so the full list with its colour comparisons isn't built for
 * closed rows.
 */
function TokenChoice({ declaration, tools, part, ...picker }: TokenChoiceProps) {
  const items = useMemo(() => {
    const found = suggestTokensForDeclaration(declaration, tools.tokens, tools, tools.componentName, part);
    // Prepared once for the list, then asked for each token. Parts that aren't colours get no
    // mark, even where the size is equal.
    const isSame = part?.kind === 'color' ? sameColorAs(part.text) : () => false;
    // The varName becomes the id, which is what comes back to swap as toVar.
    const all = found.map(({ varName, ...token }) => ({ id: varName, isSame: isSame(token.resolved), ...token }));
    // Puts equal colours first: true against false gives 1 - 0, which moves the match ahead. The
    // sort is stable, so both halves keep the order of the suggestions, and it works on the new
    // array from map, not on found.
    return all.sort((one, other) => Number(other.isSame) - Number(one.isSame));
  }, [declaration, tools, part]);
  return <TokenPicker {...picker} items={items} />;
}

/**
 * Lists the links in the order in which the chain gives them, each with its layer and its own
 * value.
 */
function TokenChain({
  chain,
  tools,
}: Pick<CanvasInspectedDeclaration, 'chain'> & { tools: CanvasTokenTools }): ReactNode {
  return (
    <ol className="canvas-token-chain" aria-label="Where the value comes from">
      {chain.map((link) => {
        const { name } = link;
        // A custom property that belongs to no known token still gets its link, under its own name
        // and with "css" as its layer.
        const token = tools.tokens.get(name);
        const path = token?.path ?? name;
        const layer = token?.layerLabel ?? 'css';
        return (
          <li key={name} className="canvas-token-chain__link">
            <Badge
              className="canvas-token-chain__layer"
              size="xx-small"
              variant={token ? 'info' : 'neutral'}
              title={layer}
              data-letter={token ? layer.charAt(0).toUpperCase() : layer}
            >
              <span className="visually-hidden">{layer}</span>
            </Badge>
            <span className="canvas-token-chain__token">
              <code title={path}>{shownPath(path)}</code>
              <span className="canvas-token-value">{linkValue(link, tools.tokens)}</span>
            </span>
          </li>
        );
      })}
    </ol>
  );
}

/** A token's own document has its value in the first mode only; the page tells what it is in the one that shows. */
function linkValue({ name, rawValue }: CanvasChainLink, tokens: CanvasTokenIndex): string {
  const token = tokens.get(name);
  // Without a token there is no document to quote, so the page's text is all there is.
  if (!token) return rawValue;
  // Matches a value that is one plain reference and nothing else: "var(--space-2)" gives
  // "--space-2", while "var(--space-2, 4px)" and "calc(var(--space-2) * 2)" give no name.
  const [, next = ''] = /^var\(\s*([^\s,)]+)\s*\)$/.exec(rawValue) ?? [];
  const target = tokens.get(next)?.path;
  // A reference to a known token is shown by its path in braces, so a target with the path
  // "space.2" reads "{space.2}".
  if (target) return `{${target}}`;
  // Only a colour written out in the token takes the page's value; sizes and references to other
  // tokens appear as the token has them.
  const isPlainColor = token.type === 'color' && referenceTarget(token.value) === null;
  return isPlainColor ? rawValue : token.value;
}
