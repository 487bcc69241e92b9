/*
 * Shows addresses for two projects in turn and checks at which of them forgetOtherPages has the
 * window clear what is there. The rows build on each other through the file kept in the user
 * folder.
 */
import { expect, test } from 'vitest';
import { freshHome } from '../../e2e/harness/project.ts';
import { forgetOtherPages } from './other-pages.ts';

test('each project finds nothing of others at an address, and there all that it has left itself', async () => {
  await freshHome();
  const cleared: string[] = [];
  const window = { forgetPagesAt: async (address: string) => void cleared.push(address) };
  const shows: [project: string, address: string, isCleared: boolean][] = [
    ['/one', 'http://localhost:6006/?path=/docs', true],
    ['/one', 'http://localhost:6006/', false],
    ['/one', 'http://localhost:7007', true],
    ['/two', 'http://localhost:6006', true],
    ['/one', 'http://localhost:7007', true],
    ['/one', 'nowhere', false],
  ];
  for (const [project, address, isCleared] of shows) {
    // The stub window pushes into this same array, so it is emptied in place before each row.
    cleared.length = 0;
    await forgetOtherPages(window, project, address);
    expect([project, address, cleared.length === 1]).toEqual([project, address, isCleared]);
  }
});
