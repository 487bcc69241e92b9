import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { SIGNED_IN, withGh } from '../../e2e/harness/fake-gh.ts';
import { commitAll, freshRepository, type TestRepository, withRemote } from '../../e2e/harness/repository.ts';
import { gitBranches, switchGitBranch } from './branches.ts';
import { createPullRequest, finishMerged, githubStatus, publishToGitHub } from './github.ts';
import { humanizeBranchName, prDraft } from './pull-request-draft.ts';

/**
 * The title has characters that mean something in a URL and in a shell, and the body has letters
 * beyond ASCII and ends with a line break. All of it has to arrive unaltered.
 */
const REQUEST = { title: 'Card & "friends"', body: '- Größe\n', draft: false };

/** On "component/card", one commit ahead of a GitHub remote's "main". */
async function cardBranch(): Promise<TestRepository> {
  const here = await freshRepository({ 'a.json': '1' });
  const remote = await withRemote(here);
  await here.run('remote', 'set-url', 'origin', 'https://github.com/team/design.git');
  // Git replaces the address when it connects, so the code reads a GitHub remote while the data
  // goes to the local folder.
  await here.run('config', `url.${remote.root}.insteadOf`, 'https://github.com/team/design.git');
  await here.run('checkout', '-b', 'component/card');
  await here.project.lay({ 'card.json': '' });
  await commitAll(here, 'Add card');
  return here;
}

/**
 * Answers "0" when the upstream has all commits. The command fails where no upstream is set, so it
 * also proves that the push has set one.
 */
const pushed = ({ run }: TestRepository) => run('rev-list', '--count', '@{upstream}..HEAD');

test('without gh a branch is pushed, and GitHub has its page for the rest', async () => {
  const here = await cardBranch();
  expect(await githubStatus(here.repository)).toMatchObject({ ghInstalled: false, pr: null });
  // Blanks become %20, "&" becomes %26 so that it doesn't begin another parameter, "ö" is the two
  // bytes %C3%B6 of UTF-8, and the line break at the end is %0A.
  const query = 'expand=1&title=Card%20%26%20%22friends%22&body=-%20Gr%C3%B6%C3%9Fe%0A';
  expect(await createPullRequest(here.repository, REQUEST)).toEqual({
    ok: true,
    viaBrowser: true,
    url: `https://github.com/team/design/compare/main...component/card?${query}`,
  });
  expect(await pushed(here)).toBe('0');
});

test('with gh signed in, it opens the pull request and knows the one of a branch', async () => {
  const here = await cardBranch();
  const pr = { number: 7, url: 'https://github.com/team/design/pull/7', title: 'Card', state: 'OPEN', isDraft: true };
  // The keys are the beginnings of `gh` commands, the values what it prints. The line break after
  // the URL has to be gone from the answer.
  const gh = await withGh(here, { ...SIGNED_IN, 'pr create': `${pr.url}\n`, 'pr view': JSON.stringify(pr) });
  expect(await createPullRequest(here.repository, { ...REQUEST, draft: true })).toEqual({ ok: true, url: pr.url });
  // One call fills two lines of the record, because the body ends with a line break. The rest of
  // the arguments follows after it.
  expect((await gh.asked()).slice(-2)).toEqual([
    'pr create --title Card & "friends" --body - Größe',
    ' --base main --head component/card --draft',
  ]);
  expect(await pushed(here)).toBe('0');
  expect(await githubStatus(here.repository)).toEqual({
    ghInstalled: true,
    ghVersion: 'gh version 2.80.0',
    ghAuthed: true,
    ghUser: 'ada',
    pr,
  });
  // The host comes from the remote's address, so a sign-in to another host doesn't count.
  expect(await gh.asked()).toContain('auth status --hostname github.com');

  await here.run('checkout', 'main');
  // Marks the end of the record so far. On main no command that begins with "pr" may follow, as
  // the default branch has no pull request of its own.
  const before = (await gh.asked()).length;
  expect(await githubStatus(here.repository)).toMatchObject({ pr: null });
  expect((await gh.asked()).slice(before)).not.toContainEqual(expect.stringMatching(/^pr/));
  expect(await createPullRequest(here.repository, REQUEST)).toMatchObject({ error: expect.stringMatching(/^Start a/) });
});

test('a pull request that cannot be pushed or created is refused in the words of whoever refused it', async () => {
  const here = await cardBranch();
  // This table has no entry for "pr create", so the push succeeds and it is `gh` that refuses.
  await withGh(here, SIGNED_IN);
  expect(await createPullRequest(here.repository, REQUEST)).toEqual({
    ok: false,
    error: expect.stringMatching(/^no answer/),
  });
  // Only the address for pushing changes. The remote still counts as GitHub's, and the refusal now
  // comes from git, which names the path.
  await here.run('remote', 'set-url', '--push', 'origin', '/nowhere');
  expect(await createPullRequest(here.repository, REQUEST)).toMatchObject({
    error: expect.stringContaining('/nowhere'),
  });
  await here.run('remote', 'remove', 'origin');
  expect(await createPullRequest(here.repository, REQUEST)).toMatchObject({
    error: expect.stringMatching(/^A GitHub/),
  });
});

test('a merged branch goes once the remote has all of it, however it was merged', async () => {
  const here = await cardBranch();
  await here.run('push', '-u', 'origin', 'component/card');
  // Begins at the pushed commit of "component/card" and gets one more that stays on this machine.
  // The squashed commit on main therefore covers all of the first branch but not all of this one.
  await here.run('checkout', '-b', 'component/more');
  await here.run('push', '-u', 'origin', 'component/more');
  await commitAll(await changed(here, 'more.json'), 'Never pushed');
  await here.run('checkout', 'main');
  // A squash makes a new commit without a link to the branch, so git's own test for merged
  // branches would say no.
  await here.run('merge', '--squash', 'component/card');
  await here.run('commit', '-m', 'Card (#7)');
  await here.run('push');
  // Takes local main back to where it was before the merge. The commit has to come from the remote
  // when the branch is finished.
  await here.run('reset', '--hard', 'HEAD^');

  for (const branch of ['component/card', 'component/more']) {
    await here.run('checkout', branch);
    expect(await finishMerged(here.repository, branch)).toEqual({ ok: true });
  }
  // Both calls answer ok, but only the branch whose commits are all on the remote is deleted.
  // "component/more" still holds "Never pushed".
  expect(await gitBranches(here.repository)).toEqual({ branches: ['component/more', 'main'], current: 'main' });
  expect(await here.run('log', '-1', '--format=%s')).toBe('Card (#7)');
});

test('the default branch follows the remote where the merged work had begun on it', async () => {
  const here = await cardBranch();
  // Local main now has "Add card" itself, while the remote's main will get the same work as
  // another commit. The two have parted, and a plain fast-forward is impossible.
  await here.run('branch', '--force', 'main', 'HEAD');
  await here.run('push', '-u', 'origin', 'component/card');
  // `HEAD^` is the commit that the remote's main is still at, so the squashed commit can be pushed
  // onto it.
  await here.run('checkout', '-b', 'theirs', 'HEAD^');
  await here.run('merge', '--squash', 'component/card');
  await here.run('commit', '-m', 'Card (#7)');
  await here.run('push', 'origin', 'theirs:main');
  await here.run('checkout', 'component/card');
  await here.run('branch', '-D', 'theirs');
  expect(await finishMerged(here.repository, 'component/card')).toEqual({ ok: true });
  // No "ahead" or "behind" after the names: main has left its own copy of the commit for the
  // remote's.
  expect(await here.run('status', '--branch', '--porcelain')).toBe('## main...origin/main');
  expect(await here.run('log', '-1', '--format=%s')).toBe('Card (#7)');
  expect((await gitBranches(here.repository)).branches).toEqual(['main']);

  // The remote has forgotten the merged branch, which keeps what was never pushed.
  await here.run('checkout', '-b', 'component/more', 'HEAD^');
  await commitAll(await changed(here, 'more.json'), 'Never pushed');
  // Main gets the unpushed commit as well. Moving main to the remote's state loses nothing, since
  // "component/more" keeps that commit.
  await here.run('branch', '--force', 'main', 'HEAD');
  expect(await finishMerged(here.repository, 'component/more')).toEqual({ ok: true });
  // The branch is left because its commit exists nowhere else, though main no longer has it.
  expect(await gitBranches(here.repository)).toEqual({ branches: ['component/more', 'main'], current: 'main' });
  expect(await here.run('status', '--branch', '--porcelain')).toBe('## main...origin/main');

  // Now main gets a commit that neither the remote nor the merged branch has. Moving main would
  // lose it, so the call has to refuse and leave main alone.
  await here.run('reset', '--hard', 'HEAD^');
  await commitAll(await changed(here, 'main.json'), 'On main');
  await here.run('checkout', 'component/more');
  const refusal = { ok: false, error: expect.stringContaining('Switch to main') };
  expect(await finishMerged(here.repository, 'component/more')).toMatchObject(refusal);
  expect(await here.run('log', '-1', '--format=%s', 'main')).toBe('On main');
});

test('changes that lie on a merged branch come along once its work has arrived', async () => {
  const here = await cardBranch();
  await here.run('push', '-u', 'origin', 'component/card');
  // The remote's main takes the branch's commit itself, so after the pull "card.json" is the same
  // on main as on the branch, and the change to it fits.
  await here.run('push', 'origin', 'component/card:main');
  await here.project.lay({ 'card.json': 'mine' });
  expect(await finishMerged(here.repository, 'component/card', true)).toEqual({ ok: true });
  // The blank before "M" says that the change lies in the file and isn't staged. The branch could
  // go, as nothing depends on it any more.
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n M card.json');
  expect(await gitBranches(here.repository)).toEqual({ branches: ['main'], current: 'main' });
});

test('a merged branch stays for the changes that fit nowhere else', async () => {
  const here = await cardBranch();
  // The branch is pushed but not merged: main has no "card.json" to which the change could be
  // applied.
  await here.run('push', '-u', 'origin', 'component/card');
  await here.project.lay({ 'card.json': 'mine' });
  expect(await finishMerged(here.repository, 'component/card', true)).toEqual({ ok: true, stashKept: true });
  // The stashed change fits only the branch it was made on, which is why that branch must survive.
  // Going back there brings the change along.
  expect(await switchGitBranch(here.repository, 'component/card')).toEqual({ ok: true, stashReturned: true });
  expect(await here.project.text('card.json')).toBe('mine');
});

test('a merged branch stays where the way back is blocked', async () => {
  const here = await cardBranch();
  await here.run('push', '-u', 'origin', 'component/card');
  await here.project.lay({ 'card.json': 'mine' });
  // Without the third argument, uncommitted changes stop the call before it leaves the branch.
  expect(await finishMerged(here.repository, 'component/card')).toMatchObject({ ok: false, dirty: true });
  await here.run('checkout', '--', '.');
  // Main can be switched to but not brought up to date, so it isn't known there that the work has
  // arrived, and the branch is kept.
  await here.run('branch', '--unset-upstream', 'main');
  expect(await finishMerged(here.repository, 'component/card')).toEqual({
    ok: false,
    error: 'This branch has no upstream to pull from.',
  });
  // Git would read this name as an option, so it is refused and no branch is deleted.
  expect(await finishMerged(here.repository, '-D')).toMatchObject({ ok: false });
  // The failed pull leaves the project on main, with the branch still there to go back to.
  expect(await gitBranches(here.repository)).toEqual({ branches: ['component/card', 'main'], current: 'main' });
});

test('a repository of this machine only is published under its folder, private or not', async () => {
  const here = await freshRepository({ 'a.json': '' });
  const gh = await withGh(here, { 'repo create': '' });
  expect(await publishToGitHub(here.repository, true)).toEqual({ ok: true });
  await publishToGitHub(here.repository, false);
  const name = basename(here.project.root);
  // The second argument chooses between the two words, and the name is the last part of the
  // project's path. `--push` has `gh` send the commits along with creating the repository.
  expect(await gh.asked()).toEqual(
    ['private', 'public'].map((who) => `repo create ${name} --${who} --source . --remote origin --push`),
  );
});

test('a pull request is proposed from the name and the commits of its branch', async () => {
  const here = await cardBranch();
  await here.run('commit', '--allow-empty', '-m', 'Polish "card"');
  // The commits are listed with the newest first, and the closing line stands apart from them.
  const body = '- Polish "card"\n- Add card\n\nOpened from Corvalen.';
  expect(await prDraft(here.repository)).toMatchObject({ title: 'Card', body, base: 'main', head: 'component/card' });
  // Merged already, or never fetched: the local base tells.
  await here.run('push', 'origin', 'component/card:main');
  // The remote's main now has both commits, so a comparison with it would find none. Local main
  // still lacks them and gives the same list.
  expect(await prDraft(here.repository)).toMatchObject({ body });
  await here.run('checkout', 'main');
  // On the base itself there are no commits to list, so the body is the closing line alone.
  expect(await prDraft(here.repository)).toMatchObject({ title: 'Main', body: 'Opened from Corvalen.' });
});

// Known prefixes go whatever their case, even two in a row, as in "Fix/feat/". Words are parted at
// dashes, underscores and inner capitals, with "Ä" counting as one. Where nothing would be left,
// as with "feature/", the name stays as it is.
test.each([
  ['feature/add-search-field', 'Add search field'],
  ['component/IconButton', 'Icon Button'],
  ['Fix/feat/small_tweak', 'Small tweak'],
  ['component/größeÄndern2X', 'Größe Ändern2 X'],
  ['feature/', 'feature/'],
])('the branch %s is proposed as "%s"', (branch, title) => {
  expect(humanizeBranchName(branch)).toBe(title);
});

/**
 * Answers the repository again, so that the call can stand inside that of `commitAll`.
 */
async function changed(here: TestRepository, path: string): Promise<TestRepository> {
  await here.project.lay({ [path]: 'changed' });
  return here;
}
