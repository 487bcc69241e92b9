/*
 * Puts together the panel for the element that the canvas bridge reports as inspected, or an
 * invitation to start inspecting when there is none. What it shows is read from bridge.state,
 * while edits go out through tokenTools, which the list of changes, the text style picker and the
 * token rows share. All three report a finished edit through the same callback, refresh, which
 * waits for the changed stylesheet and then has the bridge inspect the element anew.
 */
import './canvas-tokens.css';
import { MessageSquareText, SquareMousePointer } from 'lucide-react';
import type { CanvasInspectResult } from '../../../../common/canvas/protocol.ts';
import { Button, Heading, Icon } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { focusTaskbar } from '../../../studio/studio-taskbar.tsx';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import type { CanvasTokenTools } from '../../token-edits/token-tools.ts';
import { BoxModelPanel } from './box-model.tsx';
import { CanvasChanges } from './canvas-changes.tsx';
import { groupDeclarationsByState } from './declaration-groups.ts';
import { ElementBreadcrumb } from './element-breadcrumb.tsx';
import { TextStylePicker } from './text-style-picker.tsx';
import { CanvasTokenRow } from './token-row.tsx';

interface CanvasTokensProps {
  bridge: CanvasBridge;
  tokenTools: CanvasTokenTools;
}

/** Which tokens style the inspected element, and others in their place. */
export function CanvasTokens({ bridge, tokenTools: tools }: CanvasTokensProps) {
  const inspected = useStore(bridge.state, (now) => now.inspected);
  const storyId = useStore(bridge.state, (now) => now.selectedId);
  // Holds on to the element and the story of this render, so that inspectAgain can tell after its
  // wait whether the designer has moved on.
  const refresh = () => inspectAgain(bridge, storyId, inspected);
  return (
    <div className="canvas-panel__content">
      <CanvasChanges tools={tools} onUndone={refresh} />
      {inspected ? (
        <Inspected key={inspected.selector} bridge={bridge} inspected={inspected} tools={tools} onChanged={refresh} />
      ) : (
        <NothingInspected bridge={bridge} />
      )}
    </div>
  );
}

interface InspectedProps {
  bridge: CanvasBridge;
  inspected: CanvasInspectResult;
  tools: CanvasTokenTools;
  /**
   * Runs after an edit or an undo that went through, not after one that failed.
   */
  onChanged: () => void;
}

/**
 * Mounted with the selector as its key: another element starts with closed pickers and no old
 * failures, while inspecting the same one again after an edit keeps that state. Rows are keyed by
 * property and varName, so a declaration that comes back with another token gets a fresh row.
 */
function Inspected({ bridge, inspected, tools, onChanged }: InspectedProps) {
  const { declarations, box } = inspected;
  return (
    <>
      <ElementBreadcrumb {...inspected} onSelectAncestor={bridge.inspectSelector} />
      <Button
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={MessageSquareText} />}
        title="Describe a change to this element — it goes to the agent with its rule and tokens attached"
        onClick={focusTaskbar}
      >
        Ask AI about this element
      </Button>
      {box && <BoxModelPanel box={box} declarations={declarations} />}
      <TextStylePicker declarations={declarations} tools={tools} onChanged={onChanged} />
      {declarations.length === 0 && (
        <p className="canvas-panel__hint">
          Nothing on this element sets a colour, spacing, radius, type or shadow. Try one of the elements it sits
          inside, above.
        </p>
      )}
      {groupDeclarationsByState(declarations).map(({ key, label, declarations: members }) => (
        <section key={key} className="canvas-tokens__group" aria-label={label}>
          <Heading level="h3" size="subsection" className="canvas-panel__heading">
            {label}
          </Heading>
          <ul className="canvas-tokens__rows">
            {members.map((declaration) => (
              <CanvasTokenRow
                key={`${declaration.property} ${declaration.varName}`}
                declaration={declaration}
                tools={tools}
                onChanged={onChanged}
              />
            ))}
          </ul>
        </section>
      ))}
    </>
  );
}

/**
 * The button hands over 'inspect' whether the mode is on or off; its look and its words follow the
 * mode in the store.
 */
function NothingInspected({ bridge }: { bridge: CanvasBridge }) {
  const isInspecting = useStore(bridge.state, (now) => now.pointerMode === 'inspect');
  return (
    <>
      <p className="canvas-panel__hint">
        Click any part of the component to see the design tokens styling it, follow each one down to its value, and
        point it at a different token.
      </p>
      <div className="canvas-panel__actions">
        <Button
          variant={isInspecting ? 'primary' : 'secondary'}
          size="small"
          leadingIcon={<Icon icon={SquareMousePointer} />}
          onClick={() => bridge.togglePointerMode('inspect')}
        >
          {isInspecting ? 'Click an element in the canvas…' : 'Start inspecting'}
        </Button>
      </div>
    </>
  );
}

/** The page needs that long to take a changed stylesheet over. */
const STYLESHEET_MS = 700;

/** Shows the element as it is after a change, unless the designer has gone on to another one. */
function inspectAgain(bridge: CanvasBridge, storyId: string | null, changed: CanvasInspectResult | null): void {
  // The list of changes stays up with nothing inspected, so an undo can come from there without an
  // element to show again.
  if (!changed) return;
  setTimeout(() => {
    // Read from the store only now, since the values from before the wait may be out of date.
    const { inspected, selectedId } = bridge.state.get();
    // Null counts as the same, because no other element has taken its place. After a change to
    // ".card", a store that holds null or ".card" leads to a new inspection, and one that holds
    // ".title" is left alone.
    const isSame = inspected === null || inspected.selector === changed.selector;
    if (isSame && selectedId === storyId) bridge.inspectSelector(changed.selector);
  }, STYLESHEET_MS);
}
