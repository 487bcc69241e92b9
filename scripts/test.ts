/** Everything that has to hold before a change lands: format, lint, walls, types, tests. */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import {
  ensureBrowser,
  ensureInterface,
  ensureNodeRuntime,
  ensureVirtualDesktop,
  packageProgram,
  root,
} from './prepare.ts';

ensureBrowser();
ensureVirtualDesktop();
ensureNodeRuntime();
await ensureInterface();

/**
 * After the title come the arguments for Node itself: a script, then its options. What is typed
 * after this script's name reaches only the tests, so a file name there narrows them but not the
 * other checks.
 */
const checks: [title: string, script: string, ...args: string[]][] = [
  ['Format and lint', packageProgram('@biomejs/biome/bin/biome'), 'check', '--error-on-warnings', '.'],
  ['Walls between the rooms', join(root, 'scripts', 'check-imports.ts')],
  ['Types', join(root, 'scripts', 'typecheck.ts')],
  ['Tests', packageProgram('vitest/vitest.mjs'), 'run', ...process.argv.slice(2)],
];

for (const [title, ...script] of checks) {
  console.log(`\n${title} …`);
  const { status } = spawnSync(process.execPath, script, { cwd: root, stdio: 'inherit' });
  // A check ended by a signal has the status null and fails too. The first failure ends the run.
  if (status !== 0) {
    console.error(`${title}: failed.`);
    process.exit(1);
  }
}
