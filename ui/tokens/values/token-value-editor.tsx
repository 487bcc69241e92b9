/*
 * Edits a token's value in place: a plain value as one field, a composite one as a button that
 * opens a field for each part. The parts go through the same editor again, each wrapped as a small
 * token with its own name for path and type. A change travels outwards: the item is copied with
 * one part replaced, and the whole value goes on until the outermost editor puts it into a copy of
 * its token.
 */
import './token-value-editor.css';
import { useRef, useState } from 'react';
import { typeToWrite } from '../../../common/tokens/likely-type.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { isComposite, valueText } from '../../../common/tokens/token-notation.ts';
import { shownPath, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import type { TokenType } from '../../../common/tokens/token-types.ts';
import { needsType } from '../../../common/tokens/value-faults.ts';
import { Checkbox, useDismissal, useFocusReturn } from '../../kit/kit.ts';
import { ValueField } from './value-field.tsx';
import { valueKind } from './value-kind.ts';
import { ValuePopover } from './value-popover.tsx';

interface TokenValueEditorProps {
  token: TokenLeaf;
  path: string;
  layer: string;
  layers: TokenLayers;
  /** What the value has to be. */
  type: unknown;
  /** What a value seems to be there where no type says it. */
  likelyTypeOf?: (value: unknown) => TokenType | undefined;
  onChange: (token: TokenLeaf) => void;
  /** What is wrong with the text that is being typed; null once it isn't typed any more. */
  onSlip?: (fault: string | null) => void;
}

export function TokenValueEditor({ token, onChange, ...place }: TokenValueEditorProps) {
  const change = (value: unknown) => {
    // A guess is asked for only where no type is given.
    const likely = place.type ? undefined : place.likelyTypeOf?.(value);
    const $type = needsType(value, likely) ? typeToWrite(value, likely) : undefined;
    // Where there is no type to write, the spread adds no key, and a $type that the token already
    // had stays.
    onChange({ ...token, $value: value, ...($type && { $type }) });
  };
  if (isComposite(token.$value)) return <CompositeField {...place} value={token.$value} onChange={change} />;
  // The text counts before the path here, so "#0003" is a colour under any name.
  const isColor = valueKind(token, place.path, token.$value) === 'color';
  return <ValueField {...place} value={token.$value} isColor={isColor} onChange={change} />;
}

interface CompositeProps extends Omit<TokenValueEditorProps, 'token' | 'onChange'> {
  value: Record<string, unknown> | Record<string, unknown>[];
  onChange: (value: unknown) => void;
}

/** A value of several parts, such as a shadow: a press opens a field for each of them. */
function CompositeField({ path, value, type: _, onSlip: __, ...rest }: CompositeProps) {
  // The type and onSlip of the whole go no further than this: each part has its own name as its
  // type, and slips in a part are not passed on.
  const editor = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // The input of a part stops Escape on its way up, so the press that drops the typing doesn't
  // reach this handler, and the parts stay open.
  const { closeOnEscape } = useDismissal(editor, button, isOpen, () => setIsOpen(false));
  const text = valueText(value);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the fields inside.
    <div ref={editor} className="token-value-editor" onKeyDown={closeOnEscape}>
      <button
        ref={button}
        type="button"
        className="token-value-editor__value"
        aria-label={`${shownPath(path)}: ${text}`}
        aria-expanded={isOpen}
        title={text}
        onClick={() => setIsOpen(!isOpen)}
      >
        {text}
      </button>
      {isOpen && (
        <ValuePopover>
          <Parts {...rest} value={value} opener={button} />
        </ValuePopover>
      )}
    </div>
  );
}

function Parts({
  value,
  onChange,
  opener,
  ...place
}: Omit<CompositeProps, 'path' | 'type' | 'onSlip'> & { opener: React.RefObject<HTMLButtonElement | null> }) {
  const panel = useRef<HTMLDivElement>(null);
  useFocusReturn(panel, opener);
  // A lone record is shown as a list of one, so that both forms share the code below.
  const items = Array.isArray(value) ? value : [value];
  // The value keeps its form. With b changed to c, the list [a, b] becomes the new list [a, c],
  // while a lone b becomes c and not [c]. The old list is left as it was, since with() copies it.
  const changeItem = (at: number, item: Record<string, unknown>) =>
    onChange(Array.isArray(value) ? value.with(at, item) : item);
  return (
    <div ref={panel} className="token-value-editor__parts">
      {items.map((item, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a value have nothing but their order.
        <dl key={at} className="token-value-editor__item">
          {Object.entries(item).map(([name, part]) => (
            <div key={name} className="token-value-editor__part">
              <dt>{partLabel(name)}</dt>
              <dd>
                {typeof part === 'boolean' ? (
                  <Checkbox
                    size="small"
                    checked={part}
                    aria-label={partLabel(name)}
                    onChange={(event) => changeItem(at, { ...item, [name]: event.target.checked })}
                  />
                ) : (
                  <TokenValueEditor
                    {...place}
                    token={{ $value: part }}
                    path={name}
                    type={name}
                    onChange={({ $value }) => changeItem(at, { ...item, [name]: $value })}
                  />
                )}
              </dd>
            </div>
          ))}
        </dl>
      ))}
    </div>
  );
}

/** "offsetX" reads "Offset x". */
function partLabel(name: string): string {
  // The words are split before they are lowered, because the capital is what marks where a word
  // begins: "lineHeight" becomes "line Height", then "line height".
  const words = name.replace(/([a-z])([A-Z])/g, '$1 $2').toLowerCase();
  // charAt gives an empty text for an empty name, where an index would give undefined.
  return words.charAt(0).toUpperCase() + words.slice(1);
}
