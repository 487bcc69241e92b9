/**
 * A repository's own settings can name programs that git then runs, also for a mere look at its state. A folder from a
 * stranger would run them as soon as it is opened.
 */
import { devNull } from 'node:os';
import { runProcess } from '../../process/run-process.ts';

/** Settings whose value is a command, as `git config` spells them, and what git does without: a merge stays one of texts. */
const COMMANDS: [setting: RegExp, instead: string][] = [
  [/^core\.sshcommand$/, 'ssh'],
  [/^core\.(gitproxy|askpass|alternaterefscommand)$|^credential\..*helper$|^gpg\.ssh\.defaultkeycommand$/, ''],
  [/^(core|sequence)\.editor$/, 'true'],
  [/^filter\..*\.(clean|smudge|process)$/, ''],
  [/^merge\..*\.driver$/, 'git merge-file --marker-size=%L %A %O %B'],
  [/^remote\..*\.uploadpack$/, 'git-upload-pack'],
  [/^remote\..*\.receivepack$/, 'git-receive-pack'],
  [/^submodule\..*\.update$/, 'checkout'],
  [/^gpg\.(openpgp\.)?program$/, 'gpg'],
  [/^gpg\.x509\.program$/, 'gpgsm'],
  [/^gpg\.ssh\.program$/, 'ssh-keygen'],
];
/** It comes from the user's own machine, and without it every large file would look changed. */
const GIT_LFS = /^git-lfs ((clean|smudge|smudge --skip) -- %f|filter-process( --skip)?)$/;
/** Programs that it would run in turn. It doesn't run itself where the repository names any. */
const NAMED_FOR_LFS = /^lfs\.(extension|customtransfer)\./i;
const LFS_FILTERS = ['clean', 'smudge', 'process'].map((part): Setting => [`filter.lfs.${part}`, '']);

type Setting = [name: string, value: string];

/** A repository, for what `git-command` itself is built on. */
export interface Place {
  folder: string;
  env: NodeJS.ProcessEnv;
}

const found = new WeakMap<Place, Promise<NodeJS.ProcessEnv>>();

/** The environment in which git looks at a repository and runs nothing that it names. */
export function onlyLooking(repository: Place): Promise<NodeJS.ProcessEnv> {
  // A copy without all of its objects would fetch the missing ones, by whatever program the repository names.
  const known = found.get(repository) ?? withoutCommands(repository, { protocols: 'none', needsFilters: false });
  found.set(repository, known);
  return known;
}

/**
 * Adds settings that hold for one command, and go before all others: as `git -c` hands them to the programs that it starts.
 * Before 2.31, git ignores the variables that are meant for it.
 */
export function withSettings(env: NodeJS.ProcessEnv, settings: Setting[]): NodeJS.ProcessEnv {
  const quote = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;
  // An old git doesn't read a name with "=" in two parts. It fails then, where else it would take half of it for another.
  const added = settings.map(([name, value]) =>
    name.includes('=') ? `${quote(name)}=${quote(value)}` : quote(`${name}=${value}`),
  );
  return { ...env, GIT_CONFIG_PARAMETERS: [env.GIT_CONFIG_PARAMETERS, ...added].filter(Boolean).join(' ') };
}

/** The environment in which git works in a folder whose programs wait: nothing that came with the folder runs. */
export function withoutProjectCommands(
  repository: Place,
  { fetches }: { fetches: boolean },
): Promise<NodeJS.ProcessEnv> {
  // A repository on this computer runs hooks of its own for what it is sent, and may lie in the folder as well.
  const protocols = `${fetches ? 'file:' : ''}git:http:https:ssh`;
  // What such a filter keeps secret would be committed as it is: git then fails, as it does without a required one.
  return withoutCommands(repository, { protocols, needsFilters: true });
}

async function withoutCommands(
  repository: Place,
  { protocols, needsFilters }: { protocols: string; needsFilters: boolean },
): Promise<NodeJS.ProcessEnv> {
  const settings = (await ownSettings(repository)).flatMap(([name]): Setting[] => {
    const instead = COMMANDS.find(([setting]) => setting.test(name))?.[1];
    if (instead === undefined) return [];
    const filter = /^(filter\..*)\.[^.]+$/.exec(name)?.[1];
    return [[name, instead], ...(filter ? [[`${filter}.required`, String(needsFilters)] as Setting] : [])];
  });
  const fixed: Setting[] = [
    ['core.fsmonitor', 'false'],
    // One runs whenever git writes its index, also for a mere look at what has changed.
    ['core.hooksPath', devNull],
  ];
  return withSettings({ ...repository.env, GIT_ALLOW_PROTOCOL: protocols }, [...fixed, ...settings]);
}

/** What the repository itself sets. Git writes its names in small letters, but for a part in their middle. */
async function ownSettings({ folder, env }: Place): Promise<Setting[]> {
  const list = ['config', '--show-scope', '-z', '--get-regexp', '.'];
  const options = { cwd: folder, env, timeout: 15_000, isHarmless: true };
  const output = await runProcess('git', list, options).catch(() => ({ stdout: '' }));
  const fields = output.stdout.split('\0');
  const own = fields.flatMap((field, index): Setting[] => {
    if (!['local', 'worktree'].includes(fields[index - 1] ?? '')) return [];
    const [name = '', value = ''] = field.split(/\n(.*)/s);
    return [[name, value]];
  });
  if (own.some(([name]) => NAMED_FOR_LFS.test(name))) return [...own, ...LFS_FILTERS];
  return own.filter(([, value]) => !GIT_LFS.test(value));
}
