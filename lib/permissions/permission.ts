/**
 * What the user is asked about before it happens. What happens unasked and what never happens stands in
 * `common/project/file-rule.ts` for files, in `approved-commands.ts` for commands and in `picture-hosts.ts` for
 * pictures.
 */
import { once } from 'node:events';
import type { ProjectCommand } from '../../common/project/project-commands.ts';
import { type Approval, approvedIn, keepApprovals, sameApproval } from './approvals.ts';

export type Permit = {
  approval: Approval;
} /** All that the project's folder holds. Asked together with the commands that its files name. */ & (
  | { kind: 'programs' }
  | { kind: 'command'; command: ProjectCommand }
  /** All that the agent writes in this project. */
  | { kind: 'tests' }
  /**
   * To a file that a tool runs. Its path in the project, and what changes in it as lines with "-" and "+". One that is
   * started stays as it is, and runs once the others are changed.
   */
  | { kind: 'change'; file: string; change: string; isStarted?: boolean }
  | { kind: 'picture'; host: string; address: string }
  /** By its name or address. One that is to be made has only a name. */
  | { kind: 'figma file'; file: string; isNew: boolean }
);

/** Asks the user once for all of these, which are of one kind. Whoever asked gives up when the signal aborts. */
export type AskUser = (projectRoot: string, permits: Permit[], signal: AbortSignal) => Promise<boolean>;

interface Request {
  projectRoot: string;
  permits: Permit[];
  signal: AbortSignal | undefined;
  answer(isAllowed: boolean): void;
  fail(error: unknown): void;
}

const JOINING_MS = 100;

/** Where nobody can be asked, nothing that asks happens. */
let ask: AskUser = async () => false;
let waiting: Request[] = [];
/** What ends with a conversation is forgotten with the application. */
const forNow: Approval[] = [];
let isAsking = false;

/** Says who is asked from now on. */
export function askUserWith(user: AskUser): void {
  ask = user;
}

/** Approves for as long as the application runs. */
export const approveForNow = (...approvals: Approval[]): void => void forNow.push(...approvals);

/** The permits that this machine has not approved yet. */
export async function notApproved(projectRoot: string, permits: Permit[]): Promise<Permit[]> {
  if (permits.length === 0) return [];
  const approved = [...forNow, ...(await approvedIn(projectRoot))];
  return permits.filter(({ approval }) => !approved.some((one) => sameApproval(one, approval)));
}

/** Whether all of these may happen. What waits at the same time is asked about together, once. */
export async function isPermitted(projectRoot: string, permits: Permit[], signal?: AbortSignal): Promise<boolean> {
  if ((await notApproved(projectRoot, permits)).length === 0) return true;
  if (signal?.aborted) return false;
  return new Promise((answer, fail) => {
    waiting.push({ projectRoot, permits, signal, answer, fail });
    signal?.addEventListener('abort', () => answer(false), { once: true });
    void askInTurn();
  });
}

async function askInTurn(): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  // Whatever begins in the same moment joins the question, also on a busy machine.
  await new Promise((resolve) => setTimeout(resolve, JOINING_MS));
  for (;;) {
    waiting = waiting.filter(({ signal }) => !signal?.aborted);
    const [first] = waiting;
    if (!first) break;
    const together = waiting.filter(
      ({ projectRoot, permits }) => projectRoot === first.projectRoot && permits[0]?.kind === first.permits[0]?.kind,
    );
    waiting = waiting.filter((request) => !together.includes(request));
    try {
      const { asked, isAllowed } = await askAbout(first.projectRoot, together);
      for (const { answer } of together) answer(isAllowed);
      // What came while the question was open may be answered by it.
      for (const request of waiting.filter(({ projectRoot }) => projectRoot === first.projectRoot)) {
        const open = await notApproved(request.projectRoot, request.permits);
        if (!open.every((permit) => has(asked, permit))) continue;
        waiting = waiting.filter((other) => other !== request);
        request.answer(isAllowed);
      }
    } catch (error) {
      for (const { fail } of together) fail(error);
    }
  }
  isAsking = false;
}

async function askAbout(projectRoot: string, requests: Request[]): Promise<{ asked: Permit[]; isAllowed: boolean }> {
  // Another question may have answered some of them.
  const open = await notApproved(
    projectRoot,
    requests.flatMap(({ permits }) => permits),
  );
  const asked = open.filter((permit, index) => !has(open.slice(0, index), permit));
  if (asked.length === 0) return { asked, isAllowed: true };
  const nobodyWaits = new AbortController();
  const leaveIfAlone = () => {
    if (requests.every(({ signal }) => signal?.aborted)) nobodyWaits.abort();
  };
  for (const { signal } of requests) signal?.addEventListener('abort', leaveIfAlone);
  leaveIfAlone();
  if (nobodyWaits.signal.aborted) return { asked, isAllowed: false };
  const gone = once(nobodyWaits.signal, 'abort').then(() => false);
  const isAllowed =
    (await Promise.race([ask(projectRoot, asked, nobodyWaits.signal), gone])) && !nobodyWaits.signal.aborted;
  if (isAllowed) {
    const approvals = (isPassing: boolean) =>
      asked.filter(({ kind }) => (kind === 'figma file') === isPassing).map(({ approval }) => approval);
    approveForNow(...approvals(true));
    await keepApprovals(projectRoot, approvals(false));
  }
  return { asked, isAllowed };
}

const has = (permits: Permit[], { approval }: Permit) => permits.some((one) => sameApproval(one.approval, approval));
