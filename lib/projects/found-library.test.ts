import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { freshProject } from '../../e2e/harness/project.ts';
import { listComponents } from '../components/component-store.ts';
import { adoptLibrary, findLibrary } from './found-library.ts';

const REACT = { peerDependencies: { react: '^19.0.0' } };
const laid = (...paths: string[]) => Object.fromEntries(paths.map((path) => [path, '']));

test.each<[string, Record<string, string | object>, object, string[]]>([
  [
    'a folder for each component, with the compiled ones beside them',
    {
      'package.json': REACT,
      ...laid('src/components/Button/Button.tsx', 'src/components/Button/index.ts', 'dist/components/Button/Button.js'),
      ...laid('src/components/DatePicker/DatePicker.tsx', 'src/components/DatePicker/DatePicker.module.css'),
      ...laid('src/components/Card/Card.tsx', 'src/hooks/useTheme.ts', '.storybook/main.ts'),
      ...laid('es/components/Button/Button.js', 'es/components/Card/Card.js', 'es/components/DatePicker/DatePicker.js'),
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
])('finds and uses a library with %s', async (_, files, settings, components) => {
  const project = await freshProject(files);
  const before = await project.files();
  const found = await findLibrary(project.root, 'react');
  expect(found?.components).toEqual(components);
  await adoptLibrary(project.root, 'react', found?.componentsFolder ?? '');
  expect(parse(await project.text('platforms/react/platform.yml'))).toEqual({
    name: 'React',
    framework: 'react',
    ...settings,
  });
  expect(await listComponents(project.root)).toEqual(components);
  const added = (await project.files()).filter((file) => !before.includes(file));
  expect(added).toEqual(['platforms/platforms.json', 'platforms/react/platform.yml']);
});

test.each<[string, Record<string, string | object>]>([
  ['an application', { 'package.json': REACT, ...laid('src/App.tsx', 'src/Home.tsx') }],
  ['a library for another framework', { 'package.json': {}, ...laid('src/A/A.tsx', 'src/B/B.tsx', 'src/C/C.tsx') }],
])('takes %s for no library', async (_, files) => {
  expect(await findLibrary((await freshProject(files)).root, 'react')).toBeNull();
});

test('keeps what platform.yml says of other things, and names only the new lines', async () => {
  const project = await freshProject({
    'package.json': REACT,
    ...laid('ui/Card/Card.jsx', 'ui/Card/Card.stories.jsx', 'more/Tag/Tag.jsx'),
    'platforms/react/platform.yml': '# Ours\nname: Web\noutput:\n  indexExport: true\n',
  });
  const found = await findLibrary(project.root, 'react', './more/');
  expect(found).toMatchObject({ componentsFolder: 'more', components: ['Tag'] });
  await adoptLibrary(project.root, 'react', 'more');
  const text = await project.text('platforms/react/platform.yml');
  expect(text).toMatch(/^# Ours\nname: Web\noutput:\n/);
  expect(text.split('\n').filter((line) => found?.lines.includes(line))).toEqual(found?.lines);
  await expect(adoptLibrary(project.root, 'react', 'none')).rejects.toThrow('There are no React components in none.');
});
