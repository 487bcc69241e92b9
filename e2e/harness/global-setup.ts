import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { Descendants } from './processes.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    browserEndpoint: string;
    /** For what takes long to make and several test files use. */
    sharedFolder: string;
    /** The file that names what the tests have started. */
    startedChildren: string;
  }
}

/** One browser for the whole run; afterwards nothing that the tests started may be left. */
export default async function setup(project: TestProject) {
  const browser = await chromium.launchServer({ executablePath: browserOrExplain(), headless: true });
  project.provide('browserEndpoint', browser.wsEndpoint());
  // As in a user's home: the tools of a library take blanks, accents, apostrophes and brackets amiss, each in its own way.
  const sharedFolder = mkdtempSync(join(tmpdir(), "corvalen-run (d'Été) "));
  project.provide('sharedFolder', sharedFolder);
  const startedChildren = join(sharedFolder, 'started-children');
  writeFileSync(startedChildren, '');
  project.provide('startedChildren', startedChildren);
  // The test runner's own children, such as the browser of other tests, are none of ours.
  const started = new Descendants(() => readFileSync(startedChildren, 'utf8').split('\n').slice(0, -1));
  return async () => {
    await browser.close();
    let left = started.running();
    // A browser's processes end one after the other, some after the browser itself.
    for (let looks = 0; left.length > 0 && looks < 50; looks += 1) {
      await sleep(100);
      left = started.running();
    }
    started.forget();
    rmSync(sharedFolder, { recursive: true, force: true });
    if (left.length > 0) throw new Error(`Left running after the tests:\n${left.join('\n')}`);
  };
}
