/*
 * Lays small React libraries on disk and checks which files are taken for a component's source,
 * stylesheet and stories, and which are listed as shared. Most cases are rows of one table: their
 * files are laid below the library's folder, the component is read, and the names found are
 * compared. Further tests cover a template spelled otherwise, a folder that all components share,
 * and writing, which has to reach the files that reading found.
 */
import { beforeEach, expect, test } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { readComponent, writeComponentFiles } from './component-store.ts';

const LIBRARY = 'platforms/react/ds-lib';
/**
 * For "badge" these give badge/badge.tsx, badge/style.scss and badge/badge.stories.tsx, the usual
 * names that a row gets unless it says otherwise. The stylesheet's name doesn't hold the
 * component's, so it can't be recognised by that.
 */
const CONVENTIONS = {
  paths: { componentDir: '{component-name}' },
  output: {
    filePattern: '{component-name}.tsx',
    stylePattern: 'style.scss',
    storyPattern: '{component-name}.stories.tsx',
  },
};
/**
 * What CONVENTIONS make of "badge", written out; it has to change along with them.
 */
const SOURCE = 'src/components/badge/badge.tsx';

/**
 * Paths are given from the library's folder, and the prefix is added here.
 */
const library = (files: Record<string, string>, conventions: object = CONVENTIONS) =>
  freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': conventions,
    ...Object.fromEntries(Object.entries(files).map(([path, text]) => [`${LIBRARY}/${path}`, text])),
  });

beforeEach(() => freshHome());

/**
 * Adds the usual source, empty unless given, to files named from the component's folder. Rows that
 * must do without badge.tsx, so that a source is searched for, list their full paths instead.
 */
const badge = (files: Record<string, string>, source = '') =>
  Object.fromEntries([
    [SOURCE, source],
    ...Object.entries(files).map(([path, text]) => [`src/components/badge/${path}`, text]),
  ]);

// Each row has a title, the files laid and what differs from the usual names; {} expects exactly
// those names, even where no such file exists. Own files are named from the component's folder,
// shared ones from the library's. In the row with an index that has others too, index.ts leads to
// badge/index.js by the name Badge, and that one to component.jsx by its default export. The
// stylesheet follows from there: "../look.scss" is resolved from the inner folder, and other.scss,
// which nothing imports, is passed over.
test.each<[string, Record<string, string>, { source?: string; style?: string; story?: string; shared?: string[] }]>([
  ['a new component', {}, {}],
  ['the only stylesheet there', badge({ 'badge.module.scss': '' }), { style: 'badge.module.scss' }],
  [
    'of several, the one that the source imports',
    badge({ 'badge.module.scss': '', 'style.scss': '' }, "import styles from './badge.module.scss';"),
    { style: 'badge.module.scss' },
  ],
  [
    'an import by an alias, and one of a comment',
    badge(
      { 'style.scss': '', 'new/look.css': '' },
      "// import './style.scss';\nimport '@/components/badge/new/look.css?inline';",
    ),
    { style: 'new/look.css' },
  ],
  [
    'of several imported, the usual one',
    badge({ 'a.scss': '', 'style.scss': '' }, "import './a.scss';\nimport './style.scss';"),
    { shared: ['src/components/badge/a.scss'] },
  ],
  ['styles of the stories alone', badge({ 'badge.stories.scss': '' }), {}],
  [
    'a stylesheet that others have, too',
    { 'src/styles/forms.scss': '', ...badge({}, "import '../../styles/forms.scss';") },
    { shared: ['src/styles/forms.scss'] },
  ],
  [
    'styles that are code',
    badge(
      { 'badge.css.ts': '', 'styles.ts': '' },
      "import { look } from './badge.css';\nimport { Box } from './styles';",
    ),
    { shared: ['src/components/badge/badge.css.ts', 'src/components/badge/styles.ts'] },
  ],
  [
    'a story of another name',
    badge({ 'stories/all.stories.tsx': 'export default { component: Badge }' }),
    { story: 'stories/all.stories.tsx' },
  ],
  [
    'a story that calls the component otherwise',
    badge({ 'all.stories.tsx': "import Shown from './badge';\nexport default { component: Shown }" }),
    { story: 'all.stories.tsx' },
  ],
  [
    'of several stories, the usual one',
    badge({
      'all.stories.tsx': 'export default { component: Badge }',
      'badge.stories.tsx': 'export default { component: Badge }',
    }),
    { shared: ['src/components/badge/all.stories.tsx'] },
  ],
  [
    'the only stories there, which don’t say what they show',
    badge({ 'index.stories.jsx': "import Badge from '.';\nexport default { title: 'Old/Badge' }" }),
    { story: 'index.stories.jsx' },
  ],
  [
    'a source behind an index that has others, too',
    {
      'src/components/badge/index.ts':
        "import type { Size } from './types';\nexport { Dot } from './dot';\nexport { default as Badge } from './badge';\nexport type { Size };",
      'src/components/badge/types.ts': '',
      'src/components/badge/dot.tsx': '',
      'src/components/badge/badge/index.js':
        "export { default } from './component';\nexport { useBadge } from './hook';",
      'src/components/badge/badge/hook.js': '',
      'src/components/badge/badge/component.jsx': "import '../look.scss';",
      'src/components/badge/look.scss': '',
      'src/components/badge/other.scss': '',
      'src/components/badge/all.stories.jsx': "import { Dot } from '.';\nexport default { component: Dot }",
    },
    { source: 'badge/component.jsx', style: 'look.scss', story: 'all.stories.jsx' },
  ],
  [
    'a source of an older kind beside an index that has more',
    {
      'src/components/badge/Badge.jsx': '',
      'src/components/badge/index.js': "export * from './Badge';\nexport const SIZES = [1, 2];",
    },
    { source: 'Badge.jsx' },
  ],
  [
    'the only source there',
    {
      'src/components/badge/view.jsx': '',
      'src/components/badge/badge.types.ts': '',
      'src/components/badge/badge.stories.tsx': '',
    },
    { source: 'view.jsx' },
  ],
  [
    'none of those that another component in the folder has',
    badge({
      'dot.tsx': '',
      'dot.scss': '',
      'dot.stories.tsx': "import { Dot } from './dot';\nexport default { title: 'Dot' }",
    }),
    {},
  ],
  [
    'stories that lie elsewhere or show another component',
    {
      'docs/labels.stories.tsx': 'export default { component: Badge }',
      ...badge({ 'icon.stories.tsx': 'export default { component: Icon }' }),
    },
    { shared: ['src/components/badge/icon.stories.tsx', 'docs/labels.stories.tsx'] },
  ],
])(
  'knows a component’s own files: %s',
  async (_, files, { source = 'badge.tsx', style = 'style.scss', story = 'badge.stories.tsx', shared = [] }) => {
    const project = await library(files);
    // Other fields of the component are ignored, but the shared files must match in number and
    // order: imported styles, then styles that are code, then stories.
    expect(await readComponent(project.root, 'badge')).toMatchObject({
      fileNames: { source, style, story },
      sharedFiles: shared,
    });
  },
);

// The pattern gives badge.template.html, while the file is called Badge.template.html. It is found
// because the ending is the same and the names match apart from their case.
test('a template from before its pattern was spelled anew is the component’s own', async () => {
  const output = { filePattern: '{component-name}.ts', templatePattern: '{component-name}.template.html' };
  const project = await library(badge({ 'Badge.template.html': '<b></b>' }), { ...CONVENTIONS, output });
  expect((await readComponent(project.root, 'badge')).template).toBe('<b></b>');
});

// With an empty componentDir all sources lie side by side, so lying in the folder proves nothing
// and a stylesheet has to bear the component's name.
test('where all components share a folder, a stylesheet of several is nobody’s own', async () => {
  const output = { filePattern: '{ComponentName}.tsx', stylePattern: '{ComponentName}.css' };
  const at = (name: string) => `src/components/${name}`;
  const project = await library(
    {
      [at('Badge.tsx')]: "import './all.css';\nimport './Badge.module.css';",
      [at('Tag.tsx')]: "import './all.css';",
      [at('all.css')]: '',
      [at('Badge.module.css')]: '',
    },
    { paths: { componentDir: '' }, output },
  );
  const read = async (name: string) => {
    const { fileNames, sharedFiles } = await readComponent(project.root, name);
    return [fileNames?.style, sharedFiles];
  };
  // Both stylesheets are imported; the name up to the first dot, "Badge", makes one of them its
  // own and leaves all.css shared.
  expect(await read('Badge')).toEqual(['Badge.module.css', [at('all.css')]]);
  // Neither stylesheet there bears the name Tag, so the pattern's Tag.css is given although it
  // doesn't exist yet.
  expect(await read('Tag')).toEqual(['Tag.css', [at('all.css')]]);
});

// Neither file has the name that the patterns give, so writing by pattern would leave the old ones
// as they are and put new ones beside them.
test('a change goes into the files that the component has', async () => {
  const story = 'export default { component: Badge }';
  const project = await library(
    badge({ 'badge.module.scss': 'old', 'all.stories.tsx': story }, "import './badge.module.scss';"),
  );
  // Read before anything is written, as it is handed back below as the state that the change
  // starts from.
  const base = await readComponent(project.root, 'badge');
  // Makes sure that both files were found at all; otherwise the checks after writing would say
  // little.
  expect([base.css, base.stories]).toEqual(['old', story]);
  // The stylesheet was the component's when it was read, whatever the new source imports.
  const texts = { tsx: 'export const Badge = 1;', css: 'new', stories: `${story};` };
  expect((await writeComponentFiles(project.root, { name: 'badge', ...texts, base })).saved.ok).toBe(true);
  expect(await project.text(`${LIBRARY}/src/components/badge/badge.module.scss`)).toBe('new');
  const files = await project.files(`${LIBRARY}/src/components/badge`);
  // No style.scss and no badge.stories.tsx have appeared beside the two.
  expect(files.filter((file) => /scss|stories/.test(file))).toEqual(['all.stories.tsx', 'badge.module.scss']);
});
