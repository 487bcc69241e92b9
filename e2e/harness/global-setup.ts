import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { processesWith } from './processes.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    browserEndpoint: string;
    /** For what takes long to make and several test files use. */
    sharedFolder: string;
  }
}

/** Every child of the tests inherits it, however far it detaches itself. */
const MARK = 'CORVALEN_TEST_RUN';

/** One browser for the whole run; afterwards nothing that the tests started may be left. */
export default async function setup(project: TestProject) {
  const browser = await chromium.launchServer({ executablePath: browserOrExplain(), headless: true });
  project.provide('browserEndpoint', browser.wsEndpoint());
  // As in a user's home: the tools of a library take blanks, accents, apostrophes and brackets amiss, each in its own way.
  const sharedFolder = mkdtempSync(join(tmpdir(), "corvalen-run (d'Été) "));
  project.provide('sharedFolder', sharedFolder);
  const mark = randomUUID();
  process.env[MARK] = mark;
  return async () => {
    await browser.close();
    rmSync(sharedFolder, { recursive: true, force: true });
    // The test runner's own workers carry the mark too.
    const left = processesWith(`${MARK}=${mark}`).filter((line) => !line.includes('vitest'));
    if (left.length > 0) throw new Error(`Left running after the tests:\n${left.join('\n')}`);
  };
}
