/*
 * Checks, on a project with one library, which version suggestFirstVersion puts in place of a
 * suggested 1.0.0.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { suggestFirstVersion } from './first-version.ts';

// Raising the minor of 5.0.0-beta.2 gives 5.0.0, and 0.0.0 gives 0.1.0, which is below 1.0.0 and
// so changes nothing. In the last case an earlier release exists, and package.json isn't
// consulted.
test.each([
  ['4.2.0', null, '4.3.0'],
  ['5.0.0-beta.2', null, '5.0.0'],
  // As a new library has it.
  ['0.0.0', null, '1.0.0'],
  ['4.2.0', '0.9.0', '1.0.0'],
])('with %s in package.json and %s published here, the next one is %s', async (version, previousVersion, next) => {
  const { root } = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': { paths: { libraryRoot: '.' } },
    'package.json': { version },
  });
  const diff = { components: [], tokens: [] };
  const suggestion = { suggestedVersion: '1.0.0', suggestedChangelog: '', previousVersion, diff };
  expect(await suggestFirstVersion(root, suggestion)).toEqual({ ...suggestion, suggestedVersion: next });
});
