import { expect, onTestFinished, test } from 'vitest';
import { controlPlane } from '../../stand-ins/control-plane.ts';
import { askControlPlane, requestControlPlane } from './control-plane.ts';

test('a refusal keeps its status and its code beside the reason', async () => {
  const plane = await controlPlane().start();
  onTestFinished(() => plane.stop());
  const body = { error: 'branch_protected', message: 'Open a change request.' };
  plane.mood = { kind: 'refusing', answer: { status: 409, body } };
  const access = { controlPlaneUrl: plane.address, token: null };
  // `reasons` names only `message`, so the sentence comes from there, while `code` is still read
  // from `error`.
  await expect(
    askControlPlane(access, '/api/branches', { reasons: ['message'], failure: 'Refused' }),
  ).rejects.toMatchObject({
    name: 'TransportError',
    message: 'Open a change request.',
    status: 409,
    code: 'branch_protected',
  });
  expect(plane.received[0]?.headers).not.toHaveProperty('authorization');
});

test('a request without an answer says what to do, and one that was called off says so', async () => {
  const access = { controlPlaneUrl: 'https://control.example', token: 'a session' };
  // Settles only when the signal aborts, and with the signal's reason: a `TimeoutError` after the
  // time limit, an `AbortError` after `cancel`. So it serves both cases below.
  const never = (_: string, { signal }: RequestInit) =>
    new Promise<Response>((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  const unreachable = () => Promise.reject(new TypeError('fetch failed'));
  const ask = (fetch: typeof never, options = {}) =>
    requestControlPlane({ ...access, http: { fetch } }, '/api/teams', options);

  await expect(ask(unreachable)).rejects.toThrow(
    'https://control.example could not be reached. Check your internet connection.',
  );
  await expect(ask(never, { timeLimit: 20 })).rejects.toThrow(
    'https://control.example did not answer in time. Try again in a moment.',
  );
  const cancel = new AbortController();
  // The request has reached `fetch` by the time this returns, so the abort meets one under way.
  const asked = ask(never, { cancel: cancel.signal });
  cancel.abort();
  await expect(asked).rejects.toHaveProperty('name', 'AbortError');
});
