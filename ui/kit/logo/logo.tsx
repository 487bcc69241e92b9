import './logo.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { artwork } from './artwork.ts';

export interface LogoProps extends Omit<ComponentProps<'span'>, 'children'> {
  mark?: 'wordmark' | 'icon';
  surface?: 'light' | 'dark';
  /** The wordmark has no monochrome form and stays in full colour. */
  treatment?: 'full-color' | 'monochrome';
  /** An empty label makes the logo decorative, for links that carry a name of their own. */
  'aria-label'?: string;
}

export function Logo({
  mark = 'wordmark',
  surface = 'light',
  treatment = 'full-color',
  'aria-label': label = 'Corvalen',
  className,
  ...rest
}: LogoProps) {
  const wordmark = mark === 'wordmark';
  const shown = wordmark ? 'full-color' : treatment;
  const drawings = wordmark ? artwork.wordmark : artwork.icon[shown];
  return (
    <span {...rest} className={memberClass('logo', [mark, surface, shown], className)}>
      <img className="logo__artwork" src={drawings[surface]} alt={label} draggable={false} />
    </span>
  );
}
Logo.displayName = 'Logo';
