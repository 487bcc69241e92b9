/**
 * How soon a component of a new project is on the canvas, beside the library's own Storybook, and how soon another story
 * follows: `node bench/canvas.ts`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { CANVAS_MESSAGE_SOURCE, type CanvasHostMessage, type CanvasRuntimeMessage } from '../common/canvas/protocol.ts';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { createProject } from '../e2e/harness/new-project.ts';
import { freePort } from '../e2e/harness/ports.ts';
import { openCanvasServer } from '../lib/canvas/active-canvas.ts';
import { endChild } from '../lib/process/children.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { spawnNpx } from '../lib/process/spawn-utils.ts';
import { applicationFolders } from '../main/folders.ts';
import { median } from './median.ts';

const ROUNDS = 5;
/** Of the time that Storybook takes. */
const MOST = 0.7;
const MOST_FOR_ANOTHER_MS = 100;
const FIRST = 'components-button--default';
const OTHERS = ['components-card--variants', 'components-accordion--default', 'components-select--default', FIRST];

const folder = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
// Its own settings, but the packages that npm has already.
process.env.npm_config_cache ??= join(homedir(), '.npm');
process.env.HOME = folder;
setResourcesFolder(applicationFolders().resources);
const root = join(folder, 'project');
const library = join(root, 'platforms', 'react', 'ds-lib');

console.log('making a project …');
const events = await createProject(root, {
  platform: 'react',
  starterComponents: ['badge', 'button', 'typography', 'card', 'form', 'accordion'],
});
const browser = await chromium.launch({ executablePath: browserOrExplain() });
const first: Record<'canvas' | 'storybook', number[]> = { canvas: [], storybook: [] };
const others: number[] = [];
try {
  if (events.at(-1)?.type === 'error') throw new Error(JSON.stringify(events.at(-1)));
  for (let round = 0; round < ROUNDS; round += 1) {
    await forgetBuilds();
    first.canvas.push(await timeOfCanvas());
    await forgetBuilds();
    first.storybook.push(await timeOfStorybook());
  }
} finally {
  await browser.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
}

const [canvas, storybook, another] = [first.canvas, first.storybook, others].map(median) as [number, number, number];
const show = (name: string, value: string) => console.log(`${name.padEnd(24)}${value.padStart(8)}`);
show('first story, Storybook', `${storybook.toFixed(0)} ms`);
show('first story, canvas', `${canvas.toFixed(0)} ms`);
show('ratio', `${(canvas / storybook).toFixed(2)}     (at most ${MOST})`);
show('another story', `${another.toFixed(0)} ms  (at most ${MOST_FOR_ANOTHER_MS} ms)`);
process.exit(canvas <= storybook * MOST && another <= MOST_FOR_ANOTHER_MS ? 0 : 1);

/** Both keep what they have bundled. */
async function forgetBuilds(): Promise<void> {
  for (const name of ['.cache', '.vite', '.vite-corvalen-canvas']) {
    await rm(join(library, 'node_modules', name), { recursive: true, force: true });
  }
}

async function timeOfCanvas(): Promise<number> {
  const start = performance.now();
  const server = openCanvasServer({ send: () => {} });
  const { url, reason } = await server.start(join(root, 'platforms'), 'react');
  if (!url) throw new Error(String(reason));
  const studio = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end(`<iframe src="${url}#Button"></iframe>`),
  );
  await new Promise<void>((resolve) => studio.listen(0, '127.0.0.1', resolve));
  const page = await browser.newPage();
  await page.addInitScript(select, [CANVAS_MESSAGE_SOURCE, FIRST] as const);
  await page.goto(`http://127.0.0.1:${(studio.address() as AddressInfo).port}`, { waitUntil: 'commit' });
  await page.frameLocator('iframe').getByRole('button', { name: 'Save changes' }).waitFor();
  const time = performance.now() - start;
  await page.waitForFunction(() => window.name === 'all');
  // The first look at each loads its pictures and fonts.
  await page.evaluate(timeSelections, [CANVAS_MESSAGE_SOURCE, OTHERS] as const);
  others.push(...(await page.evaluate(timeSelections, [CANVAS_MESSAGE_SOURCE, OTHERS] as const)));
  await page.close();
  studio.close();
  await server.close();
  return time;
}

/** Runs in the page: selects the story after each index, as the studio does, and remembers that all stories are there. */
function select([source, storyId]: readonly [string, string]): void {
  if (window !== window.top) return;
  window.addEventListener('message', ({ data }: MessageEvent<CanvasRuntimeMessage>) => {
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
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  await new Promise<void>((resolve) => {
    child.stdout?.on('data', (text) => /Local:\s+http/i.test(String(text)) && resolve());
  });
  const page = await browser.newPage();
  await page.goto(`http://localhost:${port}/iframe.html?id=${FIRST}&viewMode=story`, { waitUntil: 'commit' });
  await page.getByRole('button', { name: 'Save changes' }).waitFor();
  const time = performance.now() - start;
  await page.close();
  await endChild(child);
  return time;
}
