/*
 * Answers requests for browser archives with zips made on the spot, each holding one shell script
 * that passes its arguments on to the browser found on this machine. Playwright learns the address
 * from an environment variable, so a download has to begin after this was awaited.
 */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { freshProject } from './project.ts';
import { writeZip } from './zip.ts';

/**
 * Where Playwright downloads its browsers from until the test ends. What it gets there starts the installed browser.
 */
export async function browserHost(): Promise<StandInServer> {
  const folder = await freshProject();
  const host = new StandInServer();
  host.on('GET', /\.zip$/, async ({ path }) => {
    const name = basename(path, '.zip');
    const program = /^(chrome-headless-shell|chrome|ffmpeg)/.exec(name)?.[0];
    // An archive chrome-linux.zip holds chrome-linux/chrome, while one for ffmpeg has its program
    // at the top.
    const entry = {
      name: program === 'ffmpeg' ? name : `${name}/${program}`,
      content: `#!/bin/sh\nexec "${browserOrExplain()}" "$@"\n`,
      mode: 0o100755,
    };
    const body = await readFile(await writeZip(folder.at(`${name}.zip`), [entry]));
    return { headers: { 'content-length': String(body.length) }, body };
  });
  await host.start();
  onTestFinished(() => host.stop());
  vi.stubEnv('PLAYWRIGHT_DOWNLOAD_HOST', host.address);
  onTestFinished(() => void vi.unstubAllEnvs());
  return host;
}
