/*
 * Drives `useAttempt` through a component that renders nothing and checks which of two overlapping
 * attempts decides what is shown.
 */
import { expect, test } from 'vitest';
import { mount } from '../kit/foundation/mount.ts';
import { useAttempt } from './attempt.ts';

/**
 * Set anew on each render, so `shown` reads the latest state.
 */
let tried: ReturnType<typeof useAttempt>;

function Screen() {
  tried = useAttempt();
  return null;
}

test('the newest attempt counts, whichever answer comes last', async () => {
  mount(<Screen />);
  const shown = () => [tried.isBusy, tried.error];
  const [older, newer] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const signals: AbortSignal[] = [];
  const work = (answer: Promise<void>) => (signal: AbortSignal) => {
    signals.push(signal);
    return answer;
  };
  const outcomes = [tried.attempt(work(older.promise)), tried.attempt(work(newer.promise), (why) => `${why}!`)];
  // Beginning the second attempt aborted the first one's signal, before either had settled.
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  // The older failure still answers false, but leaves the error null and the busy mark on.
  older.reject(new Error('late'));
  expect(await outcomes[0]).toBe(false);
  await expect.poll(shown).toEqual([true, null]);
  newer.reject(new Error('disk full'));
  expect(await outcomes[1]).toBe(false);
  await expect.poll(shown).toEqual([false, 'disk full!']);
  expect(await tried.attempt(() => {})).toBe(true);
  await expect.poll(shown).toEqual([false, null]);
});
