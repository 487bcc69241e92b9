import { readFile } from 'node:fs/promises';
import { findPackageJSON } from 'node:module';
import { availableParallelism } from 'node:os';
import { dirname, join } from 'node:path';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { isRecord } from '../../../common/values/records.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { layerIds, modeSelector, stagedFileName } from '../../layout/token-paths.ts';
import { ProcessFailure, type ProcessOutput } from '../../process/run-process.ts';
import { execNode } from '../../process/spawn-utils.ts';
import { STYLE_DICTIONARY_CONFIG } from '../library-configuration.ts';

const ARGUMENTS = ['build', '-c', STYLE_DICTIONARY_CONFIG, '--verbose'];
const TIME_LIMIT_MS = 30_000;
const MAX_OUTPUT = 2 * 1024 * 1024;
const MAX_ERROR_LINES = 12;
const MAX_NAMED = 20;

interface Run {
  /** Holds the token documents. */
  dir: string;
  /** For the tokens only that this mode changes. */
  mode?: string;
  /** Where the stylesheet is written; src/tokens when absent. */
  outputDir?: string;
}

/** Runs a library's own Style Dictionary. */
export async function runStyleDictionary(
  layout: TokenLayout,
  libraryDir: string,
  { dir, mode, outputDir }: Run,
): Promise<ProcessOutput> {
  const options = {
    cwd: libraryDir,
    timeout: TIME_LIMIT_MS,
    maxBuffer: MAX_OUTPUT,
    env: {
      ...process.env,
      FORCE_COLOR: '0',
      // Without it the library's configuration takes the documents by name, not by layer, and keeps old rules for modes.
      CORVALEN_TOKEN_DOCUMENTS: layerIds(layout).map(stagedFileName).join(),
      SD_BRAND_DIR: portableRelative(libraryDir, dir),
      SD_PREFIX: layout.cssPrefix,
      SD_MODE: mode,
      SD_MODE_SELECTOR: mode === undefined ? undefined : modeSelector(layout, mode),
      SD_OUTPUT_DIR: outputDir,
    },
  };
  const tool = await installedTool(libraryDir);
  if (tool === null) {
    throw new Error(`Style Dictionary is not installed in ${libraryDir}. Run "npm install" there.`);
  }
  return inSlot(async () => {
    try {
      return await execNode([tool, ...ARGUMENTS], options);
    } catch (error) {
      throw new Error(explain(error), { cause: error });
    }
  });
}

/** What libraries' configurations say of single tokens. */
const REMARKS = [
  {
    line: /^Left out, since (?:CSS has no form for its value|its value is not one complete CSS value): (.+)$/gm,
    warning: 'Warning: tokens are missing from the stylesheets, since CSS has no form for their values:',
  },
  {
    line: /^Has no unit: (.+)$/gm,
    warning: 'Warning: sizes have no unit, such as px or rem. Add it to these tokens:',
  },
];

/** What the builds' output gives reason to warn of, each kind by itself. */
export function warningsIn(outputs: string[]): string[] {
  return REMARKS.flatMap(({ line, warning }) => {
    const names = [
      ...new Set(outputs.flatMap((output) => [...output.matchAll(line)].map(([, name]) => name as string))),
    ];
    const more = names.splice(MAX_NAMED).length;
    const list = [...names, ...(more > 0 ? [`… and ${more} more`] : [])];
    return list.length > 0 ? [[warning, ...list.map((name) => `  ${name}`)].join('\n')] : [];
  });
}

/**
 * Not through npx: that takes longer to find the tool than the tool takes to build, and for a library without one it
 * asks the registry, with retries beyond any time limit while that is out of reach.
 */
async function installedTool(libraryDir: string): Promise<string | null> {
  try {
    const manifest = findPackageJSON('style-dictionary', join(libraryDir, 'package.json')) as string;
    const { bin } = JSON.parse(await readFile(manifest, 'utf8'));
    return join(dirname(manifest), isRecord(bin) ? (bin['style-dictionary'] as string) : bin);
  } catch {
    return null;
  }
}

/** In the tool's own words, which stand between a line of its source and the stack. */
function explain(error: unknown): string {
  const stderr = error instanceof ProcessFailure ? error.stderr : '';
  const start = /^\w*Error: /m.exec(stderr);
  const told =
    start &&
    stderr
      .slice(start.index + start[0].length)
      .split(/\n\s+at /, 1)[0]
      ?.trim();
  if (!told) return `Style Dictionary did not finish: ${(error as Error).message}`;
  const lines = told.split('\n');
  // One wrong group can break thousands of references.
  const rest = lines.splice(MAX_ERROR_LINES).length > 0 ? ['…'] : [];
  return `Style Dictionary failed: ${[...lines, ...rest].join('\n')}`;
}

/** More runs at once would only slow each other down, towards their time limit. */
let freeSlots = availableParallelism();
const waiting: (() => void)[] = [];

async function inSlot<Result>(work: () => Promise<Result>): Promise<Result> {
  if (freeSlots > 0) freeSlots -= 1;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else freeSlots += 1;
  }
}
