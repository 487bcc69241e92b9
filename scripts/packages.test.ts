import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { runProcess } from '../lib/process/run-process.ts';
import { root } from './prepare.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvalen-packages-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The script takes the folder above its own as root, so the copy works on this one alone.
  cpSync(join(root, 'scripts', 'packages.mjs'), join(folder, 'scripts', 'packages.mjs'));
  writeFileSync(join(folder, 'package-lock.json'), '{}');
});

/** Starts in a folder where this stands in for the machine's npm. */
function start(npm: string) {
  writeFileSync(join(folder, 'npm'), `#!/bin/sh\n${npm}\n`, { mode: 0o755 });
  const script = "import('./scripts/packages.mjs').then(({ continueWith }) => continueWith('started.ts'))";
  return runProcess(process.execPath, ['-e', script], { cwd: folder, env: { PATH: `${folder}:/bin:/usr/bin` } });
}

test('the packages count as installed once their own Node.js has added what the machine’s has left out', async () => {
  const [programs, broken] = [join(folder, 'packages', 'node', 'bin'), join(folder, 'broken')];
  mkdirSync(programs, { recursive: true });
  // Fails for as long as the file `broken` exists.
  writeFileSync(join(programs, 'node'), '#!/bin/sh\necho "$@" >> ran; test ! -e broken\n', { mode: 0o755 });
  writeFileSync(broken, '');
  // Replacing `node_modules` also removes the stamp of an earlier installation.
  const npm = 'echo "$@" >> ran; rm -r node_modules; cp -r packages node_modules';
  await expect(start(npm)).rejects.toMatchObject({ code: 1 });
  rmSync(broken);
  for (let starts = 0; starts < 2; starts += 1) await start(npm);
  writeFileSync(join(folder, 'package-lock.json'), '{ "newer": true }');
  await start(npm);
  const ran = readFileSync(join(folder, 'ran'), 'utf8').match(/\b(ci|install|started)\b/g);
  // By start: `ci install` fails and leaves no stamp; `ci install started` does it all again;
  // `started` finds the stamp; `install started` follows the changed lock file, without `ci`, as
  // the own Node is there.
  expect(ran?.join(' ')).toBe('ci install ci install started started install started');
});

test.each([
  ['npm ERR! code SELF_SIGNED_CERT_IN_CHAIN', 'NODE_EXTRA_CA_CERTS'],
  ['npm error code EACCES\nnpm error path /home/a b/.npm', "/home/a b/.npm can't be written"],
  ['npm error code ENOTFOUND', 'Check the network'],
])('%s: %s', async (complaint, nextStep) => {
  const failure = start(`echo '${complaint}' >&2; exit 1`);
  await expect(failure).rejects.toMatchObject({ stderr: expect.stringContaining(nextStep) });
});

test('names a folder that takes no packages before npm is started', async () => {
  // A file in the place of the folder makes creating it fail. The empty output shows that the
  // script stopped before announcing the installation.
  writeFileSync(join(folder, 'node_modules'), '');
  await expect(start('echo started')).rejects.toMatchObject({
    stdout: '',
    stderr: expect.stringContaining(`${folder} can't be written`),
  });
});
