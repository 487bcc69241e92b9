import './job-log.css';
import { memo } from 'react';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { formatJobEvent } from './log/format-job-event.ts';

export interface JobLogProps {
  events: readonly PlatformJobEvent[];
  /** Stands there until the first line comes. */
  waiting: string;
}

/** What a set-up job has reported, a line each. Stays at its newest line until someone scrolls up. */
export function JobLog({ events, waiting }: JobLogProps) {
  const lines = events.map(formatJobEvent).filter(Boolean);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
    <pre className="job-log" tabIndex={0}>
      <code>{lines.length > 0 ? inBlocks(lines) : waiting}</code>
    </pre>
  );
}

const LINES_PER_BLOCK = 200;

/** The browser lays out only the block that a new line belongs to, however long the log has become. */
function inBlocks(lines: string[]) {
  const count = Math.ceil(lines.length / LINES_PER_BLOCK);
  return Array.from({ length: count }, (_, index) => {
    const text = lines.slice(index * LINES_PER_BLOCK, (index + 1) * LINES_PER_BLOCK).join('\n');
    // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever added at the end
    return <Block key={index} text={index < count - 1 ? `${text}\n` : text} />;
  });
}

const Block = memo(({ text }: { text: string }) => <span className="job-log__lines">{text}</span>);
