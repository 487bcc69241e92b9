/*
 * Checks the comparison of text alone on paths that need not exist, and the following of links on
 * a real folder tree. That tree is made once for all tests, which add only folders with new names
 * to it.
 */
import { mkdir, mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { resolveAndValidatePath, resolveInsideThroughLinks } from './resolve-inside.ts';

let folder: string;
let base: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvalen-inside-'));
  base = join(folder, 'project');
  await mkdir(join(base, 'src'), { recursive: true });
  await mkdir(join(folder, 'outside'));
  await symlink(join(folder, 'outside'), join(base, 'out'));
  await symlink(join(folder, 'not-there-yet'), join(base, 'dangling'));
  await symlink(join(base, 'src'), join(base, 'alias'));
  // The base itself may be reached through a link, as temporary folders on macOS are.
  await symlink(base, join(folder, 'project-link'));
});

afterAll(() => rm(folder, { recursive: true }));

test.each([
  ['src/a.tsx', '/p/proj/src/a.tsx'],
  ['.', '/p/proj'],
  ['/p/proj/b', '/p/proj/b'],
  ['../proj-x/a', null],
  ['src/../../x', null],
  ['/etc/passwd', null],
])('%s inside /p/proj is %s', (path, expected) => {
  expect(resolveAndValidatePath(path, '/p/proj')).toBe(expected);
});

test('a folder that is made meanwhile is no link', async () => {
  // Each round needs a new name, since the lookups can meet the `mkdir` only while the folder is
  // missing.
  for (let round = 0; round < 50; round++) {
    const path = `new-${round}/components/Button`;
    const answers = Array.from({ length: 20 }, () => resolveInsideThroughLinks(`${path}/Button.tsx`, base));
    await mkdir(join(base, path), { recursive: true });
    expect(await Promise.all(answers)).not.toContain(null);
  }
});

// For `src/new/file.ts` the nearest existing folder, `src`, decides. `dangling` is refused because
// a write would create its target outside.
test.each([
  ['src/new/file.ts', true],
  ['alias/file.ts', true],
  ['out', false],
  ['out/new/file.ts', false],
  ['dangling', false],
  ['../outside/file.ts', false],
])('%s stays inside when links are followed: %s', async (path, inside) => {
  // The answer keeps the root as it was given: `alias/file.ts` under `project-link` isn't
  // rewritten to its real place in `src`.
  for (const root of [base, join(folder, 'project-link')]) {
    expect(await resolveInsideThroughLinks(path, root)).toBe(inside ? join(root, path) : null);
  }
});
