import { Blocks, Bookmark, ChevronRight, Component, Eye, ScrollText, Trash2 } from 'lucide-react';
import type { ComponentProps, MouseEvent } from 'react';
import { Button, Icon } from '../../kit/kit.ts';
import { HighlightMatch } from './highlight-match.tsx';
import type { ArtifactRow, LeafRow, LibraryRow } from './library-lines.ts';

interface RowProps<Row> extends ComponentProps<'div'> {
  row: Row;
  needle: string;
  isOpen: boolean;
}

interface ArtifactRowItemProps extends RowProps<ArtifactRow> {
  onToggle: () => void;
  onDelete?: (() => void) | undefined;
}

const ARTIFACT_ICONS = { component: Component, recipe: Blocks };

export function ArtifactRowItem({ row, needle, isOpen, onToggle, onDelete, tabIndex, ...rest }: ArtifactRowItemProps) {
  const { artifact, isExpanded } = row;
  const { name, kind } = artifact;
  // What a button in the row does has nothing to do with opening it.
  const alone = (act: () => void) => (event: MouseEvent) => {
    event.stopPropagation();
    act();
  };
  return (
    <div
      {...rest}
      {...treeItem(row)}
      role="treeitem"
      tabIndex={tabIndex}
      className={`library-sidebar__row library-sidebar__row--artifact library-sidebar__row--${kind} ${isOpen ? 'library-sidebar__row--open' : ''}`.trim()}
      aria-label={name}
      aria-expanded={isExpanded}
      aria-selected={isOpen}
    >
      <button
        type="button"
        className="library-sidebar__chevron"
        tabIndex={-1}
        aria-label={`${isExpanded ? 'Fold' : 'Unfold'} ${name}`}
        onClick={alone(onToggle)}
      >
        <Icon icon={ChevronRight} size="small" />
      </button>
      <Icon icon={ARTIFACT_ICONS[kind]} size="small" className="library-sidebar__icon" />
      <span className="library-sidebar__name" title={name}>
        <HighlightMatch text={name} needle={needle} />
      </span>
      {onDelete && (
        <Button
          className="library-sidebar__delete"
          variant="ghost"
          size="small"
          leadingIcon={<Icon icon={Trash2} />}
          aria-label={`Delete ${name}`}
          title={`Delete ${name}`}
          tabIndex={-1}
          onClick={alone(onDelete)}
        />
      )}
    </div>
  );
}

export function LeafRowItem({ row, needle, isOpen, tabIndex, ...rest }: RowProps<LeafRow>) {
  const { label, view, storyId, isFixed } = row.leaf;
  const icon = view === 'spec' ? ScrollText : storyId ? Bookmark : Eye;
  return (
    <div
      {...rest}
      {...treeItem(row)}
      role="treeitem"
      tabIndex={tabIndex}
      className={`library-sidebar__row library-sidebar__row--leaf ${view === 'spec' ? 'library-sidebar__row--spec' : ''}`.trim()}
      aria-label={label}
      aria-selected={isOpen}
      aria-current={isOpen ? 'page' : undefined}
      title={isFixed ? `${label} — a fixed layout: Controls don’t change it` : undefined}
    >
      <Icon icon={icon} size="small" className="library-sidebar__icon" />
      <span className="library-sidebar__name">
        <HighlightMatch text={label} needle={storyId ? needle : ''} />
      </span>
    </div>
  );
}

/** Rows out of sight aren't on the page, so each says where it stands. */
const treeItem = ({ key, level, position, siblings }: LibraryRow) => ({
  'data-row': key,
  'aria-level': level,
  'aria-posinset': position,
  'aria-setsize': siblings,
});
