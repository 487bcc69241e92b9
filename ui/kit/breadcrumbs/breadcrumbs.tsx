/*
 * Draws a trail of links that folds its middle into an overflow menu when it has too many entries
 * or too little room. The limit is checked first; a trail within it is laid out whole, measured by
 * useFits in a layout effect, and folded before paint if it is too wide. Clicks on visible and
 * hidden entries both go through choose, which works with indexes of the full trail.
 */
import './breadcrumbs.css';
import { House } from 'lucide-react';
import {
  type ComponentProps,
  type MouseEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';
import { type BreadcrumbEntry, BreadcrumbItem } from './breadcrumb-item.tsx';
import { BreadcrumbOverflow } from './breadcrumb-overflow.tsx';

export interface BreadcrumbsProps extends Omit<ComponentProps<'nav'>, 'children'> {
  /** Root first, current page last. */
  items: readonly BreadcrumbEntry[];
  /**
   * Rounded down and never taken as less than 2. It decides whether the trail may be whole; a
   * folded trail shows the two ends, whatever the limit.
   */
  maxVisibleItems?: number;
  overflowLabel?: string;
  defaultOverflowOpen?: boolean;
  /**
   * Called after the entry's own onClick, with its index in items. The current page does not
   * report.
   */
  onItemNavigate?: (item: BreadcrumbEntry, index: number) => void;
}

export function Breadcrumbs({
  items,
  maxVisibleItems = 4,
  overflowLabel = 'Show hidden breadcrumb items',
  defaultOverflowOpen = false,
  onItemNavigate,
  'aria-label': label = 'Breadcrumb',
  className,
  ...rest
}: BreadcrumbsProps) {
  const list = useRef<HTMLOListElement>(null);
  const limit = Math.max(2, Math.floor(maxVisibleItems));
  const canBeWhole = items.length <= limit;
  const fits = useFits(list, items, canBeWhole);
  // Two entries or fewer never fold, even without room, since slice(1, -1) would leave the menu
  // empty.
  const collapsed = items.length > 2 && !(canBeWhole && fits);

  // The menu of a trail that unfolds is gone, and stays closed when the trail folds again.
  const [opensMenu, setOpensMenu] = useState(defaultOverflowOpen);
  // The cleanup runs when collapsed turns from true to false, and clears the value that the next
  // overflow menu would start from.
  useEffect(() => (collapsed ? () => setOpensMenu(false) : undefined), [collapsed]);

  // Takes an index into items. The menu counts from the second entry, so its index 1 arrives here
  // as 2.
  const choose = (index: number) => (event: MouseEvent<HTMLElement>) => {
    const item = items[index] as BreadcrumbEntry;
    item.onClick?.(event);
    onItemNavigate?.(item, index);
  };
  const entry = (index: number) => {
    const item = items[index] as BreadcrumbEntry;
    const current = index === items.length - 1;
    return (
      <li key={index} className="breadcrumbs__entry">
        <BreadcrumbItem
          href={item.href}
          current={current}
          icon={index === 0 && <Icon icon={House} size="small" />}
          onClick={current ? undefined : choose(index)}
        >
          {item.label}
        </BreadcrumbItem>
      </li>
    );
  };

  return (
    <nav {...rest} className={memberClass('breadcrumbs', [collapsed && 'collapsed'], className)} aria-label={label}>
      <ol className="breadcrumbs__list" ref={list}>
        {collapsed ? (
          <>
            {entry(0)}
            <li className="breadcrumbs__entry breadcrumbs__entry--overflow">
              <BreadcrumbOverflow
                label={overflowLabel}
                items={items.slice(1, -1)}
                defaultOpen={opensMenu}
                onChoose={(index, event) => choose(index + 1)(event)}
              />
            </li>
            {entry(items.length - 1)}
          </>
        ) : (
          items.map((_, index) => entry(index))
        )}
      </ol>
    </nav>
  );
}
Breadcrumbs.displayName = 'Breadcrumbs';

/** Whether the whole trail has room. It is measured while shown whole, before the page is painted. */
function useFits(list: RefObject<HTMLElement | null>, items: readonly BreadcrumbEntry[], whole: boolean): boolean {
  // Identifies the trail by its labels, so a new array with the same text keeps the earlier
  // measurement. Labels that are not strings count as empty.
  const trail = items.map(({ label }) => (typeof label === 'string' ? label : '')).join('\n');
  const [tooWide, setTooWide] = useState<{ trail: string; width: number } | null>(null);
  const [room, setRoom] = useState(0);
  // A trail that was not yet found too wide is assumed to fit, which gets it drawn whole and
  // measured. One that needed 600 pixels stays folded at 400 and is tried again once the room
  // reaches 600.
  const fits = tooWide?.trail !== trail || tooWide.width <= room;

  // Has no dependency list, so each render is checked; the first guard skips a folded trail, whose
  // width says nothing about the whole one.
  useLayoutEffect(() => {
    const element = list.current;
    if (!whole || !fits || !element || element.scrollWidth <= element.clientWidth) return;
    setTooWide({ trail, width: element.scrollWidth });
    // Set together with the needed width, because the observer may not have reported yet and an
    // outdated, larger room would make the trail count as fitting.
    setRoom(element.clientWidth);
  });

  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const watch = new ResizeObserver(() => setRoom(element.clientWidth));
    watch.observe(element);
    return () => watch.disconnect();
  }, [list]);

  return fits;
}
