/*
 * Drives switches, reverts and pulls over temporary repositories and checks the files when the
 * change succeeds, fails half-way or is killed. Most scenarios start from two branches with
 * differing files, some of them with a note and a stash laid down by hand as a dead process would
 * leave them. The results are read back as file texts, as git's own status and as the list of
 * stashed changes. Asking for the status isn't passive here: it also settles an interrupted change
 * that a note tells of, so several tests call it as the step under test.
 */
import { link, utimes } from 'node:fs/promises';
import { expect, test } from 'vitest';
import {
  behindRemote,
  commitAll,
  freshRepository,
  onSmallDisk,
  type TestRepository,
} from '../../e2e/harness/repository.ts';
import { writeSpec } from '../components/spec-store.ts';
import { switchGitBranch } from './branches.ts';
import { commit, revert } from './commits.ts';
import { pull } from './exchange.ts';
import { putFilesBack } from './folder-change.ts';
import { returnStashed } from './put-aside.ts';
import { keepNote } from './replacing/change-note.ts';
import { status } from './status.ts';

const SPEC = 'specs/x.spec.yaml';
const LONG = 'x'.repeat(4000);

/** On "main"; "side" has another spec, a new file, and one that doesn't fit onto a small disk. */
async function twoBranches(): Promise<TestRepository> {
  const here = await freshRepository({ [SPEC]: 'name: X\nnote: main\n', 'a.json': 'a', 'z.json': 'z' });
  await here.run('checkout', '-b', 'side');
  // Git writes files in the order of their paths, so "a.json" and "new/b.json" are replaced
  // already when "z.json" finds no room. That makes a failure there a half-way one.
  await here.project.lay({ [SPEC]: 'name: X\nnote: side\n', 'a.json': 'A', 'new/b.json': 'b', 'z.json': LONG });
  await commitAll(here, 'Side');
  await here.run('checkout', 'main');
  return here;
}

test('what is saved while git replaces the files is added to what they hold afterwards', async () => {
  const here = await twoBranches();
  const text = () => here.project.text(SPEC);
  // The change is under way when this is called, since its promise is an argument. The save is
  // based on the text read at that moment: from "note: main" plus "intent: Calm", only the added
  // line may reach the file that then says "note: side".
  const saveDuring = async (change: Promise<object>, line: string) => {
    const base = await text();
    const saved = writeSpec(here.project.root, 'X', `${base}${line}\n`, base);
    expect(await Promise.all([change, saved])).toMatchObject([{ ok: true }, { ok: true }]);
  };
  await saveDuring(switchGitBranch(here.repository, 'side'), 'intent: Calm');
  expect(await text()).toBe('name: X\nnote: side\nintent: Calm\n');
  // The revert needs a commit to undo. It takes "intent: Calm" out again, so that only the "tone"
  // line saved meanwhile is added to side's two lines.
  await commit(here.repository, 'Calm');
  await saveDuring(revert(here.repository), 'tone: Dry');
  expect(await text()).toBe('name: X\nnote: side\ntone: Dry\n');
});

test.each([false, true])(
  'a full disk leaves nothing of the other branch behind (with changes: %s)',
  async (hasChanges) => {
    const here = await twoBranches();
    // One change to a file that the branches differ in, and one new file that git doesn't track:
    // both kinds have to come back after the failure.
    if (hasChanges) await here.project.lay({ 'a.json': 'mine', 'mine.json': 'mine' });
    const before = await here.run('status', '--porcelain', '--branch');
    // `dirty: false` tells this refusal from the one that asks what to do with uncommitted
    // changes, and the error names the file that had no room.
    await onSmallDisk(here, async () =>
      expect(await switchGitBranch(here.repository, 'side', hasChanges)).toEqual({
        ok: false,
        dirty: false,
        error: expect.stringContaining('z.json'),
      }),
    );
    // The same output means the same branch and the same list of changed files, with nothing of
    // side left among them.
    expect(await here.run('status', '--porcelain', '--branch')).toBe(before);
    expect(await here.project.files('new')).toEqual([]);
    // An `interrupted` here would mean that the way back had failed too and that the note was
    // still there.
    expect(await status(here.repository)).not.toHaveProperty('interrupted');
  },
);

test.each<[string, (here: TestRepository, work: () => Promise<unknown>) => Promise<unknown>]>([
  ['no room on the disk', onSmallDisk],
  [
    'no program for large files',
    async ({ run }, work) => {
      // Without `required`, git would write the file unfiltered when the program fails. With it,
      // the pull itself fails.
      await run('config', 'filter.lfs.smudge', 'git-lfs-that-is-missing');
      await run('config', 'filter.lfs.required', 'true');
      await work();
    },
  ],
])('a pull that ends half-way (%s) leaves nothing that the next commit would take', async (_, hindered) => {
  // One set of files serves both hindrances: "z.json" is too long for the small disk, and the
  // attributes send it through the filter. "new.json" is untracked before the pull, so it would
  // show up as "??" if it stayed behind.
  const theirs = { 'a.json': 'A', 'new.json': '', '.gitattributes': 'z.json filter=lfs', 'z.json': LONG };
  const here = await behindRemote({ 'a.json': 'a', 'b.json': 'b' }, theirs);
  // The pull doesn't bring another "b.json", so this change is no obstacle and has to outlast the
  // failure.
  await here.project.lay({ 'b.json': 'mine' });
  await hindered(here, async () => expect(await pull(here.repository)).toMatchObject({ ok: false }));
  // The leading blank of " M" is trimmed. A single blank before the name means changed but not
  // staged; a staged file would have two.
  expect(await here.run('status', '--porcelain')).toBe('M b.json');
});

test('a picture that only a missing program could write anew stays as it is', async () => {
  const here = await twoBranches();
  const setProgram = async (program: string) => {
    for (const name of ['clean', 'smudge']) await here.run('config', `filter.lfs.${name}`, program);
  };
  // `cat` passes the text through unchanged, so git can compare "z.json" with its commit while the
  // filter still works.
  await setProgram('cat');
  await here.run('config', 'filter.lfs.required', 'true');
  // These attributes lie inside ".git", so they hold for both branches and don't count as a
  // change.
  await here.project.lay({ '.git/info/attributes': 'z.json filter=lfs', 'own.json': 'mine' });
  // Git notes that nothing has changed in it, and needs no program to know.
  await utimes(here.project.at('z.json'), 1, 1);
  // Git reads the file again because of its new time, finds it the same and remembers that time.
  // Later commands then have no reason to run the filter, which is gone from the next line on.
  await here.run('status');
  await setProgram('git-lfs-that-is-missing');
  for (const hasChanges of [false, true]) {
    const answer = await switchGitBranch(here.repository, 'side', hasChanges);
    expect(answer).toMatchObject({ ok: false, error: expect.stringContaining('git-lfs') });
    // Had "z.json" been removed on the way, nothing could have written it again, so it must not be
    // touched at all, whether or not the changes are to be put aside.
    expect(await Promise.all(['own.json', 'z.json'].map((file) => here.project.text(file)))).toEqual(['mine', 'z']);
  }
  expect(await status(here.repository)).not.toHaveProperty('interrupted');
});

test('with no room for either way, nothing is committed until the files are whole', async () => {
  const here = await twoBranches();
  // Only main has "y.json". The switch removes it and then fails at "z.json", and the way back
  // needs the same room for "y.json" again.
  await here.project.lay({ 'y.json': LONG });
  await commitAll(here, 'Large');
  await here.project.lay({ 'own.json': 'mine' });
  await onSmallDisk(here, async () => {
    const refusal = await switchGitBranch(here.repository, 'side');
    // The key is absent here, not false, so the answer can't be taken for a question about
    // uncommitted changes.
    expect([refusal.ok, 'dirty' in refusal]).toEqual([false, false]);
    expect((await status(here.repository)).interrupted).toMatch(
      /^The way to side was interrupted.* no room for y.json/,
    );
    // A commit now would take the mixture of both branches, so it is refused for as long as the
    // note is there.
    expect(await commit(here.repository, 'Half')).toMatchObject({ ok: false });
  });
  // With room again, this call finishes the way back. "own.json" belongs to neither branch and was
  // there all along.
  const { interrupted, changedFiles } = await status(here.repository);
  expect([interrupted, changedFiles]).toEqual([undefined, ['own.json']]);
});

/** As a studio leaves it that was killed in mid-switch, with the changes put aside and half of the files replaced. */
async function killedMidway(): Promise<TestRepository> {
  const here = await twoBranches();
  await here.project.lay({ [SPEC]: 'name: X\nnote: main\nintent: Mine\n', 'mine.json': 'mine' });
  // The order counts: first the commit that the files came from, then the one they were on their
  // way to.
  const commits = (await here.run('rev-parse', 'main', 'side')).split('\n');
  // The note comes before the stash, as `noted` keeps it before it does any work. `own` has the
  // changed files that also differ between the commits, so the spec is in it and "mine.json"
  // isn't.
  await keepNote(here.repository, { target: 'side', commits, stash: '', own: [SPEC], ignored: [] });
  await here.run('stash', 'push', '--include-untracked', '-m', 'corvalen: auto-stash before switching to side');
  // HEAD still points to main while these files are side's. "z.json" stops after 512 of its 4000
  // characters, as a write that was cut off leaves it.
  await here.project.lay({ 'a.json': 'A', 'new/b.json': 'b', 'z.json': LONG.slice(0, 512) });
  return here;
}

test('the next start takes back a switch that was killed, and brings back the changes', async () => {
  const here = await killedMidway();
  expect(await status(here.repository)).toMatchObject({ branch: 'main', changedFiles: [SPEC, 'mine.json'] });
  expect(await here.project.text(SPEC)).toContain('intent: Mine');
  expect(await here.project.files('new')).toEqual([]);
  // The entry is gone from the list, so the changes were taken out of the stash and not merely
  // copied from it.
  expect(await here.run('stash', 'list')).toBe('');
});

test('what a power cut has taken off git’s list of stashed changes is there again, before the others', async () => {
  const here = await freshRepository({ 'a.json': '' });
  for (const name of ['one', 'two']) {
    await here.project.lay({ 'a.json': name });
    await here.run('stash', 'push', '-m', name);
  }
  // Git appends to this log, so the oldest entry is the first line, while `stash list` shows the
  // newest first.
  const [first = '', second = ''] = (await here.project.text('.git/logs/refs/stash')).split('\n');
  // Each line begins with two commit ids of 40 characters, parted by a blank. 60 characters end
  // inside the second id, which git can't read as an entry.
  await here.project.lay({ '.git/logs/refs/stash': `${first}\n${second.slice(0, 60)}` });
  // Called for its effect. A process looks through the list once for each folder, so an earlier
  // call in this test would have used that up.
  await status(here.repository);
  expect(await here.run('stash', 'list')).toBe('stash@{0}: On main: two\nstash@{1}: On main: one');
});

test('files that were changed since are touched only when the designer says so, and wait then too', async () => {
  const here = await killedMidway();
  // This text is that of neither commit, so it can only be somebody's own work, which writing the
  // file back would destroy.
  await here.project.lay({ 'a.json': 'edited since' });
  const { interrupted, stashed } = await status(here.repository);
  expect(interrupted).toContain('Somebody has changed a.json since, so nothing was touched.');
  expect(stashed).toMatchObject([{ branch: 'main', files: 2 }]);
  expect(await commit(here.repository, 'Half')).toMatchObject({ ok: false, error: interrupted });
  expect(await here.project.text('a.json')).toBe('edited since');

  expect(await putFilesBack(here.repository)).toEqual({ ok: true });
  const after = await status(here.repository);
  // The newest entry comes first: "a.json", "new/b.json" and "z.json" of the half switch, then the
  // spec and "mine.json" that were put aside before it.
  expect(after).toMatchObject({ dirty: false, stashed: [{ files: 3 }, { files: 2 }] });
  expect(await returnStashed(here.repository, after.stashed?.[1]?.id ?? '')).toEqual({ ok: true });
  expect(await here.project.text('mine.json')).toBe('mine');
});

test('changes that no longer fit come back on a branch of their own', async () => {
  const here = await twoBranches();
  await here.project.lay({ 'a.json': 'mine' });
  // Side has "A" where main had "a", so a change from "a" to "mine" can't be applied there and
  // stays in the stash.
  expect(await switchGitBranch(here.repository, 'side', true)).toMatchObject({ stashKept: true });
  const [waiting] = (await status(here.repository)).stashed ?? [];
  const bringBack = (apart: boolean) => returnStashed(here.repository, waiting?.id ?? '', apart);
  expect(await bringBack(false)).toEqual({ ok: false, error: expect.stringContaining('don’t fit') });
  // The attempt that failed must leave side's text, without marks of a conflict.
  expect(await here.project.text('a.json')).toBe('A');
  expect(await bringBack(true)).toEqual({ ok: true });
  // The new branch is named after the one the changes were made on, whose "a.json" they fit.
  expect(await status(here.repository)).toMatchObject({ branch: 'main-put-aside', changedFiles: ['a.json'] });
  expect(await here.project.text('a.json')).toBe('mine');
});

test('a file that was renamed only by its capital letters stays, where the disk ignores them', async () => {
  const here = await freshRepository({ 'src/Card.tsx': 'card' });
  await here.run('checkout', '-b', 'side');
  // By way of another name, as a disk that ignores capital letters takes "card.tsx" for the file
  // that is there already.
  await here.run('mv', 'src/Card.tsx', 'src/other.tsx');
  await here.run('mv', 'src/other.tsx', 'src/card.tsx');
  await here.run('commit', '-m', 'Rename');
  const side = await here.run('rev-parse', 'HEAD');
  await here.run('checkout', 'main');
  // One file with both names. A disk that ignores the letters has the other one already.
  await link(here.project.at('src/Card.tsx'), here.project.at('src/card.tsx')).catch(() => {});
  const commits = [side, await here.run('rev-parse', 'HEAD')];
  // Side's commit has only "card.tsx" and main's only "Card.tsx". Taking away the name that main
  // lacks would delete the one file that both names stand for on a disk that ignores the letters.
  await keepNote(here.repository, { target: 'main', commits, stash: '', own: [], ignored: [] });
  await status(here.repository);
  expect(await here.project.text('src/card.tsx')).toBe('card');
  expect(await here.project.text('src/Card.tsx')).toBe('card');
});
