/**
 * A designer who goes on working while git replaces the files, with a colleague, crashes and a full disk, all from a seed.
 */
import { appendFile, chmod, rm, writeFile } from 'node:fs/promises';
import { delimiter } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ComponentFiles } from '../../common/components/components.ts';
import type { GitAnswer, GitStatus } from '../../common/project/git.ts';
import type { SaveReply } from '../../common/values/saved.ts';
import { freshHome, freshProject } from './project.ts';
import { randomFrom } from './random-numbers.ts';
import { AUTHOR, commitAll, openProject, type TestRepository } from './repository.ts';
import { StudioServices } from './studio-services.ts';

/**
 * Both branches hold all of these with different text, so a switch replaces every one, and a save
 * or a kill can fall in the middle.
 */
const ICONS = 1500;
const SOURCE = 'platforms/react/ds-lib/src/components/Button/Button.tsx';

/**
 * The seed settles the draws, not the timing: saves draw numbers while git works, so the same seed
 * may take another course. Await each `act` before the next; `lookForSaves` comes last, since it
 * kills the studio.
 */
export async function openRandomDesigner(seed: number) {
  const { here, theirs } = await project();
  const home = await freshHome({
    '.gitconfig': AUTHOR,
    '.loom-desk/settings.json': { projectRoot: here.project.root },
  });
  const disk = await smallDisk();
  const env = { ...process.env, HOME: home.root, PATH: `${disk.path}${delimiter}${process.env.PATH}` };
  const below = randomFrom(seed);
  const random = () => below(1000) / 1000;
  const pick = <Value>(values: readonly Value[]) => values[below(values.length)] as Value;
  const log: string[] = [];
  // Marks whose save was confirmed. Each must turn up again at the end; one that clashed or got no
  // answer is not owed.
  const saved: string[] = [];
  let studio = await StudioServices.start(env);
  let marks = 0;
  /** What the screen shows: as it was last read, which may be a while ago. */
  let seen = await studio.call<ComponentFiles>('readComponent', { name: 'Button' });

  const note = (mark: string, reply: { ok: boolean }) => {
    log.push(`${mark} ${reply.ok ? 'saved' : 'clashed'}`);
    if (reply.ok) saved.push(mark);
  };
  async function save(): Promise<void> {
    // The third save of seed 7 bears m7x3y; the y ends the number, so that a mark cut short is not
    // taken for another.
    const mark = `m${seed}x${++marks}y`;
    const base = seen;
    if (random() < 0.5) {
      // Two blanks put the mark under `notes`, the last key of the spec, which keeps the YAML
      // valid.
      const yaml = `${base.spec}  ${mark}: a\n`;
      const reply = await studio.call<SaveReply<string>>('writeSpec', { name: 'Button', yaml, base: base.spec });
      note(mark, reply);
      if (reply.now) seen = { ...seen, spec: reply.now };
    } else {
      const write = { name: 'Button', tsx: `${base.tsx}// ${mark}\n`, base: { tsx: base.tsx } };
      const reply = await studio.call<SaveReply<ComponentFiles>>('writeComponentFiles', write);
      note(mark, reply);
      if (reply.now) seen = { ...seen, tsx: reply.now.tsx };
    }
  }
  async function typeWhile(isBusy: () => boolean): Promise<void> {
    while (isBusy()) {
      await save();
      await sleep(below(20));
    }
  }

  // These read `studio` when they run, and so reach the new one after a restart.
  const gitWork: Record<string, () => Promise<GitAnswer>> = {
    commit: () => studio.call('gitCommit', { message: 'Work', secretFiles: 'leave out' }),
    'switch to main': () => studio.call('gitCheckout', { branch: 'main', stash: random() < 0.7 }),
    'switch to side': () => studio.call('gitCheckout', { branch: 'side', stash: random() < 0.7 }),
    undo: () => studio.call('gitRevert'),
    pull: () => studio.call('gitPull', { putAside: random() < 0.5 }),
    push: () => studio.call('gitPush', {}),
    'bring back': async () => {
      const { stashed = [] } = await studio.call<GitStatus>('gitStatus');
      return stashed.length > 0
        ? studio.call('gitReturnStashed', { id: pick(stashed).id, apart: random() < 0.2 })
        : { ok: true };
    },
  };

  /** Nobody else works in this repository, so a lock that is left belongs to a command that was killed. */
  async function startAgain(commandsEnded: () => Promise<void>): Promise<void> {
    // Half the time the new studio starts while commands of the killed one may still run. They are
    // awaited in any case before the lock goes, since until then it may be in use.
    if (random() < 0.5) await commandsEnded();
    studio = await StudioServices.start(env);
    await studio.call('gitStatus');
    await commandsEnded();
    await rm(here.project.at('.git/index.lock'), { force: true });
    const { interrupted } = await studio.call<GitStatus>('gitStatus');
    if (interrupted) {
      log.push(interrupted);
      await studio.call('gitPutFilesBack');
    }
    seen = await studio.call('readComponent', { name: 'Button' });
  }

  // Names that stand here twice come up twice as often: pull in 2 of 11 draws, commit in 1.
  const usual = [...Object.keys(gitWork), 'switch to main', 'switch to side', 'undo', 'pull'];

  async function workWithGit(name = pick(usual)): Promise<void> {
    const mishap = pick(['none', 'none', 'none', 'none', 'crash', 'power', 'full disk']);
    log.push(`${name}${mishap === 'none' ? '' : `, ${mishap}`}`);
    if (mishap === 'full disk') await disk.fill();
    // Where nothing is uncommitted, nothing holds git up.
    if (random() < 0.5) await gitWork.commit?.();
    let isOver = false;
    const run = (work: string) =>
      gitWork[work]?.().then((answer) => log.push(`  ${work}: ${JSON.stringify(answer).slice(0, 300)}`));
    const works = [run(name), ...(random() < 0.2 ? [run(pick(Object.keys(gitWork)))] : [])];
    // `allSettled` also gets here when the work fails; otherwise `typeWhile` would never stop.
    const work = Promise.allSettled(works).then(() => {
      isOver = true;
    });
    // Whatever is under way when the studio is killed fails.
    const ended = Promise.allSettled([work, typeWhile(() => !isOver)]);
    const isKilled = mishap === 'crash' || mishap === 'power';
    if (isKilled) await sleep(below(900));
    const commandsEnded = isKilled ? await studio.kill(mishap === 'power') : null;
    await ended;
    await disk.free();
    if (commandsEnded) await startAgain(commandsEnded);
  }

  async function colleagueWorks(): Promise<void> {
    const branch = pick(['main', 'side']);
    log.push(`a colleague pushes to ${branch}`);
    await theirs.run('fetch', '--quiet');
    // Starts from what the remote has and drops what an earlier visit left in the local branch.
    await theirs.run('checkout', '--quiet', '-B', branch, `origin/${branch}`);
    await theirs.project.lay(icons(`Theirs ${log.length}`, 100));
    if (random() < 0.3) await appendFile(theirs.project.at(SOURCE), `// theirs ${marks}\n`);
    await commitAll(theirs, 'Theirs');
    if (random() < 0.7) await mergeAnew(branch);
    await theirs.run('push', '--quiet', '--force');
  }

  /** The remote's last commits come once more, after the colleague's own one: in one, or each by itself. */
  async function mergeAnew(branch: string): Promise<void> {
    // One to three commits behind the tip. A branch with a shorter history has no such commit, and
    // the colleague's own one is then pushed as it is.
    const [tip, base] = [`origin/${branch}`, `origin/${branch}~${1 + below(3)}`];
    const own = await theirs.run('rev-parse', 'HEAD');
    if ((await theirs.run('rev-parse', '--verify', '--quiet', base).catch(() => '')) === '') return;
    const isSquashed = random() < 0.5;
    log.push(`  and ${isSquashed ? 'squashes' : 'rebases'} what was there`);
    // Changes that are already there would stop a cherry-pick without the first two options; the
    // last one settles conflicts for the commit being picked.
    const pick = ['cherry-pick', '--allow-empty', '--keep-redundant-commits', '-X', 'theirs'];
    await theirs.run('checkout', '--quiet', '--detach', base);
    await theirs.run(...pick, own);
    if (isSquashed) {
      await theirs.run('merge', '--quiet', '--squash', '-X', 'theirs', tip);
      await theirs.run('commit', '--quiet', '--allow-empty', '--message', 'Squashed');
    } else await theirs.run(...pick, `${base}..${tip}`);
    await theirs.run('checkout', '--quiet', '-B', branch);
  }

  return {
    async act(): Promise<void> {
      const chance = random();
      if (chance < 0.2) await save();
      else if (chance < 0.35) {
        // Only what was pushed can be merged there.
        if (random() < 0.7) await workWithGit('push');
        await colleagueWorks();
        if (random() < 0.7) await workWithGit('pull');
      } else if (chance < 0.45) await writeFile(here.project.at(`notes-${marks}.md`), 'From another editor');
      else await workWithGit();
      // Otherwise the screen keeps its older text, and the next save builds on that.
      if (random() < 0.6) seen = await studio.call('readComponent', { name: 'Button' });
    },
    async lookForSaves() {
      const { stashed = [], branch } = await studio.call<GitStatus>('gitStatus');
      await studio.kill(false);
      // The third parent of a stash holds its untracked files. A stash without any has none, and
      // the search there answers empty text.
      const shown = stashed.flatMap(({ id }) => [id, `${id}^3`]);
      // The whole history counts: a mark that a later commit removed is not lost.
      const commits = (await here.run('rev-list', '--branches', '--remotes')).split('\n');
      const search = (commit: string) => here.run('grep', '-h', 'm[0-9]*x[0-9]*y', commit).catch(() => '');
      const texts = await Promise.all([...commits, ...shown].map(search));
      const files = ['specs/button.spec.yaml', SOURCE].map((path) => here.project.text(path).catch(() => ''));
      const onDisk = (await Promise.all(files)).join('\n');
      const found = new Set([...texts, onDisk].join('\n').match(/m\d+x\d+y/g));
      const lost = saved.filter((mark) => !found.has(mark));
      return { lost, hasConflictMarkers: onDisk.includes('<<<<<<<'), log: [...log, `on ${branch}`] };
    },
  };
}

/** Two branches that differ in many files, and a colleague's copy. */
async function project(): Promise<{ here: TestRepository; theirs: TestRepository }> {
  await freshHome({ '.gitconfig': `${AUTHOR}[init]\ndefaultBranch = main\n` });
  const files = {
    'specs/button.spec.yaml': 'name: Button\nnotes:\n  a: a\n',
    [SOURCE]: '// Button\n',
    '.gitignore': '.corvalen/\n',
  };
  const platforms = { active: 'react', platforms: ['react'] };
  const here = openProject(await freshProject({ ...files, ...icons('main'), 'platforms/platforms.json': platforms }));
  await here.run('init', '--quiet');
  await commitAll(here, 'First');
  await here.run('checkout', '--quiet', '-b', 'side');
  // The component differs between the branches, too, so a switch changes the very file that is
  // being edited.
  await here.project.lay({ ...icons('side'), [SOURCE]: '// Button of the side\n' });
  await commitAll(here, 'Side');
  await here.run('checkout', '--quiet', 'main');
  const remote = await freshProject();
  await here.run('init', '--quiet', '--bare', remote.root);
  await here.run('remote', 'add', 'origin', remote.root);
  await here.run('push', '--quiet', '--set-upstream', 'origin', 'main', 'side');
  const theirs = openProject(await freshProject());
  await theirs.run('clone', '--quiet', remote.root, '.');
  return { here, theirs };
}

/** A git that finds no room for larger files for as long as the disk counts as full. */
async function smallDisk() {
  // While `full` lies beside the script, `ulimit` bounds the size of the files git writes. With
  // XFSZ ignored, a write beyond it fails with an error instead of ending git, and both settings
  // survive `exec`. Cutting the first entry off PATH keeps the script from finding itself.
  const script = `#!/bin/sh
[ -e "$(dirname "$0")/full" ] && trap '' XFSZ && ulimit -f 4
PATH=\${PATH#*${delimiter}}
exec git "$@"`;
  const folder = await freshProject({ git: script });
  await chmod(folder.at('git'), 0o755);
  return {
    path: folder.root,
    fill: () => folder.lay({ full: '' }),
    free: () => rm(folder.at('full'), { force: true }),
  };
}

function icons(text: string, count = ICONS): Record<string, string> {
  const names = Array.from({ length: count }, (_, index) => `icons/${index}.svg`);
  // The name makes each file differ from its neighbours, the text from its other versions: "main
  // icons/0.svg" twenty times is 320 characters.
  return Object.fromEntries(names.map((name) => [name, `${text} ${name}`.repeat(20)]));
}
