import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { handingOn } from './moved-components.ts';

test.each([
  [
    'an index',
    { 'index.ts': "export * from './Badge';\n", 'Badge.tsx': 'export const Badge = 1;\n' },
    {},
    ['index.ts', "export * from '../atoms/Badge';"],
  ],
  [
    'a default export alone',
    { 'Badge.tsx': 'export default 1;\n', 'Badge.stories.tsx': '' },
    {},
    ['index.ts', "export * from '../atoms/Badge/Badge';\nexport { default } from '../atoms/Badge/Badge';"],
  ],
  [
    'no module',
    { 'Badge.vue': '<template />' },
    {},
    ['index.ts', "export { default } from '../atoms/Badge/Badge.vue';"],
  ],
  [
    'an index that is the component',
    { 'index.js': 'export const Badge = 1;\n' },
    { output: { filePattern: 'index.js' } },
    ['index.jsx', "export * from '../atoms/Badge';"],
  ],
])('a component with %s is handed on', async (_, files, conventions, [file, lines]) => {
  const project = await freshProject(
    Object.fromEntries(Object.entries(files).map(([name, text]) => [`atoms/Badge/${name}`, text])),
  );
  const [name, text] = await handingOn(conventions, project.at('Badge'), project.at('atoms/Badge'));
  expect([name, text.split('\n').slice(1).join('\n').trim()]).toEqual([file, lines]);
});
