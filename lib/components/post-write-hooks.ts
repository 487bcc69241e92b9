/** A platform may name commands to run after each write of a component, such as a formatter. */

import type { PlatformContext } from '../layout/platform-context.ts';
import { mayRun } from '../permissions/approved-commands.ts';
import { platformCommands } from '../permissions/project-commands.ts';
import { getBundledEnv } from '../process/node-paths.ts';
import { runProcess } from '../process/run-process.ts';

const TIME_LIMIT_MS = 30_000;

/** Answers whether any has run. Never fails: the component is written already. */
export async function runPostWriteHooks(projectRoot: string, { id, conventions }: PlatformContext): Promise<boolean> {
  try {
    const commands = platformCommands(projectRoot, id, conventions, 'hooks.postWrite');
    if (!(await mayRun(projectRoot, commands))) {
      console.warn(`The postWrite hooks of the ${id} platform did not run: they are not approved on this machine.`);
      return false;
    }
    for (const { line, cwd } of commands) {
      await runInShell(line, cwd).catch((error: Error) =>
        console.warn(`postWrite hook failed: ${line}`, error.message),
      );
    }
    return commands.length > 0;
  } catch (error) {
    console.warn(`The postWrite hooks of the ${id} platform did not run:`, error);
    return false;
  }
}

async function runInShell(command: string, cwd: string): Promise<void> {
  const env = { ...getBundledEnv(), FORCE_COLOR: '0' };
  if (process.platform !== 'win32') {
    await runProcess('/bin/sh', ['-c', command], { cwd, env, timeout: TIME_LIMIT_MS });
    return;
  }
  // As a variable the line reaches the interpreter with its quotes as they are.
  const withLine = { ...env, CORVALEN_HOOK: command };
  await runProcess('cmd.exe', ['/d', '/s', '/c', '%CORVALEN_HOOK%'], { cwd, env: withLine, timeout: TIME_LIMIT_MS });
}
