/** Checks the types of each half against its own configuration: every `tsconfig.<half>.json` there is. */
import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { packageProgram, root } from './prepare.ts';

const compiler = packageProgram('typescript/bin/tsc');
const configurations = globSync('tsconfig.*.json', { cwd: root }).filter((name) => name !== 'tsconfig.base.json');
const failed = configurations.filter((name) => {
  const { status } = spawnSync(process.execPath, [compiler, '-p', name], { cwd: root, stdio: 'inherit' });
  return status !== 0;
});
if (failed.length > 0) process.exit(1);
