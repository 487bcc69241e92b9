import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { onTestFinished } from 'vitest';

export interface ScreenWindow {
  size: string;
  isShown: boolean;
}

type AtEnd = (close: () => void | Promise<void>) => void;

/** A desktop of the test's own, with a window manager: without one, no window can be hidden. */
export class VirtualDesktop {
  readonly display: string;
  private readonly screenFolder: string;

  /** Null where its programs are missing. */
  static async start(atEnd: AtEnd = onTestFinished): Promise<VirtualDesktop | null> {
    if (['Xvfb', 'openbox', 'xwininfo'].some((name) => spawnSync(name, ['--help']).error)) return null;
    const screenFolder = mkdtempSync(join(tmpdir(), 'corvalen-screen-'));
    atEnd(() => rmSync(screenFolder, { recursive: true, force: true }));
    const server = spawn(
      'Xvfb',
      ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-fbdir', screenFolder, '-nolisten', 'tcp'],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
    );
    atEnd(() => end(server));
    const [number] = await once(server.stdio[3] as Readable, 'data');
    const desktop = new VirtualDesktop(`:${String(number).trim()}`, screenFolder);
    const manager = spawn('openbox', [], { stdio: 'ignore', env: { ...process.env, DISPLAY: desktop.display } });
    atEnd(() => end(manager));
    return desktop;
  }

  private constructor(display: string, screenFolder: string) {
    this.display = display;
    this.screenFolder = screenFolder;
  }

  /** What a point of the screen shows, as red, green and blue. */
  colour(x: number, y: number): number[] {
    // An X window dump: a header of 32-bit words, a table of colours, then the lines.
    const dump = readFileSync(join(this.screenFolder, 'Xvfb_screen0'));
    const [headerLength = 0, lineLength = 0, colours = 0] = [0, 12, 19].map((word) => dump.readUInt32BE(word * 4));
    const point = headerLength + colours * 12 + y * lineLength + x * 4;
    return [...dump.subarray(point, point + 3)].reverse();
  }

  /** Null while there is no window with that title. */
  window(title: string): ScreenWindow | null {
    const { status, stdout } = spawnSync('xwininfo', ['-display', this.display, '-name', title], { encoding: 'utf8' });
    if (status !== 0) return null;
    const value = (name: string) => new RegExp(`${name}: (.*)`).exec(stdout)?.[1];
    return { size: `${value('Width')}x${value('Height')}`, isShown: value('Map State') === 'IsViewable' };
  }
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = once(child, 'exit');
  child.kill();
  await ended;
}
