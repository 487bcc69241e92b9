import { useMemo, useState } from 'react';
import { Button } from '../../kit/kit.ts';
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

/**
 * What went out in the designer's name. The studio words many requests itself, with all that the model has to know: their
 * beginning says what they are about.
 */
export function SentMessage({ text }: { text: string }) {
  const [isWhole, setIsWhole] = useState(false);
  const beginning = beginningOf(text);
  if (beginning === text) return <ChatMarkdown text={text} />;
  return (
    <>
      <ChatMarkdown text={isWhole ? text : `${beginning} …`} />
      <Button variant="ghost" size="small" aria-expanded={isWhole} onClick={() => setIsWhole(!isWhole)}>
        {isWhole ? 'Show less' : 'Show all'}
      </Button>
    </>
  );
}

const MOST_LINES = 8;
const MOST_CHARACTERS = 500;

function beginningOf(text: string): string {
  const lines = text.split('\n').slice(0, MOST_LINES).join('\n');
  return lines.length > MOST_CHARACTERS ? lines.slice(0, lines.lastIndexOf(' ', MOST_CHARACTERS)) : lines;
}
