import './said-text.css';
import { useDeferredValue, useMemo, useState } from 'react';
import { ownWords } from '../../common/agent/own-words.ts';
import { Button } from '../kit/kit.ts';
import { markdownToHtml } from '../markdown/markdown.tsx';

/** A message as HTML. What came from a model must load nothing by itself: it knows the project. */
export function renderChatMarkdown(text: string): string {
  return markdownToHtml(text, { wordsOnly: true, isInline: !/\n|```|- /.test(text) });
}

interface MessageProps {
  text: string;
  /** Far above what is on the screen at first: its turn comes once the rest is there. */
  isDistant?: boolean;
}

export function ChatMarkdown({ text, isDistant = false }: MessageProps) {
  const shown = useDeferredValue(text, isDistant ? '' : text);
  const html = useMemo(() => renderChatMarkdown(shown), [shown]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
  return <div className="said-text" dangerouslySetInnerHTML={{ __html: html }} />;
}

/** What went out in the designer's name. The studio words long requests itself, whose beginning says what they are about. */
export function SentMessage({ text, isDistant = false }: MessageProps) {
  const [isWhole, setIsWhole] = useState(false);
  // What the studio adds is written for the agent.
  const words = ownWords(text);
  const beginning = beginningOf(words);
  if (beginning === words) return <ChatMarkdown text={words} isDistant={isDistant} />;
  return (
    <>
      <ChatMarkdown text={isWhole ? words : `${beginning.trimEnd()} …`} />
      <Button
        className="said-text__more"
        variant="ghost"
        size="small"
        aria-expanded={isWhole}
        onClick={() => setIsWhole(!isWhole)}
      >
        {isWhole ? 'Show less' : 'Show all'}
      </Button>
    </>
  );
}

const MOST_LINES = 8;
const MOST_CHARACTERS = 300;

function beginningOf(words: string): string {
  const lines = words.split('\n').slice(0, MOST_LINES).join('\n');
  if (lines.length <= MOST_CHARACTERS) return lines;
  // The designer's own words may stand in the line that is cut.
  const end = lines.indexOf('\n', MOST_CHARACTERS);
  const isNear = end !== -1 && end < 2 * MOST_CHARACTERS;
  return lines.slice(0, isNear ? end : lines.lastIndexOf(' ', MOST_CHARACTERS));
}
