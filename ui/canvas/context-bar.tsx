/*
 * Shows the parts of the canvas context as toggle chips, so that the designer can choose what goes
 * along with the next request. The connected component reads the context and the left-out kinds
 * from the store, derives the chips and hands both to the bar, which keeps no state of its own. A
 * click goes back to the store through `toggleContextKind`, and the new set of left-out kinds then
 * renders the bar again.
 */
import './context-bar.css';
import { Camera, Component, Plus, Settings2, SlidersHorizontal, SquareDashedMousePointer, X } from 'lucide-react';
import { Icon, type IconComponent } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { type CanvasContextKind, canvasContext, toggleContextKind } from './context.ts';
import { type CanvasContextChip, canvasContextChips } from './context-request.ts';

/**
 * Typed as a full Record, so a new kind doesn't compile until it has an icon here.
 */
const ICONS: Record<CanvasContextKind, IconComponent> = {
  selection: SquareDashedMousePointer,
  story: Component,
  args: SlidersHorizontal,
  globals: Settings2,
  screenshot: Camera,
};

interface CanvasContextBarProps {
  chips: CanvasContextChip[];
  leftOut: ReadonlySet<CanvasContextKind>;
  onToggle: (kind: CanvasContextKind) => void;
  /** For places that must not grow with it. */
  isOneLine?: boolean | undefined;
}

/** What goes along with the next request. */
export function CanvasContextBar({ chips, leftOut, onToggle, isOneLine = false }: CanvasContextBarProps) {
  // Without a context there are no chips, and the label and help text go away with them.
  if (chips.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would lay out its buttons in its own way.
    <div
      role="group"
      aria-label="Context from the canvas"
      className={`canvas-context ${isOneLine ? 'canvas-context--line' : ''}`.trim()}
    >
      <span
        className="canvas-context__label"
        title="Sent with your next request. Click a chip to leave it out, or to put it back."
      >
        From the canvas
      </span>
      {chips.map(({ kind, label, title }) => {
        // A chip that is left out stays in the row, unpressed and with a plus in place of the
        // cross, so that it can be put back.
        const isIncluded = !leftOut.has(kind);
        return (
          <button
            key={kind}
            type="button"
            className="canvas-context__chip"
            aria-pressed={isIncluded}
            title={`${title} — ${isIncluded ? 'click to leave it out' : 'click to include it'}`}
            onClick={() => onToggle(kind)}
          >
            <Icon icon={ICONS[kind]} size="small" />
            <span className="canvas-context__text">{label}</span>
            <Icon icon={isIncluded ? X : Plus} size="small" />
          </button>
        );
      })}
      <span className="canvas-context__help">
        <span>Sent with your next request. Click a chip to leave it out.</span>
      </span>
    </div>
  );
}
CanvasContextBar.displayName = 'CanvasContextBar';

export function CanvasContextChips({ isOneLine }: Pick<CanvasContextBarProps, 'isOneLine'>) {
  const context = useStore(canvasContext, (now) => now.context);
  const leftOut = useStore(canvasContext, (now) => now.leftOut);
  const chips = canvasContextChips(context);
  return <CanvasContextBar chips={chips} leftOut={leftOut} onToggle={toggleContextKind} isOneLine={isOneLine} />;
}
