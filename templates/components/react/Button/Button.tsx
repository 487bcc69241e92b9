/*
 * Renders a native button whose look is chosen by class names built from the props, with optional
 * icons around the content. The type defaults to "button" because HTML's own default would submit
 * a surrounding form.
 */
import { type ButtonHTMLAttributes, Children, forwardRef, type ReactNode } from 'react';
import './Button.css';

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: 'primary' | 'secondary' | 'danger' | 'ghost' | undefined;
  size?: 'sm' | 'md' | 'lg' | undefined;
  /** Pill corners. */
  rounded?: boolean | undefined;
  /** As wide as the container. */
  fullWidth?: boolean | undefined;
  leftIcon?: ReactNode;
  rightIcon?: ReactNode;
}

export const Button = forwardRef<HTMLButtonElement, ButtonProps>(
  (
    {
      variant = 'primary',
      size = 'md',
      rounded = false,
      fullWidth = false,
      type = 'button',
      leftIcon,
      rightIcon,
      className,
      children,
      ...rest
    },
    ref,
  ) => {
    // Falsy entries are filtered out below, so a plain Button gets "button button--primary
    // button--md".
    const classes = [
      'button',
      `button--${variant}`,
      `button--${size}`,
      rounded && 'button--rounded',
      fullWidth && 'button--full-width',
      className,
    ];
    // The rest comes first so that it can't replace the computed attributes. Children.toArray
    // drops null and booleans, so an icon-only button gets no empty content span.
    return (
      <button {...rest} ref={ref} type={type} className={classes.filter(Boolean).join(' ')}>
        {leftIcon && <span className="button__icon button__icon--left">{leftIcon}</span>}
        {Children.toArray(children).length > 0 && <span className="button__content">{children}</span>}
        {rightIcon && <span className="button__icon button__icon--right">{rightIcon}</span>}
      </button>
    );
  },
);

Button.displayName = 'Button';
