/*
 * Mounts the whole releases page in a real browser and follows the work on a branch through it:
 * starting, sharing, updating, merging and previewing. The desktop's side is played by `answers`,
 * an object of functions that tests fill before mounting and change midway to act out what happens
 * elsewhere. Most checks wait for a sentence on the page and then look at which calls were made,
 * and with what. Each test gets fresh answers and a project folder of its own.
 */
import '../shell/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BranchRecord } from '../../common/sync/branches.ts';
import type { ChangeRequest } from '../../common/sync/change-requests.ts';
import { branches } from '../branches/branches.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { project } from '../workspace/project.ts';
import { ReleasesPage } from './releases-page.tsx';

/**
 * An open, unprotected branch off main. `more` is spread last, so a test names only what differs.
 */
const copy = (name: string, more: Partial<BranchRecord> = {}): BranchRecord => {
  // `as const` keeps the status the literal "open"; as a plain string it wouldn't fit the record.
  const open = { status: 'open', protected: false, requiresReview: false, acceptsDirectPushes: true } as const;
  return { name, ...open, base: 'main', createdAt: '2026-12-30T10:00:00Z', ...more };
};
/**
 * The shared copy: protected, closed to direct pushes and without a base, since it is what the
 * others start from.
 */
const MAIN = copy('main', { protected: true, requiresReview: true, acceptsDirectPushes: false, base: null });
const REQUEST: ChangeRequest = {
  id: 7,
  title: 'Calmer buttons',
  description: '',
  status: 'open',
  source: 'calm-buttons',
  target: 'main',
  author: 'Noor Haddad',
  createdAt: '',
  mergedAt: null,
};
const NO_NEWS = { base: 'main', components: [], tokens: 0, conflicts: [], texts: [] };
const CONFLICT = { name: 'recipe:Card', platform: 'react', sourceVersion: 2, targetVersion: 3 };

let answers: Answers;
let folders = 0;
/**
 * Exact, because names overlap: "Share" would otherwise also find "Share for review" and "Share
 * preview site".
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const text = (words: string | RegExp) => expect.element(page.getByText(words));
const sync = async () => ({ branch: 'main', reasons: [] });

/**
 * Adds the branch list to the answers before mounting, since the page asks for it by itself.
 * `more` comes last and may therefore replace `listBranches` too, as the test for an unreachable
 * cloud does. `standing` applies to the current branch only.
 */
function show(branches: BranchRecord[], current: string, more: Answers = {}, standing = 'own') {
  Object.assign(answers, { listBranches: () => ({ branches, current, standings: { [current]: standing } }) }, more);
  return mount(
    <main>
      <ReleasesPage projectName="northwind" projectKey="/northwind" busy={false} sync={sync} />
    </main>,
  );
}

beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  // Counts up, as /northwind-1 and then /northwind-2, so no test opens the project root of the one
  // before.
  project.set({ root: `/northwind-${++folders}` });
  answers = {
    listChangeRequests: () => ({ changeRequests: [] }),
    listReleases: () => ({ releases: [], targets: [] }),
    getBranchUpdateStatus: () => NO_NEWS,
  };
  standInDesktop(answers);
});

test('a name for new work keeps what a branch may be called, and the work goes on there', async () => {
  const createBranch = vi.fn(({ name }: { name: string }) => ({ ok: true, branch: copy(name) }));
  show([MAIN], 'main', { createBranch });
  await text(/^You are editing the copy everyone shares/).toBeVisible();
  await button('Start new work').click();
  // Escape has to close the form and give the focus back to its button. The Enter that follows
  // relies on that, as it opens the form again without a click.
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Start new work')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  const field = page.getByLabelText('Name of the new copy');
  await field.fill('Buttons/Hover!');
  // Capitals are lowered, and the slash and the exclamation mark each become a hyphen. The last
  // hyphen may stay while typing but is gone from the name sent below, "buttons-hover".
  await expect.element(field).toHaveValue('buttons-hover-');
  // Put in place before the press, so that the page finds the new copy as the current one when it
  // reads the list after creating it.
  answers.listBranches = () => ({
    branches: [MAIN, copy('buttons-hover')],
    current: 'buttons-hover',
    standings: { 'buttons-hover': 'own' },
  });
  await button('Start').click();
  await text(/^You are working on your own copy/).toBeVisible();
  expect(createBranch).toHaveBeenCalledWith({ name: 'buttons-hover' });
  expect(await accessibilityFaults()).toEqual([]);
});

test('a teammate’s copy is called by its author, and left with what was tried there only after a question', async () => {
  // Refuses at first and names what is unsent, and agrees only once told to leave that behind. The
  // page shows "library:src" as "Shared code (src)".
  const switchBranch = vi.fn(({ leavesUnsent }: { leavesUnsent?: boolean }) =>
    leavesUnsent ? { ok: true } : { ok: false, reason: '', unsent: ['Card', 'library:src'] },
  );
  const joinBranch = vi.fn();
  const more = { listChangeRequests: () => ({ changeRequests: [REQUEST] }), switchBranch, joinBranch };
  show([MAIN, copy('calm-buttons')], 'calm-buttons', more, 'visited');
  await text(/^You are looking at “Calm buttons” by Noor Haddad/).toBeVisible();
  // `query()` looks once and doesn't wait, so it proves something only after the sentence above
  // has shown that the page is drawn.
  expect(button('Share for review').query()).toBeNull();
  await button('Switch to main').click();
  await text(/sent to nobody: Card, Shared code \(src\)/).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  await button('Stay here').click();
  // Staying must not be remembered as consent: the second press gets the same question again.
  await button('Switch to main').click();
  await button('Switch without them').click();
  // The call may come a little after the click has resolved, hence the wait.
  await vi.waitFor(() => expect(switchBranch).toHaveBeenLastCalledWith({ name: 'main', leavesUnsent: true }));
  expect(joinBranch).not.toHaveBeenCalled();
});

test('a copy with nothing to review names the files that stay on this computer', async () => {
  // Numbered 0 to 14. The page names the first twelve, up to notes/11.md, and sums up the other
  // three.
  const files = Array.from({ length: 15 }, (_, index) => `notes/${index}.md`);
  const createChangeRequest = vi.fn(() => ({ ok: false, error: 'no_changes', message: '', unflushed: [] }));
  show([MAIN, copy('button-hover_fix')], 'button-hover_fix', {
    createChangeRequest,
    getUnsharedLocalChanges: () => files,
  });
  await button('Share for review').click();
  await userEvent.keyboard('{Enter}');
  await button('Share').click();
  await text('notes/11.md').toBeVisible();
  await text('…and 3 more').toBeVisible();
  expect(page.getByText('notes/12.md').query()).toBeNull();
  // Enter and the press on the button together must lead to one request, not two.
  expect(createChangeRequest).toHaveBeenCalledOnce();
  // No title was typed. It comes from the branch name: "button-hover_fix" loses its hyphen and
  // underscore and gains a capital.
  expect(createChangeRequest).toHaveBeenCalledWith({ title: 'Button hover fix' });
});

test('the latest of the shared copy is announced, and says what it brought', async () => {
  // One component that went from version 1 to 2 gives the "1 component" in both sentences below.
  const news = { ...NO_NEWS, components: [{ name: 'Card', platform: 'react', fromVersion: 1, toVersion: 2 }] };
  show([MAIN, copy('draft')], 'draft', {
    getBranchUpdateStatus: () => news,
    updateBranchFromBase: () => ({ ok: true, tokensWritten: 0, ...news, overruledTokens: ['color.red'] }),
  });
  await text('The shared copy has moved on since you started: 1 component is newer there.').toBeVisible();
  // From here on there is nothing newer, as after a real update. With the old answer the button
  // would have a reason to stay.
  answers.getBranchUpdateStatus = () => NO_NEWS;
  await button('Get latest').click();
  await text(/^Up to date with the shared copy — brought in 1 component. Both copies changed color.red./).toBeVisible();
  await expect.element(button('Get latest')).not.toBeInTheDocument();
});

test.each([
  ['merged', /^This copy has been added to the shared copy/],
  ['closed', /^This copy was closed/],
] as const)('a copy that was %s meanwhile leads on to new work', async (status, words) => {
  show([MAIN, copy('draft', { status })], 'draft');
  await text(words).toBeVisible();
  expect(button('Share for review').query()).toBeNull();
});

test('a copy that a teammate adds while the page is open is not in review any more', async () => {
  const request: ChangeRequest = { ...REQUEST, source: 'draft' };
  show([MAIN, copy('draft')], 'draft', { listChangeRequests: () => ({ changeRequests: [request] }) });
  await text(/^This copy is in review below/).toBeVisible();
  // The answer changes before the store does, so if the page reads the requests again because of
  // the store, it already gets the merged one.
  answers.listChangeRequests = () => ({ changeRequests: [{ ...request, status: 'merged' }] });
  branches.set({ all: [MAIN, copy('draft', { status: 'merged' })] });
  await text(/^Nothing is waiting for review/).toBeVisible();
});

test.each(['approved', 'changes_requested', 'merged'] as const)(
  'shared work is said to wait in step 2 until it is %s',
  async (status) => {
    // Only `setInterval` is faked. The waiting done by `expect.element` needs the other timers to
    // keep running.
    vi.useFakeTimers({ toFake: ['setInterval'] });
    // Registered at once, so the real timers come back even when a check below fails.
    onTestFinished(() => void vi.useRealTimers());
    const request: ChangeRequest = { ...REQUEST, source: 'draft' };
    // Empty until `createChangeRequest` fills it, so the page sees its own request only after
    // sharing.
    let requests: ChangeRequest[] = [];
    show([MAIN, copy('draft')], 'draft', {
      listChangeRequests: () => ({ changeRequests: requests }),
      createChangeRequest() {
        requests = [request];
        return { ok: true, changeRequest: request, unflushed: [] };
      },
    });
    await button('Share for review').click();
    await button('Share').click();
    const waiting = page.getByText(/is now waiting in step 2 for your teammates\.$/);
    await expect.element(waiting).toBeVisible();
    // Coming back to the window is no reason to drop the notice while the request is still open.
    window.dispatchEvent(new Event('focus'));
    await expect.element(waiting).toBeVisible();
    requests = [{ ...request, status }];
    // Lets a minute of the faked interval pass at once, which makes the page ask again and learn
    // the new status.
    vi.advanceTimersByTime(60_000);
    await expect.element(waiting).not.toBeInTheDocument();
  },
);

test('what conflicts is added from its own copy only', async () => {
  const pushRebasedComponent = vi.fn();
  // The current copy is main, not the request's source. That is why the conflict can't be settled
  // here and the message sends the user to “Calm buttons”.
  show([MAIN, copy('calm-buttons')], 'main', {
    listChangeRequests: () => ({ changeRequests: [REQUEST] }),
    // Failing to show the changes doesn't block the merge; the page says so and the button still
    // works.
    getChangeRequestDiff: () => Promise.reject(new Error('The cloud is out of reach.')),
    attemptCrMerge: () => ({ ok: false, unflushed: [], conflicts: [CONFLICT] }),
    pushRebasedComponent,
  });
  await button('Add to shared copy…').click();
  await text(/The cloud is out of reach/).toBeVisible();
  await text('No one has approved this yet.').toBeVisible();
  await button('Add for everyone').click();
  await text(
    "“Calmer buttons” and the shared copy both changed Card. Switch to “Calm buttons” and add the changes from there, so they can be combined with that copy's work.",
  ).toBeVisible();
  expect(pushRebasedComponent).not.toHaveBeenCalled();
});

test('where both copies changed the same words of the guidance, one chooses before anything is added', async () => {
  // The place is shown in readable form, with the dots and straight quotes gone: principles “Calm”
  // guidance.
  const clash = { place: 'principles."Calm".guidance', source: 'No shadows', target: 'Soft shadows' };
  const attemptCrMerge = vi.fn(() => ({ ok: true, unflushed: [], overruledTokens: ['color.red'] }));
  show([MAIN, copy('calm-buttons')], 'main', {
    listChangeRequests: () => ({ changeRequests: [{ ...REQUEST, status: 'approved' }] }),
    getChangeRequestDiff: () => ({
      components: [],
      tokenChanges: 6,
      overruledTokens: ['one', 'two', 'three', 'four', 'five', 'six'],
      texts: [{ kind: 'guidance', clashes: [clash], seen: 'both' }],
    }),
    attemptCrMerge,
    switchBranch: () => ({ ok: true }),
  });
  await button('Add to shared copy…').click();
  await expect.element(page.getByText('principles “Calm” guidance').first()).toBeVisible();
  // Stays disabled until a side is chosen for the clash; the click on the shared copy's wording
  // below enables it.
  await expect.element(button('Add for everyone')).toBeDisabled();
  await text(/Both copies changed one, two, three, four, 2 more. The later change counts/).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  await page
    .getByText(/Soft shadows$/)
    .last()
    .click();
  await button('Add for everyone').click();
  await text(/^Done — "Calmer buttons" is now in the shared copy.*Both copies changed color.red./).toBeVisible();
  // `seen` goes back just as the diff gave it, next to the side chosen. "target" stands for the
  // shared copy's words, "Soft shadows".
  expect(attemptCrMerge).toHaveBeenCalledWith({ id: 7, choices: [{ seen: 'both', side: 'target' }] });
});

test('work that was left out of a merge keeps its place on the disk', async () => {
  // Card comes on two platforms, so each line has to say which one. Chip comes on one, and its
  // name is enough.
  const both = (platform: string) => ({ name: 'Card', platform, kind: 'added', sourceVersion: 1, targetVersion: 0 });
  const only = { ...both('vue'), name: 'Chip' };
  const switchBranch = vi.fn();
  show([MAIN, copy('calm-buttons')], 'calm-buttons', {
    listChangeRequests: () => ({ changeRequests: [{ ...REQUEST, status: 'approved' }] }),
    getChangeRequestDiff: () => ({ components: [both('react'), both('vue'), only], tokenChanges: 2, texts: [] }),
    // The merge succeeds although the changes for vue weren't sent. Switching away now would take
    // that work off the disk, so the page must stay on this copy.
    attemptCrMerge: () => ({ ok: true, unflushed: ['vue'] }),
    switchBranch,
  });
  await button('Add to shared copy…').click();
  const changes = page.getByText('2 token changes').element().parentElement as HTMLElement;
  expect([...changes.querySelectorAll('strong')].map(({ textContent }) => textContent)).toEqual([
    'Card on react',
    'Card on vue',
    'Chip',
  ]);
  await button('Add for everyone').click();
  await text(/^Some changes for vue couldn't be sent/).toBeVisible();
  expect(switchBranch).not.toHaveBeenCalled();
});

test('copies that can’t be had leave the page usable', async () => {
  show([], 'main', { listBranches: () => Promise.reject(new Error('No way to the cloud.')) });
  await text(/No way to the cloud/).toBeVisible();
  // Not before the press: the page also reads them by itself, and takes the button away.
  const listBranches = () => ({ branches: [MAIN], current: 'main', standings: {} });
  // In the capture phase the window hears the click before the button does, so the new answer is
  // ready when the button's own handler asks for it. `once` removes the listener afterwards.
  window.addEventListener('click', () => Object.assign(answers, { listBranches }), { capture: true, once: true });
  await button('Try again').click();
  await text(/^You are editing the copy everyone shares/).toBeVisible();
});

test('the preview site shows unreviewed work only to those whom one has agreed to', async () => {
  const publishStorybook = vi.fn(() => ({ publicationId: '1', viewUrl: 'https://northwind.example/' }));
  // Keeps the browser from really opening a tab, and records the address and the window features.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  show([MAIN, copy('draft')], 'draft', {
    // Who can see the site is unknown with this answer, so the page has to ask before it
    // publishes.
    getHostedStorybookStatus: () => Promise.reject(new Error('No way to the cloud.')),
    publishStorybook,
  });
  await text(/^You are working on your own copy/).toBeVisible();
  await button('Share preview site').click();
  // It may be public.
  await text(/It isn't known now who can see it/).toBeVisible();
  // The first press only brings up the question; nothing goes online before the second.
  expect(publishStorybook).not.toHaveBeenCalled();
  await button('Put draft online').click();
  await expect.element(button('Update preview site')).toBeVisible();
  expect(publishStorybook).toHaveBeenCalledWith({ projectName: 'northwind' });
  expect(open).toHaveBeenCalledWith('https://northwind.example/', '_blank', 'noopener,noreferrer');
});
