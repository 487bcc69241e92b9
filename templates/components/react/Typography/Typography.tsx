import { type AllHTMLAttributes, type ElementType, forwardRef } from 'react';
import './Typography.css';

export type TypographyVariant =
  'display' | 'heading' | 'title' | 'heading-sm' | 'body-lg' | 'body' | 'body-sm' | 'caption' | 'label' | 'code';

/** With the attributes of whatever element it becomes, such as a label's `htmlFor`. */
export interface TypographyProps extends Omit<AllHTMLAttributes<HTMLElement>, 'as' | 'color'> {
  variant?: TypographyVariant | undefined;
  /** What to render when the look and the meaning differ, such as a heading's look on a paragraph. */
  as?: ElementType | undefined;
  color?: 'default' | 'muted' | undefined;
}

const DEFAULT_ELEMENTS: Record<TypographyVariant, ElementType> = {
  display: 'h1',
  heading: 'h2',
  title: 'h3',
  'heading-sm': 'h4',
  'body-lg': 'p',
  body: 'p',
  'body-sm': 'p',
  caption: 'span',
  label: 'span',
  code: 'code',
};

export const Typography = forwardRef<HTMLElement, TypographyProps>(
  ({ variant = 'body', as, color = 'default', className, ...rest }, ref) => {
    const Element = as || DEFAULT_ELEMENTS[variant];
    const classes = ['typography', `typography--${variant}`, `typography--${color}`, className];
    return <Element {...rest} ref={ref} className={classes.filter(Boolean).join(' ')} />;
  },
);

Typography.displayName = 'Typography';
