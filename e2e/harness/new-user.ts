/*
 * Starts an installed application in a surrounding without developer tools and takes hold of its
 * windows. The constructor builds a home folder, a folder of links to the system's programs and a
 * wrapper around the browser. `start` then finds the debugging port that the wrapped browser has
 * written down and connects to it, and `quit` undoes this. Waiting is done by polling, up to one
 * shared limit.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Frame, type Page } from 'playwright-core';
import { browserOrExplain } from '../../desktop/find-browser.ts';

/**
 * Also matches a tool's relatives with a dash or an ending: `git-shell` and `node.exe` are left
 * out, `gitk` is kept.
 */
const DEVELOPER_TOOLS = /^(node|nodejs|npm|npx|corepack|yarn|pnpm|bun|deno|git|gh)(-.*|\.\w+)?$/;
const START_LIMIT_MS = 60_000;

/** Somebody with an account on this machine and no developer tools, who starts an installation and clicks. */
export class NewUser {
  readonly home: string;
  readonly #env: NodeJS.ProcessEnv;
  #application: ChildProcess | null = null;
  #browser: Browser | null = null;

  constructor(folder: string, env: NodeJS.ProcessEnv) {
    this.home = join(folder, 'home');
    const programs = join(folder, 'programs');
    // Fails if one of them exists, so each user needs a folder of their own, which must be there
    // already.
    for (const path of [this.home, programs]) mkdirSync(path);
    // Searched in this order, and the first program of a name wins, as it would in a `PATH`.
    for (const path of ['/usr/local/bin', '/usr/bin', '/bin', '/usr/sbin', '/sbin']) {
      for (const name of existsSync(path) ? readdirSync(path) : []) {
        const link = join(programs, name);
        if (!DEVELOPER_TOOLS.test(name) && !existsSync(link)) symlinkSync(join(path, name), link);
      }
    }
    // A login shell reads this after the system's profile, which may have set another `PATH`.
    writeFileSync(join(this.home, '.profile'), `PATH='${programs}'\n`);
    // The windows' browser also listens to whoever clicks in the user's place.
    const browser = join(folder, 'browser');
    // With port 0 the browser picks a free one itself. `exec` puts the browser in the shell's
    // place, so signals to this process reach it.
    writeFileSync(browser, `#!/bin/sh\nexec '${browserOrExplain()}' --remote-debugging-port=0 "$@"\n`, { mode: 0o755 });
    // Nothing is inherited from the test's own environment. What the caller passes comes last and
    // wins.
    this.#env = {
      HOME: this.home,
      PATH: programs,
      SHELL: '/bin/sh',
      LANG: 'C.UTF-8',
      CORVALEN_BROWSER: browser,
      ...env,
    };
  }

  /** Answers the main window's page. */
  async start(launcher: string): Promise<Page> {
    const port = join(this.home, '.config', 'Corvalen', 'browser', 'DevToolsActivePort');
    this.#application = spawn(launcher, [], { env: this.#env, cwd: this.home, stdio: 'inherit' });
    // Only the pauses are counted, so the real wait can be somewhat longer than the limit.
    for (let waited = 0; waited < START_LIMIT_MS; waited += 200) {
      await wait(200);
      if (!existsSync(port)) continue;
      // The browser writes the port on the first line of this file.
      const address = `http://127.0.0.1:${readFileSync(port, 'utf8').split('\n')[0]}`;
      // A connection that fails is tried again in the next round. One that succeeded is kept.
      this.#browser ??= await chromium.connectOverCDP(address).catch(() => null);
      const pages = this.#browser?.contexts().flatMap((context) => context.pages()) ?? [];
      const page = pages.find((candidate) => candidate.url().includes('/index.html'));
      // Nobody clicks in a window that still hides behind the splash.
      if (page && !pages.some((candidate) => candidate.url().includes('/splash.html'))) return page;
    }
    throw new Error('The main window did not appear.');
  }

  async quit(): Promise<void> {
    const application = this.#application;
    // Cleared before anything is awaited, so that a second call finds nothing left to end.
    this.#application = null;
    await this.#browser?.close().catch(() => {});
    this.#browser = null;
    // A process that has exited won't send `exit` again, and waiting for it would never end.
    if (!application || application.exitCode !== null) return;
    // Listens before the signal is sent, so that the exit can't be missed.
    const ended = once(application, 'exit');
    application.kill();
    await ended;
  }
}

/** The frame in which the shell shows its dialogs. */
export async function dialogOf(page: Page): Promise<Frame> {
  for (let waited = 0; waited < START_LIMIT_MS; waited += 50) {
    const frame = page.frames().find((candidate) => candidate.url().includes('/desk.html'));
    if (frame) return frame;
    await wait(50);
  }
  throw new Error(`There is no dialog, only ${page.frames().map((frame) => frame.url())}.`);
}
