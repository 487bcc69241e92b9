import { expect, test } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { getPlatformContext } from '../../layout/platform-context.ts';
import { missingComponents, releasedFiles, writePackageEntry } from './package-entry.ts';

const LIBRARY = 'platforms/react/ds-lib';
const component = (name: string) => `export const ${name} = () => <i />;\n`;

/** What the entry says, and the components of the release with what it exports of each. */
async function entryOf(sources: Record<string, string>, units: string[], index = '') {
  const files = Object.entries({ ...sources, 'index.ts': '// By now' });
  const project = await freshProject(Object.fromEntries(files.map(([path, text]) => [`${LIBRARY}/src/${path}`, text])));
  const own = Object.keys(sources).filter((path) => !path.startsWith('components/') && !path.includes('later'));
  const manifest = Object.fromEntries([...own, 'index.ts'].map((path) => [`src/${path}`, path]));
  const released = {
    'library:src': { manifest },
    ...Object.fromEntries(units.map((name) => [name, { manifest: {} }])),
  };
  const platform = await getPlatformContext(project.root, 'react');
  const { components } = await writePackageEntry(platform, await releasedFiles(platform, released, async () => index));
  const [, ...entry] = (await project.text(`${LIBRARY}/src/corvalen-entry.ts`)).trim().split('\n');
  return { project, entry, components };
}

test('components that are sorted into folders are exported as those beside them, with an index or without', async () => {
  const { project, entry, components } = await entryOf(
    {
      'components/Link/Link.tsx': component('Link'),
      'components/atoms/Button/Button.tsx': component('Button'),
      'components/atoms/Badge/Badge.tsx': 'export default function Badge() {}',
      'components/atoms/Badge/index.ts': "export * from './Badge';",
      'components/atoms/forms/Field/Field.tsx': component('Field'),
      'components/atoms/forms/Field/index.ts': 'export {};',
      'components/atoms/shared/names.ts': 'export const names = 1;',
      'components/organisms/Later/Later.tsx': component('Later'),
    },
    ['Link', 'atoms'],
  );
  expect(entry).toEqual([
    "export * from './components/atoms/Badge';",
    "export * from './components/atoms/Button';",
    "export * from './components/atoms/forms/Field';",
    "export * from './components/Link';",
    "export { default as Badge } from './components/atoms/Badge/Badge';",
  ]);
  await project.lay({ [`${LIBRARY}/dist/index.js`]: 'const a = 1; export { a as Badge, a as Button };' });
  expect(await missingComponents(project.at(LIBRARY), components)).toEqual(['Field', 'Link']);
});

test('what the library exported beside them joins, as far as the release has it and the name is free', async () => {
  const index = `
    import { Button } from './components/atoms/Button/Button';
    export * from './components/atoms/Button/Button';
    export { Button as PrimaryButton };
    export * from './hooks';
    export * as all from './hooks/theme';
    export { later } from './hooks/later';
    export { New } from './components/New/New';
    export { gone } from './gone';
    export { clsx } from 'clsx';
    export const version = 1;`;
  const sources = {
    'components/atoms/Button/Button.tsx': component('Button'),
    'components/New/New.tsx': component('New'),
    'hooks/index.ts': "export * from './theme'; export * from './later';",
    'hooks/theme.ts': "export type Theme = 'dark'; export const useTheme = () => 1; export const Button = 2;",
    'hooks/later.ts': 'export const later = 1; export const latest = 2;',
  };
  const { entry } = await entryOf(sources, ['atoms'], index);
  expect(entry).toEqual([
    "export * from './components/atoms/Button';",
    "export { Button as PrimaryButton } from './components/atoms/Button/Button';",
    "export * as all from './hooks/theme';",
    "export { clsx } from 'clsx';",
    "export type { Theme } from './hooks/theme';",
    "export { useTheme } from './hooks/theme';",
  ]);
  // Its own words join with all that it imports, or not at all.
  const whole = await entryOf(sources, ['atoms'], "export * from './hooks/theme';\nexport const version = 1;");
  expect(whole.entry).toContain("export { version } from './corvalen-index';");
});
