/**
 * The Chromium that the checks drive. Each copy of Playwright accepts only the build that its version names, kept in a
 * cache that all copies share.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, sep } from 'node:path';
import type { BrowserStatus } from '../../common/checks/visual-tests.ts';
import { startProcess } from '../process/run-process.ts';
import {
  installerEnvironment,
  ownPlaywrightVersion,
  resolveExecutablePath,
  resolvePlaywrightCli,
} from './playwright-copy.ts';

/** Hears what the installer says, piece by piece. */
export type OnOutput = (text: string) => void;

const BUILD_FOLDER = /^chromium-(\d+)$/;
/** The end of the installer's output that its failure shows. */
const TAIL_CHARS = 4000;
const PROGRESS_ROWS = /^\|?[■ ]*\| +\d+% of .*\n/gm;

/** Downloads under way, by library; the application's own under "". */
const installs = new Map<string, Promise<BrowserStatus>>();

/** Where the browsers belong that couldn't be downloaded. */
const undownloadable = new Set<string | null>();

/** Whether its download has failed since the start. */
export function isUndownloadable({ executablePath }: BrowserStatus): boolean {
  return undownloadable.has(executablePath);
}

/** Read afresh each time. With a library's folder it is about the copy that the library brings. */
export async function getBrowserStatus(libraryDir?: string): Promise<BrowserStatus> {
  const executablePath = await resolveExecutablePath(libraryDir);
  const build = executablePath === null ? null : splitExecutablePath(executablePath);
  const problem =
    libraryDir === undefined
      ? 'Playwright could not resolve a Chromium build for this platform.'
      : `Playwright is not installed in ${libraryDir}. Run \`npm install\` there first.`;
  return {
    // What runs without a window is a program of its own, in a folder beside the browser's.
    installed: executablePath !== null && existsSync(executablePath) && (!build || existsSync(build.headlessShellDir)),
    executablePath,
    cacheDir: build?.cacheDir ?? null,
    revision: build?.revision ?? null,
    otherRevisions: build ? await findOtherRevisions(build.cacheDir, build.revision) : [],
    installCommand: installCommandFor(libraryDir, executablePath === null),
    ...(executablePath === null && { error: problem }),
  };
}

/**
 * Downloads the build. Whoever asks while a download for the same copy runs shares it, and hears none of its output.
 */
export function installChromium(onOutput: OnOutput, libraryDir?: string): Promise<BrowserStatus> {
  const key = libraryDir ?? '';
  const install = installs.get(key) ?? runInstall(onOutput, libraryDir).finally(() => installs.delete(key));
  installs.set(key, install);
  return install;
}

/** Downloads the build unless it is there. */
export async function ensureChromium(onOutput: OnOutput, libraryDir?: string): Promise<void> {
  const status = await getBrowserStatus(libraryDir);
  if (status.installed) return;
  onOutput(`Playwright's Chromium (build ${status.revision ?? 'unknown'}) is not installed — downloading it now…\n`);
  try {
    await installChromium(onOutput, libraryDir);
  } catch (error) {
    throw new Error(describeMissingBrowser(status, (error as Error).message), { cause: error });
  }
}

export function describeMissingBrowser(status: BrowserStatus, detail?: string): string {
  const { error, revision, otherRevisions, installCommand } = status;
  const others = otherRevisions.map((other) => `chromium-${other}`).join(', ');
  const sentences = [
    "Playwright's Chromium browser is not available.",
    error,
    revision && `Required build: chromium-${revision}.`,
    others &&
      `The browser cache has other builds (${others}) but not the required one — Playwright only accepts its own pinned build.`,
    `Automatic download failed. Run: ${installCommand}`,
  ];
  return sentences.filter(Boolean).join(' ') + (detail ? `\n\n${detail}` : '');
}

function installCommandFor(libraryDir?: string, lacksPackages = false): string {
  // Without a version, npx would take the newest Playwright, whose build the application's own doesn't accept.
  if (libraryDir === undefined) return `npx playwright@${ownPlaywrightVersion()} install chromium`;
  return `cd ${shellQuote(libraryDir)} && ${lacksPackages ? 'npm install && ' : ''}npx playwright install chromium`;
}

function shellQuote(text: string): string {
  return /^[\w@%+=:,./-]+$/.test(text) ? text : `'${text.replaceAll("'", `'\\''`)}'`;
}

function splitExecutablePath(path: string) {
  const segments = path.split(sep);
  const place = segments.findIndex((segment) => BUILD_FOLDER.test(segment));
  const revision = segments[place]?.match(BUILD_FOLDER)?.[1];
  if (revision === undefined) return null;
  const cacheDir = segments.slice(0, place).join(sep);
  return { revision, cacheDir, headlessShellDir: join(cacheDir, `chromium_headless_shell-${revision}`) };
}

async function findOtherRevisions(cacheDir: string, revision: string): Promise<string[]> {
  const names = await readdir(cacheDir).catch(() => []);
  return names
    .flatMap((name) => name.match(BUILD_FOLDER)?.[1] ?? [])
    .filter((other) => other !== revision)
    .sort();
}

async function runInstall(onOutput: OnOutput, libraryDir?: string): Promise<BrowserStatus> {
  const command = installCommandFor(libraryDir);
  const cli = resolvePlaywrightCli(libraryDir);
  if (cli === null) {
    throw new Error(
      `Could not locate the Playwright CLI in ${libraryDir ?? 'the app'}. Install the browser manually with: ${command}`,
    );
  }
  let tail = '';
  const installer = startProcess(process.execPath, [cli, 'install', 'chromium'], {
    cwd: libraryDir,
    env: installerEnvironment(libraryDir),
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  for (const stream of [installer.stdout, installer.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => {
      tail = (tail + text).slice(-TAIL_CHARS);
      onOutput(text);
    });
  }
  const [code, signal] = await once(installer, 'close').catch(({ message }) => {
    throw new Error(`Could not start the Playwright installer: ${message}`);
  });

  const status = await getBrowserStatus(libraryDir);
  if (status.installed) return status;
  undownloadable.add(status.executablePath);
  const output = tail.replace(PROGRESS_ROWS, '').trim();
  throw new Error(
    `Playwright browser install exited with code ${code ?? signal} but the browser is still missing. Run this by hand to see the full output: ${command}${output && `\n\n${output}`}`,
  );
}
