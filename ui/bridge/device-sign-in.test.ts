/*
 * Runs the device sign-in against a control plane started for each test: once through to an
 * approved session, with timers faked so that the wait between polls takes no real time, and then
 * for refusals of the start, with and without a usable sentence.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { controlPlane } from '../../stand-ins/control-plane.ts';
import { runDeviceSignIn } from './device-sign-in.ts';

async function startPlane() {
  const plane = await controlPlane().start();
  // Registered as soon as the plane is up, so it is stopped even when the test fails later.
  onTestFinished(() => plane.stop());
  return plane;
}

test('a page in an ordinary browser waits for the approval of its code', async () => {
  const plane = await startPlane();
  const polls = () => plane.received.filter(({ path }) => path === '/corvalen/device/poll');
  // It asks again every while, and here only when the test has it pass.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const open = vi.fn();
  // The two extra slashes check that the address is trimmed before a path is added; otherwise the
  // polls wouldn't match the path in the filter above.
  const session = runDeviceSignIn(`${plane.address}//`, open);
  // While timers are faked, `vi.waitFor` moves them on at each check, which is what lets the sleep
  // before a poll end.
  await vi.waitFor(() => expect(polls()).toHaveLength(1));
  // Fetching the address handed to `open` is what approves the code. The first poll has been seen
  // by then, so the second is the one that brings the session.
  await fetch(open.mock.lastCall?.[0]);
  await vi.waitFor(() => expect(polls()).toHaveLength(2));
  expect(await session).toMatchObject({ team: { slug: 'northwind' }, user: { name: 'Mira Okafor' } });
});

test.each([
  [{ error: 'This app is too old.' }, 'This app is too old.'],
  [{ error: ' ' }, 'Failed to start Corvalen sign-in'],
])('a control plane refusing with %j fails the device sign-in', async (body, message) => {
  const plane = await startPlane();
  plane.mood = { kind: 'refusing', answer: { status: 400, body } };
  await expect(runDeviceSignIn(plane.address, () => {})).rejects.toThrow(message);
});
