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

const checks: [title: string, program: string, ...args: string[]][] = [
  ['Format and lint', packageProgram('biome'), 'check', '--error-on-warnings', '.'],
  ['Walls between the rooms', process.execPath, join(root, 'scripts', 'check-imports.ts')],
  ['Types', process.execPath, join(root, 'scripts', 'typecheck.ts')],
  ['Tests', process.execPath, join(root, 'node_modules', 'vitest', 'vitest.mjs'), 'run', ...process.argv.slice(2)],
];

for (const [title, program, ...args] of checks) {
  console.log(`\n${title} …`);
  const { status } = spawnSync(program, args, { cwd: root, stdio: 'inherit' });
  if (status !== 0) {
    console.error(`${title}: failed.`);
    process.exit(1);
  }
}
