/*
 * Draws table rows and cells as native elements whose states and alignment become class names, and
 * passes other props on to the element.
 */
import './table.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface TableRowProps extends ComponentProps<'tr'> {
  selected?: boolean;
  muted?: boolean;
}

/**
 * Left out, not false, when unselected: `aria-selected="false"` would present the row as one that
 * can be selected.
 */
export function TableRow({ selected = false, muted = false, className, ...rest }: TableRowProps) {
  return (
    <tr
      {...rest}
      className={memberClass('table-row', [selected && 'selected', muted && 'muted'], className)}
      aria-selected={selected || undefined}
    />
  );
}
TableRow.displayName = 'TableRow';

export interface TableCellProps extends Omit<ComponentProps<'td'>, 'align'> {
  as?: 'td' | 'th';
  align?: 'start' | 'center' | 'end';
}

/**
 * `align` is taken out of the props and becomes a class, so it doesn't reach the element as the
 * old HTML attribute.
 */
export function TableCell({ as: Element = 'td', align = 'start', className, ...rest }: TableCellProps) {
  return <Element {...rest} className={memberClass('table-cell', [align, Element === 'th' && 'header'], className)} />;
}
TableCell.displayName = 'TableCell';
