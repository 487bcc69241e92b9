import './tree.css';
import { ChevronRight } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classNames } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';
import type { TreeRow } from './tree-keys.ts';

/** The height of every row and head, in pixels: long trees draw only what is in sight, and place it themselves. */
export const TREE_LINE = 28;

export interface TreeHeadProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: string;
  /** How many entries lie below. */
  count: number;
  isOpen: boolean;
}

/** Folds a whole tree, or a section of one. It stands beside the tree, which may hold nothing but its items. */
export function TreeHead({ label, count, isOpen, className, style, ...rest }: TreeHeadProps) {
  return (
    <button
      {...rest}
      type="button"
      className={classNames('tree-head', className)}
      style={{ height: TREE_LINE, ...style }}
      aria-expanded={isOpen}
    >
      <Icon icon={ChevronRight} size="small" />
      {label}
      <span className="tree-head__count">{count}</span>
    </button>
  );
}
TreeHead.displayName = 'TreeHead';

export interface TreeItemProps extends Omit<ComponentProps<'div'>, 'onToggle'> {
  row: TreeRow;
  name: string;
  isSelected?: boolean;
  /** The Tab key leads to it, as to one row of each tree. */
  isStop: boolean;
  /** Folds and unfolds what lies below; the keys do so through `useTreeKeys`. */
  onToggle?: () => void;
}

/** A row of a tree whose keys come from `useTreeKeys`. */
export function TreeItem({
  row,
  name,
  isSelected = false,
  isStop,
  onToggle,
  className,
  style,
  children,
  ...rest
}: TreeItemProps) {
  const { key, level, position, siblings, isExpanded } = row;
  return (
    <div
      // The row's content also has the name of the button that folds it.
      aria-label={name}
      {...rest}
      className={classNames('tree-item', className)}
      style={{ height: TREE_LINE, ...style }}
      role="treeitem"
      tabIndex={isStop ? 0 : -1}
      data-row={key}
      aria-level={level}
      aria-posinset={position}
      aria-setsize={siblings}
      aria-expanded={isExpanded}
      aria-selected={isSelected}
    >
      {isExpanded !== undefined && (
        <button
          type="button"
          className="tree-item__twist"
          tabIndex={-1}
          aria-label={`${isExpanded ? 'Collapse' : 'Expand'} ${name}`}
          onClick={(event) => {
            // It has nothing to do with choosing the row.
            event.stopPropagation();
            onToggle?.();
          }}
        >
          <Icon icon={ChevronRight} size="small" />
        </button>
      )}
      {children}
    </div>
  );
}
TreeItem.displayName = 'TreeItem';
