/*
 * Runs the real chip, panel and git state in a browser, over a desktop bridge that answers from
 * plain variables. Before each test `beforeEach` sets up a repository with a GitHub remote and a
 * signed-in user; a test then changes `repository`, `github`, `mode` or one of the `answers`, and
 * the next read picks that up. Most go through `openPanel`, which starts following the repository
 * before it mounts the chip. The stores are shared by all tests, so the cleanup puts them back.
 */
import '../shell/theme.css';
import '../shell/app-status-bar.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { DEFAULT_GIT_STATE, type GitHubStatus, type GitMode, type GitStatus } from '../../common/project/git.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { replacedFiles } from '../workspace/library-files.ts';
import { project } from '../workspace/project.ts';
import { settings } from '../workspace/settings.ts';
import { GitChip } from './git-chip.tsx';
import { followRepository, gitState } from './git-state.ts';
import { drafts } from './panel/drafts.ts';

const ON_GITHUB = {
  name: 'origin',
  url: 'https://github.com/team/design.git',
  host: 'github.com',
  owner: 'team',
  repo: 'design',
  isGitHub: true,
  webUrl: 'https://github.com/team/design',
};
/**
 * The `pr` is null here; tests that need a pull request or another standing of gh spread their own
 * fields over this.
 */
const SIGNED_IN: GitHubStatus = { ghInstalled: true, ghVersion: 'gh 2', ghAuthed: true, ghUser: 'ada', pr: null };
const PR = { number: 7, url: 'https://github.com/team/design/pull/7', title: 'Card', state: 'OPEN', isDraft: false };

/** What the services would say, which a test changes as it goes. */
let repository: GitStatus;
let github: GitHubStatus;
/**
 * Null stands for a project whose designer hasn't decided yet.
 */
let mode: GitMode | null;
let answers: Answers;
/**
 * The name of each bridge call in order, so that a test can count reads with `asked`.
 */
const calls: string[] = [];
const asked = (name: string) => calls.filter((call) => call === name).length;

beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  repository = {
    ...DEFAULT_GIT_STATE,
    available: true,
    version: '2.50.0',
    initialized: true,
    branch: 'component/card',
    defaultBranch: 'main',
    remote: ON_GITHUB,
  };
  github = SIGNED_IN;
  mode = 'enabled';
  // Emptied in place, because `asked` and `invoke` work on this same array.
  calls.length = 0;
  // Functions rather than values: each looks at the variables when it is called, so reassigning
  // `repository` in the middle of a test shows at the next refresh.
  answers = {
    gitStatus: () => repository,
    gitProjectModeGet: () => ({ mode }),
    // The choice has to be kept, because `setMode` reads the mode again afterwards and would
    // otherwise get the old one back.
    gitProjectModeSet: (request: { mode: GitMode }) => {
      mode = request.mode;
      return { ok: true };
    },
    gitBranches: () => ({ branches: ['component/card', 'main'], current: repository.branch }),
    gitFetch: () => ({ ok: true }),
    gitGitHubStatus: () => github,
    // The count of commits is in the text, so a draft that was fetched again can be told from an
    // old one.
    gitPrDraft: () => ({ title: 'Card', body: `Ahead by ${repository.ahead}` }),
  };
  // The answer is looked up at the time of the call, so a test may replace one after mounting. A
  // name without an answer gives undefined.
  const invoke = async (name: string, argument: unknown) => {
    calls.push(name);
    return answers[name]?.(argument as never);
  };
  // The platform matters to the test that expects the Homebrew command for installing gh.
  standInDesktop({}, { invoke, platform: 'darwin' });
  // Without a root, `refresh` takes over the empty state and asks the bridge nothing.
  project.set({ root: '/design' });
  // Vitest runs the returned function after each test, also after one that failed.
  return () => {
    vi.restoreAllMocks();
    vi.useRealTimers();
    project.set({ root: null });
    settings.set({ ghNudgeDismissed: false });
    // Drafts live outside the panel and survive its closing, so they would also survive into the
    // next test.
    drafts.set({ commitMessage: '', pullRequests: {} });
    gitState.set({ ...DEFAULT_GIT_STATE, branches: [], mode: null, active: false, github: null, panelOpen: false });
  };
});

/**
 * Covers what the button can start with here: 'Git repository found', the bare 'Git', or a branch
 * name. Locators search anew on each use, so this one still works after a switch.
 */
const chip = page.getByRole('button', { name: /^(Git|component|main)/ });
const panel = page.getByRole('dialog', { name: 'Git and GitHub' });
/**
 * Exact, since 'Commit' would otherwise also match 'Commit without it' and 'Save and commit'.
 */
const button = (name: string | RegExp) => panel.getByRole('button', { name, exact: true });
/**
 * Retries until the text is visible, so it has to be awaited.
 */
const message = (text: string) => expect.element(panel.getByText(text)).toBeVisible();

/**
 * The chip appears only after the first read has come back, and the click waits for that.
 * Following ends with the test, so no timer or window listener reaches the next one.
 */
async function openPanel(isAgentRunning = false) {
  onTestFinished(followRepository());
  const { host } = mount(<GitChip isAgentRunning={isAgentRunning} />);
  await chip.click();
  await expect.element(panel).toBeVisible();
  return host;
}

test('a repository that was found is asked about once, and a project can do without it', async () => {
  mode = null;
  const host = await openPanel();
  await expect.element(chip).toHaveTextContent('Git repository found');
  await message('Track your work in git here?');
  expect(await accessibilityFaults(host)).toEqual([]);
  // An undecided repository isn't `active`, so `refreshGitHub` leaves the remote alone.
  expect(asked('gitFetch')).toBe(0);
  await button('Not for this project').click();
  // With the mode 'disabled', `GitChip` renders nothing, though the repository is still there.
  await expect.element(chip).not.toBeInTheDocument();
});

// `Standing` already falls back to 'Git' when there is no branch name. The extra mark for
// `cloudActive` must then stay away, or the chip would read 'GitGit', which the anchored pattern
// would catch.
test('beside the cloud’s chip, that of a repository without a commit says “Git” once', async () => {
  repository = { ...repository, branch: '' };
  onTestFinished(followRepository());
  mount(<GitChip isAgentRunning={false} cloudActive />);
  await expect.element(chip).toMatchTextContent(/^Git$/);
});

test('the chip tells how the branch stands', async () => {
  repository = { ...repository, dirty: true, changedFiles: ['a', 'b'], upstream: 'origin/x', ahead: 1, behind: 3 };
  github = { ...SIGNED_IN, pr: { ...PR, state: 'MERGED' } };
  const host = await openPanel();
  // The parts follow the order in `Standing`: branch, two changed files, one ahead, three behind,
  // then the pull request with its state in lower case. The last part comes with GitHub's answer,
  // later than the rest.
  await expect.element(chip).toHaveTextContent('component/card•2↑1↓3#7 merged');
  await expect.element(button('Back to main')).toBeVisible();
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('what the studio has just saved can be committed before a slow remote has answered', async () => {
  // Never settles, so `refreshGitHub` gets stuck at its fetch and doesn't reach its own `refresh`.
  // The changed file can show only if opening the panel reads the local status independently.
  answers.gitFetch = () => new Promise(() => {});
  onTestFinished(followRepository());
  mount(<GitChip isAgentRunning={false} />);
  // Waits for the first read before the file is added; otherwise that read might already contain
  // it, and the press would prove nothing.
  await expect.element(chip).toHaveTextContent('component/card');
  repository = { ...repository, dirty: true, changedFiles: ['system-guidance.yaml'] };
  await chip.click();
  await message('system-guidance.yaml');
});

test('a switch that changes are in the way of becomes a question, and its answer tells where they are', async () => {
  // The unused parameter gives the recorded calls their type, which the check of the requests
  // below relies on.
  const checkout = vi.fn((_request: { branch: string; stash?: boolean }) => ({ ok: false, dirty: true, error: 'No' }));
  answers.gitCheckout = checkout;
  await openPanel();
  const branches = panel.getByLabelText('Current branch');
  await userEvent.selectOptions(branches, 'main');
  await expect.element(panel.getByRole('alert')).toMatchTextContent('Uncommitted changes prevent switching to main.');
  // The refused switch leaves `gitState.branch` as it was, and the select goes back to it.
  await expect.element(branches).toHaveValue('component/card');
  await expect.element(panel.getByText('No', { exact: true })).not.toBeInTheDocument();

  // Calls the first mock as well, so that both requests end up in one list.
  answers.gitCheckout = (request: { branch: string; stash: boolean }) => {
    checkout(request);
    repository = { ...repository, branch: request.branch };
    return { ok: true, stashKept: true };
  };
  // Taken after the refusal, and as a starting point rather than a fixed number, because the store
  // is shared between tests. A switch that succeeded must raise it by exactly one.
  const { version } = replacedFiles.get();
  await button('Stash and switch').click();
  await message(
    'You are on main now. Your uncommitted changes don’t fit onto it, so they wait on component/card. Switch back, and they return.',
  );
  expect(checkout.mock.calls.map(([request]) => request)).toEqual([
    { branch: 'main', stash: false },
    { branch: 'main', stash: true },
  ]);
  await expect.element(branches).toHaveValue('main');
  expect(replacedFiles.get().version).toBe(version + 1);
});

test('while the agent works nothing can be changed, and the history can be read', async () => {
  repository = { ...repository, dirty: true, changedFiles: ['a'], ahead: 1 };
  answers.gitLog = () => ({
    commits: [{ sha: 'abc', message: 'a|b', date: new Date().toISOString(), filesChanged: [] }],
  });
  answers.gitDiff = () => ({ diff: '+new\n-old' });
  await openPanel(true);
  // The query below looks just once and doesn't retry, so the form has to be there first.
  await expect.element(panel.getByLabelText('Title')).toBeVisible();
  // Names each control that is still enabled by its label or its text. The draft checkbox stays
  // usable, as it changes only the form and not the repository.
  const usable = [...panel.element().querySelectorAll('button, input, select, textarea')]
    .filter((control) => !(control as HTMLButtonElement).disabled)
    .map((control) => control.ariaLabel || control.closest('label, button')?.textContent);
  expect(usable).toEqual(['Close Git panel', 'History', 'Draft pull request']);
  await message('Git waits until the agent is done.');
  await button('History').click();
  await button(/^a\|b/).click();
  await message('+new');
});

test('a proposal follows the commits until it is edited, and what was typed outlives the panel', async () => {
  await openPanel();
  const body = panel.getByLabelText('Description');
  await expect.element(body).toHaveValue('Ahead by 0');
  // Moves the repository on as a real commit would: one more ahead, and no changes left.
  answers.gitCommit = () => {
    repository = { ...repository, ahead: repository.ahead + 1, dirty: false, changedFiles: [] };
    return { ok: true, sha: 'abc', message: '' };
  };
  // Blur and focus stand for leaving the window and coming back. That makes `followRepository`
  // read the new change at once instead of at its next 30-second tick.
  const commit = async () => {
    repository = { ...repository, dirty: true, changedFiles: ['a'] };
    window.dispatchEvent(new Event('blur'));
    window.dispatchEvent(new Event('focus'));
    await panel.getByLabelText('Commit message').fill('Change');
    await button('Commit').click();
    await message('Changes committed.');
  };
  await commit();
  await expect.element(body).toHaveValue('Ahead by 1');
  // From here on the draft belongs to the designer. The second commit brings the count to 2, and a
  // body that still followed would say 'Ahead by 2'.
  await body.fill('My own words');
  await commit();
  await userEvent.keyboard('{Escape}');
  await expect.element(panel).not.toBeInTheDocument();
  await chip.click();
  await expect.element(body).toHaveValue('My own words');
});

// The reply is `ok`, yet there was nothing to commit. The panel has to say so and keep the typed
// message for another try.
test('a commit that took nothing is no success', async () => {
  repository = { ...repository, dirty: true, changedFiles: ['drafts/a'] };
  answers.gitCommit = () => ({ ok: true, sha: '', message: 'nothing to commit' });
  await openPanel();
  await panel.getByLabelText('Commit message').fill('Change');
  await button('Commit').click();
  await expect.element(panel.getByRole('alert')).toMatchTextContent('Nothing was committed. This project keeps');
  await expect.element(panel.getByLabelText('Commit message')).toHaveValue('Change');
});

test('what a commit needs is asked for in the panel, and then it is made', async () => {
  repository = { ...repository, dirty: true, changedFiles: ['api/'] };
  // Authors and commits go into one list, because their order is what the test is about.
  const requests: object[] = [];
  let isKnown = false;
  answers.gitSetAuthor = (author: object) => {
    requests.push(author);
    isKnown = true;
    return { ok: true };
  };
  // Refuses in two steps: first for the secret file until a choice comes with the request, then
  // for the author until one is set.
  answers.gitCommit = (request: { secretFiles?: string }) => {
    requests.push(request);
    if (!request.secretFiles) return { ok: false, error: 'No', secrets: ['api/.env'] };
    return isKnown ? { ok: true, sha: 'abc', message: '' } : { ok: false, error: 'No', needsAuthor: true };
  };
  const host = await openPanel();
  await panel.getByLabelText('Commit message').fill('API');
  await button('Commit').click();
  await expect.element(panel.getByRole('alert')).toMatchTextContent('A new file may hold passwords or keys');
  await button('Commit without it').click();
  await panel.getByLabelText('Your name').fill('Ada');
  await panel.getByLabelText('Your e-mail address').fill('ada@example.org');
  expect(await accessibilityFaults(host)).toEqual([]);
  await button('Save and commit').click();
  await message('Changes committed.');
  // The last commit repeats 'leave out': the answer about the secret file is kept while the author
  // is asked for, so the designer isn't asked twice.
  expect(requests).toEqual([
    { message: 'API' },
    { message: 'API', secretFiles: 'leave out' },
    { name: 'Ada', email: 'ada@example.org' },
    { message: 'API', secretFiles: 'leave out' },
  ]);
});

test('changes that were put aside are named for as long as they wait, and a broken switch holds every commit', async () => {
  const stashed = [{ id: 'abc', branch: 'main', date: new Date().toISOString(), files: 802 }];
  repository = {
    ...repository,
    dirty: true,
    changedFiles: ['a'],
    stashed,
    interrupted: 'The way to main was interrupted.',
  };
  // Drops the `interrupted` key instead of emptying it, as a status names it only while it
  // applies. `refresh` has to clear the old value itself, which it does by spreading
  // `NOTHING_OPEN` first.
  answers.gitPutFilesBack = () => {
    const { interrupted, ...whole } = repository;
    repository = { ...whole, dirty: false, changedFiles: [] };
    return { ok: true };
  };
  answers.gitReturnStashed = ({ id }: { id: string }) => {
    const { stashed, ...others } = repository;
    repository = others;
    // A wrong id would come back as the error, so the test fails if the panel sends anything but
    // the id of the entry.
    return id === 'abc' ? { ok: true } : { ok: false, error: id };
  };
  const host = await openPanel();
  // With a message typed in, the disabled button can't be put down to an empty field.
  await panel.getByLabelText('Commit message').fill('Half');
  await expect.element(button('Commit')).toBeDisabled();
  expect(await accessibilityFaults(host)).toEqual([]);
  await button('Put the files back').click();
  await message('Working tree is clean.');
  await message('802 changed files of main were put aside just now and wait here.');
  await button('Bring back').click();
  await message('802 changed files came back.');
  await expect.element(button('Bring back')).not.toBeInTheDocument();
});

test('a failure brings back the panel that was closed meanwhile', async () => {
  // Held open by hand, so that the panel can be closed while the push is still under way.
  const push = Promise.withResolvers<object>();
  answers.gitPush = () => push.promise;
  repository = { ...repository, ahead: 1 };
  await openPanel();
  await button('Push ↑1').click();
  await expect.element(button('Push ↑1')).toBeDisabled();
  await button('Close Git panel').click();
  await expect.element(panel).not.toBeInTheDocument();
  push.resolve({ ok: false, error: ' ! [rejected] main -> main (fetch first)\nhint: git pull' });
  await expect.element(panel.getByRole('alert')).toMatchTextContent('Nothing was pushed. The remote has new commits');
  // Git's own output has a second line with a hint; the designer gets the explanation without it.
  await expect.element(panel.getByRole('alert')).not.toMatchTextContent('hint');
});

test('what stands between the designer and the remote is offered to be settled in one press', async () => {
  repository = { ...repository, branch: 'main', upstream: 'origin/main', ahead: 1, behind: 1 };
  let isJoined = false;
  // Once a push has joined the histories, later ones pass without `join` too.
  answers.gitPush = ({ join = false }: { join?: boolean }) => {
    isJoined ||= join;
    return isJoined ? { ok: true } : { ok: false, error: 'No', isNewRemote: true };
  };
  answers.gitPull = ({ putAside }: { putAside?: boolean }) =>
    putAside ? { ok: true, putAside: 'main-put-aside' } : { ok: false, error: 'No', hasParted: true };
  const host = await openPanel();
  await button('Pull ↓1').click();
  await expect
    .element(panel.getByRole('alert'))
    .toMatchTextContent('You and the remote each have new commits on main.');
  expect(await accessibilityFaults(host)).toEqual([]);
  await button('Put mine aside and pull').click();
  await message('Pulled from remote. Your own commits are on main-put-aside now.');
  // The answers leave `repository` as it was, so it is still one ahead after the pull and the
  // button keeps its count.
  await button('Push ↑1').click();
  await expect.element(panel.getByRole('alert')).toMatchTextContent('shares no history with this project');
  await button('Join and push').click();
  await message('Pushed to remote.');
});

test('a pull request opens in the browser, and its form goes', async () => {
  // Keeps the browser from opening a real window, and records the address and the features it was
  // given.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  answers.gitCreatePullRequest = (request: object) => {
    // Set before the reply, so that the next question to GitHub already finds the pull request.
    github = { ...SIGNED_IN, pr: PR };
    // Title and body are those of the proposed draft, unedited; `draft` is true because of the
    // press on the checkbox.
    expect(request).toEqual({ title: 'Card', body: 'Ahead by 0', draft: true });
    return { ok: true, url: PR.url };
  };
  await openPanel();
  await panel.getByText('Draft pull request').click();
  await button('Open pull request').click();
  await message('Pull request opened.');
  expect(open).toHaveBeenCalledWith(PR.url, '_blank', 'noopener,noreferrer');
  await message('#7 open');
});

// Each row has a name, what differs from `SIGNED_IN`, whether the nudge was dismissed, and the
// command to expect, or null for none. The last row shows that a dismissal doesn't silence the
// request to sign in.
test.each<[string, Partial<GitHubStatus>, boolean, string | null]>([
  ['is missing', { ghInstalled: false, ghAuthed: false }, false, 'brew install gh'],
  ['is missing, and wasn’t wanted', { ghInstalled: false, ghAuthed: false }, true, null],
  ['knows nobody', { ghAuthed: false }, true, 'gh auth login'],
])('when gh %s', async (_, standing, ghNudgeDismissed, command) => {
  github = { ...SIGNED_IN, ...standing };
  settings.set({ ghNudgeDismissed });
  await openPanel();
  if (command) return message(command);
  // Waits until GitHub's standing has arrived. Before that the button would be missing anyway, and
  // the check would pass without proving anything.
  await vi.waitFor(() => expect(gitState.get().github).toEqual(github));
  await expect.element(button('Check again')).not.toBeInTheDocument();
});

test('a repository of this machine only is published privately unless told otherwise', async () => {
  // Without a remote `refreshGitHub` skips the fetch, but still asks how gh stands.
  repository = { ...repository, remote: null };
  const publish = vi.fn(() => ({ ok: true }));
  answers.gitPublishToGitHub = publish;
  await openPanel();
  await message('This repository only lives on this machine.');
  await button('Publish to GitHub').click();
  await message('Published to GitHub.');
  // Nothing in the form was touched, so this is the default.
  expect(publish).toHaveBeenCalledWith({ private: true });
});

test('the repository is read again when somebody comes back, and while the window is seen', async () => {
  // Fakes just the interval that the regular refresh runs on. It has to come before
  // `followRepository`, which would otherwise start a real one.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(followRepository());
  // The branches come last in a refresh, so two of them mean that the first read is complete.
  await vi.waitFor(() => expect(gitState.get().branches).toHaveLength(2));
  answers.isWindowMinimized = () => ({ isMinimized: true });
  // Three ticks of 30 seconds, each skipped because the window is minimized; the one read is that
  // from the start.
  await vi.advanceTimersByTimeAsync(90_000);
  expect(asked('gitStatus')).toBe(1);
  answers.isWindowMinimized = () => ({ isMinimized: false });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked('gitStatus')).toBe(2);

  // Focuses the element first, because `leave` looks at `document.activeElement` when the blur
  // arrives. The panel is closed, so a return adds a single status read, and that call is made
  // before the focus event is done.
  const readsOnReturn = (element: HTMLElement) => {
    document.body.append(element);
    element.focus();
    const before = asked('gitStatus');
    window.dispatchEvent(new Event('blur'));
    window.dispatchEvent(new Event('focus'));
    element.remove();
    return asked('gitStatus') - before;
  };
  expect(readsOnReturn(document.createElement('button'))).toBe(1);
  // The preview took the focus, and nobody had left.
  expect(readsOnReturn(document.createElement('iframe'))).toBe(0);
});
