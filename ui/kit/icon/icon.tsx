import './icon.css';
import type { LucideIcon, LucideProps } from 'lucide-react';
import { memberClass } from '../foundation/class-names.ts';

/** An icon of the icon set: it takes a class, a stroke width, ARIA attributes and a ref. */
export type IconComponent = LucideIcon;

export interface IconProps extends Omit<LucideProps, 'size'> {
  icon: IconComponent;
  size?: 'small' | 'medium' | 'large';
  tone?: 'inherit' | 'muted' | 'primary' | 'success' | 'warning' | 'error' | 'info';
}

export function Icon({
  icon: Glyph,
  size = 'medium',
  tone = 'inherit',
  strokeWidth = 2,
  className,
  role,
  ...rest
}: IconProps) {
  const label = rest['aria-label'];
  return (
    <Glyph
      {...rest}
      className={memberClass('icon', [size, tone], className)}
      strokeWidth={strokeWidth}
      role={label ? (role ?? 'img') : undefined}
      aria-hidden={label ? undefined : true}
    />
  );
}
Icon.displayName = 'Icon';
