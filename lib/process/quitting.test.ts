/*
 * Checks the order in which quitting shuts things down, with real files, timers and child
 * processes. The sets behind it belong to the module, so the tests share them. Each test therefore
 * awaits `closeEverything`, which empties them; a step left behind would run in the next test.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { inTurn, writeFileAtomic } from '../files/atomic-file.ts';
import { closeAtQuit, closeEverything, finishBeforeQuit, runAfterQuit } from './quitting.ts';
import { runProcess } from './run-process.ts';

test('closes at once what is open, whatever fails, and starts the rest after it', async () => {
  const steps: string[] = [];
  const complaint = vi.spyOn(console, 'error').mockReturnValue();
  const project = await freshProject();
  runAfterQuit(async () => steps.push(`restart with ${await project.files()}`));
  // Throws before there is any promise. `take` calls the step inside its `try`, so this is logged
  // and the others go on.
  closeAtQuit(() => {
    throw new Error('stuck');
  });
  closeAtQuit(async () => {
    steps.push('server closes');
    // All steps start together, so "timer" gets in before "server is closed".
    await wait(20);
    steps.push('server is closed');
    // An operation that was under way goes on to its next step.
    closeAtQuit(() => steps.push('late child'));
    void writeFileAtomic(project.at('settings.json'), '{}');
  });
  closeAtQuit(() => steps.push('timer'));
  closeAtQuit(() => steps.push('closed before'))();

  await closeEverything();

  expect(steps).toEqual(['server closes', 'timer', 'server is closed', 'late child', 'restart with settings.json']);
  expect(complaint).toHaveBeenCalledExactlyOnceWith('[quit]', new Error('stuck'));
  await closeEverything();
  expect(steps).toHaveLength(5);
});

test('closes what work on a file opens while it is waited for', async () => {
  const steps: string[] = [];
  // Opens something only after 20 ms, when the first pass has found nothing, and then waits for
  // its closing. Waiting for the file work alone would hang until the limit.
  const work = inTurn('library', async () => {
    await wait(20);
    await new Promise<void>((resolve) => closeAtQuit(() => resolve()));
    steps.push('cleaned up');
  });
  await closeEverything();
  expect(steps).toEqual(['cleaned up']);
  await work;
});

test('does not wait for ever', async () => {
  const restart = vi.fn();
  runAfterQuit(restart);
  closeAtQuit(() => new Promise(() => {}));
  await closeEverything(30);
  expect(restart).toHaveBeenCalledOnce();
});

test('lets work that is under way finish with all its commands, but not one that goes on', async () => {
  const work = async () => {
    // Between the two commands no child is running; the promise handed to `finishBeforeQuit`
    // covers that gap.
    await runProcess('true', []);
    await wait(20);
    return runProcess('true', []);
  };
  const switched = finishBeforeQuit(work());
  await closeEverything();
  await expect(switched).resolves.toEqual({ stdout: '', stderr: '' });

  const endless = finishBeforeQuit(runProcess('sleep', ['99']));
  // Of 1000 ms, the share of 0.4 gives the work 400 ms.
  await Promise.all([expect(endless).rejects.toThrow('was ended by SIGTERM'), closeEverything(1000)]);
});
