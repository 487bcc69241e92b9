import { setTimeout as wait } from 'node:timers/promises';
import type { MessageBoxOptions } from '../common/desktop/desktop-shell.ts';
import type { Desktop } from './serve.ts';

/** Answers the pressed button; the cancel button once the signal has aborted or the window is closed. */
export async function askUntilAnswered({ shell, window }: Desktop, box: MessageBoxOptions): Promise<number> {
  for (;;) {
    const { button, isGone } = await shell.showMessageBox(box, window);
    if (!isGone || box.signal?.aborted || window.isClosed) return button;
    // Opening a project loads the page anew, which takes the question away unanswered.
    await wait(200);
  }
}
