/*
 * Draws the tokens that a value can refer to as a listbox, with only the options near the visible
 * part in the page. The highlight comes in as an index, and pointer moves and presses go back out
 * through the callbacks. The fixed option height turns an index into a position, for the drawing
 * and for the scrolling alike.
 */
import { shownPath } from '../../../common/tokens/token-tree.ts';
import './reference-list.css';
import { useEffect, useRef } from 'react';
import { useViewWindow } from '../../kit/kit.ts';
import type { ReferenceCandidate } from './reference-candidates.ts';

export const LISTBOX_ID = 'token-ref-listbox';
export const optionId = (index: number) => `token-ref-option-${index}`;

/** As the stylesheet draws them: the options out of sight take up their place all the same. */
const OPTION_HEIGHT = 32;

interface ReferenceListProps {
  candidates: readonly ReferenceCandidate[];
  /** -1 for none. */
  highlight: number;
  onHighlight: (index: number) => void;
  onChoose: (candidate: ReferenceCandidate) => void;
}

export function ReferenceList({ candidates, highlight, onHighlight, onChoose }: ReferenceListProps) {
  const list = useRef<HTMLDivElement>(null);
  const { from, to } = useViewWindow(list);

  const isOpened = useRef(false);
  // Not before the list is laid out, which takes until its popover is shown.
  useEffect(() => {
    const element = list.current;
    // With no highlight the list stays where it is and doesn't count as opened, so the first real
    // highlight is still brought to the middle.
    if (!element || highlight < 0) return;
    const top = highlight * OPTION_HEIGHT;
    const lowest = top + OPTION_HEIGHT - element.clientHeight;
    // Later highlights scroll only as far as they must. In a list 200 high, option 10 has its top
    // at 320 and lowest is 152: a scroll of 0 becomes 152, 400 becomes 320, and 200 stays.
    element.scrollTop = isOpened.current
      ? Math.min(top, Math.max(lowest, element.scrollTop))
      : top - element.clientHeight / 2;
    isOpened.current = true;
  }, [highlight]);

  return (
    <div ref={list} className="token-reference-list" id={LISTBOX_ID} role="listbox" aria-label="Tokens to refer to">
      <div style={{ height: candidates.length * OPTION_HEIGHT }} role="presentation">
        {candidates.map((candidate, index) => {
          const top = index * OPTION_HEIGHT;
          // The highlighted option is drawn even out of sight, because the text field points to
          // its id as the active descendant.
          if ((top < from || top > to) && index !== highlight) return null;
          const { path, rawValue, category } = candidate;
          return (
            // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus.
            <div
              key={path}
              id={optionId(index)}
              role="option"
              className="token-reference-list__option"
              style={{ top }}
              aria-selected={index === highlight}
              aria-setsize={candidates.length}
              aria-posinset={index + 1}
              onPointerMove={() => onHighlight(index)}
              onMouseDown={(event) => {
                // Without this the press would take the focus from the text field.
                event.preventDefault();
                onChoose(candidate);
              }}
            >
              {category === 'color' ? (
                <span className="token-reference-list__swatch" style={{ background: rawValue }} />
              ) : (
                <span />
              )}
              <span className="token-reference-list__path">{shownPath(path)}</span>
              <span className="token-reference-list__value">{rawValue}</span>
            </div>
          );
        })}
      </div>
    </div>
  );
}
