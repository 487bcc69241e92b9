import { useEffect, useState } from 'react';
import { bringIntoView } from '../../kit/kit.ts';
import { fetchDiff } from '../git-state.ts';

/** More than anybody reads here, and less than would hold up the window. */
const MAX_LINES = 2000;

export function CommitDiff({ sha }: { sha: string }) {
  const [diff, setDiff] = useState<string | null>(null);
  useEffect(() => {
    let isWanted = true;
    const take = (text: string) => {
      if (isWanted) setDiff(text);
    };
    fetchDiff(sha).then(take, (reason: Error) => take(reason.message));
    return () => {
      isWanted = false;
    };
  }, [sha]);
  if (diff === null) return <p className="git-panel__text">Reading…</p>;
  if (diff === '') return <p className="git-panel__text">No diff available.</p>;
  const lines = diff.split('\n', MAX_LINES);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it
    <pre ref={bringIntoView} className="git-panel__diff" tabIndex={0}>
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change
        <span key={index} className={lookOf(line)}>
          {line}
          {'\n'}
        </span>
      ))}
      {lines.length === MAX_LINES && '…'}
    </pre>
  );
}

function lookOf(line: string): string | undefined {
  if (/^(diff|index|---|\+\+\+|@@) /.test(line)) return 'git-panel__diff-head';
  if (line.startsWith('+')) return 'git-panel__diff-added';
  return line.startsWith('-') ? 'git-panel__diff-removed' : undefined;
}
