/*
 * Lays React libraries with small components on disk, describes them as a release and checks the
 * entry module written for them. `entryOf` does this for each test: it derives the release's units
 * from the paths, calls `releasedFiles` and then `writePackageEntry`, and answers the entry's
 * lines. The first test goes on to a built module laid by hand, to see which components are found
 * missing.
 */
import { expect, test } from 'vitest';
import type { ReleasedUnits } from '../../../common/releases/releases.ts';
import { freshProject } from '../../../e2e/harness/project.ts';
import { formerPlaceText } from '../../components/former-places.ts';
import { getPlatformContext } from '../../layout/platform-context.ts';
import { missingComponents, releasedFiles, writePackageEntry } from './package-entry.ts';

const LIBRARY = 'platforms/react/ds-lib';
const component = (name: string) => `export const ${name} = () => <i />;\n`;

/**
 * What the entry says, and the components of the release with what it exports of each. Whatever has "later" in its path is not
 * in the release.
 */
async function entryOf(sources: Record<string, string>, index = '') {
  // The `index.ts` on disk differs from the released one, which the download below answers, so
  // exports from `index` show that the released one was read.
  const files = Object.entries({ ...sources, 'index.ts': '// By now' });
  const project = await freshProject(Object.fromEntries(files.map(([path, text]) => [`${LIBRARY}/src/${path}`, text])));
  const units: ReleasedUnits = { 'library:src': { manifest: { 'src/index.ts': 'index' } } };
  for (const path of Object.keys(sources).filter((one) => !/later/i.test(one))) {
    // The first folder below `components` is the unit: `components/atoms/Button/Button.tsx` gives
    // unit `atoms` with key `Button/Button.tsx`. A path elsewhere, such as `hooks/theme.ts`, falls
    // to `library:src` with key `src/hooks/theme.ts`.
    const [, unit = 'library:src', key = `src/${path}`] = /^components\/(.+?)\/(.+)$/.exec(path) ?? [];
    units[unit] ??= { manifest: {} };
    units[unit].manifest[key] = '';
  }
  const platform = await getPlatformContext(project.root, 'react');
  // The download can answer the same for any digest, because `releasedFiles` fetches nothing but
  // the index.
  const { components } = await writePackageEntry(platform, await releasedFiles(platform, units, async () => index));
  // The first line is dropped, so that the tests compare only the exports after it.
  const [, ...entry] = (await project.text(`${LIBRARY}/src/corvalen-entry.ts`)).trim().split('\n');
  return { project, entry, components };
}

test('components that are sorted into folders are exported as those beside them, with an index or without', async () => {
  const { project, entry, components } = await entryOf({
    'components/Link/Link.tsx': component('Link'),
    'components/atoms/Button/Button.tsx': component('Button'),
    'components/atoms/Badge/Badge.tsx': 'export default function Badge() {}',
    'components/atoms/Badge/index.ts': "export * from './Badge';",
    'components/atoms/forms/Field/Field.tsx': component('Field'),
    'components/atoms/forms/Field/index.ts': 'export {};',
    'components/atoms/shared/names.ts': 'export const names = 1;',
    'components/atoms/Later/Later.tsx': component('Later'),
    'components/organisms/Later/Later.tsx': component('Later'),
  });
  // `Badge` needs a second line because `export *` doesn't hand on a default. `shared` holds no
  // component and `Later` isn't released, so neither has a line.
  expect(entry).toEqual([
    "export * from './components/atoms/Badge';",
    "export * from './components/atoms/Button';",
    "export * from './components/atoms/forms/Field';",
    "export * from './components/Link';",
    "export { default as Badge } from './components/atoms/Badge/Badge';",
  ]);
  // Stands in for a build. `Field` is missing because its own index exports nothing, `Link`
  // because this module lacks it.
  await project.lay({ [`${LIBRARY}/dist/index.js`]: 'const a = 1; export { a as Badge, a as Button };' });
  expect(await missingComponents(project.at(LIBRARY), components)).toEqual(['Field', 'Link']);
});

test('a component that was renamed leaves its old name to another one', async () => {
  // `overlays/Panel` holds only an index that hands on `Sheet` under its old name. If the entry
  // took it in as well, two `export *` would offer different things as `Panel`, and a module then
  // exports neither.
  const { entry, components } = await entryOf({
    'components/layout/Panel/Panel.tsx': component('Panel'),
    'components/overlays/Sheet/Sheet.tsx': component('Sheet'),
    'components/overlays/Panel/index.ts': formerPlaceText('../Sheet', [
      "export * from '../Sheet/Sheet';",
      "export { Sheet as Panel } from '../Sheet/Sheet';",
    ]),
  });
  expect(entry).toEqual(["export * from './components/layout/Panel';", "export * from './components/overlays/Sheet';"]);
  expect(components.map(({ exports }) => exports)).toEqual([['Panel'], ['Sheet']]);
});

test('what the library exported beside them joins, as far as the release has it and the name is free', async () => {
  // `Button` is in the entry already, so only its other name is added. `later`, `Later` and `gone`
  // aren't in the release. `clsx` comes from a package, which isn't checked against the release.
  // `version` is the index's own and stays out because the index also imports what wasn't
  // released.
  const index = `
    import { Button } from './components/atoms/Button/Button';
    export * from './components/atoms/Button/Button';
    export { Button as PrimaryButton };
    export * from './hooks';
    export * as all from './hooks/theme';
    export { later } from './hooks/later';
    export { Later } from './components/atoms/Later/Later';
    export { gone } from './gone';
    export { clsx } from 'clsx';
    export const version = 1;`;
  // The `Button` in `hooks/theme.ts` loses to the component, whose name is taken first. `latest`
  // reaches the index only through a file that isn't released.
  const sources = {
    'components/atoms/Button/Button.tsx': component('Button'),
    'components/atoms/Later/Later.tsx': component('Later'),
    'hooks/index.ts': "export * from './theme'; export * from './later';",
    'hooks/theme.ts': "export type Theme = 'dark'; export const useTheme = () => 1; export const Button = 2;",
    'hooks/later.ts': 'export const later = 1; export const latest = 2;',
  };
  const { entry } = await entryOf(sources, index);
  expect(entry).toEqual([
    "export * from './components/atoms/Button';",
    "export { Button as PrimaryButton } from './components/atoms/Button/Button';",
    "export * as all from './hooks/theme';",
    "export { clsx } from 'clsx';",
    "export type { Theme } from './hooks/theme';",
    "export { useTheme } from './hooks/theme';",
  ]);
  // Its own words join with all that it imports, or not at all.
  const whole = await entryOf(sources, "export * from './hooks/theme';\nexport const version = 1;");
  // This index imports only `hooks/theme`, which is released, so `version` can be taken from the
  // module that `releasedFiles` wrote.
  expect(whole.entry).toContain("export { version } from './corvalen-index';");
});
