/*
 * Renames one of two components called Drawer in a temporary project and compares the files on
 * disk afterwards. START is the common ground: both components, the spec that they share, a record
 * and the library's index; single tests lay further files over it. The successful cases check the
 * moved folder, the former place that hands the component on, and the files that import it. The
 * refused and failed ones check that the project, or at least the component's source, is as it
 * was.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { hashSpec, summarizeConformance } from './component-metadata.ts';
import { renameComponent } from './component-renaming.ts';

const LIBRARY = 'platforms/react/ds-lib/src';
/**
 * Both folders end in the same name, so a component can be told here by its folder alone.
 */
const [SIDE, PAGE] = [`${LIBRARY}/components/atoms/Drawer`, `${LIBRARY}/components/organisms/Drawer`] as const;
/**
 * The source has the name in several forms: in a type, in the camel case "drawerSizes", in class
 * names and within the longer word "NavDrawers". That shows which of them a renaming reaches.
 */
const START = {
  'platforms/platforms.json': { active: 'react', platforms: ['react'] },
  'specs/drawer.spec.yaml': 'name: Drawer\nintent: Opens a drawer\n',
  [`${SIDE}/index.ts`]: "export * from './Drawer';\n",
  [`${SIDE}/Drawer.tsx`]: `import './Drawer.css';
export interface DrawerProps { title: string }
export const drawerSizes = { sm: 'drawer--sm' };
/** A drawer among NavDrawers. */
export function Drawer({ title }: DrawerProps) { return <div className="drawer">{title}</div>; }
`,
  [`${SIDE}/Drawer.css`]: '.drawer { color: red; }\n',
  [`${SIDE}/Drawer.stories.tsx`]:
    "import { Drawer } from './Drawer';\nexport default { title: 'Components/Drawer' };\n",
  [`${SIDE}/.corvalen.json`]: { component: 'Drawer', componentId: 'drawer', specHash: null, deviations: [] },
  [`${PAGE}/Drawer.tsx`]: 'export const Drawer = () => null;\n',
  [`${PAGE}/Drawer.stories.tsx`]: "export default { title: 'Components/Drawer' };\n",
  [`${LIBRARY}/index.ts`]: `export * from './components/atoms/Drawer';
export {
  Drawer as PageDrawer,
} from './components/organisms/Drawer';
`,
};

test('one of two components with one name gets another, and is still found under the old one', async () => {
  const project = await freshProject(START);
  const before = await project.files(PAGE);
  // The new name is given in camel case and answered as "SideDrawer", since the old name has a
  // capital and the library's spelling follows it.
  expect(await renameComponent(project.root, { folder: 'atoms/Drawer', to: 'sideDrawer' })).toBe('SideDrawer');

  const renamed = `${LIBRARY}/components/atoms/SideDrawer`;
  expect((await project.files(renamed)).sort()).toEqual([
    '.corvalen.json',
    'SideDrawer.css',
    'SideDrawer.stories.tsx',
    'SideDrawer.tsx',
    'index.ts',
  ]);
  // The import, the type and the constant take the new name. The class names "drawer" and
  // "drawer--sm" stay, as does "NavDrawers", where the name is just a part of a word.
  expect(await project.text(`${renamed}/SideDrawer.tsx`)).toBe(`import './SideDrawer.css';
export interface SideDrawerProps { title: string }
export const sideDrawerSizes = { sm: 'drawer--sm' };
/** A drawer among NavDrawers. */
export function SideDrawer({ title }: SideDrawerProps) { return <div className="drawer">{title}</div>; }
`);
  expect(await project.text(`${renamed}/SideDrawer.stories.tsx`)).toContain("title: 'Components/SideDrawer'");
  expect(await project.json(`${renamed}/.corvalen.json`)).toMatchObject({
    component: 'SideDrawer',
    componentId: 'side-drawer',
  });
  // The spec is a copy under the new name. Its file is called "sidedrawer", without the hyphen
  // that the record's "side-drawer" has.
  expect(await project.text('specs/sidedrawer.spec.yaml')).toBe('name: SideDrawer\nintent: Opens a drawer\n');
  expect(await project.text(`${LIBRARY}/index.ts`)).toBe(
    START[`${LIBRARY}/index.ts`]?.replace('atoms/Drawer', 'atoms/SideDrawer'),
  );
  // The old names come back as aliases at the former place, so an import of Drawer from there
  // still finds it.
  expect(await project.text(`${SIDE}/index.ts`)).toContain(
    "export { type SideDrawerProps as DrawerProps, sideDrawerSizes as drawerSizes, SideDrawer as Drawer } from '../SideDrawer';",
  );
  expect(await project.text(`${SIDE}/Drawer.css`)).toContain("@import '../SideDrawer/SideDrawer.css';");
  expect(await project.files(PAGE)).toEqual(before);
});

test('it goes on to follow its spec', async () => {
  const spec = START['specs/drawer.spec.yaml'];
  const record = { component: 'Drawer', componentId: 'drawer', specHash: hashSpec(spec), deviations: [] };
  const project = await freshProject({ ...START, [`${PAGE}/.corvalen.json`]: record });
  await renameComponent(project.root, { folder: 'organisms/Drawer', to: 'Page' });
  // The copied spec now says "name: Page", which is not the text that was hashed above. The record
  // must have been brought along for the status to be "synced".
  const [renamed, text] = [`${LIBRARY}/components/organisms/Page`, await project.text('specs/page.spec.yaml')];
  expect(summarizeConformance('Page', await project.json(`${renamed}/.corvalen.json`), text).status).toBe('synced');
});

test('whatever else lies in its folder is found by those who import it, and other exports stay', async () => {
  const card = `${LIBRARY}/components/Card/Card.tsx`;
  const exported = "export * from './components/Card/Card';\n";
  const project = await freshProject({
    ...START,
    [`${SIDE}/Drawer.types.ts`]: "export type DrawerSize = 'sm';\n",
    [card]: `import { Drawer } from '../atoms/Drawer/Drawer';
import type { DrawerSize } from '../atoms/Drawer/Drawer.types';
export const Card = ({ size }: { size: DrawerSize }) => <Drawer title={size} />;
`,
    [`${LIBRARY}/index.ts`]: `${exported}import { Drawer } from './components/atoms/Drawer';\nexport const all = { Drawer };\n`,
  });
  await renameComponent(project.root, { folder: 'atoms/Drawer', to: 'SideDrawer' });
  // The first import stays, because the former place still has a Drawer module. "Drawer.types"
  // isn't handed on, so that import goes to the new folder, with an alias that leaves the rest of
  // the file alone.
  expect(await project.text(card)).toBe(`import { Drawer } from '../atoms/Drawer/Drawer';
import type { SideDrawerSize as DrawerSize } from '../atoms/SideDrawer/SideDrawer.types';
export const Card = ({ size }: { size: DrawerSize }) => <Drawer title={size} />;
`);
  // The import is aliased to Drawer, so the object all keeps its key for those who use it.
  expect(await project.text(`${LIBRARY}/index.ts`)).toBe(
    `${exported}import { SideDrawer as Drawer } from './components/atoms/SideDrawer';\nexport const all = { Drawer };\n`,
  );
});

// In the first case "Drawer.tsx" would become a second "SideDrawer.tsx". In the second the
// exported Drawer would be declared beside a constant that has the new name already.
test.each([
  ['a file', 'SideDrawer.tsx', 'export const Other = 1;\n'],
  ['something', 'Parts.tsx', 'const SideDrawer = 1;\nexport const Drawer = SideDrawer;\n'],
])('no component gets a name by which it has %s already', async (_, file, text) => {
  const project = await freshProject({ ...START, [`${SIDE}/${file}`]: text });
  const before = await project.files();
  await expect(renameComponent(project.root, { folder: 'atoms/Drawer', to: 'SideDrawer' })).rejects.toThrow(
    'Choose another name.',
  );
  expect(await project.files()).toEqual(before);
});

test('a component whose files can’t be written under the new name is as it was', async () => {
  const project = await freshProject(START);
  // With 245 letters the spec's file name comes to 255 characters, while "A….stories.tsx" comes to
  // 257, more than the 255 that common file systems allow. The failure thus comes after the folder
  // has moved, and the move and the copied spec have to be undone.
  const before = await project.files();
  // Its folder may be called so, but its stories have more letters than a disk takes.
  const renaming = renameComponent(project.root, { folder: 'atoms/Drawer', to: 'A'.repeat(245) });
  await expect(renaming).rejects.toThrow();
  expect(await project.files()).toEqual(before);
});

test('a component that is a package keeps its name, by which others import it', async () => {
  const project = await freshProject({ ...START, [`${SIDE}/package.json`]: { name: '@acme/drawer' } });
  await expect(renameComponent(project.root, { folder: 'atoms/Drawer', to: 'SideDrawer' })).rejects.toThrow('package');
  expect(await project.text(`${SIDE}/Drawer.tsx`)).toBe(START[`${SIDE}/Drawer.tsx`]);
});

// The second case differs from the present name in its first letter alone. It is spelled "Drawer"
// again and then meets the component itself among those listed.
test.each([
  ['PageDrawer', 'atoms/Gone', 'atoms/Gone holds no component any more.'],
  ['drawer', 'atoms/Drawer', 'The library has a Drawer already. Choose another name.'],
  ['../Button', 'atoms/Drawer', 'Invalid component name'],
])('no component is renamed to %s in %s', async (to, folder, refusal) => {
  const project = await freshProject(START);
  await expect(renameComponent(project.root, { folder, to })).rejects.toThrow(refusal);
  expect(await project.text(`${SIDE}/Drawer.tsx`)).toBe(START[`${SIDE}/Drawer.tsx`]);
});
