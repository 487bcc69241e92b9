import { mkdtemp, readFile, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { readTextFile, updateFile, writeFileAtomic } from '../../files/atomic-file.ts';
import { rm } from '../../files/held-files.ts';
import { requireWritable } from '../../files/outward-links.ts';
import { directoryBelow } from '../../layout/token-paths.ts';
import type { ProcessOutput } from '../../process/run-process.ts';
import { STYLE_DICTIONARY_CONFIG } from '../library-configuration.ts';
import type { BuildInput, ModeInput } from './build-input.ts';
import { composeModeStylesheet, type ModeStylesheet } from './mode-stylesheet.ts';
import { runStyleDictionary } from './style-dictionary.ts';

/**
 * Writes variables.css and each mode's own stylesheet, which is folded into it as well. A page that is open in Storybook
 * reads a stylesheet as soon as it changes, so each appears as a whole, and only when its text is another.
 */
export async function buildStylesheets(input: BuildInput, libraryDir: string): Promise<ProcessOutput> {
  const configuration = await readTextFile(join(libraryDir, STYLE_DICTIONARY_CONFIG));
  if (!configuration?.includes('SD_OUTPUT_DIR')) return buildInPlace(input, libraryDir);
  const { layout, modes } = input;
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-tokens-'));
  try {
    const outputDir = (mode?: string) =>
      join(folder, mode === undefined ? 'default' : `mode-${encodeURIComponent(mode)}`);
    const output = await runAll(input, libraryDir, outputDir);
    const base = await readTextFile(join(outputDir(), 'variables.css'));
    const built = await Promise.all(
      modes.map(async ({ mode }) => ({
        mode,
        css: await readTextFile(directoryBelow(outputDir(mode), `variables.${mode}.css`)),
      })),
    );
    const stylesheets = join(libraryDir, 'src', 'tokens');
    for (const { mode, css } of built) {
      const path = directoryBelow(stylesheets, `variables.${mode}.css`);
      if (css === null) await rm(path, { force: true });
      else await writeChanged(path, css);
    }
    // Without a single token the tool writes nothing.
    if (base !== null) {
      await writeChanged(
        join(stylesheets, 'variables.css'),
        composeModeStylesheet(layout, base, built.filter(isWritten)),
      );
    }
    return output;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const isWritten = (stylesheet: { mode: string; css: string | null }): stylesheet is ModeStylesheet =>
  stylesheet.css !== null;

const writeChanged = (path: string, text: string) =>
  updateFile(path, (former) => (former === text ? null : text), { isOwn: false });

/** One run for the default values and one for each mode that changes any. Answers what the first one printed. */
async function runAll(
  { layout, dir, modes }: BuildInput,
  libraryDir: string,
  outputDir: (mode?: string) => string | undefined,
): Promise<ProcessOutput> {
  const changed = modes.filter(changesAny);
  const runs = await Promise.allSettled([
    runStyleDictionary(layout, libraryDir, { dir, outputDir: outputDir() }),
    ...changed.map(({ dir, mode }) =>
      runStyleDictionary(layout, libraryDir, { dir, mode, outputDir: outputDir(mode) }),
    ),
  ]);
  for (const [index, run] of runs.entries()) {
    if (run.status === 'fulfilled') continue;
    const mode = changed[index - 1]?.mode;
    if (mode === undefined) throw run.reason;
    throw new Error(`In the mode "${mode}": ${run.reason.message}`, { cause: run.reason });
  }
  return (runs[0] as PromiseFulfilledResult<ProcessOutput>).value;
}

const changesAny = ({ changes }: ModeInput) => changes > 0;

/** Vite passes over a change within 50 ms of the one before: its Storybook would go on without the modes. */
const WATCHER_PAUSE = 100;

/** For a configuration of the library's owner that writes into src/tokens whatever it is told. */
async function buildInPlace(input: BuildInput, libraryDir: string): Promise<ProcessOutput> {
  const { layout, dir, modes } = input;
  const stylesheets = join(libraryDir, 'src', 'tokens');
  const composed = join(stylesheets, 'variables.css');
  const outputs = modes.map(({ mode }) => directoryBelow(stylesheets, `variables.${mode}.css`));
  // It writes through links as well.
  for (const path of [composed, ...outputs]) requireWritable(path);
  const former = await Promise.all(
    [composed, ...outputs].map(async (path) => [path, await readTextFile(path)] as const),
  );
  await Promise.all(outputs.map((path) => rm(path, { force: true })));
  let output: ProcessOutput;
  try {
    output = await runAll(input, libraryDir, () => undefined);
  } catch (error) {
    // The other runs have written theirs: a library with new tokens and no modes would be worse than the old one.
    await Promise.all(former.map(([path, text]) => text !== null && writeFileAtomic(path, text)));
    throw error;
  }
  const texts = await Promise.all(outputs.map(readTextFile));
  const built = modes.map(({ mode }, index) => ({ mode, css: texts[index] || null })).filter(isWritten);
  // A configuration that knows no modes has written theirs over the default one.
  if (built.length < modes.filter(changesAny).length) output = await runStyleDictionary(layout, libraryDir, { dir });
  if (built.length > 0) {
    await setTimeout(Math.max(0, (await stat(composed)).mtimeMs + WATCHER_PAUSE - Date.now()));
    await writeFileAtomic(composed, composeModeStylesheet(layout, await readFile(composed, 'utf8'), built));
  }
  return output;
}
