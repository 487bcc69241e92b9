/*
 * Sets up a platform's library in a sample project and then tries that library as an application
 * would. The set-up runs as a platform job whose events are collected. The inspection then writes
 * a sample component, builds the package, type-checks an import of it, opens its story in a
 * browser and runs the story as a test. Its steps share nothing but the library folder on disk,
 * and the later ones need the component that the first one writes there.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import type { BuiltinPlatformId } from '../../common/platforms/platform-ids.ts';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { reportedTests } from '../../lib/checks/storybook-tests.ts';
import { writeFileAtomic } from '../../lib/files/atomic-file.ts';
import { writeJson } from '../../lib/files/json-file.ts';
import { barrelSource } from '../../lib/platforms/library-package.ts';
import { startPlatformJob } from '../../lib/platforms/platform-job.ts';
import { scaffoldPlatform } from '../../lib/platforms/scaffold-platform.ts';
import { CORVALEN_TEST_BROWSER_ENV } from '../../lib/platforms/storybook-vitest.ts';
import { endChild } from '../../lib/process/children.ts';
import { execNode, execNpm, execNpx, spawnNpx } from '../../lib/process/spawn-utils.ts';
import { jobEvents } from './job-events.ts';
import { freePort } from './ports.ts';
import { SAMPLE_COMPONENTS } from './sample-component.ts';

/**
 * A value in braces refers to another token. In dark mode accent leads to sky, #bfdbfe, and
 * onAccent to ink, #111827; a browser reports these as rgb(191, 219, 254) and rgb(17, 24, 39), the
 * pair that `SOUND_LIBRARY` expects.
 */
const color = (value: string) => ({ $type: 'color', $value: value });

/** A project with tokens in two modes and no library yet. */
export const PROJECT_FILES: Record<string, string> = {
  'corvalen.yml': 'tokens:\n  modes: { contexts: [light, dark] }\n',
  'tokens/default/primitive.tokens.json': JSON.stringify({
    color: { blue: color('#2563eb'), sky: color('#bfdbfe'), white: color('#ffffff'), ink: color('#111827') },
    fontFamily: { sans: { $type: 'fontFamily', $value: ['Inter', 'system-ui', 'sans-serif'] } },
  }),
  'tokens/default/semantic.tokens.json': JSON.stringify({
    color: { accent: color('{color.blue}'), onAccent: color('{color.white}') },
  }),
  'tokens/default/semantic.dark.tokens.json': JSON.stringify({
    color: { accent: color('{color.sky}'), onAccent: color('{color.ink}') },
  }),
};

/** A Storybook that has just started bundles every package before it shows anything. */
export const FIRST_STORY_MS = 120_000;

/** Runs a platform's whole set-up. Answers what it reported, up to its last event. */
export function setUpPlatform(
  projectRoot: string,
  platformId: string,
  options: { prefix?: string; onEvent?: (event: PlatformJobEvent) => void } = {},
): Promise<PlatformJobEvent[]> {
  // A function of the window, so that `jobEvents` supplies it; no job runs before this is called.
  const start = (window: Parameters<typeof startPlatformJob>[1]) =>
    startPlatformJob(platformId, window, async (job) => {
      await scaffoldPlatform(job, platformId, projectRoot, options.prefix);
      return `Platform ${platformId} created`;
    });
  return jobEvents(start, options.onEvent);
}

/** What `inspectLibrary` answers for a library in which everything works. */
export const SOUND_LIBRARY = {
  offers: ['Sample', 'style.css', 'tokens.css', 'variables.css', 'fonts.css'],
  typeErrors: '',
  darkColors: ['rgb(191, 219, 254)', 'rgb(17, 24, 39)'],
  tests: { numPassedTests: 1, numTotalTests: 1 },
};

/** Adds a component, builds the package, shows the component's story in dark mode and runs it as a test. */
export async function inspectLibrary(
  libraryDir: string,
  platformId: BuiltinPlatformId,
  browser: Browser,
  screenshot?: string,
) {
  // The members are worked out in this order, each after the one before. `buildPackage` has to be
  // first: the type check imports its component, and the story and the test show it.
  return {
    offers: await buildPackage(libraryDir, platformId),
    typeErrors: await importTypes(libraryDir),
    darkColors: await showStory(libraryDir, browser, screenshot),
    tests: await testStory(libraryDir),
  };
}

/** Answers what an application can import from the package. */
async function buildPackage(libraryDir: string, platformId: BuiltinPlatformId): Promise<string[]> {
  const folder = join(libraryDir, 'src', 'components', 'Sample');
  for (const [name, text] of Object.entries(SAMPLE_COMPONENTS[platformId])) {
    await writeFileAtomic(join(folder, name), text);
  }
  // Replaces the whole barrel, so that Sample is the one component in it.
  const barrel = barrelSource([{ name: 'Sample', importPath: './components/Sample' }]);
  await writeFileAtomic(join(libraryDir, 'src', 'index.ts'), barrel);
  await execNpm(['run', 'build:lib'], { cwd: libraryDir });
  const { name } = JSON.parse(await readFile(join(libraryDir, 'package.json'), 'utf8'));
  // A stylesheet must be both exported and present: `import.meta.resolve` throws for a path that
  // the package does not export, `statSync` for a file that is not there. Either ends the probe
  // with an error instead of a shorter list.
  const probe = `
    import { statSync } from 'node:fs';
    import { registerHooks } from 'node:module';
    import { fileURLToPath } from 'node:url';
    // An application's own tools compile the components of Svelte.
    const compiled = { format: 'module', source: 'export default 0;', shortCircuit: true };
    registerHooks({ load: (url, about, next) => (url.endsWith('.svelte') ? compiled : next(url, about)) });
    const library = await import('${name}');
    const files = ['style.css', 'tokens.css', 'variables.css', 'fonts.css'];
    for (const name of files) statSync(fileURLToPath(import.meta.resolve('${name}/' + name)));
    console.log(JSON.stringify([...Object.keys(library), ...files]));`;
  // Code given to `--eval` resolves its imports from the working directory. There the package
  // finds itself by its own name through its exports, without being installed.
  const { stdout } = await execNode(['--input-type=module', '--eval', probe], { cwd: libraryDir });
  return JSON.parse(stdout);
}

/** Answers what TypeScript says of an application that finds modules as Node.js does, the strictest way. */
async function importTypes(libraryDir: string): Promise<string> {
  const { name } = JSON.parse(await readFile(join(libraryDir, 'package.json'), 'utf8'));
  const probe = join(libraryDir, 'probe.mts');
  // For a Sample of type any, `1 & Type` is any as well, 0 extends it, and false no longer fits
  // the constant. Without this line an import whose types got lost would pass, since any allows
  // everything.
  await writeFileAtomic(
    probe,
    `import { Sample } from '${name}';
type IsUnknown<Type> = 0 extends 1 & Type ? true : false;
export const isUnknown: IsUnknown<typeof Sample> = false;
`,
  );
  const compilerOptions = { noEmit: true, strict: true, skipLibCheck: true, target: 'es2022', module: 'nodenext' };
  const configuration = join(libraryDir, 'tsconfig.probe.json');
  await writeJson(configuration, { compilerOptions, files: ['probe.mts'] });
  // tsc writes its errors to stdout and ends with a failure, so they are read from the rejection.
  // Empty text means no errors; the message steps in where there was no output, so that a command
  // that never ran does not look like success.
  return execNpx(['tsc', '-p', configuration], { cwd: libraryDir }).then(
    ({ stdout }) => stdout,
    (error) => error.stdout || error.message,
  );
}

/** Answers the background and the text colour of the component. */
async function showStory(libraryDir: string, browser: Browser, screenshot?: string): Promise<string[]> {
  const port = await freePort();
  const storybook = spawnNpx(['storybook', 'dev', '-p', String(port), '--ci'], {
    cwd: libraryDir,
    env: { ...process.env, STORYBOOK_DISABLE_TELEMETRY: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const page = await browser.newPage({ viewport: { width: 1200, height: 700 } });
  try {
    let output = '';
    // The output is gathered because a chunk may end in the middle of the line with the address.
    // Once that has been seen, the rejection at the later end of the process has no effect.
    await new Promise<void>((resolve, reject) => {
      storybook.stdout?.on('data', (text) => {
        output += text;
        if (/Local:\s+http/i.test(output)) resolve();
      });
      storybook.stderr?.on('data', (text) => {
        output += text;
      });
      storybook.on('close', () => reject(new Error(`Storybook ended:\n${output}`)));
    });
    // The part after the ampersand sets Storybook's global `theme`, so the story appears in dark
    // mode without a click in the toolbar.
    const story = 'components-sample--default&globals=theme:dark';
    await page.goto(`http://localhost:${port}/?path=/story/${story}`);
    const button = page.frameLocator('#storybook-preview-iframe').getByRole('button', { name: 'Save changes' });
    await button.waitFor({ timeout: FIRST_STORY_MS });
    if (screenshot) await page.screenshot({ path: screenshot });
    return await button.evaluate((element) => {
      const { backgroundColor, color } = getComputedStyle(element);
      return [backgroundColor, color];
    });
  } finally {
    await page.close();
    // Also after a failure, or the server would go on running and keep its port.
    await endChild(storybook);
  }
}

async function testStory(libraryDir: string) {
  const env = { ...process.env, STORYBOOK_DISABLE_TELEMETRY: '1', [CORVALEN_TEST_BROWSER_ENV]: browserOrExplain() };
  const { result } = await reportedTests(libraryDir, { project: 'storybook', file: 'src/components/Sample' }, { env });
  const report = result as Record<string, unknown>;
  // Only the counts are kept, in the form of `SOUND_LIBRARY`: 1 of 1 means that the story ran and
  // passed.
  return { numPassedTests: report.numPassedTests, numTotalTests: report.numTotalTests };
}
