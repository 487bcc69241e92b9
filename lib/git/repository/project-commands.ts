/**
 * A repository's own settings can name programs that git then runs, also for a mere look at its state. A folder from a
 * stranger would run them as soon as it is opened.
 */
import { runProcess } from '../../process/run-process.ts';

/** Settings whose value is a command, as `git config` spells them. Hooks don't run for what only looks. */
const COMMANDS = '^(core\\.(sshcommand|gitproxy|askpass)|credential\\..*helper|filter\\..*\\.(clean|smudge|process))$';
/** It comes from the user's own machine, and without it every large file would look changed. */
const GIT_LFS = /^git-lfs ((clean|smudge|smudge --skip) -- %f|filter-process( --skip)?)$/;

interface Place {
  folder: string;
  env: NodeJS.ProcessEnv;
}

const found = new WeakMap<Place, Promise<NodeJS.ProcessEnv>>();

/** The environment in which git looks at a repository and runs nothing that it names. */
export function onlyLooking(repository: Place): Promise<NodeJS.ProcessEnv> {
  const known = found.get(repository) ?? environmentFor(repository);
  found.set(repository, known);
  return known;
}

/** Adds settings that hold for one command, and go before all others. */
export function withSettings(env: NodeJS.ProcessEnv, settings: [name: string, value: string][]): NodeJS.ProcessEnv {
  const count = Number(env.GIT_CONFIG_COUNT ?? 0);
  const added = settings.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${count + index}`, name],
    [`GIT_CONFIG_VALUE_${count + index}`, value],
  ]);
  return { ...env, ...Object.fromEntries(added), GIT_CONFIG_COUNT: String(count + settings.length) };
}

async function environmentFor({ folder, env }: Place): Promise<NodeJS.ProcessEnv> {
  const list = ['config', '--show-scope', '-z', '--get-regexp', COMMANDS];
  const output = await runProcess('git', list, { cwd: folder, env, timeout: 15_000 }).catch(() => ({ stdout: '' }));
  const fields = output.stdout.split('\0');
  const settings = fields.flatMap((field, index): [string, string][] => {
    if (!['local', 'worktree'].includes(fields[index - 1] ?? '')) return [];
    const [name = '', value = ''] = field.split(/\n(.*)/s);
    if (GIT_LFS.test(value)) return [];
    const filter = /^(filter\..*)\.[^.]+$/.exec(name)?.[1];
    return [[name, ''], ...(filter ? [[`${filter}.required`, 'false'] as [string, string]] : [])];
  });
  // A copy without all of its objects would fetch the missing ones, by whatever program the repository names.
  return withSettings({ ...env, GIT_ALLOW_PROTOCOL: 'none' }, [['core.fsmonitor', 'false'], ...settings]);
}
