/*
 * Floats its children below the element that it is rendered in. The ref callback makes the parent
 * the anchor before it shows the popover, which stays closed until showPopover is called.
 */
import { autoUpdate, flip, offset, shift, size, useFloating } from '@floating-ui/react';
import { type ReactNode, useCallback } from 'react';

const GAP = 4;

/** Lies under the element around it, above everything else, whatever clips the row. */
export function ValuePopover({ children }: { children: ReactNode }) {
  const { refs, floatingStyles, isPositioned } = useFloating({
    strategy: 'fixed',
    placement: 'bottom-start',
    middleware: [
      offset(GAP),
      flip({ padding: GAP }),
      shift({ padding: GAP }),
      size({
        padding: GAP,
        apply: ({ availableHeight, elements }) =>
          elements.floating.style.setProperty('--value-popover-room', `${availableHeight}px`),
      }),
    ],
    whileElementsMounted: autoUpdate,
  });
  // A new function on each render would make React detach and attach the ref again.
  const show = useCallback(
    (element: HTMLDivElement | null) => {
      refs.setReference(element?.parentElement ?? null);
      refs.setFloating(element);
      element?.showPopover();
    },
    [refs],
  );
  // Until its place is known it is hidden by visibility, which leaves it a size to measure.
  return (
    <div
      ref={show}
      popover="manual"
      className="token-value-editor__popover"
      style={{ ...floatingStyles, visibility: isPositioned ? 'visible' : 'hidden' }}
    >
      {children}
    </div>
  );
}
