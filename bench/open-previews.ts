/**
 * Whether a page that is open in the canvas or in Storybook ever loses its tokens while these are built, on a busy
 * machine: `node bench/open-previews.ts [number of builds]`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { availableParallelism, homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type Browser, chromium, type Frame } from 'playwright-core';
import { CANVAS_MESSAGE_SOURCE } from '../common/canvas/protocol.ts';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { createProject } from '../e2e/harness/new-project.ts';
import { freePort } from '../e2e/harness/ports.ts';
import { Project } from '../e2e/harness/project.ts';
import { openCanvasServer } from '../lib/canvas/active-canvas.ts';
import { endChild } from '../lib/process/children.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { execNpm, spawnNpx } from '../lib/process/spawn-utils.ts';
import { rebuildTokensAllPlatforms } from '../lib/tokens/token-build.ts';
import { applicationFolders } from '../main/folders.ts';

const BUILDS = Number(process.argv[2] ?? 200);
/** From the end of a build until a page has its tokens. */
const PATIENCE_MS = 5000;
/** Every so many builds the library's own `build:tokens` has its turn. */
const OWN_BUILD_EVERY = 4;

const folder = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
// The settings are the bench's own; the packages that npm has already serve again.
process.env.npm_config_cache ??= join(homedir(), '.npm');
process.env.HOME = folder;
setResourcesFolder(applicationFolders().resources);
const project = new Project(join(folder, 'project'));
const library = project.at('platforms/react/ds-lib');
const STORY = 'components-button--default';

/** Ended in turn, the last one first. */
const open: (() => unknown)[] = [() => rm(folder, { recursive: true, force: true, maxRetries: 5 })];
try {
  console.log('making a project …');
  const events = await createProject(project.root, {
    platform: 'react',
    cssPrefix: '',
    starterComponents: ['button'],
  });
  if (events.at(-1)?.type === 'error') throw new Error(JSON.stringify(events.at(-1)));
  // Modes are added by the studio afterwards: a stylesheet without any is all that the tool itself has written.
  await project.lay({ 'corvalen.yml': '' });
  await buildRound(0);

  const browser = await chromium.launch({ executablePath: browserOrExplain() });
  open.push(() => browser.close());
  const previews: Record<string, Frame> = {
    canvas: await openCanvas(browser),
    Storybook: await openStorybook(browser),
  };
  for (let count = availableParallelism(); count > 0; count -= 1) {
    const busy = new Worker('for (;;) Math.sqrt(Math.random())', { eval: true });
    open.push(() => busy.terminate());
  }
  const missed = await countMissed(previews);
  for (const [name, { bare, old }] of Object.entries(missed)) {
    const frames = await previews[name]?.evaluate(() => Number(document.documentElement.dataset.bareFrames));
    console.log(
      `${name.padEnd(10)}${BUILDS} builds: ${bare} bare, ${old} with old tokens, ${frames} frames without any`,
    );
    if (bare + old + Number(frames) > 0) process.exitCode = 1;
  }
} finally {
  for (const close of open.reverse()) await close();
}
process.exit();

async function countMissed(previews: Record<string, Frame>) {
  const missed = Object.fromEntries(Object.keys(previews).map((name) => [name, { bare: 0, old: 0 }]));
  for (let round = 1; round <= BUILDS; round += 1) {
    await buildRound(round);
    for (const [name, frame] of Object.entries(previews)) {
      const seen = await waitForRound(frame, round);
      const count = missed[name];
      if (seen === round || !count) continue;
      count[seen === -1 ? 'bare' : 'old'] += 1;
      console.log(`build ${round}: ${name} ${seen === -1 ? 'has no token' : `shows build ${seen}`}`);
    }
  }
  return missed;
}

async function buildRound(round: number): Promise<void> {
  await project.lay({ 'tokens/default/component.tokens.json': { round: { $type: 'number', $value: round + 1 } } });
  if (round % OWN_BUILD_EVERY === 0) await execNpm(['run', 'build:tokens'], { cwd: library });
  else await rebuildTokensAllPlatforms(project.root);
}

/** In a frame of a page that says what the studio says: select the story that there is. */
async function openCanvas(browser: Browser): Promise<Frame> {
  const canvas = openCanvasServer({ send: () => {} });
  open.push(() => canvas.close());
  const { url, reason } = await canvas.start(project.root, 'react');
  if (!url) throw new Error(String(reason));
  const select = { source: CANVAS_MESSAGE_SOURCE, type: 'select', storyId: STORY, args: {}, globals: {} };
  const html = `<script>
    addEventListener('message', ({ data }) => {
      if (data.type === 'index') frames[0].postMessage(${JSON.stringify(select)}, '*');
    });
  </script><iframe src="${url}#Button"></iframe>`;
  const studio = createServer((_, response) => response.setHeader('content-type', 'text/html').end(html));
  await new Promise<void>((resolve) => studio.listen(0, '127.0.0.1', resolve));
  open.push(() => studio.close());
  const page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(studio.address() as AddressInfo).port}`);
  return watched(page.frames()[1] as Frame);
}

async function openStorybook(browser: Browser): Promise<Frame> {
  const port = await freePort();
  const storybook = spawnNpx(['storybook', 'dev', '-p', String(port), '--ci'], {
    cwd: library,
    env: { ...process.env, FORCE_COLOR: '0', STORYBOOK_DISABLE_TELEMETRY: '1' },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  open.push(() => endChild(storybook));
  await new Promise<void>((resolve) => {
    storybook.stdout?.on('data', (text) => /Local:\s+http/i.test(String(text)) && resolve());
  });
  const page = await browser.newPage();
  await page.goto(`http://localhost:${port}/iframe.html?id=${STORY}&viewMode=story`);
  return watched(page.mainFrame());
}

async function watched(frame: Frame): Promise<Frame> {
  await frame.getByRole('button', { name: 'Save changes' }).waitFor({ timeout: 120_000 });
  if ((await waitForRound(frame, 0)) !== 0) throw new Error(`${frame.url()} shows no tokens.`);
  // The page counts its bare moments itself, which nobody would see after the build: a page that is bare for a moment
  // flashes.
  await frame.evaluate(() => {
    const root = document.documentElement;
    root.dataset.bareFrames = '0';
    const look = () => {
      const isBare = getComputedStyle(root).getPropertyValue('--round') === '';
      if (isBare) root.dataset.bareFrames = String(Number(root.dataset.bareFrames) + 1);
      requestAnimationFrame(look);
    };
    look();
  });
  return frame;
}

/** Answers the build whose tokens the page has at last; -1 without any. */
async function waitForRound(frame: Frame, round: number): Promise<number> {
  const end = performance.now() + PATIENCE_MS;
  for (;;) {
    const value = await frame.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--round'));
    const seen = Number(value) - 1;
    if (seen === round || performance.now() > end) return seen;
    await frame.waitForTimeout(20);
  }
}
