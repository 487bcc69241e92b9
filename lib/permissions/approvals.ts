/** What this machine has approved for each of its projects. */
import { isRecord } from '../../common/values/records.ts';
import { projectLists } from './project-lists.ts';

/** What makes a command, a change or a host the same one as before. */
export type Approval = Readonly<Record<string, string>>;

const lists = projectLists('approvals.json', (one): one is Approval => isRecord(one));

export const sameApproval = (one: Approval, other: Approval) => keyOf(one) === keyOf(other);

export const approvedIn = (projectRoot: string): Promise<Approval[]> => lists.read(projectRoot);
export const approvedInSync = (projectRoot: string): Approval[] => lists.readSync(projectRoot);
export const foldersWithApprovals = (): Promise<string[]> => lists.folders();

export async function keepApprovals(projectRoot: string, approvals: Approval[]): Promise<void> {
  if (approvals.length === 0) return;
  // The map keeps one entry per key: a repeated approval holds its old place but takes the newer
  // object. Approved A, B and new B, C give A, B, C.
  await lists.change(projectRoot, (approved) => [
    ...new Map([...approved, ...approvals].map((one) => [keyOf(one), one])).values(),
  ]);
}

export async function dropApproval(projectRoot: string, approval: Approval): Promise<void> {
  // Looks first, so that the list is changed only when it holds the approval.
  if (!(await approvedIn(projectRoot)).some((one) => sameApproval(one, approval))) return;
  await lists.change(projectRoot, (approved) => approved.filter((one) => !sameApproval(one, approval)));
}

/**
 * Sorted by field name, so the order of fields doesn't count: {b: '2', a: '1'} and {a: '1', b:
 * '2'} both give [["a","1"],["b","2"]].
 */
function keyOf(approval: Approval): string {
  return JSON.stringify(Object.entries(approval).sort(([one], [other]) => (one < other ? -1 : 1)));
}
