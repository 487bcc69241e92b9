/*
 * Tests the scheduling of installs and the install itself. The first test uses a fake install that
 * stays pending until released, so a log shows the order of begins and ends. The other two run
 * installLibrary on packages laid out locally, then look at node_modules, the lock file and a
 * marker in the home folder.
 */
import { existsSync } from 'node:fs';
import { chmod } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as turn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { lacksPackages } from '../platforms/library-packages.ts';
import { rollupBindingPackage } from '../platforms/rollup-binding.ts';
import { runProcess } from '../process/run-process.ts';
import { installLibrary, makeDependencyInstaller } from './dependency-installer.ts';

test('changes during an install give exactly one more, and libraries do not wait for each other', async () => {
  const project = await freshProject({ 'a/node_modules/x': '', 'b/node_modules/x': '', 'c/package.json': '{}' });
  const log: string[] = [];
  const finish: (() => void)[] = [];
  const failures: unknown[] = [];
  const installer = makeDependencyInstaller(
    async (folder) => {
      const name = folder.slice(-1);
      log.push(`${name} begins`);
      // Each install hangs here until the loop below calls its resolver, which puts the order of
      // endings in the test's hands.
      await new Promise<void>((resolve) => finish.push(resolve));
      log.push(`${name} ends`);
      if (name === 'b') throw new Error('offline');
    },
    (message) => failures.push(message),
  );
  // c has no node_modules, so schedule passes it over, while a and b start side by side.
  for (const name of ['a', 'b', 'c']) installer.schedule(project.at(name));
  await turn();
  // The first call queues one install behind the running one; the other two find the folder in
  // waiting and add nothing.
  for (let times = 0; times < 3; times++) installer.schedule(project.at('a'));
  const idle = installer.idle();
  // finish holds the resolvers of a and b. Releasing a lets its queued install push a third during
  // the turn, so the loop releases a, b and a again.
  while (finish.length > 0) {
    finish.shift()?.();
    await turn();
  }
  await idle;
  expect(log).toEqual(['a begins', 'b begins', 'a ends', 'a begins', 'b ends', 'a ends']);
  expect(failures).toEqual([`[sync] installing dependencies in ${project.at('b')} failed`]);
});

test('an install leaves the lock file as it came, and runs no script of what it installs', async () => {
  const binding = rollupBindingPackage() ?? 'binding';
  // The uneven spaces make even a mere reformatting of the file fail the exact comparison below.
  const lock = '{ "name": "ui",   "lockfileVersion": 3, "packages": {} }';
  const project = await freshProject({
    'package.json': { name: 'ui', dependencies: { added: 'file:./added', [binding]: 'file:./binding' } },
    'package-lock.json': lock,
    'added/package.json': { name: 'added', version: '1.0.0', scripts: { install: 'node -e "process.exit(1)"' } },
    'binding/package.json': { name: binding, version: '1.0.0' },
  });
  await installLibrary(project.root);
  expect(await project.files('node_modules')).toContain('added');
  expect(await project.text('package-lock.json')).toBe(lock);
});

test('a new package from git runs nothing of its own and waits, while the others are installed', async () => {
  // If npm took its git command from this package's .npmrc, the program would run and leave the
  // marker that the last line looks for.
  const project = await freshProject({
    'ui/added/package.json': { name: 'added', version: '1.0.0' },
    'git/package.json': { name: 'git', scripts: { prepare: 'true' }, devDependencies: { x: 'git+file:///nowhere' } },
    'git/.npmrc': 'git=./program',
    'git/program': '#!/bin/sh\necho ran > "$HOME/ran"',
  });
  await freshHome();
  await chmod(project.at('git/program'), 0o755);
  const source = `git+file://${project.at('git')}`;
  await project.lay({ 'ui/package.json': { name: 'ui', dependencies: { added: 'file:./added', git: source } } });
  for (const args of [
    ['init'],
    ['add', '-A'],
    ['-c', 'user.name=A', '-c', 'user.email=a@b.test', 'commit', '-m', 'A'],
  ]) {
    await runProcess('git', args, { cwd: project.at('git') });
  }
  await installLibrary(project.at('ui'));
  expect(lacksPackages(project.at('ui'))).toBe(true);
  expect(await project.files('ui/node_modules')).toEqual(expect.arrayContaining(['added']));
  expect(existsSync(join(homedir(), 'ran'))).toBe(false);
});
