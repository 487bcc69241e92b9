/*
 * Lays project trees on disk and checks that a component library in them is recognised, that
 * choosing it writes fitting settings, and that other content stays. The first table goes the
 * whole way round: findLibrary reports a folder, adoptLibrary takes that folder, and both
 * platform.yml and the component store are read back. The later tests cover trees without a
 * library, equal candidates, a changed choice, cloud projects and platforms already in use. Within
 * a test the order of calls matters, because an adopted library changes what later searches and
 * choices give.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { freshProject } from '../../e2e/harness/project.ts';
import { listComponents } from '../components/component-store.ts';
import { adoptLibrary, findLibrary } from './found-library.ts';

/**
 * Component folders alone are not enough: below, a tree with three of them but no framework in its
 * package.json expects null.
 */
const REACT = { peerDependencies: { react: '^19.0.0' } };
/**
 * Turns paths into a tree to spread into a row. The files share one text, since what counts here
 * is where they lie and what they are called. A file whose content matters is written out in the
 * row.
 */
const laid = (...paths: string[]) => Object.fromEntries(paths.map((path) => [path, '']));
const packages = (...folders: string[]) => Object.fromEntries(folders.map((one) => [`${one}/package.json`, REACT]));
/**
 * The inside of an array literal, pasted into the source of a main.ts, double quotes included. The
 * paths start at the .storybook folder, so for apps/storybook/.storybook they mean
 * apps/storybook/src.
 */
const STORIES = '"../src/**/*.mdx", "../src/**/*.stories.@(js|jsx|mjs|ts|tsx)"';

// A row has a title, the tree, the settings expected in platform.yml, the component names in order
// and the platform, which is react if left out. Both componentsDir and storybook.cwd start at
// libraryRoot, so '../../apps/storybook' from packages/ui is apps/storybook. A missing
// componentDir means that folders are named by {ComponentName}, which is not written down. In the
// row with underscores, button and card fit three spellings alike, and date_picker settles it for
// {component_name}.
test.each<[string, Record<string, string | object>, object, string[], string?]>([
  [
    'a folder for each component, with the compiled ones beside them',
    {
      'package.json': REACT,
      ...laid('src/components/Button/Button.tsx', 'src/components/Button/index.ts', 'dist/components/Button/Button.js'),
      ...laid('src/components/DatePicker/DatePicker.tsx', 'src/components/DatePicker/DatePicker.module.css'),
      ...laid('src/components/Card/Card.tsx', 'src/hooks/useTheme.ts', '.storybook/main.ts'),
      ...laid('es/components/Button/Button.js', 'es/components/Card/Card.js', 'es/components/DatePicker/DatePicker.js'),
      ...laid(...['Button', 'Card', 'DatePicker'].map((name) => `lib/components/${name}/${name}.js`)),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/components' },
      output: { filePattern: '{ComponentName}.tsx', stylePattern: '{ComponentName}.module.css' },
    },
    ['Button', 'Card', 'DatePicker'],
  ],
  [
    'one package of a repository, whose Storybook lies above it',
    {
      'package.json': REACT,
      'packages/ui/package.json': {},
      ...laid('packages/ui/src/date-picker/index.tsx', 'packages/ui/src/date-picker/stories/index.story.tsx'),
      ...laid('packages/ui/src/card/index.tsx', 'packages/ui/src/card/stories/index.story.tsx', '.storybook/main.ts'),
      ...laid('apps/web/src/App.tsx', 'apps/web/src/Home.tsx'),
    },
    {
      paths: { libraryRoot: 'packages/ui', componentsDir: 'src', componentDir: '{component-name}' },
      output: { filePattern: 'index.tsx', storyPattern: 'stories/index.story.tsx' },
      storybook: { cwd: '../..' },
    },
    ['card', 'date-picker'],
  ],
  [
    'folders that sort its components',
    {
      'package.json': REACT,
      ...laid('src/components/atoms/Button/Button.tsx', 'src/components/atoms/Button/Button.stories.tsx'),
      ...laid('src/components/atoms/Icon/Icon.tsx', 'src/components/atoms/Icon/Icon.stories.tsx'),
      ...laid('src/components/atoms/Icon/paths/paths.tsx', 'src/components/atoms/hooks/useIcon.ts'),
      ...laid('src/components/molecules/Card/Card.tsx', 'src/components/molecules/Card/Card.stories.tsx'),
      ...laid('src/pages/Home/Home.tsx', 'src/pages/Home/Home.stories.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/components' },
      output: { filePattern: '{ComponentName}.tsx', storyPattern: '{ComponentName}.stories.tsx' },
    },
    ['Button', 'Card', 'Icon'],
  ],
  [
    'folders that sort the files of its components',
    {
      'package.json': REACT,
      ...laid(
        'src/atoms/Button.tsx',
        'src/atoms/Button.stories.tsx',
        'src/atoms/Icon.tsx',
        'src/atoms/Icon.stories.tsx',
      ),
      ...laid('src/molecules/Card.tsx', 'src/molecules/Card.stories.tsx', 'src/App.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src' },
      output: { filePattern: '{ComponentName}.tsx', storyPattern: '{ComponentName}.stories.tsx' },
    },
    ['Button', 'Card', 'Icon'],
  ],
  [
    "all side by side, as in Storybook's own example",
    { 'package.json': REACT, ...laid('src/App.tsx', 'src/stories/Button.tsx', 'src/stories/Button.stories.tsx') },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/stories', componentDir: '' },
      output: { filePattern: '{ComponentName}.tsx', storyPattern: '{ComponentName}.stories.tsx' },
    },
    ['Button'],
  ],
  [
    'its stories in a package of their own, beside many icons',
    {
      'package.json': {},
      'packages/ui/package.json': REACT,
      'packages/icons/package.json': REACT,
      'apps/docs/package.json': REACT,
      'apps/docs/.storybook/main.ts': 'export default { stories: ["../content/**/*.stories.tsx"] };',
      'apps/docs/content/Home.stories.tsx': '',
      'apps/storybook/package.json': REACT,
      'apps/storybook/.storybook/main.ts': `const stories = [${STORIES}];\nexport default { stories };`,
      ...laid('packages/ui/src/components/Button/Button.tsx', 'packages/ui/src/components/DatePicker/DatePicker.tsx'),
      ...laid('apps/storybook/src/Button.stories.tsx', 'apps/storybook/src/forms/date-picker.stories.tsx'),
      ...laid(...['Add', 'Back', 'Close', 'Date', 'Edit'].map((name) => `packages/icons/src/${name}.tsx`)),
      // Storybook's own set-up leaves them.
      ...laid(...['Button', 'Header', 'Page'].map((name) => `apps/storybook/src/stories/${name}.tsx`)),
      ...laid(...['Button', 'Header', 'Page'].map((name) => `apps/storybook/src/stories/${name}.stories.tsx`)),
      'apps/storybook/src/stories/Configure.mdx': '',
    },
    {
      paths: { libraryRoot: 'packages/ui', componentsDir: 'src/components' },
      output: { filePattern: '{ComponentName}.tsx' },
      storybook: { cwd: '../../apps/storybook' },
    },
    ['Button', 'DatePicker'],
  ],
  [
    'folders that sort its components, and its stories in a package of their own',
    {
      'packages/ui/package.json': REACT,
      'apps/storybook/package.json': REACT,
      'apps/storybook/.storybook/main.ts': `export default { stories: [${STORIES}] };`,
      ...laid('packages/ui/src/atoms/Button/Button.tsx', 'packages/ui/src/atoms/Icon/Icon.tsx'),
      ...laid('packages/ui/src/molecules/Card/Card.tsx', 'packages/ui/src/hooks/useIcon/useIcon.tsx'),
      ...laid('apps/storybook/src/Button.stories.tsx', 'apps/storybook/src/Card.stories.tsx'),
    },
    {
      paths: { libraryRoot: 'packages/ui', componentsDir: 'src' },
      output: { filePattern: '{ComponentName}.tsx' },
      storybook: { cwd: '../../apps/storybook' },
    },
    ['Button', 'Card', 'Icon'],
  ],
  [
    'a folder for the stories of each component in another package',
    {
      'package.json': {},
      ...packages('packages/ui', 'apps/storybook'),
      'apps/storybook/.storybook/main.ts': `export default { stories: [${STORIES}] };`,
      ...laid('packages/ui/src/Button.tsx', 'packages/ui/src/Card.tsx', 'apps/storybook/src/Frame/Frame.tsx'),
      ...laid('apps/storybook/src/Button/Button.stories.tsx', 'apps/storybook/src/Card/Card.stories.tsx'),
    },
    {
      paths: { libraryRoot: 'packages/ui', componentsDir: 'src', componentDir: '' },
      output: { filePattern: '{ComponentName}.tsx' },
      storybook: { cwd: '../../apps/storybook' },
    },
    ['Button', 'Card'],
  ],
  [
    'a source below the index of each component',
    {
      'package.json': { peerDependencies: { vue: '^3.5.0' } },
      ...laid('components/button/index.ts', 'components/button/src/button.vue', 'components/button/src/button.ts'),
      ...laid('components/card/index.ts', 'components/card/src/card.vue', 'components/tag/src/tag.vue'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'components', componentDir: '{component-name}' },
      output: { filePattern: 'src/{component-name}.vue' },
    },
    ['button', 'card', 'tag'],
    'vue',
  ],
  [
    'underscores in its names',
    {
      'package.json': { peerDependencies: { vue: '^3.5.0' } },
      ...laid('src/button/button.vue', 'src/card/card.vue', 'src/date_picker/date_picker.vue'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src', componentDir: '{component_name}' },
      output: { filePattern: '{component_name}.vue' },
    },
    ['button', 'card', 'date_picker'],
    'vue',
  ],
  [
    'another one of its kind beside it',
    {
      'package.json': {},
      ...packages('packages/forms', 'packages/ui'),
      ...laid('packages/forms/src/Field.tsx', 'packages/forms/src/Field.stories.tsx', '.storybook/main.ts'),
      ...laid('packages/forms/src/Form.tsx', 'packages/forms/src/Form.stories.tsx', 'packages/forms/src/Legend.tsx'),
      ...laid('packages/forms/src/Legend.stories.tsx', 'packages/ui/src/Card.tsx', 'packages/ui/src/Card.stories.tsx'),
      ...laid('packages/ui/src/Icon.tsx', 'packages/ui/src/Icon.stories.tsx'),
    },
    {
      paths: { libraryRoot: 'packages/forms', componentsDir: 'src', componentDir: '' },
      output: { filePattern: '{ComponentName}.tsx', storyPattern: '{ComponentName}.stories.tsx' },
      storybook: { cwd: '../..' },
    },
    ['Field', 'Form', 'Legend'],
  ],
  [
    'a package for each component, and its stories in another',
    {
      'package.json': {},
      ...packages('packages/button', 'packages/date-picker', 'packages/use-size', 'packages/icons', 'apps/storybook'),
      'apps/storybook/.storybook/main.ts': `export default { stories: [${STORIES}] };`,
      ...laid(
        'packages/button/src/index.ts',
        'packages/button/src/Button.tsx',
        'packages/date-picker/src/DatePicker.tsx',
      ),
      ...laid('packages/use-size/src/UseSize.tsx', 'packages/use-size/src/index.ts'),
      ...laid(...['Add', 'Back', 'Close', 'Edit'].map((name) => `packages/icons/src/${name}.tsx`)),
      ...laid('apps/storybook/src/Button.stories.tsx', 'apps/storybook/src/DatePicker.stories.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'packages', componentDir: '{component-name}' },
      output: { filePattern: 'src/{ComponentName}.tsx' },
      storybook: { cwd: 'apps/storybook' },
    },
    ['button', 'date-picker'],
  ],
  [
    'a package for each component, with its stories beside the source',
    {
      'package.json': {},
      ...packages('packages/ui/button', 'packages/ui/card'),
      ...laid(
        'packages/ui/button/src/button.tsx',
        'packages/ui/button/stories/button.stories.tsx',
        '.storybook/main.ts',
      ),
      ...laid('packages/ui/card/src/card.tsx', 'packages/ui/card/stories/card.stories.tsx'),
      ...laid('packages/ui/card/src/card-list.tsx', 'packages/ui/card/stories/card-list.stories.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'packages/ui', componentDir: '{component-name}' },
      output: { filePattern: 'src/{component-name}.tsx', storyPattern: 'stories/{component-name}.stories.tsx' },
    },
    ['button', 'card', 'card-list'],
  ],
  [
    'packages that have a folder for their component, and some a second one',
    {
      'package.json': REACT,
      ...packages('packages/button', 'packages/card'),
      ...laid('packages/button/src/Button/Button.tsx', 'packages/button/src/Button/Button.stories.tsx'),
      ...laid('packages/button/src/IconButton.tsx', 'packages/button/src/IconButton.stories.tsx', '.storybook/main.ts'),
      ...laid('packages/card/src/Card/Card.tsx', 'packages/card/src/Card/Card.stories.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'packages', componentDir: '{component-name}' },
      output: {
        filePattern: 'src/{ComponentName}/{ComponentName}.tsx',
        storyPattern: 'src/{ComponentName}/{ComponentName}.stories.tsx',
      },
    },
    ['IconButton', 'button', 'card'],
  ],
  [
    'files in small letters that only stories elsewhere tell from others',
    {
      'packages/ui/package.json': REACT,
      'apps/docs/package.json': REACT,
      'apps/docs/.storybook/main.js': 'module.exports = { stories: [{ directory: "../stories" }] };',
      ...laid('packages/ui/src/button.tsx', 'packages/ui/src/date-picker.tsx', 'packages/ui/src/index.ts'),
      ...laid('apps/docs/stories/button.stories.js', 'apps/docs/app/page.tsx', 'apps/docs/app/layout.tsx'),
    },
    {
      paths: { libraryRoot: 'packages/ui', componentsDir: 'src', componentDir: '' },
      output: { filePattern: '{component-name}.tsx', storyPattern: '{component-name}.stories.js' },
      storybook: { cwd: '../../apps/docs' },
    },
    ['button', 'date-picker'],
  ],
  [
    'a Storybook of its own in a repository with one package for all',
    {
      'package.json': REACT,
      'libs/ui/.storybook/main.ts': "export default { stories: ['../src/lib/**/*.stories.tsx'] };",
      ...laid('libs/ui/src/lib/button/button.tsx', 'libs/ui/src/lib/button/button.stories.tsx'),
      ...laid('libs/ui/src/lib/card/card.tsx', 'apps/shop/src/app/app.tsx', 'apps/shop/src/app/header.tsx'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'libs/ui/src/lib', componentDir: '{component-name}' },
      output: { filePattern: '{component-name}.tsx', storyPattern: '{component-name}.stories.tsx' },
      storybook: { cwd: 'libs/ui' },
    },
    ['button', 'card'],
  ],
  [
    'stories in folders of their own',
    {
      'package.json': REACT,
      ...laid('src/Button/index.jsx', 'src/Button/__stories__/Button.stories.js', 'src/Button/__stories__/Button.mdx'),
      ...laid('src/Card/index.jsx', 'src/Card/__stories__/Card.stories.js'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src' },
      output: { filePattern: 'index.jsx', storyPattern: '__stories__/{ComponentName}.stories.js' },
    },
    ['Button', 'Card'],
  ],
  [
    'components for Vue',
    {
      'package.json': { dependencies: { vue: '^3.5.0' } },
      ...laid('src/components/BaseButton.vue', 'src/components/BaseCard.vue', 'src/components/BaseCard.stories.ts'),
      ...laid('.storybook/main.ts', 'src/App.vue'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/components', componentDir: '' },
      output: { filePattern: '{ComponentName}.vue', storyPattern: '{ComponentName}.stories.ts' },
    },
    ['BaseButton', 'BaseCard'],
    'vue',
  ],
  [
    'components for Svelte',
    {
      'package.json': { devDependencies: { svelte: '^5.0.0' } },
      ...laid('src/lib/Button/Button.svelte', 'src/lib/Button/Button.stories.svelte', 'src/routes/+page.svelte'),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/lib' },
      output: { filePattern: '{ComponentName}.svelte', storyPattern: '{ComponentName}.stories.svelte' },
    },
    ['Button'],
    'svelte',
  ],
  [
    'custom elements',
    {
      'package.json': { dependencies: { lit: '^3.0.0' } },
      ...laid('src/components/date-picker/date-picker.ts', 'src/components/date-picker/date-picker.stories.ts'),
      ...laid(
        'src/components/date-picker/date-picker.styles.ts',
        'src/components/card/card.ts',
        'src/internal/slot.ts',
      ),
    },
    {
      paths: { libraryRoot: '.', componentsDir: 'src/components', componentDir: '{component-name}' },
      output: { filePattern: '{component-name}.ts', storyPattern: '{component-name}.stories.ts' },
    },
    ['card', 'date-picker'],
    'lit',
  ],
])('finds and uses a library with %s', async (_, files, settings, components, platformId = 'react') => {
  const project = await freshProject(files);
  // Taken before the search and not just before the adoption, so that a file left behind by
  // findLibrary would also count as added below.
  const before = await project.files();
  // The search asks for react in every row, also where Vue, Svelte or Lit is expected. Those rows
  // thereby check that a library of another platform is offered while that platform has none in
  // use.
  const { library: found } = await findLibrary(project.root, 'react');
  expect(found).toMatchObject({ platformId, components });
  // The folder goes back just as the search reported it, and adoptLibrary has to find the same
  // place by it. The fallback serves the type alone: without a library the expectation above has
  // already failed.
  await adoptLibrary(project.root, platformId, found?.componentsFolder ?? '');
  // Compared as a whole, so a key that a row doesn't mention must not be written. Rows with
  // '.stories.tsx' files in another package expect no storyPattern, as storyPatternLike gives none
  // for that ending, while button.stories.js leads to '{component-name}.stories.js'.
  expect(parse(await project.text(`platforms/${platformId}/platform.yml`))).toEqual({
    name: expect.stringMatching(new RegExp(platformId, 'i')),
    framework: platformId,
    ...settings,
  });
  // The store reads the project as adoptLibrary left it, so equal lists show that the written
  // patterns pick out the very components the search promised, in the same order.
  expect((await listComponents(project.root)).components).toEqual(components);
  const added = (await project.files()).filter((file) => !before.includes(file));
  // Sets, since the order of the listing is of no interest. The library's own folders must gain
  // nothing.
  expect(new Set(added)).toEqual(new Set(['platforms/platforms.json', `platforms/${platformId}/platform.yml`]));
});

// Trees that resemble a library in some way and yet are none. In the row of packages the sources
// are all src/index.js: that pattern bears no component name and no story shows one, so
// packagesLayout gives null. The third column is the name of a framework that is recognised but
// has no entry among the platforms.
test.each<[string, Record<string, string | object>, string?]>([
  ['an application', { 'package.json': REACT, ...laid('src/App.tsx', 'src/Home.tsx') }],
  [
    'packages of any kind',
    {
      'package.json': {},
      ...packages('packages/api', 'packages/hooks', 'packages/theme'),
      ...laid('packages/api/src/index.js', 'packages/hooks/src/index.js', 'packages/theme/src/index.js'),
    },
  ],
  ['a library for nothing that is known', { 'package.json': {}, ...laid('src/A/A.tsx', 'src/B/B.tsx', 'src/C/C.tsx') }],
  [
    'a library for Angular',
    { 'package.json': { dependencies: { '@angular/core': '^21.0.0' } }, ...laid('src/a/a.component.ts') },
    'Angular',
  ],
])('finds no library in %s', async (_, files, unknownFramework) => {
  const search = await findLibrary((await freshProject(files)).root, 'react');
  // findLibrary returns the key unknownFramework even when it is undefined. toEqual takes that for
  // a missing key, so rows may leave the third value out.
  expect(search).toEqual({ library: null, unknownFramework });
});

// Both rows lay five packages that differ in nothing but their folder. With one component each,
// they stay within the two that isComponentPackage allows and are neighbours under packages, so
// isOneOfMany is true. With three they exceed it, and describe leaves the key out, hence undefined
// and not false.
test.each<[string, string[], boolean | undefined]>([
  ['packages of one component each that nothing can name together', ['Button.tsx'], true],
  ['a library among others', ['Button.tsx', 'Card.tsx', 'Tag.tsx'], undefined],
])('tells %s', async (_, files, isOneOfMany) => {
  // So many that the disk's own order is hardly ever that of their names.
  const equals = ['d', 'b', 'e', 'a', 'c'].map((name) => `packages/react-${name}`);
  // The one story lies outside the packages and shows Button, which all five have. It favours none
  // of them, so their order has to come from something steadier than the disk.
  const project = await freshProject({
    'package.json': {},
    ...packages(...equals),
    ...laid(...equals.flatMap((folder) => files.map((file) => `${folder}/src/${file}`))),
    'stories/Button.stories.tsx': '',
  });
  const { library } = await findLibrary(project.root, 'react');
  // The chosen library and the others together must be the five folders by name,
  // packages/react-a/src first. Four others stay below the limit of five; with seven packages the
  // list would be cut and no longer match.
  expect([library, ...(library?.others ?? [])].map((one) => one?.componentsFolder)).toEqual(
    equals.toSorted().map((folder) => `${folder}/src`),
  );
  expect(library?.isOneOfMany).toBe(isOneOfMany);
});

/**
 * Two React libraries that need different settings: ui has a style beside its component and more
 * has none. apps/docs holds a story without a source and must not turn up as a third library.
 */
const TWO = {
  'package.json': REACT,
  ...laid('ui/Card/Card.jsx', 'ui/Card/Card.stories.jsx', 'more/Tag/Tag.jsx', 'more/Tag/Tag.stories.jsx'),
  ...laid('ui/Card/Card.css', 'more/Mark/Mark.jsx', 'apps/docs/stories/Tag.stories.jsx'),
};

test('keeps what platform.yml says of other things, and names only the new lines', async () => {
  // No framework is given here, and none is added: settingsFor writes name and framework just for
  // a file that is missing or blank.
  const project = await freshProject({
    ...TWO,
    'platforms/react/platform.yml': '# Ours\nname: Web\noutput:\n  indexExport: true\n',
  });
  // The folder is written as './ui/' to show that placeIn tidies it to 'ui' before comparing.
  // Naming a folder also skips the guess, so more can't win here.
  const { library } = await findLibrary(project.root, 'react', './ui/');
  // more counts two components, Tag and Mark, although just one of them has a story beside it.
  expect(library).toMatchObject({
    componentsFolder: 'ui',
    components: ['Card'],
    others: [{ platformId: 'react', componentsFolder: 'more', components: 2 }],
  });
  await adoptLibrary(project.root, 'react', 'ui');
  const text = await project.text('platforms/react/platform.yml');
  // The old head has to stay at the very top with output directly after name, so a new block such
  // as paths may not push in between.
  expect(text).toMatch(/^# Ours\nname: Web\noutput:\n/);
  // Of the text that was written, this keeps the lines the search announced. They must be there
  // once each and in the same order, which holds as long as describe and adoptLibrary pass the
  // same things to settingsFor.
  expect(text.split('\n').filter((line) => library?.lines.includes(line))).toEqual(library?.lines);
  // No place matches the folder, and the refusal comes before the first write.
  await expect(adoptLibrary(project.root, 'react', 'none')).rejects.toThrow('There are no React components in none.');
});

// Goes from more to ui and back, then tries again in the cloud. Comparing whole texts catches a
// key that an earlier choice left behind, such as a stylePattern that fits ui but not more.
test('nothing stays of a choice that another takes the place of, until teammates have it too', async () => {
  // usualQuote finds singleQuote in the text of this file, so new values get single quotes and not
  // the default double ones.
  const prettier = { '.prettierrc.json': { singleQuote: true } };
  const project = await freshProject({ ...TWO, ...prettier, 'ui/package.json': REACT, 'ui/.storybook/main.ts': '' });
  const chosen = async (folder: string) => {
    await adoptLibrary(project.root, 'react', folder);
    return project.text('platforms/react/platform.yml');
  };
  const first = await chosen('more');
  // Prettier finds fault with other quotes in YAML, too.
  expect(first).toContain("filePattern: '{ComponentName}.jsx'");
  // Makes sure that ui was really written. Without it the next line would also pass if
  // adoptLibrary did nothing the second time.
  expect(await chosen('ui')).not.toBe(first);
  // Values that more does not have reach settingsFor as undefined and are thereby removed, not
  // left as ui set them.
  expect(await chosen('more')).toBe(first);
  // Laid after the choices above, since the cloud matters just when a library was declared before.
  // A first choice in such a project would go through.
  await project.lay({ 'corvalen.yml': 'cloud: { project: ours }' });
  await expect(chosen('ui')).rejects.toThrow('This project is in the cloud.');
  // The refusal is thrown before updateFile, so the settings still name more.
  expect(await project.text('platforms/react/platform.yml')).toBe(first);
});

test('a library that another platform uses is not offered again', async () => {
  const project = await freshProject(TWO);
  expect((await findLibrary(project.root, 'vue')).library?.platformId).toBe('react');
  await adoptLibrary(project.root, 'react', 'ui');
  // Null although more was not chosen: findLibrary leaves out a platform in use with all its
  // places, not just the adopted folder. A search for react would still find them, since the
  // platform asked for is not checked.
  expect((await findLibrary(project.root, 'vue')).library).toBeNull();
});
