/*
 * Renders a heading whose tag and look are chosen apart: level picks the element, while size, tone
 * and align only go into its class, so an h3 can look like a hero. Heading.Accent hangs on the
 * component itself, so one import brings both.
 */
import './heading.css';
import type { ComponentProps } from 'react';
import { classNames, memberClass } from '../foundation/class-names.ts';

export interface HeadingProps extends ComponentProps<'h2'> {
  level?: 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6';
  /**
   * Doesn't follow the level: an h1 without a size is drawn as a 'section' too.
   */
  size?: 'display' | 'hero' | 'section' | 'subsection';
  tone?: 'default' | 'accent' | 'inverse';
  align?: 'start' | 'center';
}

export function Heading({
  level: Element = 'h2',
  size = 'section',
  tone = 'default',
  align = 'start',
  className,
  ...rest
}: HeadingProps) {
  return <Element {...rest} className={memberClass('heading', [size, tone, `align-${align}`], className)} />;
}
Heading.displayName = 'Heading';

/** A highlighted run inside a heading. */
function HeadingAccent({ className, ...rest }: ComponentProps<'span'>) {
  return <span {...rest} className={classNames('heading__accent', className)} />;
}
HeadingAccent.displayName = 'Heading.Accent';
Heading.Accent = HeadingAccent;
