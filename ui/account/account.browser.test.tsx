/*
 * Drives the feedback dialog and the account menu in a real browser, by clicks and keys. Each test
 * that mounts one of them first installs its own handlers through `standInDesktop`; these record
 * what they are given, throw to play a failure, or never answer. Drafts go through the browser's
 * own `localStorage`, which is shared by the tests and therefore cleared before each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Feedback } from '../../common/account/feedback.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { AccountMenu } from './account-menu.tsx';
import {
  FEEDBACK_DRAFT_KEY,
  FEEDBACK_DRAFT_TTL_MS,
  newFeedbackDraft,
  readFeedbackDraft,
} from './feedback/feedback-draft.ts';
import { FeedbackDialog } from './feedback-dialog.tsx';

/**
 * Throws as an expression, so that a one-line handler can fail.
 */
const fail = (message: string) => {
  throw new Error(message);
};

// A draft left by one test would otherwise be there for the next, with its text and its id.
beforeEach(() => localStorage.clear());

const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * A locator looks its element up when it is used, so it can be made before any dialog is mounted.
 */
const message = page.getByLabelText('Tell us more');

test('a failed send keeps the draft and its id; a change makes it another one; a sent one is gone', async () => {
  const sent: Feedback[] = [];
  // The handler reads this variable at each call, which lets the test turn failure into success
  // midway.
  let answer: () => unknown = () => fail('Sign in to Corvalen to send feedback.');
  standInDesktop({
    sendFeedback: (draft: Feedback) => {
      sent.push(draft);
      return answer();
    },
  });
  const onClose = vi.fn();
  mount(<FeedbackDialog projectSlug="northwind-ui" onClose={onClose} />);
  await expect.element(message).toHaveFocus();
  // Typed without a click, thanks to the focus checked above. The 13 characters are 9 once
  // trimmed, which is too few. The '0' then makes it 12, as the two spaces before it now lie
  // inside the text.
  await userEvent.keyboard('  123456789  ');
  await expect.element(button('Send feedback')).toBeDisabled();
  await userEvent.keyboard('0');

  await userEvent.click(button('Send feedback'));
  const failure = 'Sign in to Corvalen to send feedback. Your draft is still here. Retry or email support below.';
  await expect.element(page.getByRole('alert')).toHaveTextContent(failure);
  // The button is disabled during a send, and would lose the focus if nothing gave it back.
  await expect.element(button('Send feedback')).toHaveFocus();
  expect(await accessibilityFaults(document.querySelector('dialog') as HTMLElement)).toEqual([]);
  await userEvent.click(button('Send feedback'));
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  // The whole draft is compared, `submissionId` included, so a retry of unchanged text counts as
  // the same submission.
  expect(sent[1]).toEqual(sent[0]);
  expect(readFeedbackDraft(localStorage, Date.now())).toMatchObject({ projectSlug: 'northwind-ui' });

  answer = () => ({ ok: true, id: 1041 });
  // One more character is enough for a new `submissionId` on the third send.
  await userEvent.type(message, '!');
  await userEvent.click(button('Send feedback'));
  await expect.element(page.getByRole('dialog').getByText('#1041')).toBeVisible();
  expect(sent[2]?.submissionId).not.toBe(sent[0]?.submissionId);
  expect(localStorage.getItem(FEEDBACK_DRAFT_KEY)).toBeNull();
  await userEvent.click(button('Close'));
  expect(onClose).toHaveBeenCalled();
});

test('a send under way can be neither dismissed nor changed', async () => {
  // The promise never settles, which holds the dialog in its sending state for the rest of the
  // test.
  standInDesktop({ sendFeedback: () => new Promise(() => {}) });
  const onClose = vi.fn();
  mount(<FeedbackDialog onClose={onClose} />);
  await userEvent.type(message, 'A message that is long enough');
  await userEvent.click(button('Send feedback'));
  await expect.element(button('Sending…')).toBeDisabled();
  // Pressed twice because a browser may close a modal dialog on the second Escape even where the
  // first was cancelled.
  await userEvent.keyboard('{Escape}{Escape}');
  await expect.element(message).toBeDisabled();
  expect(onClose).not.toHaveBeenCalled();
});

/**
 * Taken once, for the table and the reads alike, so that the limits hold to the millisecond: an
 * age of exactly `FEEDBACK_DRAFT_TTL_MS` is kept, one more is not.
 */
const now = Date.now();
test.each([
  ['fresh', { updatedAt: now - FEEDBACK_DRAFT_TTL_MS }, true],
  ['a day and a millisecond old', { updatedAt: now - FEEDBACK_DRAFT_TTL_MS - 1 }, false],
  ['from the future', { updatedAt: now + 1 }, false],
  ['of an unknown category', { category: 'question' }, false],
  ['of an overlong message', { message: 'x'.repeat(5001) }, false],
])('a stored draft that is %s', (_, change, isKept) => {
  // The change is spread last, so each row alters a single field of a draft that is otherwise
  // valid.
  const draft = { ...newFeedbackDraft(null), updatedAt: now, ...change };
  localStorage.setItem(FEEDBACK_DRAFT_KEY, JSON.stringify(draft));
  expect(readFeedbackDraft(localStorage, now)).toEqual(isKept ? draft : null);
  // A rejected draft is also removed from storage, not merely passed over.
  expect(localStorage.getItem(FEEDBACK_DRAFT_KEY) !== null).toBe(isKept);
});

const northwind = { slug: 'northwind', name: 'Northwind', current: true };
const harbour = { slug: 'harbour-labs', name: 'Harbour Labs', roleLabel: 'Member' };

/**
 * No name is given, so the menu's button goes by the email.
 */
async function openMenu(onAccountChanged = () => {}) {
  mount(<AccountMenu email="mira@example.com" teamName="Northwind" onAccountChanged={onAccountChanged} />);
  await userEvent.click(button('mira@example.com'));
}

test('a failed team switch says so in the menu, which stays open and usable', async () => {
  standInDesktop({
    listCorvalenTeams: () => ({ teams: [northwind, harbour] }),
    switchCorvalenTeam: () => fail('Could not switch teams.'),
  });
  await openMenu();
  await userEvent.click(page.getByRole('menuitem', { name: /Harbour Labs/ }));
  await expect.element(page.getByRole('menu').getByText('Could not switch teams.')).toBeVisible();
  // Enabled again means that `switching` is back to null after the failure.
  await expect.element(page.getByRole('menuitem', { name: /Harbour Labs/ })).toBeEnabled();
  expect(await accessibilityFaults(document.querySelector('[role="menu"]') as HTMLElement)).toEqual([]);
  await userEvent.keyboard('{Escape}');
  expect(document.querySelector('[role="menu"]')).toBeNull();
});

test('someone with one team sees no teams to choose from', async () => {
  const listCorvalenTeams = vi.fn(() => ({ teams: [northwind] }));
  standInDesktop({ listCorvalenTeams });
  await openMenu();
  // Before the list has been asked for, the team would be absent anyway, and the next check would
  // prove nothing.
  await vi.waitFor(() => expect(listCorvalenTeams).toHaveBeenCalled());
  // The name is also passed as `teamName`, yet it must not show: the section is left out when
  // there is no other team.
  await expect.element(page.getByRole('menu').getByText('Northwind')).not.toBeInTheDocument();
});

test.each([
  ['corvalen', true],
  ['anthropic', false],
])('signing out with the provider %s', async (provider, emptiesKey) => {
  const saved: object[] = [];
  standInDesktop({ getSettings: () => ({ provider }), saveSettings: (patch: object) => saved.push(patch) });
  const onAccountChanged = vi.fn();
  await openMenu(onAccountChanged);
  await userEvent.click(page.getByRole('menuitem', { name: 'Sign out' }));
  // The callback follows a successful sign-out, so the settings patch is expected to be recorded
  // by then.
  await vi.waitFor(() => expect(onAccountChanged).toHaveBeenCalledOnce());
  expect(saved).toEqual([expect.objectContaining({ corvalenSessionToken: '', corvalenUserEmail: '' })]);
  // Looks for the key itself and not its value: with the other provider, the patch must not
  // mention `apiKey` at all.
  expect('apiKey' in (saved[0] as object)).toBe(emptiesKey);
});
