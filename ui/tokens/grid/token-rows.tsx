import './token-rows.css';
import { type FocusEvent, type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { FlatToken } from '../../../common/tokens/token-tree.ts';
import { isFocusFree, useViewWindow } from '../../kit/kit.ts';
import { groupRows, HEAD_HEIGHT, ROW_HEIGHT, type RowGroup, topOfRow } from './row-groups.ts';
import { rowOf, useRowKeys } from './row-keys.ts';

interface TokenRowsProps {
  tokens: readonly FlatToken[];
  /** The token to bring into sight. */
  target: string | null;
  children: (token: FlatToken) => ReactNode;
}

/** Tokens under sticky heads. Only the rows in sight are drawn, and the one that has the focus. */
export function TokenRows({ tokens, target, children }: TokenRowsProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const { from, to } = useViewWindow(scroller);
  const groups = useMemo(() => groupRows(tokens), [tokens]);
  const [focused, setFocused] = useState<string | null>(null);

  const reached = useRef<string | null>(null);
  useLayoutEffect(() => {
    // It may come later, when a search has ended.
    const top = target === null || target === reached.current ? null : topOfRow(groups, target);
    if (top === null) return;
    reached.current = target;
    scroller.current?.scrollTo({ top: top - HEAD_HEIGHT });
  }, [target, groups]);

  useFocusKeeper(scroller, tokens, focused);
  const inOrder = useMemo(() => groups.flatMap((group) => group.tokens), [groups]);
  const onKeyDown = useRowKeys(scroller, inOrder, focused, setFocused);

  const isDrawn = ({ top, height, tokens }: RowGroup) =>
    (top < to && top + height > from) || tokens.some(({ path }) => path === focused);
  const end = groups.at(-1);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: follows the focus of what is inside, and hears its keys.
    <div
      ref={scroller}
      className="token-rows"
      onFocus={(event: FocusEvent) => setFocused(rowOf(event.target))}
      onBlur={() => setFocused(null)}
      onKeyDown={onKeyDown}
    >
      <div className="token-rows__content" style={{ height: end ? end.top + end.height : 0 }}>
        {groups.filter(isDrawn).map(({ key, title, tokens, top, height }) => (
          <section key={key} className="token-rows__group" style={{ top, height }}>
            <h3 className="token-rows__head">
              {title}
              <span className="token-rows__count">{tokens.length}</span>
            </h3>
            <ul className="token-rows__list">
              {tokens.map((token, index) => {
                const place = top + HEAD_HEIGHT + index * ROW_HEIGHT;
                if ((place + ROW_HEIGHT < from || place > to) && token.path !== focused) return null;
                return (
                  <li
                    key={token.path}
                    className="token-rows__row"
                    data-path={token.path}
                    style={{ top: place - top }}
                    aria-setsize={tokens.length}
                    aria-posinset={index + 1}
                  >
                    {children(token)}
                  </li>
                );
              })}
            </ul>
          </section>
        ))}
      </div>
    </div>
  );
}

/** A token that is deleted takes the focus with it, as does a button that has done its work: the row in its place gets it. */
function useFocusKeeper(list: RefObject<HTMLElement | null>, tokens: readonly FlatToken[], focused: string | null) {
  const place = useRef(0);
  useLayoutEffect(() => {
    if (focused === null) return;
    const index = tokens.findIndex(({ path }) => path === focused);
    if (index !== -1) place.current = index;
    if (!isFocusFree()) return;
    const next = tokens[Math.min(place.current, tokens.length - 1)];
    list.current?.querySelector<HTMLElement>(`[data-path="${CSS.escape(next?.path ?? '')}"] button`)?.focus();
  }, [list, tokens, focused]);
}
