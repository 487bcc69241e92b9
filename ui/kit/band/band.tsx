/*
 * Wraps its children in a content element inside a root whose tag the caller may choose, a div by
 * default. Inversion adds both a class modifier and a decorative accent that stands before the
 * content.
 */
import './band.css';
import type { ComponentProps, ElementType } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface BandProps extends ComponentProps<'div'> {
  color?: 'neutral' | 'primary' | 'secondary' | 'accent';
  inverted?: boolean;
  as?: ElementType;
}

export function Band({
  color = 'neutral',
  inverted = false,
  as: Element = 'div',
  className,
  children,
  ...rest
}: BandProps) {
  return (
    <Element {...rest} className={memberClass('band', [color, inverted && 'inverted'], className)}>
      {inverted && <span className="band__accent" aria-hidden="true" />}
      <div className="band__content">{children}</div>
    </Element>
  );
}
Band.displayName = 'Band';
