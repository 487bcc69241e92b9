/** What came from the agent: the files that it has written, and the commands that it may run again unasked. */
import { resolve } from 'node:path';
import { projectLists } from './project-lists.ts';

/** As one would type it, and the folder that it runs in. */
export type Command = Readonly<{ line: string; cwd: string }>;

/** Since the application started: its conversations, in which they were allowed, end with it. */
const allowed = new Map<string, Command[]>();

export const commandsOfAgent = (projectRoot: string): readonly Command[] => allowed.get(resolve(projectRoot)) ?? [];

export function noteCommandOfAgent(projectRoot: string, command: Command): void {
  const others = commandsOfAgent(projectRoot).filter(({ line, cwd }) => line !== command.line || cwd !== command.cwd);
  allowed.set(resolve(projectRoot), [...others, command]);
}

/** By their paths in the project. A command may run them long after they were written. */
const written = projectLists('agent-files.json', (path) => typeof path === 'string');

export const filesOfAgent = (projectRoot: string): Promise<readonly string[]> => written.read(projectRoot);

export const foldersWithFilesOfAgent = (): Promise<string[]> => written.folders();

export async function noteFilesOfAgent(projectRoot: string, files: readonly string[]): Promise<void> {
  const known = await filesOfAgent(projectRoot);
  if (files.every((file) => known.includes(file))) return;
  await written.change(projectRoot, (before) => [...new Set([...before, ...files])]);
}
