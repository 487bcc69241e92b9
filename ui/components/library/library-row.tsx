/*
 * Draws the two kinds of row in the library's tree: a component or recipe, and a leaf beneath it.
 * Both pass the props they don't use themselves on to a TreeItem, then set the row, the name and
 * the open state after them. The search text travels as `needle` down to HighlightMatch. No state
 * is kept here, so what is open or deletable is up to the caller.
 */
import { Blocks, Bookmark, Component, Eye, ScrollText, Trash2 } from 'lucide-react';
import { Button, Icon, LongName, TreeItem, type TreeItemProps } from '../../kit/kit.ts';
import { HighlightMatch } from './highlight-match.tsx';
import type { ArtifactRow, LeafRow } from './library-lines.ts';

/**
 * The omitted props follow from `row` and `isOpen`, so a caller can't pass values that contradict
 * them.
 */
interface RowProps<Row> extends Omit<TreeItemProps, 'row' | 'name' | 'isSelected'> {
  row: Row;
  needle: string;
  isOpen: boolean;
}

interface ArtifactRowItemProps extends RowProps<ArtifactRow> {
  /**
   * Without it the row has neither the button nor the announced Delete key.
   */
  onDelete?: (() => void) | undefined;
}

const ARTIFACT_ICONS = { component: Component, recipe: Blocks };

export function ArtifactRowItem({ row, needle, isOpen, onDelete, ...rest }: ArtifactRowItemProps) {
  const { name, kind } = row.artifact;
  return (
    <TreeItem
      {...rest}
      row={row}
      name={name}
      aria-keyshortcuts={onDelete && 'Delete'}
      // Selected is what the stage shows of it, one of its leaves.
      aria-current={isOpen || undefined}
      className={`library-sidebar__row library-sidebar__row--artifact library-sidebar__row--${kind} ${isOpen ? 'library-sidebar__row--open' : ''}`.trim()}
    >
      <Icon icon={ARTIFACT_ICONS[kind]} size="small" className="library-sidebar__icon" />
      <span className="library-sidebar__name" title={name}>
        <LongName text={name} whole={needle}>
          {(piece) => <HighlightMatch text={piece} needle={needle} />}
        </LongName>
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
          onClick={(event) => {
            // Not a click on the row, which would open it.
            event.stopPropagation();
            onDelete();
          }}
        />
      )}
    </TreeItem>
  );
}

/**
 * Only the label of a story is marked. A search for "spec" leaves the leaf "Spec" plain, as it
 * gets an empty needle.
 */
export function LeafRowItem({ row, needle, isOpen, ...rest }: RowProps<LeafRow>) {
  const { label, view, storyId, isFixed } = row.leaf;
  // The order counts: a spec gets its scroll whether or not it has a story id, and a leaf with
  // neither gets the eye.
  const icon = view === 'spec' ? ScrollText : storyId ? Bookmark : Eye;
  return (
    <TreeItem
      {...rest}
      row={row}
      name={label}
      isSelected={isOpen}
      className={`library-sidebar__row library-sidebar__row--leaf ${view === 'spec' ? 'library-sidebar__row--spec' : ''}`.trim()}
      aria-current={isOpen ? 'page' : undefined}
      title={isFixed ? `${label} — a fixed layout: Controls don’t change it` : undefined}
    >
      <Icon icon={icon} size="small" className="library-sidebar__icon" />
      <span className="library-sidebar__name">
        <HighlightMatch text={label} needle={storyId ? needle : ''} />
      </span>
    </TreeItem>
  );
}
