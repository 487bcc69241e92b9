/**
 * Sets up the library of every platform with the packages that the registry offers today, builds its package and
 * looks at a story. Takes a few minutes: `npm run check:platforms [-- react lit]`. Screenshots go to test-results/.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { chromium } from 'playwright-core';
import { BUILTIN_PLATFORM_IDS } from '../common/platform-ids.ts';
import type { PlatformJobEvent } from '../common/platform-job.ts';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { inspectLibrary, PROJECT_FILES, SOUND_LIBRARY, setUpPlatform } from '../e2e/harness/platform-project.ts';
import { writeFileAtomic } from '../lib/files/atomic-file.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { ensureNodeRuntime, root } from './prepare.ts';

ensureNodeRuntime();
setResourcesFolder(join(root, 'resources'));
const results = join(root, 'test-results');
mkdirSync(results, { recursive: true });
const project = mkdtempSync(join(tmpdir(), 'corvalen-platforms-'));
const browser = await chromium.launch({ executablePath: browserOrExplain() });

const asked = process.argv.slice(2);
for (const id of asked.length > 0 ? asked : BUILTIN_PLATFORM_IDS) {
  console.log(`\n${id} …`);
  try {
    await check(id);
  } catch (error) {
    console.error(`${id}: ${(error as Error).message}`);
    process.exitCode = 1;
  }
}
await browser.close();
rmSync(project, { recursive: true, force: true });
process.exit();

async function check(id: string): Promise<void> {
  for (const [path, text] of Object.entries(PROJECT_FILES)) await writeFileAtomic(join(project, path), text);
  const startedAt = Date.now();
  const events = await setUpPlatform(project, id, {
    onEvent: (event) => console.log(`${((event.ts - startedAt) / 1000).toFixed(1).padStart(6)} s  ${lineOf(event)}`),
  });
  const last = events.at(-1);
  if (last?.type === 'error') throw new Error(last.message);
  if (events.some((event) => event.type === 'log' && event.message.startsWith('Warning:'))) {
    throw new Error('the set-up warned');
  }

  const library = join(project, 'platforms', id, 'ds-lib');
  const found = await inspectLibrary(library, id, browser, join(results, `platform-${id}.png`));
  console.log(`         package: ${found.offers.join(', ')}; story in dark mode: ${found.darkColors.join(' / ')}`);
  if (!isDeepStrictEqual(found, SOUND_LIBRARY)) throw new Error(`expected ${JSON.stringify(SOUND_LIBRARY)}`);
}

function lineOf(event: PlatformJobEvent): string {
  switch (event.type) {
    case 'step':
      return `> ${event.step}`;
    case 'status':
      return `[${event.status}] ${event.message}`;
    default:
      return event.message.replaceAll('\n', '\n          ');
  }
}
