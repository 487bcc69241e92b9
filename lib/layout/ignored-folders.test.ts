/*
 * Runs the function on fresh projects and compares the whole `.gitignore` afterwards, so order,
 * line ends and untouched text count too.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { ensureCorvalenIgnored } from './ignored-folders.ts';

// In the third row a missing slash, a trailing blank and a carriage return still count as present.
test.each([
  ['nothing', {}, '.corvalen/\ntokens/.build/\n'],
  ['a last line without its end', { '.gitignore': 'dist' }, 'dist\n.corvalen/\ntokens/.build/\n'],
  ['both', { '.gitignore': 'tokens/.build\r\n.corvalen \r\n' }, 'tokens/.build\r\n.corvalen \r\n'],
  ['tokens of its own', { 'corvalen.yml': 'tokens: { dir: design }' }, '.corvalen/\n'],
])('a project with %s', async (_, files, expected) => {
  const project = await freshProject(files as Record<string, string>);
  await ensureCorvalenIgnored(project.root);
  expect(await project.text('.gitignore')).toBe(expected);
});
