/*
 * Shows the state of the Storybook server, with a toggle for its log, a button that starts or
 * stops it, and a second button while the library's set-up has something to offer. Both buttons
 * run through the same attempt, and a failure of either opens the log. The main button goes by the
 * real status, while the dot and the text may say stopped instead of error. The log takes the
 * server's output, or the failure message when there is no output.
 */
import './storybook-status-bar.css';
import { ChevronDown, ChevronUp, Play, RotateCw, Square } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import type { StorybookStatus } from '../../common/canvas/storybook.ts';
import { Button, Icon, type IconComponent, useEscape } from '../kit/kit.ts';
import { useAttempt } from '../store/attempt.ts';
import { useLibrarySetUp } from './storybook/use-library-set-up.ts';
import { useStorybookStatus } from './storybook/use-storybook-status.ts';

const STORYBOOK_STATUS_LABELS: Record<StorybookStatus, string> = {
  stopped: 'Stopped',
  starting: 'Starting...',
  running: 'Running',
  error: 'Error',
};

/**
 * The button is disabled while starting, so that entry only keeps the label and icon from changing
 * in between.
 */
const ACTIONS: Record<StorybookStatus, { label: string; icon: IconComponent }> = {
  stopped: { label: 'Start', icon: Play },
  starting: { label: 'Start', icon: Play },
  running: { label: 'Stop Storybook', icon: Square },
  error: { label: 'Restart', icon: RotateCw },
};

/**
 * Ties the toggle's aria-controls to the log. The toggle names it only while the log is open,
 * since the element doesn't exist otherwise.
 */
const LOG_ID = 'storybook-logs';

/** The project's Storybook server, for the application's status bar. */
export function StorybookStatusBar() {
  const storybook = useStorybookStatus();
  const { status, logs, start, stop } = storybook;
  const setUp = useLibrarySetUp(storybook);
  const [isOpen, setIsOpen] = useState(false);
  useEscape(isOpen, () => setIsOpen(false));
  const { error: failure, attempt } = useAttempt();
  const { label, icon } = ACTIONS[status];
  // Nothing has failed in a fresh clone: it only lacks what the button beside installs.
  const shown = setUp?.failure === null ? 'stopped' : status;
  // Every status but running leads to start, so Restart after an error is a plain start as well.
  // The log opens when the attempt fails; a success leaves it open or closed as it was.
  const act = async () => {
    if (!(await attempt(status === 'running' ? stop : start))) setIsOpen(true);
  };

  return (
    <div className="storybook-status">
      <button
        type="button"
        className="storybook-status__toggle"
        title="Toggle Storybook logs"
        aria-expanded={isOpen}
        aria-controls={isOpen ? LOG_ID : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={`storybook-status__dot storybook-status__dot--${shown}`} aria-hidden="true" />
        <span>Storybook: {STORYBOOK_STATUS_LABELS[shown]}</span>
        <Icon icon={isOpen ? ChevronUp : ChevronDown} size="small" />
      </button>
      <Button
        className="app-status-bar__action"
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={icon} size="small" />}
        title={label}
        disabled={status === 'starting'}
        onClick={act}
      >
        {label}
      </Button>
      {setUp && (
        <Button
          className="app-status-bar__action"
          variant="secondary"
          size="small"
          title={setUp.reason}
          disabled={setUp.isUnderWay}
          onClick={async () => {
            // As with the main button, a failed set-up opens the log, where the message can be
            // read if the server has written nothing.
            if (!(await attempt(setUp.begin))) setIsOpen(true);
          }}
        >
          {setUp.isUnderWay ? 'Setting up…' : setUp.label}
        </Button>
      )}
      {isOpen && <Log entries={failure && logs.length === 0 ? [failure] : logs} isStopped={status === 'stopped'} />}
    </div>
  );
}
// The name that React's developer tools show.
StorybookStatusBar.displayName = 'StorybookStatusBar';

/**
 * The entries are joined without a separator, so they have to bring their own line breaks.
 */
function Log({ entries, isStopped }: { entries: string[]; isStopped: boolean }) {
  const pane = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the newest entry
  useLayoutEffect(() => {
    // Runs before the browser paints, so new output doesn't show for a moment at the old position.
    // It goes to the end even if the reader had scrolled up.
    pane.current?.scrollTo({ top: pane.current.scrollHeight });
  }, [entries]);
  // Only for an empty log: a stopped server has nothing to say, while in any other status output
  // may still come.
  const nothing = isStopped ? 'Storybook is not running.' : 'Waiting for output...';
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it
    <section ref={pane} id={LOG_ID} className="storybook-status__log" aria-label="Storybook log" tabIndex={0}>
      {entries.length > 0 ? entries.join('') : <span className="storybook-status__nothing">{nothing}</span>}
    </section>
  );
}
