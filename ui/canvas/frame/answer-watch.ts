/** A page is asked this often, and one that is kept busy can't answer. */
const TICK_MS = 1000;
/** From then on the studio says so. */
const SILENT_AFTER = 4;
const LOST_AFTER = 10;
/** So long a page may be busy with what takes its time: files of stories that are evaluated, checks of large stories. */
const LOST_WHEN_BUSY_AFTER = 20;

interface Watch {
  ask(): void;
  /** What a page that loads or that nobody sees leaves unanswered means nothing. */
  isAwaited(): boolean;
  isBusy(): boolean;
  onSilence(isSilent: boolean): void;
  onLoss(): void;
}

/**
 * Notices when the page in the frame has stopped to answer. Questions are counted, not time: a computer that was asleep has
 * asked none.
 */
export function watchAnswers({ ask, isAwaited, isBusy, onSilence, onLoss }: Watch) {
  let unanswered = 0;
  const reset = () => {
    if (unanswered > SILENT_AFTER) onSilence(false);
    unanswered = 0;
  };
  const timer = setInterval(() => {
    if (!isAwaited()) {
      // Who was about to leave may still be there.
      ask();
      return reset();
    }
    // The first one is on its way for as long as nothing comes back.
    if (unanswered === 0) ask();
    unanswered += 1;
    if (unanswered === SILENT_AFTER + 1) onSilence(true);
    if (unanswered <= (isBusy() ? LOST_WHEN_BUSY_AFTER : LOST_AFTER)) return;
    reset();
    onLoss();
  }, TICK_MS);
  return { answered: reset, stop: () => clearInterval(timer) };
}
