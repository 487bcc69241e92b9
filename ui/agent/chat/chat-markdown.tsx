import { useMemo } from 'react';
import { markdownToHtml } from '../../markdown/markdown.tsx';

/** A message as HTML. What came from a model must load nothing by itself: it knows the project. */
export function renderChatMarkdown(text: string): string {
  return markdownToHtml(text, { wordsOnly: true, isInline: !/\n|```|- /.test(text) });
}

export function ChatMarkdown({ text }: { text: string }) {
  const html = useMemo(() => renderChatMarkdown(text), [text]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
  return <div className="agent-chat__markdown" dangerouslySetInnerHTML={{ __html: html }} />;
}
