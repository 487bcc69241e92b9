import { memo, useEffect, useState } from 'react';
import { markdownToHtml } from '../../markdown/markdown.tsx';
import { agentRun } from '../run.ts';

/** What the model says while it says it. */
export function RunningAnswer() {
  return (
    <div className="said-text" aria-busy="true">
      {splitAnswer(useAnswer()).map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the text only grows at its end
        <Part key={index} text={part} />
      ))}
    </div>
  );
}

/** Comes in many small pieces; more than one a frame would only be drawn for nobody. */
function useAnswer(): string {
  const [answer, setAnswer] = useState(() => agentRun.get().answer);
  useEffect(() => {
    let frame = 0;
    const show = () => {
      frame = 0;
      setAnswer(agentRun.get().answer);
    };
    const unsubscribe = agentRun.subscribe(() => {
      frame ||= requestAnimationFrame(show);
    });
    return () => {
      unsubscribe();
      cancelAnimationFrame(frame);
    };
  }, []);
  return answer;
}

/** Drawn again only while it is the last one: laying out a long text for every word would take longer than the words do. */
const Part = memo(function Part({ text }: { text: string }) {
  const html = markdownToHtml(text, { wordsOnly: true });
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
  return <div dangerouslySetInnerHTML={{ __html: html }} />;
});

/** The text in parts that Markdown reads by themselves: cut before a paragraph, never inside a list or a block of code. */
function splitAnswer(text: string): string[] {
  const parts = [''];
  let isCode = false;
  let isNew = false;
  for (const line of text.split(/(?<=\n)/)) {
    if (isNew && !isCode && /^[^\s\d*+-]/.test(line)) parts.push('');
    if (/^\s*(```|~~~)/.test(line)) isCode = !isCode;
    isNew = line.trim() === '';
    parts[parts.length - 1] += line;
  }
  return parts;
}
