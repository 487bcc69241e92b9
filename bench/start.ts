/**
 * How long the main window takes to its page's first answered operation, beside a window with an empty page, and how
 * much code it reads for its screens: `node bench/start.ts`, after `npm run build`. In real windows where there is a
 * display.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DesktopShell, WindowOptions } from '../common/desktop/desktop-shell.ts';
import { openDesktopShell } from '../desktop/shell.ts';
import { APPLICATION_ROOT, applicationFolders } from '../main/folders.ts';
import { startApplication } from '../main/start.ts';
import { median } from './median.ts';

const ROUNDS = 9;

/**
 * HOME points here before any shell opens or the application starts, so the settings of whoever
 * runs the bench stay out of it.
 */
const folder = mkdtempSync(join(tmpdir(), 'corvalen-bench-'));
process.env.HOME = folder;
// By the XDG convention this variable outranks HOME, and would lead programs that honour it away
// from the temporary folder.
delete process.env.XDG_CONFIG_HOME;
const pages = join(folder, 'pages');
// The pages are a copy, so that `empty.html` can lie beside the interface, under the same origin,
// without being written into the build itself.
cpSync(join(APPLICATION_ROOT, 'dist'), pages, { recursive: true });
writeFileSync(join(pages, 'empty.html'), '<!doctype html><title>Empty</title>');

const empty: number[] = [];
const main: number[] = [];
try {
  for (let round = 0; round < ROUNDS; round += 1) {
    const shell = await openDesktopShell({
      name: 'Corvalen',
      version: '0.0.0-bench',
      isPackaged: false,
      interfaceFolder: pages,
      folders: applicationFolders(),
      headless: !process.env.DISPLAY,
    });
    // The browser has its first window open already.
    await shell.createWindow({ title: 'First', width: 420, height: 300 });
    // Both times of a round come from the same shell. The main page has to be second, since its
    // measurement ends by quitting the application.
    empty.push(await timeOfEmptyPage(shell));
    main.push(await timeOfMainPage(shell));
  }
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
console.log(`empty page shown          ${median(empty).toFixed(0).padStart(5)} ms`);
console.log(`first operation answered  ${median(main).toFixed(0).padStart(5)} ms`);
// Divides the two medians rather than taking the median of each round's ratio: 240 ms and 300 ms
// give 1.25.
console.log(`ratio                     ${(median(main) / median(empty)).toFixed(2).padStart(5)} (at most 1.34)`);
console.log(`code read at the start    ${kilobytes(['index.html', 'shell/screens.tsx'])}`);
// Names the parts of the line above once more, so this is a total and not an addition to it.
console.log(
  `  and for the studio      ${kilobytes(['index.html', 'shell/screens.tsx', 'shell/frame.tsx', '../common/text/yaml-record.ts'])}`,
);
process.exit();

/** The size of these parts of the interface, with all that they can't do without. */
function kilobytes(parts: string[]): string {
  const folder = join(APPLICATION_ROOT, 'dist');
  const chunks: Record<string, { file: string; imports?: string[] }> = JSON.parse(
    readFileSync(join(folder, '.vite/manifest.json'), 'utf8'),
  );
  const files = new Set<string>();
  // Walks the manifest's static `imports` only. Code behind a dynamic import counts only if its
  // entry is named in `parts` or imported statically by one that is.
  const add = (name: string) => {
    const chunk = chunks[name];
    if (!chunk) throw new Error(`The build has no "${name}".`);
    if (files.has(chunk.file)) return;
    // Noted before its imports are followed: this ends circular imports and counts a shared chunk
    // once.
    files.add(chunk.file);
    chunk.imports?.forEach(add);
  };
  parts.forEach(add);
  const bytes = [...files].reduce((sum, file) => sum + statSync(join(folder, file)).size, 0);
  return `${(bytes / 1000).toFixed(0).padStart(5)} kB`;
}

async function timeOfEmptyPage(shell: DesktopShell): Promise<number> {
  const start = performance.now();
  const window = await shell.createWindow({ title: 'Empty', width: 1400, height: 900, hidden: true });
  await window.load(`${shell.origin}/empty.html`);
  return performance.now() - start;
}

/**
 * Puts itself between the application and the shell: a window that comes with a bridge gets one
 * whose `invoke` reports its first answer. Windows without a bridge pass through unchanged and
 * don't start the clock.
 */
async function timeOfMainPage(shell: DesktopShell): Promise<number> {
  let start = 0;
  const answered = Promise.withResolvers<number>();
  const createWindow = (options: WindowOptions) => {
    const { bridge } = options;
    if (!bridge) return shell.createWindow(options);
    start = performance.now();
    const invoke: typeof bridge.invoke = async (...call) => {
      const answer = await bridge.invoke(...call);
      // Later answers call this too, but a promise keeps its first value. A call that fails never
      // gets here, so the next successful one counts.
      answered.resolve(performance.now() - start);
      return answer;
    };
    return shell.createWindow({ ...options, bridge: { ...bridge, invoke } });
  };
  const application = await startApplication({ ...shell, createWindow }, { minimumSplash: 0 });
  // The application may be up before its page has had an answer, hence the separate wait. Quitting
  // comes after the time is taken.
  const time = await answered.promise;
  await application.quit();
  return time;
}
