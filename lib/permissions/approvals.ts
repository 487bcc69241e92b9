/**
 * What this machine has approved for each of its projects. A project's files also arrive from teammates, so they can't
 * say it themselves.
 */
import { join, resolve } from 'node:path';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { userFolder } from '../settings/settings-store.ts';

/** What makes a command, a change or a host the same one as before. */
export type Approval = Readonly<Record<string, string>>;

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
