/*
 * Runs renamedFile on one small file at a time, as if the component Drawer became SideDrawer, and
 * compares the whole text that comes back. The rows differ mainly in the kind of file, because the
 * path decides how a text is treated: modules are parsed, single-file components and documentation
 * have only their scripts or imports parsed, and stylesheets only have their ways to files
 * followed. Each expected text shows both what changes and what has to stay, so a rename that
 * reaches too far fails as well as one that stops short.
 */
import { expect, test } from 'vitest';
import { renamedFile } from './renamed-files.ts';

// A row holds its title, the path within the component's folder, the text before and the text
// after. The path also settles which imports are the component's own: from parts/DrawerBody.ts,
// "../../Drawer" resolves to "../Drawer", the component's own folder, and follows, while
// "../../DrawerItem" resolves to "../DrawerItem", a neighbour, and stays. In the Vue and MDX rows
// the import takes the new name but keeps the old one as its alias, as in "sideDrawerSizes as
// drawerSizes", because the markup below goes on using it.
test.each([
  [
    'what a module takes from elsewhere keeps its names, and so do properties',
    'Drawer.tsx',
    `import { Drawer as Base, type DrawerProps as BaseProps } from 'vaul';
import MuiDrawer from '@mui/material/Drawer';
import { DrawerHeader } from '../DrawerHeader';
import * as DrawerParts from './parts';
import styles from './Drawer.module.css';
import { drawerSizes } from './Drawer.types';
export interface DrawerProps extends BaseProps { drawerWidth: number }
enum DrawerSide { Drawer }
const DrawerRoot = ({ drawerWidth }: DrawerProps) => <DrawerParts.DrawerBody className={styles.Drawer} drawerWidth={drawerWidth} />;
DrawerRoot.displayName = 'Drawer';
export const Drawer = Object.assign(DrawerRoot, { drawerSizes, DrawerHeader, side: DrawerSide.Drawer });
export { DrawerHeader };
export const Later = lazy(() => import('./DrawerFoot').then((all) => ({ default: all.DrawerFoot })));
`,
    `import { Drawer as Base, type DrawerProps as BaseProps } from 'vaul';
import MuiDrawer from '@mui/material/Drawer';
import { DrawerHeader } from '../DrawerHeader';
import * as SideDrawerParts from './parts';
import styles from './SideDrawer.module.css';
import { sideDrawerSizes } from './SideDrawer.types';
export interface SideDrawerProps extends BaseProps { drawerWidth: number }
enum SideDrawerSide { Drawer }
const SideDrawerRoot = ({ drawerWidth }: SideDrawerProps) => <SideDrawerParts.SideDrawerBody className={styles.Drawer} drawerWidth={drawerWidth} />;
SideDrawerRoot.displayName = 'SideDrawer';
export const SideDrawer = Object.assign(SideDrawerRoot, { drawerSizes: sideDrawerSizes, DrawerHeader, side: SideDrawerSide.Drawer });
export { DrawerHeader as SideDrawerHeader };
export const Later = lazy(() => import('./SideDrawerFoot').then((all) => ({ default: all.SideDrawerFoot })));
`,
  ],
  [
    'a part in a folder of its own finds the others',
    'parts/DrawerBody.ts',
    "import type { DrawerProps } from '../Drawer';\nimport { Drawer } from '../../Drawer';\nimport type { DrawerItem } from '../../DrawerItem';\n",
    "import type { SideDrawerProps } from '../SideDrawer';\nimport { SideDrawer } from '../../SideDrawer';\nimport type { DrawerItem } from '../../DrawerItem';\n",
  ],
  [
    'stories keep their names, but not their title',
    'Drawer.stories.tsx',
    "import { Drawer } from '.';\nexport default { title: 'Nav/Drawer', component: Drawer } satisfies Meta<typeof Drawer>;\nexport const DrawerOpen = {};\n",
    "import { SideDrawer } from '.';\nexport default { title: 'Nav/SideDrawer', component: SideDrawer } satisfies Meta<typeof SideDrawer>;\nexport const DrawerOpen = {};\n",
  ],
  [
    'a template goes on with the names that it knows',
    'Drawer.vue',
    '<script setup lang="ts">\nimport DrawerBody from \'./DrawerBody.vue\';\nimport { drawerSizes } from \'./Drawer.types\';\n</script>\n<template><DrawerBody :class="drawerSizes.sm" /></template>\n',
    '<script setup lang="ts">\nimport DrawerBody from \'./SideDrawerBody.vue\';\nimport { sideDrawerSizes as drawerSizes } from \'./SideDrawer.types\';\n</script>\n<template><DrawerBody :class="drawerSizes.sm" /></template>\n',
  ],
  [
    'documentation finds the stories',
    'Drawer.mdx',
    "import * as DrawerStories from './Drawer.stories';\nimport { Drawer } from './Drawer';\n\n<Meta of={DrawerStories} />\n# Drawer\n<Drawer />\n",
    "import * as DrawerStories from './SideDrawer.stories';\nimport { SideDrawer as Drawer } from './SideDrawer';\n\n<Meta of={DrawerStories} />\n# Drawer\n<Drawer />\n",
  ],
  [
    'a stylesheet keeps its classes, and finds its pictures',
    'Drawer.css',
    "@import '../Drawer.css';\n.Drawer { background: url(Drawer.svg), url('./drawer.png'), url(../Drawer.svg); }\n",
    "@import '../Drawer.css';\n.Drawer { background: url(SideDrawer.svg), url('./side-drawer.png'), url(../Drawer.svg); }\n",
  ],
  [
    'Angular finds its template, and the template its members',
    'drawer.component.ts',
    "@Component({ selector: 'app-drawer', templateUrl: 'drawer.component.html', styleUrls: ['./drawer.component.css'] })\nexport class DrawerComponent { @Input() drawerWidth = 1; }\n",
    "@Component({ selector: 'app-drawer', templateUrl: 'side-drawer.component.html', styleUrls: ['./side-drawer.component.css'] })\nexport class SideDrawerComponent { @Input() drawerWidth = 1; }\n",
  ],
])('of a renamed component, %s', (_, path, text, expected) => {
  // The title serves only the name of the test. Both component names are given in Pascal case, and
  // the other spellings are derived from them: "./drawer.png" becomes "./side-drawer.png", and
  // drawerSizes becomes sideDrawerSizes. The comparison is exact, so changed spacing or quotes
  // would fail too.
  expect(renamedFile(path, text, 'Drawer', 'SideDrawer')).toBe(expected);
});
