import type { BrowserStatus } from '../../../common/checks/visual-tests.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { getPlaywrightBrowserStatus, installPlaywrightBrowser, onBrowserInstall } from '../../bridge/visual-tests.ts';
import { createStore, createTurns } from '../../store/store.ts';

interface TestBrowser {
  /** Null while nobody knows. */
  status: BrowserStatus | null;
  /** What the installer said last; null when none runs. A download goes on while other sections are looked at. */
  progress: string | null;
  error: string | null;
}

export const testBrowser = createStore<TestBrowser>({ status: null, progress: null, error: null });

const turn = createTurns();

/** An earlier failure is forgotten unless it is given. */
export async function readTestBrowser(error: string | null = null): Promise<void> {
  const isNewest = turn();
  testBrowser.set({ error });
  try {
    const status = await getPlaywrightBrowserStatus();
    if (isNewest()) testBrowser.set({ status });
  } catch (reason) {
    if (isNewest()) testBrowser.set({ error: failureText(reason) });
  }
}

export async function downloadTestBrowser(): Promise<void> {
  testBrowser.set({ progress: 'Starting download…', error: null });
  const stopListening = isDesktopShell() ? onBrowserInstall(showProgress) : () => {};
  let failure: string | null = null;
  try {
    const status = await installPlaywrightBrowser();
    turn();
    testBrowser.set({ status });
  } catch (reason) {
    failure = failureText(reason);
  }
  stopListening();
  testBrowser.set({ progress: null });
  if (failure !== null) await readTestBrowser(failure);
}

function showProgress(text: string): void {
  const line = text
    .split('\n')
    .map((part) => part.trim())
    .findLast(Boolean);
  // The installer draws a bar of eighty squares in front of its numbers.
  if (line) testBrowser.set({ progress: line.replace(/^\|[■ ]*\| +/, '') });
}
