/*
 * Runs the guard and the retry on a real sync index, then the retry alone with failing stubs, to
 * pin down which errors earn a second run.
 */
import { expect, test, vi } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { emptyState, indexPath, SyncIndex } from '../sync-state.ts';
import { makeProjectGuard, ProjectIdentityChanged, retryOnProjectChange } from './project-guard.ts';

test('a pass that meets another project than before starts over, once', async () => {
  const project = await freshProject();
  const index = new SyncIndex(indexPath(project.root));
  index.save({ ...emptyState('one'), cursor: 'old' });
  const guard = makeProjectGuard(index);
  // Without an id nothing is compared, and '7' is the first one noted, so neither call throws or
  // empties the cursor.
  guard(undefined);
  guard('7');
  const cursors: string[] = [];
  const pass = async () => {
    cursors.push(index.load(() => 'never').cursor);
    // Throws in the first run, where '7' was noted; by the second, '8' is already adopted.
    guard('8');
    return 'done';
  };
  expect(await retryOnProjectChange(pass)).toBe('done');
  expect(cursors).toEqual(['old', '']);

  const changing = vi.fn(() => Promise.reject(new ProjectIdentityChanged()));
  await expect(retryOnProjectChange(changing)).rejects.toThrow(
    'The cloud project was re-created — local sync state was reset, so this pass must re-run.',
  );
  // An error from the second run reaches the caller, so constant changes can't loop.
  expect(changing).toHaveBeenCalledTimes(2);
  const failing = vi.fn(() => Promise.reject(new Error('offline')));
  await expect(retryOnProjectChange(failing)).rejects.toThrow('offline');
  expect(failing).toHaveBeenCalledTimes(1);
});
