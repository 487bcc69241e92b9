import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { controlPlane } from '../stand-ins/control-plane.ts';
import { startForTest } from './harness/application.ts';
import { watchOpener } from './harness/opener.ts';

/**
 * The plane is stopped when the calling test finishes, whether it passed or failed, so this must
 * be called from within a test.
 */
async function startPlane() {
  const plane = await controlPlane().start();
  onTestFinished(() => plane.stop());
  return plane;
}

test('a sign-in goes through the system browser and hands the session over once', async () => {
  const plane = await startPlane();
  const openedAddress = await watchOpener();
  const { page, home } = await startForTest({ controlPlaneUrl: plane.address });
  const settings = () => readFile(join(home, '.loom-desk', 'settings.json'), 'utf8');
  // Read before usage sharing is switched on, so the comparison at the end shows that neither that
  // call nor the sign-in changed the file.
  const before = await settings();
  const shareUsage = () =>
    page.evaluate(() => window.loomDesk?.invoke('configureDiagnostics', { usageEnabled: true, errorsEnabled: false }));
  await shareUsage();

  // Left without await on purpose: the sign-in waits for somebody to visit the opened address,
  // which the tab below does. Awaiting it here would block the test.
  const session = page.evaluate(() => window.loomDesk?.invoke('startCorvalenAccountSignIn', { controlPlaneUrl: '' }));
  const browser = await chromium.connect(inject('browserEndpoint'));
  onTestFinished(() => browser.close());
  const tab = await browser.newPage();
  await tab.goto(await openedAddress());
  await tab.getByRole('heading', { name: 'Corvalen connected' }).waitFor();

  expect(await session).toMatchObject({ team: { slug: 'northwind' }, user: { email: 'mira@northwind.example' } });
  expect(await settings()).toBe(before);
  await vi.waitFor(async () => {
    // Each time it sends what has been recorded.
    await shareUsage();
    // Both events have to be in the latest request, in this order. Until they are, the check
    // throws and waitFor sends and looks again.
    expect(JSON.stringify(plane.received.at(-1)?.body)).toMatch(/signin_started.*signin_completed/);
  });
});

test('an acceptance of the terms that was parked is sent at the start', async () => {
  const plane = await startPlane();
  const parked = {
    install_id: 'an-installation',
    terms_version: '2.0',
    accepted_at: '2026-11-02T08:00:00.000Z',
    app_version: '0.1.0',
  };
  const { home } = await startForTest({ controlPlaneUrl: plane.address, termsAcceptancePendingSync: parked });
  await vi.waitFor(async () => {
    const stored = JSON.parse(await readFile(join(home, '.loom-desk', 'settings.json'), 'utf8'));
    expect(stored.termsAcceptancePendingSync).toBeNull();
  });
  // Looked up without waiting: once the setting is null, the plane must already hold the
  // acceptance, so it may not be cleared before it has arrived. The list also has to have exactly
  // one entry.
  expect([...plane.acceptances.values()]).toEqual([parked]);
});

test('teams and feedback answer over the bridge in the session of the account', async () => {
  const plane = await startPlane();
  const { page } = await startForTest({ controlPlaneUrl: plane.address, corvalenSessionToken: plane.openSession() });
  // Playwright hands a single argument to the page, so name and argument travel as a pair.
  const call = (name: string, argument?: unknown) =>
    page.evaluate(([name, argument]) => window.loomDesk?.invoke(name as string, argument), [name, argument]);

  const switched = { team: { name: 'Harbour Labs', slug: 'harbour-labs' } };
  expect(await call('switchCorvalenTeam', { slug: 'harbour-labs' })).toEqual(switched);
  // Asks again after the switch: of exactly two teams, the second is now the current one.
  expect(await call('listCorvalenTeams')).toMatchObject({ teams: [{ current: false }, { current: true }] });

  const diagnostics = await call('getFeedbackDiagnostics');
  const submissionId = crypto.randomUUID();
  const draft = { submissionId, category: 'praise', message: 'It is a joy.', includeDiagnostics: true };
  expect(await call('sendFeedback', draft)).toEqual({ ok: true, id: expect.any(Number) });
  // Feedback has to carry the same diagnostics that the page was given beforehand.
  expect(plane.feedback.get(submissionId)).toMatchObject({ diagnostics });
});
