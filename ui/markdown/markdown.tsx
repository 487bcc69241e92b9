import './markdown.css';
import DOMPurify from 'dompurify';
import { marked, type Token } from 'marked';
import { useMemo } from 'react';

const purifier = DOMPurify();

purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.tagName === 'A') {
    // Followed inside the window, a link would take the place of the studio.
    element.setAttribute('target', '_blank');
    element.setAttribute('rel', 'noreferrer');
  }
  if (element.tagName === 'INPUT') {
    // The box of a task list is all that Markdown knows.
    element.setAttribute('type', 'checkbox');
    element.setAttribute('disabled', '');
  }
});

/** A text may neither cover nor restyle the screen around it. */
const FROM_ANYWHERE = { FORBID_TAGS: ['style', 'form'], FORBID_ATTR: ['style'] };

/** What Markdown itself produces, less its pictures: nothing here loads before it is clicked. */
const WORDS_ONLY = {
  ALLOWED_TAGS: [
    ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'br', 'hr', 'blockquote', 'pre', 'code', 'ul', 'ol', 'li', 'input'],
    ...['a', 'strong', 'em', 'del', 'table', 'thead', 'tbody', 'tr', 'th', 'td', '#text'],
  ],
  ALLOWED_ATTR: ['href', 'title', 'align', 'start', 'checked', 'disabled', 'type'],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
};

export interface MarkdownOptions {
  /** For one line that stands in a sentence or a row: no paragraph around it. */
  isInline?: boolean;
  /** For a writer who knows what must not leave the project: the address of a picture could carry it away, unasked. */
  wordsOnly?: boolean;
}

/** Safe HTML of a Markdown text from anywhere: GitHub's flavour, each line break kept. */
export function markdownToHtml(text: string, { isInline, wordsOnly }: MarkdownOptions = {}): string {
  const render = isInline ? marked.parseInline : marked.parse;
  const html = render(text, { async: false, gfm: true, breaks: true, walkTokens: wordsOnly ? linkPicture : null });
  return purifier.sanitize(html, wordsOnly ? WORDS_ONLY : FROM_ANYWHERE);
}

function linkPicture(token: Token): void {
  if (token.type !== 'image') return;
  const text = token.text || token.href;
  Object.assign(token, { type: 'link', tokens: [{ type: 'text', raw: text, text }] });
}

export interface MarkdownProps extends Pick<MarkdownOptions, 'wordsOnly'> {
  text: string;
  className?: string;
}

export function Markdown({ text, className, wordsOnly = false }: MarkdownProps) {
  const html = useMemo(() => markdownToHtml(text, { wordsOnly }), [text, wordsOnly]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
  return <div className={`markdown ${className ?? ''}`.trim()} dangerouslySetInnerHTML={{ __html: html }} />;
}
