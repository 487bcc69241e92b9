/**
 * How soon a component is on the canvas, beside the library's own Storybook, and how soon another story follows:
 * `node bench/canvas.ts` for a new project, `node bench/canvas.ts <project folder> <platform> <component> <stories …>`
 * for any other one, whose bundled packages it forgets.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { CANVAS_MESSAGE_SOURCE, type CanvasHostMessage, type CanvasRuntimeMessage } from '../common/canvas/protocol.ts';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { createProject } from '../e2e/harness/new-project.ts';
import { freePort } from '../e2e/harness/ports.ts';
import { openCanvasServer } from '../lib/canvas/active-canvas.ts';
import { plainText } from '../lib/canvas/terminal-text.ts';
import { platformLibraryDir } from '../lib/layout/library-root.ts';
import { readConventions } from '../lib/layout/platform-context.ts';
import { endChild } from '../lib/process/children.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { spawnNpx } from '../lib/process/spawn-utils.ts';
import { applicationFolders } from '../main/folders.ts';
import { median } from './median.ts';

const ROUNDS = 3;
const [given, platform = 'react', component = 'Button', ...givenStories] = process.argv.slice(2);
/**
 * The share of Storybook's time that the canvas may take. A library that the studio didn't make is only never to be
 * later.
 */
const MOST = given ? 1 : 0.5;
const MOST_FOR_ANOTHER = given ? 1 : 0.3;
/** Nobody sees which of two is the faster one. */
const AT_ONCE_MS = 30;
const USUAL = [
  'components-button--default',
  'components-card--variants',
  'components-accordion--default',
  'components-select--default',
];
const [first = '', ...others] = given ? givenStories : USUAL;
const stories = [...others, first];

const folder = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
// The settings are the bench's own; the packages that npm has already serve again.
process.env.npm_config_cache ??= join(homedir(), '.npm');
process.env.HOME = folder;
setResourcesFolder(applicationFolders().resources);
const root = given ? resolve(given) : join(folder, 'project');

const browser = await chromium.launch({ executablePath: browserOrExplain() });
type Times = Record<'canvas' | 'storybook', number[]>;
const firsts: Times = { canvas: [], storybook: [] };
const changes: Times = { canvas: [], storybook: [] };
let library = '';
try {
  if (!given) await makeProject();
  library = platformLibraryDir(root, platform, await readConventions(root, platform));
  for (let round = 0; round < ROUNDS; round += 1) {
    await forgetBuilds();
    firsts.canvas.push(await timeOfCanvas());
    await forgetBuilds();
    firsts.storybook.push(await timeOfStorybook());
    const [canvas = 0, storybook = 0] = [firsts.canvas, firsts.storybook].map((times) => times.at(-1));
    console.log(`round ${round + 1}: canvas ${canvas.toFixed(0)} ms, Storybook ${storybook.toFixed(0)} ms`);
  }
} finally {
  await browser.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
}

const isFirstSoon = compare('first story', firsts, MOST);
const isNextSoon = compare('another story', changes, MOST_FOR_ANOTHER);
process.exit(isFirstSoon && isNextSoon ? 0 : 1);

function compare(name: string, times: Times, most: number): boolean {
  const [canvas, storybook] = [median(times.canvas), median(times.storybook)];
  const ratio = canvas / storybook;
  const inMs = (time: number) => `${time.toFixed(0)} ms`.padStart(9);
  console.log(
    `${name.padEnd(14)} canvas ${inMs(canvas)}  Storybook ${inMs(storybook)}  ratio ${ratio.toFixed(2)} (at most ${most})`,
  );
  return ratio <= most || canvas <= AT_ONCE_MS;
}

async function makeProject(): Promise<void> {
  console.log('making a project …');
  const events = await createProject(root, {
    platform: 'react',
    starterComponents: ['badge', 'button', 'typography', 'card', 'form', 'accordion'],
  });
  const last = events.at(-1);
  if (last?.type === 'error') throw new Error(JSON.stringify(last));
}

/** Both keep what they have bundled. */
async function forgetBuilds(): Promise<void> {
  for (const name of ['.cache', '.vite', '.vite-corvalen-canvas']) {
    await rm(join(library, 'node_modules', name), { recursive: true, force: true });
  }
}

async function timeOfCanvas(): Promise<number> {
  const start = performance.now();
  const server = openCanvasServer({ send: () => {} });
  const { url, reason } = await server.start(root, platform);
  if (!url) throw new Error(String(reason));
  const studio = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end(`<iframe src="${url}#${component}"></iframe>`),
  );
  await new Promise<void>((resolve) => studio.listen(0, '127.0.0.1', resolve));
  const page = await browser.newPage();
  await page.addInitScript(select, [CANVAS_MESSAGE_SOURCE, first] as const);
  await page.goto(`http://127.0.0.1:${(studio.address() as AddressInfo).port}`, { waitUntil: 'commit' });
  // Playwright looks into a frame that is still on its way only every half second.
  await page.waitForFunction(() => document.title === 'shown');
  const time = performance.now() - start;
  await page.frameLocator('iframe').locator('#corvalen-canvas-root .corvalen-story *').first().waitFor();
  await page.waitForFunction(() => window.name === 'all');
  // The first look at each loads its pictures and fonts.
  await page.evaluate(timeSelections, [CANVAS_MESSAGE_SOURCE, stories] as const);
  changes.canvas.push(...(await page.evaluate(timeSelections, [CANVAS_MESSAGE_SOURCE, stories] as const)));
  await page.close();
  studio.close();
  await server.close();
  return time;
}

/**
 * Runs in the page: selects the story after each index, as the studio does, and remembers that it is shown and that all
 * stories are there.
 */
function select([source, storyId]: readonly [string, string]): void {
  if (window !== window.top) return;
  window.addEventListener('message', ({ data }: MessageEvent<CanvasRuntimeMessage>) => {
    if (data.type === 'status' && data.storyId === storyId && data.phase === 'ready') document.title = 'shown';
    if (data.type !== 'index') return;
    const message: CanvasHostMessage = { type: 'select', storyId, args: {}, globals: data.initialGlobals };
    window.frames[0]?.postMessage({ source, ...message }, '*');
    if (!data.hasMore) window.name = 'all';
  });
}

/** Runs in the page: from the selection to the story on the page. */
async function timeSelections([source, stories]: readonly [string, readonly string[]]): Promise<number[]> {
  const times: number[] = [];
  for (const storyId of stories) {
    const start = performance.now();
    const { promise, resolve } = Promise.withResolvers<void>();
    const listen = ({ data }: MessageEvent<CanvasRuntimeMessage>) => {
      if (data.type === 'status' && data.storyId === storyId && data.phase === 'ready') resolve();
    };
    window.addEventListener('message', listen);
    window.frames[0]?.postMessage({ source, type: 'select', storyId, args: {}, globals: {} }, '*');
    await promise;
    times.push(performance.now() - start);
    window.removeEventListener('message', listen);
  }
  return times;
}

/** Without Storybook's own surroundings, which would take longer still. */
async function timeOfStorybook(): Promise<number> {
  const port = await freePort();
  const start = performance.now();
  const child = spawnNpx(['storybook', 'dev', '-p', String(port), '--ci'], {
    cwd: library,
    env: { ...process.env, FORCE_COLOR: '0', STORYBOOK_DISABLE_TELEMETRY: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  await new Promise<void>((resolve) => {
    // Until then nobody knows where to look. Storybook 9 says it among its errors.
    const read = (text: Buffer) => /Local:\s+http/i.test(plainText(String(text))) && resolve();
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', read);
  });
  const page = await browser.newPage();
  const addressOf = (story: string) => `http://localhost:${port}/iframe.html?id=${story}&viewMode=story`;
  await page.goto(addressOf(first), { waitUntil: 'commit' });
  await page.locator('#storybook-root *').first().waitFor();
  const time = performance.now() - start;
  // The first look at each loads its pictures and fonts, and lets Vite find packages, for which it loads the page anew.
  for (const story of stories) {
    await page.goto(addressOf(story), { waitUntil: 'commit' });
    await page.waitForLoadState('networkidle');
    await page.locator('#storybook-root *').first().waitFor();
  }
  changes.storybook.push(...(await page.evaluate(timeStorybookSelections, stories)));
  await page.close();
  await endChild(child);
  return time;
}

interface Channel {
  emit(event: string, value: object): void;
  on(event: string, listener: (storyId: string) => void): void;
  off(event: string, listener: (storyId: string) => void): void;
}

/** Runs in Storybook's page for stories. */
async function timeStorybookSelections(stories: readonly string[]): Promise<number[]> {
  const channel = (window as unknown as { __STORYBOOK_ADDONS_CHANNEL__: Channel }).__STORYBOOK_ADDONS_CHANNEL__;
  const times: number[] = [];
  for (const storyId of stories) {
    // A story that another one interrupts may have the page load anew.
    await new Promise((resolve) => setTimeout(resolve, 500));
    const start = performance.now();
    const { promise, resolve } = Promise.withResolvers<void>();
    const listen = (rendered: string) => rendered === storyId && resolve();
    channel.on('storyRendered', listen);
    channel.emit('setCurrentStory', { storyId, viewMode: 'story' });
    await promise;
    times.push(performance.now() - start);
    channel.off('storyRendered', listen);
  }
  return times;
}
