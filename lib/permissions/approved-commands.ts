/**
 * What a project runs on this machine once the user has approved it: the programs that its folder holds, and each command
 * that its files name. One that changes is new.
 */
import { createHash } from 'node:crypto';
import { PROGRAMS_WAIT, type ProjectCommand, refusalOf } from '../../common/project/project-commands.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { isFolder } from '../files/folders.ts';
import { portableRelative } from '../files/portable-path.ts';
import { approvedIn, dropApproval, keepApprovals, sameApproval } from './approvals.ts';
import { isHeeded, RUNS, WAITS } from './known-folders.ts';
import { scriptsBehind } from './package-scripts.ts';
import { isPermitted, notApproved, type Permit } from './permission.ts';
import { projectCommands } from './project-commands.ts';
import { placeOf } from './project-lists.ts';

const TESTS: Permit = { kind: 'tests', approval: { tests: 'run' } };
const PROGRAMS: Permit = { kind: 'programs', approval: RUNS };

/** The commands that the user has turned down since their project was opened. */
const refused = new Map<string, Set<string>>();

/**
 * For whoever has opened a project or brought in others' changes to its files: one question names all that is new in
 * them. What the user refuses waits; nothing fails here.
 */
export async function askAboutProject(projectRoot: string): Promise<void> {
  refused.delete(projectRoot);
  try {
    if (await isFolder(projectRoot)) await mayRun(projectRoot, await projectCommands(projectRoot));
  } catch (error) {
    console.warn(`The commands of ${projectRoot} could not be asked about:`, error);
  }
}

/** For a start that the user has asked for: what was refused is asked about again. */
export async function forgetRefusals(projectRoot: string): Promise<void> {
  refused.delete(projectRoot);
  await dropApproval(projectRoot, WAITS);
}

/** Whether the user has only looked into the project so far. */
export async function doProgramsWait(projectRoot: string): Promise<boolean> {
  const approved = await approvedIn(projectRoot);
  const has = (approval: typeof RUNS) => approved.some((one) => sameApproval(one, approval));
  return isHeeded(projectRoot) && has(WAITS) && !has(RUNS);
}

/** Whether the project's own programs may run. Asks the user once, and then only when they wish. */
export function mayRunPrograms(projectRoot: string, signal?: AbortSignal): Promise<boolean> {
  return areAllowed(projectRoot, [PROGRAMS], signal);
}

/** As `mayRunPrograms`, for what can't go on without them. */
export async function requirePrograms(projectRoot: string, signal?: AbortSignal): Promise<void> {
  if (!(await mayRunPrograms(projectRoot, signal))) throw new Error(PROGRAMS_WAIT);
}

/** Whether all of these may run. Asks the user when one is new here; a refusal holds until the project is opened again. */
export async function mayRun(projectRoot: string, commands: ProjectCommand[], signal?: AbortSignal): Promise<boolean> {
  return commands.length === 0 || areAllowed(projectRoot, [PROGRAMS, ...(await permitsOf(commands))], signal);
}

async function areAllowed(projectRoot: string, permits: Permit[], signal?: AbortSignal): Promise<boolean> {
  const open = await stillOpen(projectRoot, permits);
  if (open.length === 0) return true;
  if (await doProgramsWait(projectRoot)) return false;
  const turnedDown = refused.get(projectRoot) ?? new Set();
  refused.set(projectRoot, turnedDown);
  if (open.every((permit) => turnedDown.has(keyOf(permit)))) return false;
  // The others of the project would ask next.
  const all = [...open, ...(await permitsOf(await projectCommands(projectRoot)))];
  const isAllowed = await isPermitted(projectRoot, all, signal);
  if (isAllowed || signal?.aborted) return isAllowed;
  if (open.includes(PROGRAMS)) await keepApprovals(projectRoot, [WAITS]);
  for (const permit of all) turnedDown.add(keyOf(permit));
  return false;
}

async function stillOpen(projectRoot: string, permits: Permit[]): Promise<Permit[]> {
  await renewFormer(projectRoot, permits);
  return notApproved(projectRoot, isHeeded(projectRoot) ? permits : permits.filter((permit) => permit !== PROGRAMS));
}

/** Up to version 0.2.0 only the line was approved. That holds for what it stands for now. */
async function renewFormer(projectRoot: string, permits: Permit[]): Promise<void> {
  const approved = await approvedIn(projectRoot);
  for (const permit of permits) {
    if (permit.kind !== 'command') continue;
    const { approval, command } = permit;
    const former = { line: command.line, cwd: command.cwd };
    if (!approved.some((one) => sameApproval(one, former))) continue;
    await keepApprovals(projectRoot, [approval]);
    await dropApproval(projectRoot, former);
  }
}

/** Whether the project's programs and all of these commands may run already. Asks nobody. */
export async function areApproved(projectRoot: string, commands: ProjectCommand[]): Promise<boolean> {
  return (await stillOpen(projectRoot, [PROGRAMS, ...(await permitsOf(commands))])).length === 0;
}

/** Whether the agent may write tests where something runs them. Asks the user once for the project. */
export async function mayWriteTests(projectRoot: string, signal?: AbortSignal): Promise<boolean> {
  const turnedDown = refused.get(projectRoot) ?? new Set();
  refused.set(projectRoot, turnedDown);
  if (turnedDown.has(keyOf(TESTS))) return false;
  const isAllowed = await isPermitted(projectRoot, [TESTS], signal);
  if (!isAllowed && !signal?.aborted) turnedDown.add(keyOf(TESTS));
  return isAllowed;
}

/** As `mayRun`, for a command without which the work can't go on. */
export async function requireApproval(
  projectRoot: string,
  commands: ProjectCommand[],
  signal?: AbortSignal,
): Promise<void> {
  if (await mayRun(projectRoot, commands, signal)) return;
  throw new Error((await doProgramsWait(projectRoot)) ? PROGRAMS_WAIT : refusalOf((commands as [ProjectCommand])[0]));
}

/** For commands that the studio itself has written into a project. */
export async function approveCommands(projectRoot: string, commands: ProjectCommand[]): Promise<void> {
  const permits = await permitsOf(commands);
  await keepApprovals(
    projectRoot,
    permits.map(({ approval }) => approval),
  );
}

const permitsOf = (commands: readonly ProjectCommand[]): Promise<Permit[]> => Promise.all(commands.map(permitOf));

/** Approved with the line is what it stands for: the same "npm run format" may do something else tomorrow. */
async function permitOf(command: ProjectCommand): Promise<Permit> {
  const { line, cwd } = command;
  const found = await scriptsBehind([command], readTextLeniently);
  const texts = found.map(({ name, line, cwd: folder }) => [portableRelative(cwd, folder), name, line]);
  const scripts = texts.length > 0 ? createHash('sha256').update(JSON.stringify(texts)).digest('hex') : '';
  const named = found.map(({ name, line }) => ({ name, line }));
  return { kind: 'command', command: { ...command, scripts: named }, approval: { line, cwd: placeOf(cwd), scripts } };
}

const keyOf = ({ approval }: Permit) => JSON.stringify(approval);
