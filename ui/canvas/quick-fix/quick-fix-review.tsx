/*
 * Lists what a fix changed, one foldable block of diff rows per file, with buttons to keep the
 * result or to revert it. The reverting itself is the caller's: `onRevert` starts it, and its
 * progress and failure come back as `reverting` and `revertError`. A failed attempt can therefore
 * show its reason above the same rows and be tried again. The only state held here is whether each
 * file is folded.
 */
import './quick-fix.css';
import './quick-fix-review.css';
import { ChevronDown, ChevronRight, Sparkle } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { counted } from '../../../common/text/counted.ts';
import type { DiffRow, SkippedRows } from '../../../common/text/diff-lines.ts';
import { useAgentRunning } from '../../agent/run.ts';
import { Button, Icon } from '../../kit/kit.ts';
import type { CanvasNote } from '../frame/notes.ts';
import type { QuickFixFileChange } from './component-changes.ts';

interface QuickFixReviewProps {
  note: CanvasNote;
  /**
   * Their labels serve as React keys, so no two changes may share one.
   */
  changes: QuickFixFileChange[];
  reverting: boolean;
  revertError: string | null;
  onKeep: () => void;
  onRevert: () => void;
}

/** What a quick fix did to the files, line by line, and the way back. */
export function QuickFixReview({ note, changes, reverting, revertError, onKeep, onRevert }: QuickFixReviewProps) {
  const isAgentRunning = useAgentRunning();
  // `tabIndex={-1}` lets a script focus the section without making it a tab stop. The next Tab
  // then goes to the first enabled button in it.
  const section = useRef<HTMLElement>(null);
  // The button that opened it is gone.
  useEffect(() => section.current?.focus(), []);
  const request = note.text.trim();
  // Reverting leaves created files in place, so with nothing but new files there is nothing to put
  // back. One changed file among them is enough to enable the button.
  const isAllNew = changes.every(({ isNew }) => isNew);
  // Keep is disabled during a revert because closing drops the run: the writes would go on, but
  // `revert` shows an error only while its run is still the current one.
  return (
    <section ref={section} tabIndex={-1} className="quick-fix-review" aria-label="Changes made by the quick fix">
      <header className="quick-fix-review__head">
        <Icon icon={Sparkle} size="small" className="quick-fix__mark" />
        <div className="quick-fix-review__title">
          <strong>Review the quick fix</strong>
          <span title={request}>“{request}”</span>
        </div>
        <Button
          variant="tertiary"
          size="small"
          loading={reverting}
          disabled={isAgentRunning || isAllNew}
          title={titleOfRevert(isAgentRunning, isAllNew)}
          onClick={onRevert}
        >
          Revert
        </Button>
        <Button size="small" disabled={reverting} onClick={onKeep}>
          Keep
        </Button>
      </header>
      {revertError && (
        <p className="quick-fix-review__error" role="alert">
          {revertError}
        </p>
      )}
      <div className="quick-fix-review__files">
        {changes.map((change) => (
          <FileChange key={change.label} change={change} />
        ))}
      </div>
    </section>
  );
}
QuickFixReview.displayName = 'QuickFixReview';

/**
 * Both reasons can hold at once. The running agent is named first, since that one passes by
 * itself.
 */
function titleOfRevert(isAgentRunning: boolean, isAllNew: boolean): string {
  if (isAgentRunning) return 'The agent is already working';
  return isAllNew ? 'The fix only added files. Delete them to be rid of it' : 'Put the files back as they were';
}

function FileChange({ change: { label, added, removed, rows } }: { change: QuickFixFileChange }) {
  // Each file folds on its own, and all are open again when the review is mounted anew.
  const [isOpen, setIsOpen] = useState(true);
  return (
    <div className="quick-fix-file">
      <button type="button" className="quick-fix-file__head" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="small" />
        <code>{label}</code>
        <span className="quick-fix-file__added">+{added}</span>
        <span className="quick-fix-file__removed">−{removed}</span>
      </button>
      {isOpen && (
        <pre className="quick-fix-file__rows">
          {rows.map((row, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a change stay as they are.
            <span key={place} className={`quick-fix-file__row quick-fix-file__row--${row.kind}`}>
              {textOf(row)}
            </span>
          ))}
        </pre>
      )}
    </div>
  );
}

/**
 * The mark for removed rows is a true minus sign, not a hyphen, so text comparisons must use the
 * same character. The blank for context keeps the texts in one column.
 */
const MARKS = { added: '+', removed: '−', context: ' ' };

/**
 * Each row brings its own line break, which the `pre` keeps. A removed `color: red;` becomes `−
 * color: red;` and a newline.
 */
function textOf(row: DiffRow | SkippedRows): string {
  // Ruling out `skip` first narrows the row to one that has a text and a kind found in `MARKS`.
  if (row.kind !== 'skip') return `${MARKS[row.kind]} ${row.text}\n`;
  return `⋯ ${counted(row.count, 'unchanged line')}\n`;
}
