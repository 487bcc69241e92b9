/*
 * Runs pulls, pushes, fetches, commits and undoings on real git repositories, and checks both the
 * answers and what git and the disk say afterwards. Most tests start from `behindRemote`, whose
 * first files are committed on both sides and whose second ones come with a newer commit that only
 * the remote has. Two helpers further down build harder histories: own commits that were merged
 * elsewhere, and a submodule that has moved. A status line of "## main...origin/main" without
 * "ahead" or "behind" means that the branch is level with the remote.
 */
import { chmod, rm } from 'node:fs/promises';
import { expect, test } from 'vitest';
import {
  behindRemote,
  commitAll,
  freshRepository,
  type TestRepository,
  withRemote,
} from '../../e2e/harness/repository.ts';
import { commit, revert } from './commits.ts';
import { fetch, pull } from './exchange.ts';
import { push } from './push.ts';
import { status } from './status.ts';

test('a pull brings a file that the studio has made here as well', async () => {
  const made = { 'platforms/platforms.json': '{}' };
  const here = await behindRemote({ 'design/a.json': '' }, made);
  // The platforms file is untracked here but equal to the one that the remote brings, while the
  // design file holds an edit of its own.
  await here.project.lay({ ...made, 'design/a.json': 'mine' });
  expect(await pull(here.repository)).toEqual({ ok: true });
  // Only the edit is left as a change: the equal file now counts as the committed one.
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n M design/a.json');

  // Puts the branch one commit behind again and removes the pulled file, so that the next line can
  // lay an untracked one with other content in its place.
  await here.run('reset', '--hard', 'HEAD^');
  await here.project.lay({ 'platforms/platforms.json': '{ "active": "lit" }' });
  expect(await pull(here.repository)).toEqual({ ok: false, error: expect.stringContaining('platforms.json') });
});

test('a pull takes changes along that fit, and touches nothing where they don’t', async () => {
  const text = 'one\ntwo\nthree\nfour\n';
  const here = await behindRemote({ 'a.json': text }, { 'a.json': text.replace('one', 'ONE') });
  await here.project.lay({ 'a.json': text.replace('one', 'mine'), 'new.json': '' });
  // Both sides have changed the first line, so the edits can't be joined.
  expect(await pull(here.repository)).toMatchObject({ ok: false });
  // Still one commit behind, with the edit and the new file as they were: the refusal came before
  // anything moved, or was undone completely.
  expect(await here.run('status', '--porcelain', '--branch')).toContain('[behind 1]\n M a.json\n?? new.json');
  // Now the edits are on lines one and four, with unchanged lines between them, and both end up in
  // the file.
  await here.project.lay({ 'a.json': text.replace('four', 'FOUR') });
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.project.text('a.json')).toBe('ONE\ntwo\nthree\nFOUR\n');
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n M a.json\n?? new.json');
});

test.each(['src/Card/.corvalen.json', 'src/.corvalen/Card.json'])(
  'a pull joins two people’s edits of one spec, which meet in %s',
  async (file) => {
    const spec = 'name: Card\none: 1\ntwo: 2\nthree: 3\nfour: 4\n';
    // Hash and date differ on each side, and they stand on lines of their own. A merge by lines
    // would therefore conflict in every such record, even where the spec itself can be joined.
    const record = (specHash: string, day: number, deviations: object[] = []) =>
      `${JSON.stringify({ component: 'Card', componentId: 'card', specHash, deviations, updatedAt: `2026-01-0${day}` }, null, 2)}\n`;
    const [native, round] = [{ reason: 'native' }, { reason: 'round' }];
    const here = await behindRemote(
      { 'card.spec.yaml': spec, [file]: record('a', 1) },
      { 'card.spec.yaml': spec.replace('1', 'theirs'), [file]: record('b', 3, [native]) },
    );
    // `replace` with a string changes just the first match: "one: 1" on their side and "four: 4"
    // here, far enough apart to be joined.
    const mine = { 'card.spec.yaml': spec.replace('4', 'mine'), [file]: record('c', 2, [round]), 'new.json': '{}' };
    await here.project.lay(mine);
    expect(await pull(here.repository)).toEqual({ ok: true });
    expect(await here.project.text('card.spec.yaml')).toBe(spec.replace('1', 'theirs').replace('4', 'mine'));
    // The remote's record is also the later one, day 3 against day 2, and its hash and date are
    // kept. The deviations of both sides are joined, theirs first.
    expect(await here.project.text(file)).toBe(record('b', 3, [native, round]));
    const changes = ` M card.spec.yaml\n M ${file}\n?? new.json`;
    expect(await here.run('status', '--porcelain', '--branch')).toBe(`## main...origin/main\n${changes}`);
    // Changes that were set aside for the pull must not stay behind in the stash.
    expect(await here.run('stash', 'list')).toBe('');
  },
);

test.each([
  ['a pull', 'main'],
  ['one that follows its upstream past commits that were merged elsewhere', 'moved'],
])('%s never replaces a file that git ignores here', async (_, branch) => {
  // The remote has committed a file that the ignore rules cover. Git by itself overwrites ignored
  // files in a merge or checkout without a word, so the pull has to notice this one.
  const here = await behindRemote({ 'a.json': '', '.gitignore': '.env*' }, { '.env.local': 'their key' });
  // The own commit is on the remote under another branch, so nothing is unshared. The pull then
  // takes the way past own commits, with `checkout -B`, and not the plain forward one; both have
  // to spare the file.
  if (branch === 'moved') {
    await here.run('commit', '--allow-empty', '-m', 'Mine');
    await here.run('push', 'origin', 'HEAD:elsewhere');
  }
  await here.project.lay({ '.env.local': 'my key' });
  expect(await pull(here.repository)).toEqual({ ok: false, error: expect.stringContaining('.env.local') });
  expect(await here.project.text('.env.local')).toBe('my key');
  // With the file out of the way the same pull succeeds, so it was the only obstacle.
  await rm(here.project.at('.env.local'));
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main');
});

test('a pull that is refused minds neither the part of a repository that is left out nor files that git leaves alone', async () => {
  const files = (text: string) => ({ 'design/a.json': text, 'app/b.ts': text, 'own.json': text });
  const here = await behindRemote(files('first'), files('theirs'));
  // Takes "app/b.ts" off the disk while it stays in the index; the next command makes git overlook
  // edits of "own.json".
  await here.run('sparse-checkout', 'set', 'design');
  await here.run('update-index', '--assume-unchanged', 'own.json');
  await here.project.lay({ 'design/a.json': 'mine', 'own.json': 'mine' });
  // The `s` flag lets the dot run across the line breaks of git's message.
  expect(await pull(here.repository)).toEqual({
    ok: false,
    error: expect.stringMatching(/design\/a\.json\s.*Aborting$/s),
  });
  // If the refused pull had lost either mark, this commit would record "app/b.ts" as deleted or
  // take in "own.json", or the left out folder would be back on the disk.
  expect(await commit(here.repository, 'Mine')).toMatchObject({ ok: true });
  expect([await here.project.files('app'), await here.project.text('own.json')]).toEqual([[], 'mine']);
});

test('a branch that was made from the remote’s main is pushed under its own name', async () => {
  const here = await freshRepository({ 'a.json': '' });
  await withRemote(here);
  // Starting from a remote branch makes "origin/main" the upstream, so a push that went by the
  // upstream would land on the remote's main.
  await here.run('checkout', '-b', 'component/card', 'origin/main');
  await here.run('commit', '--allow-empty', '-m', 'Card');
  expect(await push(here.repository)).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## component/card...origin/component/card');
  // The remote's main hasn't received the new commit.
  expect(await here.run('log', '-1', '--format=%s', 'origin/main')).toBe('First');
});

test('a fork hears of new commits in the repository that it follows, also while its own remote is out of reach', async () => {
  const here = await behindRemote({ 'a.json': '' }, { 'a.json': 'theirs' });
  await here.run('remote', 'rename', 'origin', 'upstream');
  await here.run('remote', 'add', 'origin', here.project.at('nowhere'));
  // Sets the remembered state of the followed repository back to the local commit, so that only a
  // real fetch can turn `behind` from 0 into 1.
  await here.run('update-ref', 'refs/remotes/upstream/main', 'main');
  expect(await status(here.repository)).toMatchObject({ upstream: 'upstream/main', behind: 0 });
  // The answer reports the remote that failed, though the other one was fetched as well, as the
  // next line shows.
  expect(await fetch(here.repository)).toEqual({ ok: false, error: expect.stringContaining('nowhere') });
  expect(await status(here.repository)).toMatchObject({ behind: 1 });
});

/** Two own commits lie on "main", which a colleague has merged in their way, and gone on from there. */
async function mergedElsewhere(merge: (run: TestRepository['run']) => Promise<unknown>): Promise<TestRepository> {
  // Five lines keep the edits apart: the own commit changes the last one and the colleague's the
  // first, so either kind of merge goes through without a conflict.
  const here = await freshRepository({ 'a.json': 'one\ntwo\nthree\nfour\nfive\n' });
  await withRemote(here);
  await here.project.lay({ 'a.json': 'one\ntwo\nthree\nfour\nFIVE\n' });
  await commitAll(here, 'Mine');
  await here.project.lay({ 'card.json': 'card' });
  // As a disk that knows no such rights has all files.
  await chmod(here.project.at('a.json'), 0o755);
  await commitAll(here, 'Card');
  // Begins at the remote's state, which has neither of the two own commits.
  await here.run('checkout', '-b', 'theirs', 'origin/main');
  await here.project.lay({ 'a.json': 'ONE\ntwo\nthree\nfour\nfive\n' });
  await commitAll(here, 'Theirs');
  await merge(here.run);
  // Once this is in, the remote's "card.json" no longer equals the own one. Comparing the two ends
  // would suggest that work is missing there, although its history holds it.
  await here.project.lay({ 'card.json': 'card, improved' });
  await commitAll(here, 'Improve');
  // The colleague's branch becomes the remote's main and is then deleted here, which leaves "main"
  // two commits ahead and several behind.
  await here.run('push', 'origin', 'theirs:main');
  await here.run('checkout', 'main');
  await here.run('branch', '-D', 'theirs');
  return here;
}

test.each<[string, (run: TestRepository['run']) => Promise<unknown>]>([
  ['as one new commit', async (run) => [await run('merge', '--squash', 'main'), await run('commit', '-m', 'Squashed')]],
  ['by a rebase', (run) => run('cherry-pick', 'main~2..main')],
])('a branch goes on from the remote’s state once its commits were merged there %s', async (_, merge) => {
  const here = await mergedElsewhere(merge);
  // As Git LFS leaves it on a machine that has lost the program.
  const hook = '.git/hooks/post-checkout';
  // Git passes the exit code of this hook on as that of the checkout, even though the files have
  // been switched by then. The pull must not take that for a failure.
  await here.project.lay({ 'mine.json': 'mine', [hook]: '#!/bin/sh\nexit 2\n' });
  await chmod(here.project.at(hook), 0o755);
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n?? mine.json');
  // The improved text shows that the remote's state was taken, and not the own commit laid on top
  // of it.
  expect(await here.project.text('card.json')).toBe('card, improved');
});

test('a branch stays where only one of its commits was merged', async () => {
  // `main~1` is "Mine" alone, so "Card" exists nowhere but here and moving the branch would drop
  // it.
  const here = await mergedElsewhere((run) => run('cherry-pick', 'main~1'));
  expect(await pull(here.repository)).toMatchObject({ ok: false, hasParted: true });
  expect(await here.run('log', '-1', '--format=%s')).toBe('Card');
});

test('commits that nobody else has are put aside only when asked to, also what others have taken back', async () => {
  const here = await behindRemote({ 'a.json': '' }, { 'b.json': '' });
  await here.project.lay({ 'card.json': 'card' });
  await commitAll(here, 'Card');
  await here.project.lay({ 'b.json': '' });
  await commitAll(here, 'The same as theirs');
  // After this commit the files here are the same as the remote's, though "Card" is still in the
  // history of this branch alone. Equal files are thus no proof that the commits can go.
  await rm(here.project.at('card.json'));
  await commitAll(here, 'No card');
  const own = await here.run('rev-parse', 'HEAD');
  expect(await pull(here.repository)).toMatchObject({ ok: false, hasParted: true });
  expect(await here.run('rev-parse', 'HEAD')).toBe(own);
  // `undefined` keeps the default search for overtaken files; `true` allows the own commits to be
  // put aside.
  expect(await pull(here.repository, undefined, true)).toEqual({ ok: true, putAside: 'main-put-aside' });
  // The new branch points at the very commit that "main" had, so the whole history stays within
  // reach.
  expect(await here.run('rev-parse', 'main-put-aside')).toBe(own);
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main');
});

/** A colleague has put newer icons into a project that has them from another repository. */
async function newerIcons(): Promise<TestRepository> {
  const icons = await freshRepository({ 'icon.svg': 'old' });
  const here = await freshRepository({ 'a.json': '' });
  // The blank and the ampersand in the path would break code that splits paths at blanks or hands
  // them to a shell unquoted.
  await here.run('submodule', 'add', '--quiet', icons.project.root, 'icons & more');
  await commitAll(here, 'Icons');
  await withRemote(here);
  await icons.project.lay({ 'icon.svg': 'new' });
  await commitAll(icons, 'New icon');
  // Moves the submodule to the newest icon commit, which the next commit records and the push
  // shares.
  await here.run('submodule', 'update', '--remote');
  await commitAll(here, 'Theirs');
  await here.run('push');
  await here.run('reset', '--hard', 'HEAD^');
  // A hard reset of the outer repository leaves the submodule's files where they are. This takes
  // them back to the old icon, so that the project is plainly one commit behind.
  await here.run('submodule', 'update');
  return here;
}

test('own commits can be put aside also where both sides have moved a submodule', async () => {
  const here = await newerIcons();
  // An own commit inside the submodule, recorded by the next line, so that both sides now name a
  // different commit for the same path.
  await here.run('-C', 'icons & more', 'commit', '--allow-empty', '-m', 'Mine');
  await commitAll(here, 'Mine');
  expect(await pull(here.repository)).toMatchObject({ ok: false, hasParted: true });
  expect(await pull(here.repository, undefined, true)).toEqual({ ok: true, putAside: 'main-put-aside' });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main');
});

test('a submodule that can’t follow a pull stays out of the next commit', async () => {
  const here = await newerIcons();
  // An uncommitted edit to the file that the newer icons replace, which keeps the submodule from
  // moving.
  await here.project.lay({ 'icons & more/icon.svg': 'mine' });
  expect(await pull(here.repository)).toEqual({ ok: true });
  await here.project.lay({ 'a.json': 'mine' });
  // The submodule now lies behind the commit that HEAD names, which git shows as a change. Staging
  // it would take the colleague's newer icons back for everybody.
  expect(await commit(here.repository, 'Mine')).toMatchObject({ ok: true });
  expect(await here.run('show', '--format=', '--name-only')).toBe('a.json');
  expect(await here.project.text('icons & more/icon.svg')).toBe('mine');
});

test('a submodule follows a pull and its undoing, unless it is somewhere else already', async () => {
  const here = await newerIcons();
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.project.text('icons & more/icon.svg')).toBe('new');
  expect(await revert(here.repository)).toEqual({ ok: true });
  // A clean status covers the submodule too: it lies at the commit that the undoing has recorded.
  expect(await here.run('status', '--porcelain')).toBe('');
  expect(await here.project.text('icons & more/icon.svg')).toBe('old');

  // Goes back past the undoing and the pulled commit, to one commit behind; the submodule has the
  // old icon already.
  await here.run('reset', '--hard', 'HEAD^^');
  await here.run('-C', 'icons & more', 'commit', '--allow-empty', '-m', 'Mine');
  expect(await pull(here.repository)).toEqual({ ok: true });
  // The pull succeeds but leaves the submodule at its own commit, which a checkout of the recorded
  // one would have taken off the disk.
  expect(await here.run('-C', 'icons & more', 'log', '-1', '--format=%s')).toBe('Mine');
});
