/**
 * A platform may name commands to run after each write of a component, such as a formatter. `platform.yml` reaches a
 * project by sync too, so they run only as the user of this machine has approved them.
 */
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { conventionValue } from '../../common/platforms/platform-conventions.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { storybookCwd } from '../layout/library-root.ts';
import type { PlatformContext } from '../layout/platform-context.ts';
import { getBundledEnv } from '../process/node-paths.ts';
import { runProcess } from '../process/run-process.ts';
import { userFolder } from '../settings/settings-store.ts';

export interface PostWriteHooks {
  /** Each a line for the system's shell. */
  commands: string[];
  cwd: string;
}

/** Asks the user. */
export type ApproveHooks = (platformId: string, hooks: PostWriteHooks) => Promise<boolean>;

const TIME_LIMIT_MS = 30_000;

/** Never fails: the component is written already. */
export async function runPostWriteHooks(
  projectRoot: string,
  { id, dsLibDir, conventions }: PlatformContext,
  approve: ApproveHooks,
): Promise<void> {
  const declared = [conventionValue(conventions, 'hooks', 'postWrite')].flat();
  const commands = declared.filter((line): line is string => typeof line === 'string' && line.trim() !== '');
  if (commands.length === 0) return;
  const hooks = { commands, cwd: storybookCwd(dsLibDir, conventions) };
  try {
    if (!(await isApproved(projectRoot, id, hooks))) {
      if (!(await approve(id, hooks))) {
        console.warn(`The postWrite hooks of the ${id} platform did not run: they are not approved on this machine.`);
        return;
      }
      await keepApproval(projectRoot, id, hooks);
    }
  } catch (error) {
    console.warn(`The postWrite hooks of the ${id} platform did not run:`, error);
    return;
  }
  for (const command of commands) {
    await runInShell(command, hooks.cwd).catch((error: Error) =>
      console.warn(`postWrite hook failed: ${command}`, error.message),
    );
  }
}

/** Writes at the same time share one question, and a refusal holds until the application ends. */
export function askOnce(ask: ApproveHooks): ApproveHooks {
  const answers = new Map<string, Promise<boolean>>();
  return (platformId, hooks) => {
    const key = JSON.stringify([platformId, hooks]);
    const answer = answers.get(key) ?? ask(platformId, hooks);
    answers.set(key, answer);
    const forget = () => answers.delete(key);
    // An approval is kept on disk, where a later one may replace it.
    answer.then((approved) => approved && forget(), forget);
    return answer;
  };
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

async function isApproved(projectRoot: string, platformId: string, hooks: PostWriteHooks): Promise<boolean> {
  const stored = await readJsonLeniently(approvalsFile());
  const project = isRecord(stored) ? stored[projectRoot] : undefined;
  return isRecord(project) && isDeepStrictEqual(project[platformId], hooks);
}

async function keepApproval(projectRoot: string, platformId: string, hooks: PostWriteHooks): Promise<void> {
  await updateJson(
    approvalsFile(),
    (stored) => {
      const approvals = isRecord(stored) ? stored : {};
      const project = approvals[projectRoot];
      return { ...approvals, [projectRoot]: { ...(isRecord(project) ? project : {}), [platformId]: hooks } };
    },
    { mode: 0o600, folderMode: 0o700 },
  );
}

function approvalsFile(): string {
  return join(userFolder(), 'approved-hooks.json');
}
