/*
 * Renders a figure with an optional avatar, a decorative quotation mark, the quote and its
 * attribution. The citation address goes to two places: the cite attribute of the quote, which
 * browsers do not show, and a visible link that AttributionLine places in the caption.
 */
import './blockquote.css';
import type { ComponentProps } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { memberClass } from '../foundation/class-names.ts';

/**
 * Shared by the public props and AttributionLine, so both take the same three values.
 */
interface Attribution {
  authorName: string;
  authorRole?: string;
  citationHref?: string;
}

export interface BlockquoteProps extends ComponentProps<'figure'>, Attribution {
  avatarSrc?: string;
  /**
   * Empty by default, since the caption already names the author.
   */
  avatarAlt?: string;
  inverted?: boolean;
}

export function Blockquote({
  authorName,
  authorRole,
  citationHref,
  avatarSrc,
  avatarAlt = '',
  inverted = false,
  className,
  children,
  ...rest
}: BlockquoteProps) {
  // The avatar depends on avatarSrc alone: without a source none is drawn, not even one made from
  // the name.
  return (
    <figure {...rest} className={memberClass('blockquote', [inverted && 'inverted'], className)}>
      {avatarSrc && (
        <Avatar
          className="blockquote__avatar"
          size="extra-large"
          src={avatarSrc}
          alt={avatarAlt}
          name={authorName}
          inverted={inverted}
        />
      )}
      <div className="blockquote__content">
        <span className="blockquote__mark" aria-hidden="true">
          “
        </span>
        <blockquote className="blockquote__quote" cite={citationHref}>
          {children}
        </blockquote>
        <figcaption className="blockquote__attribution">
          <AttributionLine authorName={authorName} authorRole={authorRole} citationHref={citationHref} />
        </figcaption>
      </div>
    </figure>
  );
}
Blockquote.displayName = 'Blockquote';

/** The link stands on the role, or on the name when there is no role. */
function AttributionLine({ authorName, authorRole, citationHref }: Attribution) {
  const citation = (text: string) => (
    <a className="blockquote__citation" href={citationHref}>
      {text}
    </a>
  );
  // With an address but no role, the name itself is the link and nothing follows it. With both,
  // the name is plain text and the role after the dash is the link; without an address neither is.
  // An empty role counts as none.
  if (!authorRole && citationHref) return citation(authorName);
  return (
    <>
      <span className="blockquote__author">{authorName}</span>
      {authorRole && (
        <>
          <span className="blockquote__separator" aria-hidden="true">
            —
          </span>
          {citationHref ? citation(authorRole) : <span className="blockquote__role">{authorRole}</span>}
        </>
      )}
    </>
  );
}
