/*
 * Draws one entry of a list with two sibling buttons, one to choose it and an optional one to
 * remove it. As neither lies inside the other, a click on remove doesn't also choose. The entry
 * keeps no state and only reports clicks to its owner.
 */
import './component-selector-item.css';
import { X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';

/**
 * The native onSelect is about selected text and takes an event, so it is left out to make room
 * for the one below.
 */
export interface ComponentSelectorItemProps extends Omit<ComponentProps<'li'>, 'children' | 'onSelect'> {
  name: string;
  selected?: boolean;
  onSelect?: () => void;
  /**
   * Without it the remove button isn't drawn.
   */
  onRemove?: () => void;
  /** On, unless told otherwise. */
  inverted?: boolean;
  size?: 'sm' | 'md' | 'lg';
}

export function ComponentSelectorItem({
  name,
  selected = false,
  onSelect,
  onRemove,
  inverted = true,
  size = 'md',
  className,
  ...rest
}: ComponentSelectorItemProps) {
  return (
    <li
      {...rest}
      className={memberClass(
        'component-selector-item',
        [size, inverted && 'inverted', selected && 'selected'],
        className,
      )}
    >
      <button
        type="button"
        className="component-selector-item__choice"
        title={name}
        aria-current={selected || undefined}
        onClick={onSelect}
      >
        {name}
      </button>
      {onRemove && (
        <button
          type="button"
          className="component-selector-item__remove"
          aria-label={`Remove ${name}`}
          onClick={onRemove}
        >
          <Icon icon={X} size="medium" />
        </button>
      )}
    </li>
  );
}
ComponentSelectorItem.displayName = 'ComponentSelectorItem';
