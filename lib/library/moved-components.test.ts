/*
 * Lays a Badge component under atoms/Badge for each row, has handingOn write the modules that stay
 * behind in the folder Badge, and compares them with what the row expects. The same texts then
 * pass through formerPlaces and isComponentDirectory, so what is written must also be known again
 * as a former place, and not as a component.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { isComponentDirectory } from '../components/component-paths.ts';
import { handingOn } from '../components/former-places.ts';
import { formerPlaces } from './moved-components.ts';

/**
 * An export of everything leaves the default export out, so rows that have one expect a second
 * line.
 */
const ALL = "export * from '../atoms/Badge/Badge';";

test.each([
  [
    'an index',
    { 'index.ts': "export * from './Badge';\n", 'Badge.tsx': 'export const Badge = 1;\n', 'Badge.styles.ts': '' },
    {},
    { 'index.ts': "export * from '../atoms/Badge';", 'Badge.ts': ALL },
  ],
  [
    'a default export alone',
    { 'Badge.jsx': 'export default 1;\n', 'Badge.stories.jsx': '' },
    { output: { filePattern: '{ComponentName}.jsx' } },
    {
      'index.js': `${ALL}\nexport { default } from '../atoms/Badge/Badge';`,
      'Badge.js': `${ALL}\nexport { default } from '../atoms/Badge/Badge';`,
    },
  ],
  [
    'a source without markup, and a stylesheet',
    { 'Badge.ts': 'export class Badge {}\n', 'Badge.css': '.badge {}\n' },
    { output: { filePattern: '{ComponentName}.ts' } },
    { 'index.ts': ALL, 'Badge.tsx': ALL, 'Badge.css': "@import '../atoms/Badge/Badge.css';" },
  ],
  [
    'a source that is no script',
    { 'Badge.vue': '<template />', 'index.ts': "export { default as Badge } from './Badge.vue';" },
    { output: { filePattern: '{ComponentName}.vue' } },
    {
      'index.ts': "export * from '../atoms/Badge';",
      'Badge.vue.ts': "export * from '../atoms/Badge/Badge.vue';\nexport { default } from '../atoms/Badge/Badge.vue';",
    },
  ],
  [
    'an index that is the component',
    { 'index.js': 'export const Badge = 1;\n' },
    { output: { filePattern: 'index.js' } },
    { 'index.jsx': "export * from '../atoms/Badge';" },
  ],
])('a component with %s is handed on', async (_, files, conventions, expected) => {
  const project = await freshProject(
    Object.fromEntries(Object.entries(files).map(([name, text]) => [`atoms/Badge/${name}`, text])),
  );
  const texts = await handingOn(conventions, project.at('Badge'), project.at('atoms/Badge'));
  // The first line of each text isn't compared; rows hold only what follows it.
  const lines = Object.entries(texts).map(([file, text]) => [file, text.split('\n').slice(1).join('\n').trim()]);
  expect(Object.fromEntries(lines)).toEqual(expected);
  // The index lies at the top, so its prefix is empty. The row with the stylesheet has three
  // files, the most that still count.
  expect(formerPlaces(texts)).toEqual(new Map([['', '../atoms/Badge']]));
  // Where a row gives a filePattern, no module may match it: Badge.jsx leaves a Badge.js behind.
  expect(isComponentDirectory(conventions, 'Badge', Object.keys(texts))).toBe(false);
});
