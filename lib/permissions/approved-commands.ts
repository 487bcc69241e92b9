/** A command that a file of the project names runs once this machine has approved it. One that changes is new. */
import { type ProjectCommand, refusalOf } from '../../common/project/project-commands.ts';
import { isFolder } from '../files/folders.ts';
import { keepApprovals } from './approvals.ts';
import { isPermitted, notApproved, type Permit } from './permission.ts';
import { projectCommands } from './project-commands.ts';

/** The commands that the user has turned down since their project was opened. */
const refused = new Map<string, Set<string>>();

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
  refused.delete(projectRoot);
}

/** Whether all of these may run. Asks the user when one is new here; a refusal holds until the project is opened again. */
export async function mayRun(projectRoot: string, commands: ProjectCommand[], signal?: AbortSignal): Promise<boolean> {
  const open = await notApproved(projectRoot, commands.map(permitOf));
  if (open.length === 0) return true;
  const turnedDown = refused.get(projectRoot) ?? new Set();
  refused.set(projectRoot, turnedDown);
  if (open.every((permit) => turnedDown.has(keyOf(permit)))) return false;
  // The others of the project would ask next.
  const all = [...open, ...(await projectCommands(projectRoot)).map(permitOf)];
  const isAllowed = await isPermitted(projectRoot, all, signal);
  if (!isAllowed && !signal?.aborted) for (const permit of all) turnedDown.add(keyOf(permit));
  return isAllowed;
}

/** Whether all of these may run already. Asks nobody. */
export async function areApproved(projectRoot: string, commands: ProjectCommand[]): Promise<boolean> {
  return (await notApproved(projectRoot, commands.map(permitOf))).length === 0;
}

/** As `mayRun`, for a command without which the work can't go on. */
export async function requireApproval(
  projectRoot: string,
  commands: ProjectCommand[],
  signal?: AbortSignal,
): Promise<void> {
  if (await mayRun(projectRoot, commands, signal)) return;
  throw new Error(refusalOf((commands as [ProjectCommand])[0]));
}

/** For commands that the studio itself has written into a project. */
export function approveCommands(projectRoot: string, commands: ProjectCommand[]): Promise<void> {
  return keepApprovals(
    projectRoot,
    commands.map((command) => permitOf(command).approval),
  );
}

function permitOf(command: ProjectCommand): Permit {
  return { kind: 'command', command, approval: { line: command.line, cwd: command.cwd } };
}

const keyOf = ({ approval }: Permit) => JSON.stringify(approval);
