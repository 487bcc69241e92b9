import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { filledText } from '../../common/text/filled-text.ts';
import { isFolder } from '../files/folders.ts';
import { platformsManifestPath } from '../layout/platforms-manifest.ts';
import { readSettings } from '../settings/settings-store.ts';
import { leaveOtherCanvases, platformToShow } from './active-canvas.ts';
import { storybookServer } from './storybook-server.ts';

/** Counts the calls below, so that one which read an older state gives way. */
let newest = 0;

/** As the designer asks for it: whatever is in the way is a failure. */
export async function startActiveStorybook(): Promise<void> {
  newest += 1;
  const own = newest;
  const wanted = await platformToShow();
  if (own === newest) await storybookServer.start(...wanted);
}

/**
 * For whoever has opened a project or changed its active platform. Reads both afresh, so that of several calls the
 * last state counts. Never fails, since nobody waits for it, and creates nothing in a folder that is no project yet.
 */
export async function startStorybookForActiveProject(): Promise<void> {
  try {
    newest += 1;
    const own = newest;
    const projectRoot = filledText((await readSettings()).projectRoot);
    if (!projectRoot) return;
    // On a network disk that is away this takes minutes, in which the rest of the studio works on.
    await isFolder(projectRoot);
    if (own !== newest) return;
    void leaveOtherCanvases(projectRoot);
    if (existsSync(platformsManifestPath(projectRoot))) await startActiveStorybook();
    // Another project's components would stand in this one's studio.
    else if (![undefined, resolve(projectRoot)].includes(storybookServer.served?.projectRoot))
      await storybookServer.stop();
  } catch {
    // Storybook's status tells what there is to tell, and the designer can start it by hand.
  }
}
