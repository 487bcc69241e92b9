/*
 * Renders an article with optional media, a heading, text and a footer. Card turns its props into
 * class names and picks the footer content: the caller's own, or else a call to action, which
 * CallToAction renders as a link or a Button. The card's size is handed on to that action, so both
 * change together.
 */
import { forwardRef, type HTMLAttributes, type MouseEventHandler, type ReactNode } from 'react';
import { Button } from '../Button/Button';
import './Card.css';

export interface CardProps extends Omit<HTMLAttributes<HTMLElement>, 'children'> {
  variant?: 'default' | 'elevated' | 'outlined' | undefined;
  size?: 'sm' | 'md' | 'lg' | undefined;
  /** The media's proportions; "none" leaves them to the media. */
  aspectRatio?: '16/9' | '4/3' | '1/1' | 'none' | undefined;
  /** An image or a video. */
  media?: ReactNode;
  /** A small label above the title. */
  kicker?: string | undefined;
  /**
   * Taken out of the props by Card, so it becomes the heading and never the article's title
   * attribute, which browsers show as a tooltip.
   */
  title: string;
  body?: string | undefined;
  /** Makes the title a link. */
  href?: string | undefined;
  /** A link when it has an address, else a button. */
  cta?:
    | {
        text: string;
        onClick?: MouseEventHandler<HTMLElement> | undefined;
        href?: string | undefined;
        variant?: 'primary' | 'secondary' | 'danger' | 'ghost' | undefined;
      }
    | undefined;
  /** Takes the place of the call to action. */
  footer?: ReactNode;
}

export const Card = forwardRef<HTMLElement, CardProps>(
  (
    {
      variant = 'default',
      size = 'md',
      aspectRatio = '16/9',
      media,
      kicker,
      title,
      body,
      href,
      cta,
      footer,
      className,
      ...rest
    },
    ref,
  ) => {
    const classes = ['card', `card--${variant}`, `card--${size}`, className];
    // A slash is awkward in a CSS class name, so "16/9" becomes "card__media--16-9". With "none"
    // only "card__media" remains.
    const mediaClasses = ['card__media', aspectRatio !== 'none' && `card__media--${aspectRatio.replace('/', '-')}`];
    // Only a null or undefined footer falls back to the call to action. Passing false suppresses
    // both, and the footer element with them.
    const action = footer ?? (cta && <CallToAction {...cta} size={size} />);
    return (
      <article {...rest} ref={ref} className={classes.filter(Boolean).join(' ')}>
        {media && <div className={mediaClasses.filter(Boolean).join(' ')}>{media}</div>}
        <div className="card__content">
          {kicker && <span className="card__kicker">{kicker}</span>}
          <h3 className="card__title">
            {href ? (
              <a className="card__title-link" href={href}>
                {title}
              </a>
            ) : (
              title
            )}
          </h3>
          {body && <p className="card__body">{body}</p>}
        </div>
        {action && <div className="card__footer">{action}</div>}
      </article>
    );
  },
);

Card.displayName = 'Card';

function CallToAction({
  text,
  onClick,
  href,
  variant = 'primary',
  size,
}: NonNullable<CardProps['cta']> & Pick<CardProps, 'size'>) {
  // An empty address counts as none and gives a button. The link repeats Button's class names by
  // hand, so a change to Button's naming must be made here too. Card always supplies a size, "md"
  // by default, which keeps "button--undefined" from appearing.
  if (href) {
    return (
      <a
        className={`button button--${variant} button--${size}`}
        href={href}
        onClick={onClick}
        style={{ textDecoration: 'none' }}
      >
        {text}
      </a>
    );
  }
  return (
    <Button variant={variant} size={size} onClick={onClick}>
      {text}
    </Button>
  );
}
