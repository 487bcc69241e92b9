/*
 * Installs verdaccio from npm into the given folder, runs it as a child process on a free port,
 * and hands back its address with ways to publish to it and to end it. It returns only once the
 * server answers, so a caller can publish at once; ending it is left to the caller.
 */
import { execFile, spawn } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { endChild, registerChild } from '../../lib/process/children.ts';
import { freePort } from './ports.ts';

const run = promisify(execFile);

const CONFIGURATION = `storage: ./packages
packages:
  '**': { access: $all, publish: $all }
log: { type: stdout, format: json, level: error }
`;

/** A real registry in a folder of its own. It has what is published to it, and passes nothing else on. */
export async function startCompanyRegistry(folder: string) {
  await mkdir(folder, { recursive: true });
  // With a package.json here, npm installs into this folder and doesn't look for a project further
  // up.
  await writeFile(join(folder, 'package.json'), '{}');
  await writeFile(join(folder, 'config.yaml'), CONFIGURATION);
  await run('npm', ['install', 'verdaccio'], { cwd: folder });
  const port = await freePort();
  const program = join(folder, 'node_modules', 'verdaccio', 'bin', 'verdaccio');
  const child = spawn(process.execPath, [program, '--config', 'config.yaml', '--listen', String(port)], {
    cwd: folder,
    stdio: 'ignore',
    detached: true,
  });
  registerChild(child, 'server');
  const address = `http://localhost:${port}`;
  // A response of any status will do; a refused connection becomes null and is tried again after
  // 200 ms.
  while (!(await fetch(address).catch(() => null))) {
    if (child.exitCode !== null) throw new Error('The registry has ended.');
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
  return {
    address,
    async publish(tarball: string): Promise<void> {
      // Anyone may publish, but npm sends nothing without a token.
      await run('npm', ['publish', tarball, `--registry=${address}`, `--//localhost:${port}/:_authToken=anyone`]);
    },
    close: () => endChild(child),
  };
}
