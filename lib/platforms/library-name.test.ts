/*
 * Checks the package names that `packageNameFor` derives from project names, including taken and
 * empty ones.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { packageNameFor } from './library-name.ts';

test.each([
  ['Northwind UI', 'northwind-ui'],
  ['Acme', 'acme-vue'],
  ['Vue', 'vue-vue'],
  ['設計', 'ds-lib'],
])('the Vue library of the project "%s" is the package %s', async (project, expected) => {
  // The React library holds "acme" already; `platforms.json` is a file among the platform folders.
  const { root } = await freshProject({ 'react/ds-lib/package.json': { name: 'acme' }, 'platforms.json': {} });
  expect(await packageNameFor(project, `${root}/vue/ds-lib`)).toBe(expected);
});
