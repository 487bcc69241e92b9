/*
 * Provides a container with a surface, a padding and an optional coloured top edge, plus four
 * small parts for its inside. Card draws the accent and the kicker itself and then its children as
 * they are; the parts hang on Card as properties, so callers compose header, body and footer as
 * children.
 */
import './card.css';
import type { ComponentProps, ElementType, ReactNode } from 'react';
import { classNames, memberClass } from '../foundation/class-names.ts';

export interface CardProps extends ComponentProps<'article'> {
  surface?: 'raised' | 'subtle' | 'inverted';
  padding?: 'compact' | 'default' | 'spacious';
  topAccent?: 'none' | 'primary' | 'secondary' | 'accent';
  /** A short line above the card's own content. */
  kicker?: ReactNode;
  as?: ElementType;
}

export function Card({
  surface = 'raised',
  padding = 'default',
  topAccent = 'none',
  kicker,
  as: Element = 'article',
  className,
  children,
  ...rest
}: CardProps) {
  const accented = topAccent !== 'none';
  // Raised, default and primary give raised, padding-default and accent-primary. With the accent
  // none, the last entry is false.
  const modifiers = [surface, `padding-${padding}`, accented && `accent-${topAccent}`];
  // The kicker is left out for null and undefined alone, so a 0 still gets its line.
  return (
    <Element {...rest} className={memberClass('card', modifiers, className)}>
      {accented && <span className="card__top-accent" aria-hidden="true" />}
      {kicker != null && <CardKicker>{kicker}</CardKicker>}
      {children}
    </Element>
  );
}
Card.displayName = 'Card';

/**
 * Serves both the kicker prop and direct use as Card.Kicker.
 */
function CardKicker({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('card__kicker', className)} />;
}
CardKicker.displayName = 'Card.Kicker';

function CardHeader({ className, ...rest }: ComponentProps<'header'>) {
  return <header {...rest} className={classNames('card__header', className)} />;
}
CardHeader.displayName = 'Card.Header';

function CardBody({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('card__body', className)} />;
}
CardBody.displayName = 'Card.Body';

function CardFooter({ className, ...rest }: ComponentProps<'footer'>) {
  return <footer {...rest} className={classNames('card__footer', className)} />;
}
CardFooter.displayName = 'Card.Footer';

Card.Kicker = CardKicker;
Card.Header = CardHeader;
Card.Body = CardBody;
Card.Footer = CardFooter;
