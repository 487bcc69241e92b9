/*
 * Runs a command for a project, either a declared script or one that the request spells out, and
 * answers its output with an exit code. `runScript` first settles the command, the folder and the
 * limits, and throws where the request does not allow that. From there on `run` turns what
 * `runProcess` throws into a result, so callers have to look at `exitCode` and can't rely on a
 * rejection.
 */
import { existsSync } from 'node:fs';
import type { ScriptRequest } from '../../common/contract/scripts.ts';
import { conventionValue, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import type { ProjectScript, ScriptResult } from '../../common/project/project-scripts.ts';
import { recordsOf } from '../../common/values/records.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import { getBundledEnv } from './node-paths.ts';
import { ProcessFailure, type ProcessOutput, runProcess } from './run-process.ts';
import { NPM_GRACE_MS } from './spawn-utils.ts';

const DEFAULT_TIMEOUT = 120_000;
const MAX_TIMEOUT = 600_000;
/**
 * In bytes, for each of the two streams.
 */
const MAX_OUTPUT = 5 * 1024 * 1024;

export interface ScriptContext {
  projectRoot: string;
  /** Where a request's `id` is looked up. */
  scripts: ProjectScript[];
}

/**
 * Drops entries that are no mappings, but does not check the fields of the others. That is why the
 * types of `args`, `cwd` and `timeout` are tested before use.
 */
export function declaredScripts(conventions: PlatformConventions): ProjectScript[] {
  return recordsOf(conventionValue(conventions, 'scripts'));
}

/** Runs a command inside the project. One that fails is a result; only a request that can't be run fails. */
export async function runScript(
  request: ScriptRequest,
  context: ScriptContext,
  signal?: AbortSignal,
): Promise<ScriptResult> {
  // A declared script replaces the request as a whole; of the request, only `env` is still read
  // further down.
  const script = request.id ? findScript(request.id, context.scripts) : request;
  if (!request.id && !script.command) throw new Error('runScript requires either `id` or `command`');

  const command = script.command as string;
  // YAML reads `[--port, 3000]` as a text and a number.
  const args = Array.isArray(script.args) ? script.args.map(String) : [];
  const cwd = workingFolder(script.cwd, context.projectRoot);
  // In `env` the later entry wins: the request may set FORCE_COLOR to "1", and without that it is
  // "0".
  const outcome = await run(command, args, {
    cwd,
    timeout: timeLimit(script.timeout),
    maxBuffer: MAX_OUTPUT,
    // It may be npm.
    grace: NPM_GRACE_MS,
    ...(signal && { signal }),
    env: { ...getBundledEnv(), FORCE_COLOR: '0', ...request.env },
  });
  return { ...(request.id ? { id: request.id } : {}), command, args, cwd, ...outcome };
}

function findScript(id: string, scripts: ProjectScript[]): ProjectScript {
  // Where two entries have the same id, the first one runs.
  const script = scripts.find((entry) => entry.id === id);
  if (!script) throw new Error(`Script not declared in platform.yml: ${id}`);
  return script;
}

function workingFolder(requested: unknown, projectRoot: string): string {
  const cwd = resolveAndValidatePath(typeof requested === 'string' ? requested : '', projectRoot);
  if (cwd === null) throw new Error(`Script cwd escapes project root: ${requested}`);
  return cwd;
}

function timeLimit(requested: unknown): number {
  // A 0 must not be passed on, since `runProcess` takes it for no limit at all. Negative numbers
  // and NaN also fail the comparison and get the default.
  return typeof requested === 'number' && requested > 0 ? Math.min(requested, MAX_TIMEOUT) : DEFAULT_TIMEOUT;
}

async function run(
  command: string,
  args: string[],
  options: Parameters<typeof runProcess>[2],
): Promise<ProcessOutput & { exitCode: number }> {
  try {
    return { ...(await runProcess(command, args, options)), exitCode: 0 };
  } catch (error) {
    // Options that the system refuses before there is any child.
    if (!(error instanceof ProcessFailure)) return { stdout: '', stderr: (error as Error).message, exitCode: 1 };
    const { stdout, stderr, code, killed, signal, message } = error;
    // A text as code, with neither a stop nor a signal, means that no child ran, as with "ENOENT"
    // or a request cancelled beforehand. There is no stderr then, so the reason takes its place.
    const neverStarted = typeof code === 'string' && !killed && signal === null;
    const reason = code === 'ENOENT' ? whatIsMissing(command, options?.cwd) : message;
    // An exit code of 2 stays 2, while texts such as "ETIMEDOUT" or "SIGKILL" become 1.
    return { stdout, stderr: neverStarted ? reason : stderr, exitCode: typeof code === 'number' ? code : 1 };
  }
}

/** The system blames the command for a working folder that is missing. */
function whatIsMissing(command: string, cwd = '.'): string {
  // The folder is looked at first: only if it exists can the command be what is missing.
  return existsSync(cwd)
    ? `"${command}" was not found. Install it, or correct the script's "command".`
    : `There is no folder ${cwd} to run this in. Create it, or correct the script's "cwd".`;
}
