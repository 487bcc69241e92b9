/**
 * What the way from a model's provider to the page costs: for the first word, beside a program that asks the provider
 * itself, and for the window's frames while a long answer comes at 200 pieces a second, beside the same words typed by
 * the page alone. Needs the interface's build: `npm run build && node bench/model-stream.ts`. The way leads through three
 * processes, so on a busy machine it needs priority: `chrt -r 10 node bench/model-stream.ts`.
 */
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { openDesktopShell, pageOf } from '../desktop/shell.ts';
import { Project } from '../e2e/harness/project.ts';
import { APPLICATION_ROOT, applicationFolders } from '../main/folders.ts';
import { startApplication } from '../main/start.ts';
import { modelProvider } from '../stand-ins/model-provider.ts';
import { median } from './median.ts';
import type { BenchPage } from './model-stream/page.ts';

const QUESTIONS = 40;
/** About as much as a run's first question holds, with its prompt and its tools. */
const HISTORY = 'x'.repeat(64 * 1024);
const PIECES_A_SECOND = 200;
const SECONDS = 5;
const ROUNDS = 5;

const home = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
process.env.HOME = home;
process.env.SHELL = '/bin/false';
const provider = await modelProvider('k').start();
await new Project(home).lay({
  '.loom-desk/settings.json': { provider: 'openai', apiKey: 'k', model: 'm', baseUrl: `${provider.address}/v1` },
});
// The application with a page of ours in place of the interface.
const pages = join(home, 'pages');
await cp(join(APPLICATION_ROOT, 'dist'), pages, { recursive: true });
await build({
  root: join(import.meta.dirname, 'model-stream'),
  base: './',
  logLevel: 'error',
  build: { outDir: pages, emptyOutDir: false },
});

const shell = await openDesktopShell({
  name: 'Corvalen',
  version: '0.0.0-bench',
  isPackaged: false,
  interfaceFolder: pages,
  folders: applicationFolders(),
  headless: !process.env.DISPLAY,
});
const application = await startApplication(shell, { minimumSplash: 0 });
try {
  const page = pageOf(application.window);
  // While the splash covers it, the page draws no frames.
  await page.waitForFunction(() => 'bench' in window, undefined, { polling: 100 });
  const bench = await page.evaluateHandle(() => (window as unknown as { bench: BenchPage }).bench);
  const ask = (history: string) => bench.evaluate((page, text) => page.ask(text), history);

  const own: number[] = [];
  const shown: number[] = [];
  for (let question = 0; question < QUESTIONS; question += 1) {
    own.push(await firstWordOf(`${provider.address}/v1/chat/completions`));
    shown.push((await ask(HISTORY)).firstWord);
  }
  report('first word, asked directly', median(own));
  report('first word, in the page', median(shown));
  report('difference (at most 30)', median(shown) - median(own));

  const text = Array.from({ length: PIECES_A_SECOND * SECONDS }, (_, word) => `word${word} `);
  const pace = 1000 / PIECES_A_SECOND;
  const typed: number[] = [];
  const streamed: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    typed.push(
      (await bench.evaluate((page, [words, pace]) => page.type(words, pace), [text, pace] as const)).slowFrame,
    );
    provider.script.push({ text, pace });
    streamed.push((await ask('Hi')).slowFrame);
  }
  report('99 of 100 frames, typed, within', median(typed));
  report('99 of 100 frames, streamed, within', median(streamed));
} finally {
  await application.quit();
  await provider.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 5 });
}
process.exit();

function firstWordOf(address: string): Promise<number> {
  const start = performance.now();
  const body = JSON.stringify({ model: 'm', stream: true, messages: [{ role: 'user', content: HISTORY }] });
  return new Promise((resolve, reject) => {
    const asked = request(address, { method: 'POST', headers: { authorization: 'Bearer k' } }, (response) => {
      let text = '';
      response.on('data', (piece) => {
        text += piece;
        if (/"content":"\w/.test(text)) resolve(performance.now() - start);
      });
      response.on('end', () => reject(new Error(`The provider has said nothing: ${text}`)));
    });
    asked.on('error', reject).end(body);
  });
}

function report(name: string, milliseconds: number): void {
  console.log(`${name.padEnd(40)}${milliseconds.toFixed(0).padStart(6)} ms`);
}
