import './long-name.css';
import type { ReactNode } from 'react';
import { classNames } from '../foundation/class-names.ts';

export interface LongNameProps {
  text: string;
  /** Isn't cut through, such as what was searched for. */
  whole?: string;
  /** Draws a piece of the text. */
  children?: (piece: string) => ReactNode;
  className?: string;
}

/** What fits into a narrow place anyway. */
const SHORT = 16;
const END = 9;

/** A name that loses its middle where it has no room: variants of one thing differ at their ends. */
export function LongName({ text, whole = '', children = (piece) => piece, className }: LongNameProps) {
  if (text.length <= SHORT) return <span className={classNames('long-name__begin', className)}>{children(text)}</span>;
  const place = whole ? text.toLowerCase().indexOf(whole.toLowerCase()) : -1;
  const end = text.length - END;
  const cut = place !== -1 && place < end && place + whole.length > end ? place + whole.length : end;
  return (
    <span className={classNames('long-name', className)}>
      <span className="long-name__begin">{children(text.slice(0, cut))}</span>
      <span>{children(text.slice(cut))}</span>
    </span>
  );
}
LongName.displayName = 'LongName';
