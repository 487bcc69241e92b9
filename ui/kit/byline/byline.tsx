/*
 * Shows who wrote something, with an optional avatar and a line of dates and reading time. The
 * parts of that line are first gathered into a list without gaps, and the markup then puts a dot
 * between neighbours and leaves the paragraph out when nothing remains.
 */
import './byline.css';
import { type ComponentProps, Fragment, type ReactNode } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { memberClass } from '../foundation/class-names.ts';

export interface BylineProps extends Omit<ComponentProps<'div'>, 'children'> {
  authorName: string;
  authorHref?: string;
  avatarSrc?: string;
  avatarAlt?: string;
  /** For machines; a date shows only together with its label. */
  publishedDate?: string;
  publishedLabel?: ReactNode;
  /**
   * Needs updatedLabel beside it, and the word "Updated" is put before that label, so the label
   * should not contain it.
   */
  updatedDate?: string;
  updatedLabel?: ReactNode;
  readingTime?: ReactNode;
  inverted?: boolean;
}

export function Byline({
  authorName,
  authorHref,
  avatarSrc,
  avatarAlt = '',
  publishedDate,
  publishedLabel,
  updatedDate,
  updatedLabel,
  readingTime,
  inverted = false,
  className,
  ...rest
}: BylineProps) {
  // Missing parts are filtered out before the dots are placed. With a published date and a reading
  // time but no update, two items remain and one dot stands between them; a lone reading time gets
  // none.
  const metadata = [
    publishedDate && publishedLabel && <time dateTime={publishedDate}>{publishedLabel}</time>,
    updatedDate && updatedLabel && <time dateTime={updatedDate}>Updated {updatedLabel}</time>,
    readingTime && <span>{readingTime}</span>,
  ].filter(Boolean);
  // The name is a link when authorHref is given and plain text otherwise; the avatar needs
  // avatarSrc.
  return (
    <div {...rest} className={memberClass('byline', [inverted && 'inverted'], className)}>
      {avatarSrc && <Avatar size="medium" src={avatarSrc} alt={avatarAlt} name={authorName} inverted={inverted} />}
      <div className="byline__text">
        <p className="byline__author">
          By{' '}
          {authorHref ? (
            <a className="byline__name" href={authorHref}>
              {authorName}
            </a>
          ) : (
            <span className="byline__name">{authorName}</span>
          )}
        </p>
        {metadata.length > 0 && (
          <p className="byline__metadata">
            {metadata.map((item, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the items keep their order.
              <Fragment key={index}>
                {index > 0 && <span aria-hidden="true">·</span>}
                {item}
              </Fragment>
            ))}
          </p>
        )}
      </div>
    </div>
  );
}
Byline.displayName = 'Byline';
