/** What came from the agent: the files that it has written, and the commands that it may run again unasked. */
import { join, resolve } from 'node:path';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { userFolder } from '../settings/settings-store.ts';

/** As one would type it, and the folder that it runs in. */
export type Command = Readonly<{ line: string; cwd: string }>;

/** Since the application started: its conversations, in which they were allowed, end with it. */
const allowed = new Map<string, Command[]>();

export const commandsOfAgent = (projectRoot: string): readonly Command[] => allowed.get(resolve(projectRoot)) ?? [];

export function noteCommandOfAgent(projectRoot: string, command: Command): void {
  allowed.set(resolve(projectRoot), [...commandsOfAgent(projectRoot), command]);
}

/** By their paths in the project. A command may run them long after they were written. */
export async function filesOfAgent(projectRoot: string): Promise<readonly string[]> {
  return ofProject(await readJsonLeniently(listFile()), projectRoot);
}

export async function noteFilesOfAgent(projectRoot: string, files: readonly string[]): Promise<void> {
  const isNew = (known: readonly string[]) => files.some((file) => !known.includes(file));
  if (!isNew(await filesOfAgent(projectRoot))) return;
  await updateJson(listFile(), (stored) => ({
    ...(isRecord(stored) ? stored : {}),
    [resolve(projectRoot)]: [...new Set([...ofProject(stored, projectRoot), ...files])],
  }));
}

function ofProject(list: unknown, projectRoot: string): string[] {
  const files = isRecord(list) ? list[resolve(projectRoot)] : undefined;
  return Array.isArray(files) ? files.filter((file) => typeof file === 'string') : [];
}

const listFile = () => join(userFolder(), 'agent-files.json');
