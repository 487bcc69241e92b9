import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { type ControlPlane, controlPlane } from '../../stand-ins/control-plane.ts';
import { readSettings, writeSettings } from '../settings/settings-store.ts';
import { sendFeedback } from './feedback.ts';
import { listTeams, switchTeam } from './teams.ts';
import { acceptTerms, sendParkedAcceptance } from './terms.ts';

/**
 * Replaced by `whileDown`, so read it anew after that call instead of keeping a copy.
 */
let plane: ControlPlane;

beforeEach(async () => {
  await freshHome();
  plane = await controlPlane().start();
  // The address ends in two slashes, so the tests also show that an untidy address still leads to
  // the right paths.
  await writeSettings({ controlPlaneUrl: `${plane.address}//` });
});

afterEach(() => plane.stop());

/**
 * Relies on `writeSettings` keeping what it isn't given: the address from `beforeEach` has to
 * survive this call.
 */
const signedIn = (more: Settings = {}) => writeSettings({ corvalenSessionToken: plane.openSession(), ...more });

/** Shuts the control plane down and brings it back where it was. */
async function whileDown(work: () => Promise<unknown>): Promise<void> {
  // Read before the stop, because the stored address names this port and the returning plane must
  // be found there. The returning plane is a new object, so what a test finds in it afterwards
  // arrived after the restart.
  const port = Number(new URL(plane.address).port);
  await plane.stop();
  await work();
  plane = await controlPlane().start(port);
}

test('a team switch stores the new session in place of the old one and tells only the names', async () => {
  // The slug has a space inside and the call below adds more around it: the outer ones are
  // trimmed, the inner one must survive being put into the request's path.
  plane.teams.push({ slug: 'studio five', name: 'Studio Five', roleLabel: 'Guest' });
  // With the hosted provider `apiKey` may hold an older copy of the session, which is why it is
  // expected to be empty after the switch.
  await signedIn({ provider: 'corvalen', apiKey: 'an old session' });
  const before = (await readSettings()).corvalenSessionToken;

  expect(await switchTeam(' studio five ')).toEqual({ team: { name: 'Studio Five', slug: 'studio five' } });

  const after = await readSettings();
  expect(after).toMatchObject({ corvalenTeamSlug: 'studio five', corvalenUserName: 'Mira Okafor', apiKey: '' });
  expect(after.corvalenSessionToken).not.toBe(before);
  // Asks with the session just stored, so the `current` mark shows that it belongs to the new
  // team.
  const { teams } = await listTeams();
  expect(teams.filter(({ current }) => current).map(({ slug }) => slug)).toEqual(['studio five']);
});

// The counterpart of the test above: `openai` isn't a hosted provider, so its key has nothing to
// do with the session and must stay.
test("a team switch keeps the user's own model key", async () => {
  await signedIn({ provider: 'openai', apiKey: 'mine' });
  await switchTeam('harbour-labs');
  expect(await readSettings()).toMatchObject({ apiKey: 'mine', corvalenTeamName: 'Harbour Labs' });
});

// An empty `error` doesn't count as a reason, and a page holds no JSON record to read one from, so
// both fall back to the general sentence.
test.each([
  ['refuses with a reason', { error: 'Ask an owner first.' }, 'Ask an owner first.'],
  ['refuses without one', { error: '' }, 'Could not switch teams.'],
  ['answers with a page', '<html>', 'Could not switch teams.'],
])('a control plane that %s fails the switch and leaves the session', async (_, body, message) => {
  await signedIn();
  const before = await readSettings();
  plane.mood = { kind: 'refusing', answer: { status: 403, body } };
  await expect(switchTeam('harbour-labs')).rejects.toThrow(message);
  // Compares all settings, not just the token: a refused switch must not have written anything.
  expect(await readSettings()).toEqual(before);
});

test('signed out, the account operations say so', async () => {
  await expect(listTeams()).rejects.toThrow('Sign in to Corvalen to switch teams.');
  // `draft` is declared further down, which works because test bodies run only after the whole
  // file has loaded.
  await expect(sendFeedback(draft, '1.0.0')).rejects.toThrow('Sign in to Corvalen to send feedback.');
});

/**
 * Without its outer spaces the message has exactly 10 characters, the fewest allowed.
 */
const draft = {
  submissionId: '0F8FAD5B-d9cb-469f-a165-70867728950e',
  category: 'idea',
  message: '  Ten chars.  ',
  projectSlug: null,
  interviewOptIn: true,
  includeDiagnostics: false,
};

test('feedback answers its report number, the same for a repeated send', async () => {
  await signedIn();
  const first = await sendFeedback(draft, '1.2.3');
  // The plane keeps feedback by submission id, so sending the same draft again must lead to the
  // same report and not to a second one.
  expect(await sendFeedback(draft, '1.2.3')).toEqual(first);
  expect(first.id).toBeGreaterThan(0);
  expect(plane.feedback.get(draft.submissionId)).toEqual({
    submission_id: draft.submissionId,
    interview_opt_in: true,
    diagnostics: null,
    category: 'idea',
    message: 'Ten chars.',
    app_version: '1.2.3',
    platform: `${process.platform}-${process.arch}`,
    project_slug: null,
  });
});

// Each row spoils one field of a valid draft. The id has the 36 characters of a UUID but not its
// form; the message has 13 characters, but only 9 once trimmed.
test.each([
  [{ submissionId: 'x'.repeat(36) }, 'Please reopen the feedback form.'],
  [{ message: '  Nine char  ' }, 'Use between 10 and 5000 characters.'],
  [{ category: ' ' }, 'Choose what your feedback is about.'],
])('feedback with %j is refused before anything is sent', async (change, message) => {
  await signedIn();
  await expect(sendFeedback({ ...draft, ...change }, '1.0.0')).rejects.toThrow(message);
  expect(plane.received).toEqual([]);
});

/**
 * Has to stand above the table, since `test.each` reads its rows while the file loads.
 */
const unconfirmed = 'The server did not confirm a report reference. Retry with the same draft.';
// A 200 alone isn't a success: 0 is below the first valid number and `'7'` is text. The first 500
// has no `error`, so its `message` is used; the second gives no reason at all.
test.each([
  [200, { id: 0 }, unconfirmed],
  [200, { id: '7' }, unconfirmed],
  [500, { message: 'Try later.' }, 'Try later.'],
  [500, '', 'Could not send your feedback. Please try again.'],
])('a control plane answering feedback with %i %j fails it', async (status, body, message) => {
  await signedIn();
  plane.mood = { kind: 'refusing', answer: { status, body } };
  await expect(sendFeedback(draft, '1.0.0')).rejects.toThrow(message);
});

test('terms accepted offline are sent at the next start', async () => {
  await signedIn({ corvalenUserEmail: 'mira@northwind.example' });
  // Being offline doesn't fail the acceptance: it is stored as accepted and also parked for
  // sending.
  await whileDown(async () => expect(await acceptTerms('2.0', '1.0.0')).toEqual({ ok: true }));
  const { termsAcceptedVersion, termsAcceptancePendingSync: parked, installId } = await readSettings();
  expect(termsAcceptedVersion).toBe('2.0');
  expect(parked).toMatchObject({ terms_version: '2.0', install_id: installId, email: 'mira@northwind.example' });

  await sendParkedAcceptance();

  // What arrives equals the parked record, so the later send changes nothing in it, and the parked
  // copy is then cleared.
  expect([...plane.acceptances.values()]).toEqual([parked]);
  expect((await readSettings()).termsAcceptancePendingSync).toBeNull();
});

// Two sends overlap here. The retry of 1.0 is still waiting for its slow answer when 2.0 is
// accepted, refused and parked; when the retry then succeeds, it may clear only its own version.
test('a late retry of an older acceptance leaves the newer one parked', async () => {
  await whileDown(() => acceptTerms('1.0', '1.0.0'));
  const { installId } = await readSettings();
  plane.mood = { kind: 'slow', milliseconds: 100 };
  const retry = sendParkedAcceptance();
  // The mood may change only after the retry has arrived; otherwise the 503 would meet the retry
  // instead of the newer acceptance.
  await vi.waitFor(() => expect(plane.received).toHaveLength(1));
  plane.mood = { kind: 'refusing', answer: { status: 503 } };

  await acceptTerms('2.0', '1.0.0');
  await retry;

  expect([...plane.acceptances.keys()]).toEqual([`${installId} 1.0`]);
  expect((await readSettings()).termsAcceptancePendingSync).toMatchObject({ terms_version: '2.0' });
});

test('a control plane that never answers does not hold an acceptance up', async () => {
  plane.mood = { kind: 'silent' };
  // Would run into the test's time limit if accepting waited for the plane's answer.
  await acceptTerms('2.0', '1.0.0');
  // The request waits for its answer still.
  await vi.waitFor(() => expect(plane.open.size).toBe(1));
  expect((await readSettings()).termsAcceptancePendingSync).toMatchObject({ terms_version: '2.0' });
});

// The plane keeps acceptances by installation id and version. Had each call made up its own id in
// the fresh home, there would be two entries.
test('acceptances given at once share one installation id', async () => {
  await Promise.all([acceptTerms('2.0', '1.0.0'), acceptTerms('2.0', '1.0.0')]);
  expect(plane.acceptances.size).toBe(1);
});
