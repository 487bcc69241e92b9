/*
 * Runs LastRequest with work that takes 10 ms and logs how it begins and how it goes on. The log
 * shows which requests were carried out and which of them heard that a newer one waits.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { LastRequest } from './last-request.ts';

/** A server that takes a moment to start, and what happened to it. */
function server() {
  const requests = new LastRequest();
  const events: string[] = [];
  const start = (name: string, failure?: string) =>
    requests.ask(async (overtaken) => {
      events.push(`${name} starts`);
      await wait(10);
      events.push(`${name} ${overtaken.aborted ? 'was overtaken' : 'runs'}`);
      if (failure) throw new Error(failure);
    });
  return { requests, events, start };
}

test('of three requests at once the first and the last are carried out, one after the other', async () => {
  const { requests, events, start } = server();
  // All three are asked before any work begins. A is already taken up, B waits until C replaces
  // it, and the three answers are one promise, which ends as C does.
  const answers = [start('A', 'no A'), start('B'), start('C', 'no C')];
  expect(requests.isBusy).toBe(true);
  // The first one's failure no longer matters.
  expect((await Promise.allSettled(answers)).map((answer) => 'reason' in answer && answer.reason.message)).toEqual([
    'no C',
    'no C',
    'no C',
  ]);
  expect(events).toEqual(['A starts', 'A was overtaken', 'C starts', 'C runs']);
  expect(requests.isBusy).toBe(false);
});

test('a request that comes as the one before ends is not lost', async () => {
  const { events, start } = server();
  for (const name of ['A', 'B', 'C']) await start(name);
  // E is asked in the first step after D's outcome settles. By then isBusy must be false again, or
  // nobody would take E up.
  await start('D').then(() => start('E'));
  expect(events.filter((event) => event.endsWith('runs'))).toHaveLength(5);
});
