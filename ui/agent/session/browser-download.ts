import { isDesktopShell } from '../../bridge/shell.ts';
import { onBrowserInstall } from '../../bridge/visual-tests.ts';
import type { Conductor } from './conductor.ts';
import type { StateOf } from './current-run.ts';
import type { Activity } from './session-state.ts';

const DOWNLOADING = 'Downloading a browser for the checks, only this once';

/** A check that finds no browser downloads one first. That takes minutes, in which it checks nothing. */
export function tellingOfDownloads(conductor: Conductor): Conductor {
  return {
    ...conductor,
    async conduct(run) {
      const stop = isDesktopShell() ? onBrowserInstall(createDownloadLabel(run.state)) : () => {};
      try {
        return await conductor.conduct(run);
      } finally {
        stop();
      }
    },
  };
}

/** Takes what the installer says, in pieces. The agent's own label comes back after each file. */
export function createDownloadLabel(state: StateOf<Pick<Activity, 'activityLabel'>>): (text: string) => void {
  let own: string | null = null;
  return (text) => {
    // "Downloading Chrome from …", then "|■■■■    |  40% of 112.3 MiB" at each tenth.
    const said = [...text.matchAll(/downloading |(\d+)% of (\d+(?:\.\d+)? \w+)/gi)].at(-1);
    if (!said) return;
    const [, percent, size = ''] = said;
    const { activityLabel } = state.get();
    if (!activityLabel?.startsWith(DOWNLOADING)) own = activityLabel;
    const progress = percent === undefined ? '' : `: ${percent}% of ${size.replace('iB', 'B')}`;
    state.set({ activityLabel: percent === '100' ? own : `${DOWNLOADING}${progress}…` });
  };
}
