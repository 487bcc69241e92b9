import './rail.css';
import { type ComponentProps, type ReactNode, useCallback } from 'react';
import { Button, type ButtonProps, Icon, type IconComponent } from '../kit/kit.ts';
import { railKeyNavigation } from './rails/rail-keys.ts';

interface RailProps extends ComponentProps<'div'> {
  /** Hears of the element once it is in the page. */
  onElement?: (element: HTMLElement | null) => void;
}

/** A column of icon buttons at one side of the studio. */
export function Rail({ onElement, className, ...rest }: RailProps) {
  const attach = useCallback(
    (rail: HTMLDivElement) => {
      // Not through React: what other components render into the rail doesn't send its events this way.
      rail.addEventListener('keydown', railKeyNavigation);
      onElement?.(rail);
      return () => {
        rail.removeEventListener('keydown', railKeyNavigation);
        onElement?.(null);
      };
    },
    [onElement],
  );
  return (
    <div {...rest} ref={attach} role="toolbar" aria-orientation="vertical" className={`studio-rail ${className}`} />
  );
}

export interface RailButtonProps extends Omit<ButtonProps, 'variant' | 'size' | 'leadingIcon'> {
  icon: IconComponent;
  pressed?: boolean;
  /** Lies over the icon. */
  children?: ReactNode;
}

/** A tool in the tool rail, or a panel's tab. */
export function RailButton({ icon, pressed, className = '', children, ...rest }: RailButtonProps) {
  return (
    <Button
      {...rest}
      variant="ghost"
      size="small"
      className={`studio-rail__button ${className}`.trim()}
      aria-pressed={pressed}
      leadingIcon={<Icon icon={icon} strokeWidth={1.75} />}
      trailingIcon={children}
    />
  );
}

export function RailSeparator() {
  return <hr className="studio-rail__separator" />;
}
