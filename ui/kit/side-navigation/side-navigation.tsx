/*
 * Draws a navigation of titled link sections below a search box. Two pieces of state drive it, the
 * search text and the ids of the open sections, and either can be held here or by the owner. On
 * each render the text becomes a filtered list, or null when there is no search; then every
 * section is shown and the ids decide which collapsible ones are open. A search opens what it
 * finds without touching the ids, so the folding returns once the text is cleared.
 */
import './side-navigation.css';
import { ChevronDown, Search } from 'lucide-react';
import { type ComponentProps, useId } from 'react';
import { classNames } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Icon } from '../icon/icon.tsx';
import { TextInput } from '../text-input/text-input.tsx';
import { type SideNavigationSection, searchSections } from './sections.ts';
import { SideNavigationItem } from './side-navigation-item.tsx';

export type { SideNavigationEntry, SideNavigationSection } from './sections.ts';

export interface SideNavigationProps extends Omit<ComponentProps<'nav'>, 'children'> {
  sections: SideNavigationSection[];
  /** Ids of sections; left out, all collapsible ones are open at first. */
  expandedSections?: string[];
  defaultExpandedSections?: string[];
  onExpandedSectionsChange?: (ids: string[]) => void;
  searchValue?: string;
  defaultSearchValue?: string;
  onSearchValueChange?: (value: string) => void;
  searchLabel?: string;
  noResultsMessage?: string;
}

export function SideNavigation({
  sections,
  expandedSections,
  defaultExpandedSections,
  onExpandedSectionsChange,
  searchValue,
  defaultSearchValue = '',
  onSearchValueChange,
  searchLabel = 'Search navigation',
  noResultsMessage = 'No navigation items found.',
  'aria-label': label = 'Side navigation',
  className,
  ...rest
}: SideNavigationProps) {
  const id = useId();
  const [search, setSearch] = useControlled(searchValue, defaultSearchValue, onSearchValueChange);
  // An empty `defaultExpandedSections` is respected and starts with the collapsible sections
  // folded; only a missing one is filled in. Sections that can't collapse are left out of the ids,
  // as they are open regardless.
  const [expanded, setExpanded] = useControlled(
    expandedSections,
    () => defaultExpandedSections ?? sections.filter(isCollapsible).map((section) => section.id),
    onExpandedSectionsChange,
  );
  // null and an empty list differ here: null is no search, an empty list is a search without a
  // match.
  const found = searchSections(sections, search);
  const shown = found ?? sections;
  // Counts items, not sections. Without a search it covers them all, so the empty message also
  // shows for a navigation that has no items.
  const count = shown.reduce((sum, section) => sum + section.items.length, 0);
  // Makes a new list and leaves the current one alone, which may belong to the owner. From
  // ['foundations', 'more'], toggling 'foundations' gives ['more']; toggling it again appends it,
  // giving ['more', 'foundations'].
  const toggle = (section: string) =>
    setExpanded(expanded.includes(section) ? expanded.filter((other) => other !== section) : [...expanded, section]);

  // The announcement paragraph is drawn even without a search, because screen readers announce
  // changes within a live region more reliably than one that has just appeared.
  return (
    <nav {...rest} className={classNames('side-navigation', className)} aria-label={label}>
      <div className="side-navigation__search">
        <Icon icon={Search} size="small" className="side-navigation__search-icon" />
        <TextInput
          className="side-navigation__search-input"
          type="search"
          size="small"
          placeholder={searchLabel}
          aria-label={searchLabel}
          value={search}
          onChange={(event) => setSearch(event.currentTarget.value)}
        />
      </div>
      <p className="side-navigation__announcement visually-hidden" aria-live="polite" aria-atomic="true">
        {found && `${count} navigation ${count === 1 ? 'item' : 'items'} found.`}
      </p>
      {shown.map((section) => (
        <Section
          key={section.id}
          section={section}
          listId={`${id}-${section.id}`}
          open={found !== null || !isCollapsible(section) || expanded.includes(section.id)}
          onToggle={() => toggle(section.id)}
        />
      ))}
      {count === 0 && <p className="side-navigation__empty">{noResultsMessage}</p>}
    </nav>
  );
}
SideNavigation.displayName = 'SideNavigation';

interface SectionProps {
  section: SideNavigationSection;
  /**
   * Ties the trigger to its list. The `useId` prefix keeps it unique when two navigations have
   * sections with the same id.
   */
  listId: string;
  open: boolean;
  onToggle: () => void;
}

/**
 * A folded list is hidden but stays in the document, so `aria-controls` keeps its target. A
 * section that can't collapse has its label as plain heading text, without a button.
 */
function Section({ section, listId, open, onToggle }: SectionProps) {
  return (
    <section className="side-navigation__section">
      <h2 className="side-navigation__section-title">
        {isCollapsible(section) ? (
          <button
            type="button"
            className="side-navigation__section-trigger"
            aria-expanded={open}
            aria-controls={listId}
            onClick={onToggle}
          >
            <span className="side-navigation__section-label">{section.label}</span>
            <Icon icon={ChevronDown} size="small" className="side-navigation__chevron" />
          </button>
        ) : (
          section.label
        )}
      </h2>
      <ul className="side-navigation__list" id={listId} hidden={!open}>
        {section.items.map(({ id, label, ...item }) => (
          <li key={id}>
            <SideNavigationItem {...item}>{label}</SideNavigationItem>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Left out counts as collapsible; only an explicit false turns it off.
 */
function isCollapsible(section: SideNavigationSection): boolean {
  return section.collapsible !== false;
}
