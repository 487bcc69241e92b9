import './platform-job-log.css';
import { memo } from 'react';
import type { FollowedJob } from '../flows/platform-job.ts';
import { formatJobEvent } from './format-job-event.ts';

export function PlatformJobLog({ job: { platformId, status, events } }: { job: FollowedJob }) {
  const lines = events.map(formatJobEvent).filter(Boolean);
  return (
    <section className="platform-job" aria-label="Platform setup">
      <header className="platform-job__header">
        <h2 className="platform-job__title">Platform setup: {platformId}</h2>
        <span className={`platform-job__status platform-job__status--${status}`}>{status}</span>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
      <pre className="platform-job__log" tabIndex={0}>
        <code>{lines.length > 0 ? inBlocks(lines) : 'Waiting for output...'}</code>
      </pre>
    </section>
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

const Block = memo(({ text }: { text: string }) => <span className="platform-job__lines">{text}</span>);
