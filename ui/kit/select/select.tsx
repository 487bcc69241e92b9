import './select.css';
import { ChevronDown } from 'lucide-react';
import type { ComponentProps, KeyboardEvent } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { isInvalid } from '../foundation/invalid.ts';
import { Icon } from '../icon/icon.tsx';

export interface SelectProps extends Omit<ComponentProps<'select'>, 'size' | 'multiple'> {
  size?: 'compact' | 'small' | 'medium' | 'large';
  inverted?: boolean;
  invalid?: boolean;
  /** Shows first and can't be chosen again. */
  placeholder?: string;
}

export function Select({
  size = 'medium',
  inverted = false,
  invalid,
  disabled = false,
  placeholder,
  value,
  defaultValue,
  onKeyDown,
  className,
  children,
  ...rest
}: SelectProps) {
  const wrong = isInvalid(invalid, rest['aria-invalid']);
  const initial = defaultValue ?? (placeholder === undefined ? undefined : '');
  return (
    <span
      className={memberClass(
        'select',
        [size, inverted && 'inverted', wrong && 'invalid', disabled && 'disabled'],
        className,
      )}
    >
      <select
        {...rest}
        {...(value === undefined ? { defaultValue: initial } : { value })}
        className="select__control"
        disabled={disabled}
        aria-invalid={wrong || undefined}
        onKeyDown={chainHandlers(onKeyDown, keepEscape)}
      >
        {placeholder !== undefined && (
          <option value="" disabled>
            {placeholder}
          </option>
        )}
        {children}
      </select>
      <Icon className="select__indicator" icon={ChevronDown} size={size === 'compact' ? 'small' : size} />
    </span>
  );
}
Select.displayName = 'Select';

/** An Escape that closes the list is not meant for the dialog or the panel around it. */
function keepEscape(event: KeyboardEvent<HTMLSelectElement>) {
  // Within `:is`, browsers pass over what they don't know; those keep the keys of an open list to themselves.
  if (event.key === 'Escape' && event.currentTarget.matches(':is(:open)')) event.stopPropagation();
}
