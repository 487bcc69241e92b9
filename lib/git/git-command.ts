import type { GitRefusal } from '../../common/project/git.ts';
import { PROGRAMS_WAIT } from '../../common/project/project-commands.ts';
import { isHeldBack } from '../permissions/known-folders.ts';
import { getBundledEnv } from '../process/node-paths.ts';
import { ProcessFailure, type RunOptions, runProcess } from '../process/run-process.ts';
import { OVERRULED_SETTINGS } from './repository/overruled-settings.ts';
import { onlyLooking, withoutProjectCommands, withSettings } from './repository/project-commands.ts';
import { writingOut } from './repository/written-out.ts';

const LOCAL_TIMEOUT = 15_000;
export const NETWORK_TIMEOUT = 60_000;
/**
 * For what writes: a project's hooks may lint and test before a commit, and a switch that is stopped half-way leaves a
 * mixture of two branches on the disk.
 */
const WRITE_TIMEOUT = 300_000;
const WRITING = ['add', 'checkout', 'commit', 'merge', 'reset', 'revert', 'stash'];
/** What the designer has asked for. All else only looks, and also runs for projects that don't use git. */
const ACTING = [
  ...WRITING,
  'branch',
  'clone',
  'commit-tree',
  'fetch',
  'hash-object',
  'init',
  'ls-remote',
  'merge-recursive',
  'pull',
  'push',
  'submodule',
  'update-ref',
];
/** A list of files may be that of a large repository, and a film lies in some. */
const MAX_BUFFER = 256 * 1024 * 1024;

/** Where git and `gh` run. */
export interface Repository {
  /** The project's folder. The repository's own top folder may lie above it. */
  folder: string;
  env: NodeJS.ProcessEnv;
}

export function openRepository(folder: string): Repository {
  // Nobody could answer on a terminal. What git says is read here, and shown among English texts.
  const env = { ...getBundledEnv(), GIT_TERMINAL_PROMPT: '0', GH_PROMPT_DISABLED: '1', LANGUAGE: 'en' };
  // A folder that only looks like a repository could bring settings of its own.
  return { folder, env: withSettings(env, [['safe.bareRepository', 'explicit'], ...OVERRULED_SETTINGS]) };
}

/** Answers what git prints, without the white space around it. */
export async function git(repository: Repository, args: string[], timeout?: number): Promise<string> {
  return (await run('git', repository, args, { timeout })).trim();
}

/** As `git`, for a list with a line for each entry. */
export async function gitLines(repository: Repository, args: string[]): Promise<string[]> {
  return (await git(repository, args)).split('\n').filter((line) => line !== '');
}

/** For output that is parted by NUL characters, and whose fields may begin with a blank. */
export async function gitFields(repository: Repository, args: string[]): Promise<string[]> {
  return (await run('git', repository, args, {})).split('\0').filter((field) => field !== '');
}

/** What a file holds in a commit, as it would lie on the disk. */
export async function gitBytes(repository: Repository, args: string[]): Promise<Buffer> {
  return Buffer.from(await run('git', repository, args, { encoding: 'latin1' }), 'latin1');
}

export async function gh(repository: Repository, args: string[], timeout?: number): Promise<string> {
  return (await run('gh', repository, args, { timeout })).trim();
}

async function run(
  command: 'git' | 'gh',
  repository: Repository,
  args: string[],
  { timeout, encoding }: Pick<RunOptions, 'timeout' | 'encoding'>,
): Promise<string> {
  const { folder } = repository;
  const name = command === 'git' ? subcommandOf(args) : '';
  const env = await environmentFor(repository, command === 'gh' ? null : name);
  const limit = timeout ?? (WRITING.includes(name) ? WRITE_TIMEOUT : LOCAL_TIMEOUT);
  const options = { cwd: folder, env, timeout: limit, maxBuffer: MAX_BUFFER, encoding, isHarmless: true };
  const { stdout } = await runProcess(command, args, options).catch((failure: ProcessFailure) => {
    throw failure.stderr?.includes("transport 'file' not allowed") ? new Error(PROGRAMS_WAIT) : failure;
  });
  return stdout;
}

/** `name` is git's subcommand; null for `gh`, which has git do its work. */
async function environmentFor(repository: Repository, name: string | null): Promise<NodeJS.ProcessEnv> {
  const acts = name === null || ACTING.includes(name);
  const fetches = name !== null && name !== 'push';
  const acting = () =>
    isHeldBack(repository.folder) ? withoutProjectCommands(repository, { fetches }) : repository.env;
  const env = acts ? await acting() : await onlyLooking(repository);
  if (name === null) return env;
  // Commands that only look may write, too. Where a power cut has left an object empty, git would still take it for whole.
  return writingOut({ folder: repository.folder, env });
}

/** The word after the options that come first, two of which have a value. */
function subcommandOf(args: string[]): string {
  return args.find((arg, index) => !arg.startsWith('-') && !['-c', '-C'].includes(args[index - 1] ?? '')) ?? '';
}

/** For `catch`: a question that git can't answer has this answer. */
export const otherwise =
  <Value>(value: Value) =>
  () =>
    value;

/** For a question that git, or `gh`, answers by whether it fails. */
export const succeeds = (command: Promise<unknown>): Promise<boolean> =>
  command.then(
    () => true,
    () => false,
  );

/** The commit that a ref points to; empty when there is no such ref. */
export function tipOf(repository: Repository, ref: string): Promise<string> {
  return git(repository, ['rev-parse', '--verify', '--quiet', ref]).catch(otherwise(''));
}

export function refused(error: string): GitRefusal {
  return { ok: false, error };
}

/** Runs an action, whose failures are answers. */
export async function attempt<Answer>(work: () => Promise<Answer>): Promise<Answer | GitRefusal> {
  try {
    return await work();
  } catch (failure) {
    return refused(failureText(failure));
  }
}

/** What the failed command said, in one text for the user. */
export function failureText(failure: unknown): string {
  const { message = '' } = (failure ?? {}) as { message?: string };
  const said = failure instanceof ProcessFailure ? failure.stderr.trim() : '';
  // The output of a command that was stopped only tells how far it got.
  const isLate = failure instanceof ProcessFailure && failure.code === 'ETIMEDOUT';
  const cause = isLate ? 'This took too long and was stopped.' : '';
  return [cause, said].filter(Boolean).join('\n') || message.trim() || 'Git operation failed';
}

/** A name or commit id from outside that git would read as an option. */
export function isOption(name: string): boolean {
  return name.startsWith('-');
}
