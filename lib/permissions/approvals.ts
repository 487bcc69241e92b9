/**
 * What this machine has approved for each of its projects. A project's files also arrive from teammates, so they can't
 * say it themselves.
 */
import { join, resolve } from 'node:path';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { askForFolder } from '../files/folders.ts';
import { readJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { listRecentProjectsForRenderer } from '../settings/recent-projects.ts';
import { readSettings, userFolder } from '../settings/settings-store.ts';
import { projectCommands } from './project-commands.ts';

/** What makes a command, a change or a host the same one as before. */
export type Approval = Readonly<Record<string, string>>;

/** A network disk that is away must not keep others waiting: its project is asked about when it is opened. */
const PATIENCE_MS = 1000;
const OWNER_ONLY = { mode: 0o600, folderMode: 0o700 };

export const sameApproval = (one: Approval, other: Approval) => keyOf(one) === keyOf(other);

export async function approvedIn(projectRoot: string): Promise<Approval[]> {
  return ofProject(await readJsonLeniently(listFile()), projectRoot);
}

export async function keepApprovals(projectRoot: string, approvals: Approval[]): Promise<void> {
  if (approvals.length === 0) return;
  await updateJson(
    listFile(),
    (stored) => ({
      ...(isRecord(stored) ? stored : {}),
      [resolve(projectRoot)]: joined(ofProject(stored, projectRoot), approvals),
    }),
    OWNER_ONLY,
  );
}

/** Holds what was approved before there was this list, and what the projects known to this machine name today. */
export async function makeFirstList(): Promise<void> {
  if ((await readJson(listFile())) !== undefined) return;
  const hooks = await readJsonLeniently(join(userFolder(), 'approved-hooks.json'));
  const first: Record<string, Approval[]> = {};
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
    const commands = await projectCommands(root).catch(() => []);
    first[root] = joined(
      first[root] ?? [],
      commands.map(({ line, cwd }) => ({ line, cwd })),
    );
  }
  await updateJson(listFile(), (stored) => (stored === undefined ? first : undefined), OWNER_ONLY);
}

function ofProject(list: unknown, projectRoot: string): Approval[] {
  const approved = isRecord(list) ? list[resolve(projectRoot)] : undefined;
  return Array.isArray(approved) ? approved.filter((one): one is Approval => isRecord(one)) : [];
}

function joined(approved: Approval[], added: Approval[]): Approval[] {
  return [...new Map([...approved, ...added].map((one) => [keyOf(one), one])).values()];
}

function keyOf(approval: Approval): string {
  return JSON.stringify(Object.entries(approval).sort(([one], [other]) => (one < other ? -1 : 1)));
}

function listFile(): string {
  return join(userFolder(), 'approvals.json');
}
