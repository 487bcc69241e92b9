/*
 * Draws one token as a row: name, preview, value, rule mark, resolved value and action. The row
 * resolves the token's references against `layers` and keeps no copy of the token; changes go up
 * through `onUpdate` and come back as new props. Its one piece of state is the fault of the text
 * being typed, which the value editor reports and the rule mark shows. A `view` makes it the row
 * of a mode, where a token is either overridden or inherited.
 */
import './token-grid-row.css';
import { CircleAlert, RotateCcw, Trash2, TriangleAlert } from 'lucide-react';
import { type MouseEvent, memo, useState } from 'react';
import { declaredType, likelyType } from '../../../common/tokens/likely-type.ts';
import { resolveValue } from '../../../common/tokens/resolved-value.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { type FlatToken, shownPath, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { asMeant } from '../../../common/tokens/value-faults.ts';
import { Badge, Button, Icon } from '../../kit/kit.ts';
import type { LayerReferenceCheck } from '../engine/layer-reference.ts';
import { checkToken } from '../engine/token-check.ts';
import { TokenValueEditor } from '../values/token-value-editor.tsx';
import { groupTitle } from './row-groups.ts';
import type { TokenModeView } from './token-mode-view.ts';
import { TokenPreview } from './token-preview.tsx';

interface TokenGridRowProps extends FlatToken {
  layer: string;
  layers: TokenLayers;
  view?: TokenModeView | undefined;
  /** Changed and not saved yet. */
  isUnsaved: boolean;
  onUpdate: (layer: string, path: string, token: TokenLeaf) => void;
  /**
   * Also called for a reset: in a mode's view the same button and callback stand for going back to
   * the default mode's value.
   */
  onDelete: (layer: string, path: string) => void;
}

/**
 * `memo` skips rows whose props are unchanged. Both callbacks receive layer and path as arguments,
 * so a list can hand the same functions to its rows; a new function at each drawing would undo the
 * saving.
 */
export const TokenGridRow = memo(function TokenGridRow({
  path,
  token,
  layer,
  layers,
  view,
  isUnsaved,
  onUpdate,
  onDelete,
}: TokenGridRowProps) {
  const { chain, resolved } = resolveValue(token.$value, layers);
  const isOverridden = view?.overridden.has(path) ?? false;
  // Without a view the row can be edited; only a view that says `editable: false` locks it.
  const isReadOnly = view?.editable === false;
  /** What is wrong with the text in the open field. */
  const [slip, setSlip] = useState<string | null>(null);
  const type = declaredType(token, path, layer, layers);
  // A function, so that the check is left out while a slip is shown instead.
  const checkShown = () => (isReadOnly ? null : checkToken(token, path, layer, layers));
  // With a view, one of the first two applies; without one, neither. An overridden, unsaved token
  // gets `token-row token-row--overridden token-row--unsaved`.
  const state = [isOverridden && 'overridden', view && !isOverridden && 'inherited', isUnsaved && 'unsaved'];
  const modifiers = state.filter(Boolean).map((name) => ` token-row--${name}`);
  return (
    <div className={`token-row${modifiers.join('')}`}>
      <div className="token-row__name" title={description(token) ?? shownPath(path)}>
        <TokenName path={path} />
        {isUnsaved && <span className="visually-hidden">, not saved yet</span>}
        {view?.editable && <ModeBadge mode={view.mode} isOverridden={isOverridden} />}
      </div>
      {/* biome-ignore lint/a11y: a larger target for the pointer; the keys have the value. */}
      <span className="token-row__preview" onClick={openValue}>
        <TokenPreview token={token} path={path} resolved={asMeant(resolved, type)} />
      </span>
      {isReadOnly ? (
        <span className="token-row__plain-value" title="This layer does not vary by mode">
          {valueText(token.$value)}
        </span>
      ) : (
        <TokenValueEditor
          token={token}
          path={path}
          layer={layer}
          layers={layers}
          type={type}
          likelyTypeOf={(value) => likelyType(value, path, layer, layers)}
          onChange={(changed) => onUpdate(layer, path, changed)}
          onSlip={setSlip}
        />
      )}
      <RuleMark check={slip ? { valid: false, warning: slip } : checkShown()} />
      <span className="token-row__chain" title={chain.join(' → ')}>
        {/* The first step stands in the value already. */}
        {chain.length > 1 && <span className="token-row__target">→ {chain.at(-1)} = </span>}
        {chain.length > 0 && <span className="token-row__resolved">{valueText(resolved)}</span>}
      </span>
      <RowAction path={path} view={view} isOverridden={isOverridden} onDelete={() => onDelete(layer, path)} />
    </div>
  );
});

/**
 * Passes a click on the preview to the value's button in the same row. A read-only row has no such
 * button, and nothing happens.
 */
function openValue({ currentTarget }: MouseEvent): void {
  currentTarget.parentElement?.querySelector<HTMLElement>('.token-value-editor__value')?.click();
}

/** The head above the row shows the beginning of the path already. */
function TokenName({ path }: { path: string }) {
  const title = groupTitle(path);
  const name = shownPath(path);
  // For `color.blue.50` under `color.blue`, the 10 characters of the title and the dot are cut
  // off, which leaves `50`. A path of one key, such as `white`, is its own title and is shown
  // whole.
  const isHead = name.length <= title.length;
  return (
    <span className="token-row__path">
      {!isHead && <span className="visually-hidden">{title}.</span>}
      {isHead ? name : name.slice(title.length + 1)}
    </span>
  );
}

function ModeBadge({ mode, isOverridden }: { mode: string; isOverridden: boolean }) {
  return isOverridden ? (
    <Badge size="extra-small" variant="warning" title={`Overridden in “${mode}”`}>
      Overridden
    </Badge>
  ) : (
    <Badge size="extra-small" title="Inherited from the default mode">
      Inherited
    </Badge>
  );
}

/**
 * A warning on a valid token gets a muted triangle, on an invalid one a circle in the error tone.
 * Without a warning an empty mark keeps its place in the row.
 */
function RuleMark({ check }: { check: LayerReferenceCheck | null }) {
  if (!check?.warning) return <span className="token-row__mark" />;
  const { valid, warning } = check;
  return (
    <span className="token-row__mark" title={warning}>
      <Icon
        icon={valid ? TriangleAlert : CircleAlert}
        size="small"
        tone={valid ? 'muted' : 'error'}
        aria-label={warning}
      />
    </span>
  );
}

interface RowActionProps {
  path: string;
  view: TokenModeView | undefined;
  isOverridden: boolean;
  onDelete: () => void;
}

function RowAction({ path, view, isOverridden, onDelete }: RowActionProps) {
  // An inherited value has nothing of its own in this mode that could be reset.
  if (view && !isOverridden) return null;
  return (
    <Button
      className="token-row__action"
      variant="ghost"
      size="small"
      title={view ? "Reset to the default mode's value" : 'Delete token'}
      aria-label={
        view ? `Reset ${shownPath(path)} to inherit from the default mode` : `Delete token ${shownPath(path)}`
      }
      leadingIcon={<Icon icon={view ? RotateCcw : Trash2} size="small" />}
      onClick={onDelete}
    />
  );
}

/**
 * An empty description counts as none, because the `??` at the call would let an empty string
 * through and the path would not show.
 */
function description({ $description }: TokenLeaf): string | undefined {
  return typeof $description === 'string' && $description ? $description : undefined;
}
