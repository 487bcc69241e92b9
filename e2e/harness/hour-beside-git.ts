/**
 * Mira has her project in git and in the cloud, and Noor only in the cloud. From a seed comes what both change, and what
 * Mira has git take back: in a terminal, or with “Undo last”.
 */
import { commit, revert } from '../../lib/git/commits.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { letTeamWin, SyncPausedError } from '../../lib/sync/restored-files.ts';
import { findStayingWork } from '../../lib/sync/staying-work.ts';
import { syncTokens } from '../../lib/sync/token-sync.ts';
import { branchOf } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { freshCopy } from './cloud.ts';
import { randomFrom } from './random-numbers.ts';
import { putUnderGit } from './repository.ts';

const LIBRARY = 'platforms/react/ds-lib';
const TOKENS = 'tokens/default/primitive.tokens.json';
const COMPONENTS = ['Button', 'Card', 'Dialog'];
/**
 * Three components with two files each and two stylesheets outside of them: eight files.
 */
const FILES = [
  ...COMPONENTS.flatMap((name) => ['tsx', 'css'].map((end) => `${LIBRARY}/src/components/${name}/${name}.${end}`)),
  `${LIBRARY}/src/reset.css`,
  `${LIBRARY}/.storybook/preview.css`,
];
const NAMES = ['red', 'blue', 'green', 'grey'];

type Copy = Awaited<ReturnType<typeof freshCopy>>;

/** Answers what of Noor's was in the cloud and isn't any more, with what has happened. */
export async function liveBesideGit(cloud: CloudServer, seed: number, steps = 40) {
  const random = randomFrom(seed);
  const pick = <Entry>(entries: readonly Entry[]) => entries[random(entries.length)] as Entry;
  const project = cloud.addProject({ slug: `northwind-${seed}` });
  const log: string[] = [];
  const faults: string[] = [];
  // Both people share the count, so no mark comes twice: after mira1 comes noor2.
  let count = 0;

  const edit = async ({ folder }: Copy, person: string) => {
    const mark = `${person}${++count}`;
    // Two edits in three add a mark to the end of a file, and the others replace a token's value.
    // As the marks in files only pile up, one of Noor's that disappears is a loss, while a token's
    // old value is meant to go.
    if (random(3) > 0) {
      const path = pick(FILES);
      const text = await folder.text(path).catch(() => '');
      await folder.lay({ [path]: `${text}/* ${mark} */\n` });
      log.push(`${mark} in ${path}`);
      return;
    }
    const name = pick(NAMES);
    const document = await folder.json(TOKENS).catch(() => ({}));
    await folder.lay({ [TOKENS]: { ...document, [name]: { $value: mark } } });
    log.push(`${mark} for the token ${name}`);
  };
  // A conflict is settled at once in favour of the cloud, so neither person stays stuck on one.
  // Tokens go first, then components.
  const pass = async (copy: Copy) => {
    await syncTokens(await openCopy(copy.folder.root, copy.config));
    const { conflicts } = await copy.sync();
    for (const conflict of conflicts) {
      log.push(`a conflict about ${conflict.name}`);
      await copy.resolve(conflict, 'theirs');
    }
  };
  const inCloud = () => {
    const { units, tokenOps } = branchOf(project, 'main');
    // A unit without a head adds nothing to the list.
    const heads = [...units.values()].flatMap((own) => [...own.values()].flatMap(({ head }) => head ?? []));
    const texts = heads.flatMap(({ manifest }) => Object.values(manifest).map((sha) => String(project.blobs.get(sha))));
    const tokens = new Map<string, string>();
    // In the order of their clocks the last operation on a path wins: noor3 and then mira4 for
    // `red` leave mira4. A token that was taken away reads as the text 'undefined'.
    for (const { op } of tokenOps.toSorted((one, other) => (one.op.hlc < other.op.hlc ? -1 : 1)))
      tokens.set(op.path, String((op.value as { $value?: string } | null)?.$value));
    const all = texts.join('\n');
    return { marks: new Set(all.match(/noor\d+/g)), tokens, hasMarkers: all.includes('<<<<<<<') };
  };

  const start = Object.fromEntries(FILES.map((path) => [path, '/* start */\n']));
  const mira = await freshCopy(cloud, project, {
    '.gitignore': '.corvalen/\n',
    [`${LIBRARY}/package.json`]: {},
    ...start,
    [TOKENS]: Object.fromEntries(NAMES.map((name) => [name, { $value: 'start' }])),
  });
  // Noor begins without these files, so Mira's pass has to come first for Noor's to fetch them.
  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await pass(mira);
  await pass(noor);
  const { repository, run } = await putUnderGit(mira.folder);
  await pass(mira);

  const inGit: Record<string, () => Promise<unknown>> = {
    stash: () => run('stash'),
    'stash -u': () => run('stash', '-u'),
    // Whoever can't have it back so gives up for now.
    'stash pop': () =>
      run('stash', 'pop').catch(async (error) => {
        // Half the time Mira syncs while the failed pop still lies in her files, which is when
        // git's conflict markers could reach the cloud.
        if (random(2) === 0) await miraSyncs();
        await run('reset', '--merge');
        // Thrown again so that the main loop logs the failed pop as this step's answer.
        throw error;
      }),
    'checkout .': () => run('checkout', '.'),
    'checkout of one file': () => run('checkout', '--', pick(FILES)),
    'restore of a folder': () => run('restore', '--', `${LIBRARY}/src/components/${pick(COMPONENTS)}`),
    'reset --hard': () => run('reset', '--hard'),
    commit: () => commit(repository, 'Work'),
    'commit in a terminal': () => run('commit', '--all', '--message', 'Work'),
    'undo last': () => revert(repository, async () => findStayingWork(await openCopy(mira.folder.root))),
  };

  /** What Noor has sent, and what it replaced. */
  const marks = new Set<string>();
  // For each token, the value last seen in the cloud and those that Noor has replaced, which must
  // not come back.
  const tokens = new Map<string, { now: string; older: Set<string> }>();
  /** What tokens have been on Mira's disk. */
  const seen = new Set<string>();
  // Compares the cloud with what earlier looks have remembered. Say `red` was noor5 and Noor's
  // next pass makes it noor8: noor5 joins `older`, and a later look that finds noor5 again reports
  // a fault. A token's first look only notes its value. File marks are simpler: once seen, they
  // have to stay.
  const look = (isNoors: boolean) => {
    const cloudNow = inCloud();
    if (cloudNow.hasMarkers) faults.push('What git could not join was sent');
    for (const mark of marks) if (!cloudNow.marks.has(mark)) faults.push(`${mark} is gone`);
    for (const [name, now] of cloudNow.tokens) {
      const before = tokens.get(name) ?? { now, older: new Set() };
      // Mira has changed it, too, and later: she has never had Noor's.
      if (now.startsWith('mira') && !seen.has(before.now)) before.older.clear();
      if (before.older.has(now)) faults.push(`${name} is ${now} again`);
      // Mira may take back what she has made of it since.
      if (isNoors && now.startsWith('noor') && now !== before.now) before.older.add(before.now);
      tokens.set(name, { ...before, now });
    }
    for (const mark of cloudNow.marks) marks.add(mark);
  };
  // Syncs as Mira would, with the pauses that git's changes can bring about. Only a paused sync
  // and a merge still waiting are expected; any other error goes on and fails the run.
  const miraSyncs = async () => {
    try {
      await pass(mira);
      // Noted only after a pass has succeeded, as `look` asks whether Mira ever had Noor's value
      // before she changed it.
      for (const value of (await mira.folder.text(TOKENS)).match(/noor\d+/g) ?? []) seen.add(value);
      log.push('Mira syncs');
    } catch (error) {
      if (!(error instanceof SyncPausedError) && !/waiting to be merged/.test(String(error))) throw error;
      log.push(`Mira’s sync waits: ${String(error).slice(0, 160)}`);
      // Half the time Mira leaves the sync waiting, so further edits and git commands pile up
      // before the next try.
      if (random(2) === 0) return;
      await letTeamWin(await openCopy(mira.folder.root));
      log.push('Mira presses “Check now”');
      await pass(mira).catch((error) => log.push(`  ${error.message.slice(0, 100)}`));
    }
  };

  // Stops at the first fault, so the log ends with the step that showed it. Of ten chances, three
  // are Noor's edits, two Mira's edits, two Mira's syncs and three git commands.
  for (let step = 0; step < steps && faults.length === 0; step += 1) {
    const chance = random(10);
    if (chance < 3) {
      // Without this pass Noor edits what may be an outdated copy, and the next pass has to join
      // both people's changes.
      if (random(2) === 0) await pass(noor);
      await edit(noor, 'noor');
      await pass(noor);
      log.push('Noor syncs');
      look(true);
    } else if (chance < 5) await edit(mira, 'mira');
    else if (chance < 7) {
      await miraSyncs();
      look(false);
    } else {
      const work = pick(Object.keys(inGit));
      // Git may well refuse, such as a pop with nothing stashed; the message is logged and the run
      // goes on.
      const answer = await inGit[work]?.().catch((error) => error.message);
      log.push(`${work}: ${JSON.stringify(answer).slice(0, 200)}`);
      // Otherwise the next step follows without a sync, so one sync can meet the outcome of
      // several git commands.
      if (random(2) === 0) {
        await miraSyncs();
        look(false);
      }
    }
  }
  return { faults, log };
}
