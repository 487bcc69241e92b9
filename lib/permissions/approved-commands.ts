/**
 * The commands of projects' files that may run on this machine. Such a file also arrives from teammates, so a command
 * that is new here runs only after the user has said so. One that changes is new.
 */
import { join, resolve } from 'node:path';
import type { ProjectCommand } from '../../common/project/project-commands.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { askForFolder, isFolder } from '../files/folders.ts';
import { readJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { listRecentProjectsForRenderer } from '../settings/recent-projects.ts';
import { readSettings, userFolder } from '../settings/settings-store.ts';
import { projectCommands } from './project-commands.ts';

/** Asks the user, once for all the commands. */
export type AskAboutCommands = (projectRoot: string, commands: ProjectCommand[]) => Promise<boolean>;

type Approved = Pick<ProjectCommand, 'line' | 'cwd'>;

/** A network disk that is away must not keep others waiting: its project is asked about when it is opened. */
const PATIENCE_MS = 1000;
const OWNER_ONLY = { mode: 0o600, folderMode: 0o700 };

/** Where nobody can be asked, nothing new runs. */
let ask: AskAboutCommands = async () => false;
let begun: Promise<void> = Promise.resolve();
let turn: Promise<unknown> = Promise.resolve();
/** Each command that the user has turned down since its project was opened. */
const refused = new Set<string>();

/**
 * Says who is asked from now on. Call it before a project can be opened: what the projects of this machine name when
 * the list is first made counts as approved.
 */
export function askAboutCommandsWith(user: AskAboutCommands): void {
  ask = user;
  begun = makeFirstList().catch((error) => console.warn('The list of approved commands could not be made:', error));
}

/**
 * For whoever has opened a project or brought in others' changes to its files: one question names all that is new in
 * them. What the user refuses waits; nothing fails here.
 */
export async function askAboutProject(projectRoot: string): Promise<void> {
  forgetRefusals(projectRoot);
  try {
    if (await isFolder(projectRoot)) await mayRun(projectRoot, await projectCommands(projectRoot));
  } catch (error) {
    console.warn(`The commands of ${projectRoot} could not be asked about:`, error);
  }
}

/** For a start that the user has asked for: what was refused is asked about again. */
export function forgetRefusals(projectRoot: string): void {
  for (const key of refused) if (key.startsWith(keyOf(projectRoot))) refused.delete(key);
}

/** Whether all of these may run. Asks the user when one is new here; a refusal holds until the project is opened again. */
export async function mayRun(projectRoot: string, commands: ProjectCommand[]): Promise<boolean> {
  await begun;
  if ((await newAmong(projectRoot, commands)).length === 0) return true;
  const answer = turn.then(async () => {
    // Another question may have answered this one.
    const open = await newAmong(projectRoot, commands);
    if (open.length === 0) return true;
    if (open.every((command) => refused.has(keyOf(projectRoot, command)))) return false;
    const others = await newAmong(projectRoot, await projectCommands(projectRoot));
    const asked = [...new Map([...others, ...open].map((command) => [keyOf(projectRoot, command), command])).values()];
    if (await ask(projectRoot, asked)) {
      await approveCommands(projectRoot, asked);
      return true;
    }
    for (const command of asked) refused.add(keyOf(projectRoot, command));
    return false;
  });
  turn = answer.catch(() => {});
  return answer;
}

/** As `mayRun`, for a command without which the work can't go on. */
export async function requireApproval(projectRoot: string, commands: ProjectCommand[]): Promise<void> {
  if (await mayRun(projectRoot, commands)) return;
  const [{ line, key, file }] = commands as [ProjectCommand];
  throw new Error(
    `"${line}" did not run, since it is not approved on this machine (${key} in ${file}). Open the project again to be asked about it.`,
  );
}

/** For commands that the studio itself has written into a project. */
export async function approveCommands(projectRoot: string, commands: ProjectCommand[]): Promise<void> {
  if (commands.length === 0) return;
  await updateJson(
    listFile(),
    (stored) => {
      const list = isRecord(stored) ? stored : {};
      return { ...list, [resolve(projectRoot)]: joined(approvedIn(list, projectRoot), commands) };
    },
    OWNER_ONLY,
  );
}

async function newAmong(projectRoot: string, commands: ProjectCommand[]): Promise<ProjectCommand[]> {
  if (commands.length === 0) return [];
  const approved = approvedIn(await readJsonLeniently(listFile()), projectRoot);
  return commands.filter(({ line, cwd }) => !approved.some((one) => one.line === line && one.cwd === cwd));
}

function approvedIn(list: unknown, projectRoot: string): Approved[] {
  const approved = isRecord(list) ? list[resolve(projectRoot)] : undefined;
  return Array.isArray(approved) ? approved.filter(isRecord).map((one) => one as unknown as Approved) : [];
}

function joined(approved: Approved[], commands: Approved[]): Approved[] {
  const all = [...approved, ...commands].map(({ line, cwd }) => ({ line, cwd }));
  return [...new Map(all.map((command) => [JSON.stringify(command), command])).values()];
}

/** Holds what was approved before there was this list, and what the projects known to this machine name today. */
async function makeFirstList(): Promise<void> {
  if ((await readJson(listFile())) !== undefined) return;
  const hooks = await readJsonLeniently(join(userFolder(), 'approved-hooks.json'));
  const first: Record<string, Approved[]> = {};
  for (const [projectRoot, platforms] of Object.entries(isRecord(hooks) ? hooks : {})) {
    first[projectRoot] = Object.values(isRecord(platforms) ? platforms : {})
      .filter(isRecord)
      .flatMap(({ commands, cwd }) =>
        Array.isArray(commands) ? commands.map((line) => ({ line: String(line), cwd: String(cwd) })) : [],
      );
  }
  const settings = await readSettings();
  const recent = (await listRecentProjectsForRenderer(settings)).filter(({ exists }) => exists).map(({ path }) => path);
  const open = filledText(settings.projectRoot);
  if (open && (await askForFolder(open, PATIENCE_MS))) recent.push(open);
  for (const root of new Set(recent)) {
    first[root] = joined(first[root] ?? [], await projectCommands(root).catch(() => []));
  }
  await updateJson(listFile(), (stored) => (stored === undefined ? first : undefined), OWNER_ONLY);
}

function keyOf(projectRoot: string, command?: Approved): string {
  const project = `${JSON.stringify(resolve(projectRoot))} `;
  return command ? `${project}${JSON.stringify([command.line, command.cwd])}` : project;
}

function listFile(): string {
  return join(userFolder(), 'approved-commands.json');
}
