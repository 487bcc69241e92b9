/*
 * Draws a row of tabs for the open documents, each with a close button, and a switch between
 * canvas and spec while one is active. It keeps no documents itself: opening and closing go out
 * through callbacks, and the row follows the `docs` and `active` that come back. Its own state is
 * the open menu, which remembers the tab it came from so that the focus can return there.
 * `useFocusAmongTabs` remembers the focused column, and another layout effect keeps the active tab
 * scrolled into view.
 */
import './doc-tabs.css';
import { Blocks, Component, X } from 'lucide-react';
import {
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Button, Icon, isFocusFree, LongName, ToggleButton, ToggleButtonGroup } from '../kit/kit.ts';
import { type DocView, isSameDoc, keyOf, type OpenDoc } from '../workspace/documents.ts';
import { DocTabMenu } from './doc-tabs/doc-tab-menu.tsx';
import { stepFocus } from './rails/rail-keys.ts';

export interface DocTabsProps {
  docs: OpenDoc[];
  active: OpenDoc | null;
  onOpen: (doc: OpenDoc) => void;
  onClose: (docs: OpenDoc[]) => void;
  /** Shows the document in the library. */
  onReveal: (doc: OpenDoc) => void;
  view: DocView;
  onViewChange: (view: DocView) => void;
  /** While the agent works on the active document, that one stays open and in front. */
  disabled?: boolean;
}

interface OpenMenu {
  doc: OpenDoc;
  at: { x: number; y: number };
  /** Gets the focus back. */
  tab: HTMLElement;
}

export function DocTabs({
  docs,
  active,
  onOpen,
  onClose,
  onReveal,
  view,
  onViewChange,
  disabled = false,
}: DocTabsProps) {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const [list, listProps] = useFocusAmongTabs(docs);
  // -1 when nothing is active or the active document isn't open; then nothing is scrolled to, and
  // the first tab is the one that the Tab key reaches.
  const activeIndex = docs.findIndex((doc) => isSameDoc(doc, active));
  useLayoutEffect(() => {
    const show = () => tabButtons(list.current)[activeIndex]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    show();
    // A narrower window would leave it out of sight.
    const observer = new ResizeObserver(show);
    observer.observe(list.current as HTMLElement);
    return () => observer.disconnect();
  }, [list, activeIndex]);
  // Holds for the active document alone: the others can still be closed during a run.
  const isLocked = (doc: OpenDoc) => disabled && isSameDoc(doc, active);

  const openMenuBelow = (doc: OpenDoc, tab: HTMLElement) => {
    // A key press has no pointer position, so the menu hangs 4 pixels under the tab's left corner.
    const { left, bottom } = tab.getBoundingClientRect();
    setMenu({ doc, tab, at: { x: left, y: bottom + 4 } });
  };
  const onTabKey = (event: KeyboardEvent<HTMLElement>, doc: OpenDoc) => {
    if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) openMenuBelow(doc, event.currentTarget);
    else if (event.key === 'ArrowRight') stepFocus(tabButtons(list.current), 1);
    else if (event.key === 'ArrowLeft') stepFocus(tabButtons(list.current), -1);
    else return;
    // Reached only for the keys handled above, so that the browser doesn't answer them too. Enter,
    // Space and Tab have returned before and work as usual.
    event.preventDefault();
  };
  const onContextMenu = (event: MouseEvent<HTMLElement>, doc: OpenDoc) => {
    event.preventDefault();
    setMenu({ doc, tab: event.currentTarget, at: { x: event.clientX, y: event.clientY } });
  };

  return (
    <div className="doc-tabs">
      {/* A tab list may hold nothing but tabs: the buttons that close them are a layer of their own over the same columns. */}
      <div
        {...listProps}
        className="doc-tabs__docs"
        style={{ '--doc-tabs-count': docs.length } as CSSProperties}
        onWheel={({ deltaY, currentTarget }) => currentTarget.scrollBy({ left: deltaY })}
      >
        <div className="doc-tabs__list" role="tablist" aria-label="Open components">
          {docs.map((doc, index) => {
            const isActive = index === activeIndex;
            return (
              <button
                key={keyOf(doc)}
                type="button"
                role="tab"
                className="doc-tabs__tab"
                aria-label={doc.name}
                aria-selected={isActive}
                tabIndex={index === Math.max(activeIndex, 0) ? 0 : -1}
                disabled={disabled && !isActive}
                title={`${doc.name}${doc.kind === 'recipe' ? ' (recipe)' : ''} · right-click for more`}
                onClick={() => !isActive && onOpen(doc)}
                onKeyDown={(event) => onTabKey(event, doc)}
                onContextMenu={(event) => onContextMenu(event, doc)}
              >
                <Icon
                  icon={doc.kind === 'recipe' ? Blocks : Component}
                  size="small"
                  className={`doc-tabs__mark doc-tabs__mark--${doc.kind}`}
                />
                <LongName className="doc-tabs__name" text={doc.name} />
              </button>
            );
          })}
        </div>
        <div className="doc-tabs__close-buttons">
          {docs.map((doc) => (
            <Button
              key={keyOf(doc)}
              className="doc-tabs__close"
              variant="ghost"
              size="small"
              leadingIcon={<Icon icon={X} />}
              aria-label={`Close ${doc.name}`}
              title={`Close ${doc.name}`}
              disabled={isLocked(doc)}
              onClick={() => onClose([doc])}
            />
          ))}
        </div>
      </div>
      {active && (
        <ToggleButtonGroup
          className="doc-tabs__views"
          aria-label="Show"
          size="sm"
          value={view}
          onValueChange={(next) => onViewChange(next as DocView)}
        >
          <ToggleButton value="preview">Canvas</ToggleButton>
          <ToggleButton value="spec">Spec</ToggleButton>
        </ToggleButtonGroup>
      )}
      {menu && (
        <DocTabMenu
          {...menu}
          docs={docs}
          isLocked={isLocked}
          onClose={onClose}
          onReveal={onReveal}
          onDismiss={() => {
            // `menu` is still this render's value after `setMenu(null)`, so its tab can be
            // focused.
            setMenu(null);
            menu.tab.focus();
          }}
        />
      )}
    </div>
  );
}
DocTabs.displayName = 'DocTabs';

const tabButtons = (list: HTMLElement | null) => list?.querySelectorAll<HTMLButtonElement>('[role="tab"]') ?? [];

/** Closing a document takes its tab away under the focus, which then goes to the neighbour. */
function useFocusAmongTabs(docs: OpenDoc[]) {
  const list = useRef<HTMLDivElement>(null);
  // The focused column, or -1 while the focus is elsewhere. A ref, as nothing drawn depends on it.
  const focused = useRef(-1);
  useLayoutEffect(() => {
    // Without this check a change of `docs` could pull the focus from wherever the user is
    // working.
    if (focused.current === -1 || !isFocusFree()) return;
    // With four tabs, closing the second gives min(1, 2) = 1, the one that followed it; closing
    // the last gives min(3, 2) = 2, the one before it. With none left the index is -1 and nothing
    // is focused.
    tabButtons(list.current)[Math.min(focused.current, docs.length - 1)]?.focus();
  }, [docs]);
  const onFocus = ({ target }: FocusEvent) => {
    // Counts the place among the siblings. Both layers hold one entry per document in the same
    // order, so a close button stands for the same index as its tab.
    focused.current = [...(target.parentElement?.children ?? [])].indexOf(target);
  };
  const onBlur = () => {
    // Moving from one tab to the next blurs first, so `onFocus` sets the new index afterwards.
    focused.current = -1;
  };
  return [list, { ref: list, onFocus, onBlur }] as const;
}
