/*
 * Checks the pure functions that decide how a library is packaged: its profile, its manifest, its
 * barrel and its global name. Nothing here touches a folder, as each case passes plain values and
 * compares the result. Many rows hold input that a person may have typed, such as wrong types or
 * odd names.
 */
import { expect, test } from 'vitest';
import {
  barrelSource,
  globalNameFor,
  isSupersededComponentBarrel,
  libraryManifest,
  stylesheetOnlyComponent,
} from './library-package.ts';
import { packagingProfileFor } from './packaging-profile.ts';

// Values of the wrong type are passed over: the 1 is dropped from the peers, and "no" doesn't
// switch side effects off. "constructor" is a key that every plain object inherits, so a careless
// lookup would find a function instead of no profile.
test.each([
  ['vue', { framework: 'React' }, { framework: 'react', peers: ['react', 'react-dom'] }],
  ['react', { framework: 'react', distribution: { profile: 'vue' } }, { framework: 'vue', declarations: 'vue-tsc' }],
  ['x', { framework: 'solid' }, { framework: 'solid', peers: [], vitePlugin: null }],
  ['constructor', {}, { framework: 'constructor', peers: [] }],
  [
    'lit',
    { distribution: { peers: [1, 'preact'], sideEffects: 'no', declarations: 'none' } },
    { peers: ['preact'], sideEffectfulModules: true, declarations: 'none' },
  ],
])('the platform %s with %j is packaged so', (id, conventions, expected) => {
  expect(packagingProfileFor(id, conventions)).toMatchObject(expected);
});

test("a framework range that only the library's own tools had becomes a peer as well", () => {
  const manifest = { private: true, devDependencies: { react: '^19.0.0', vite: '^7.0.0' } };
  const result = libraryManifest(manifest, { version: '1.2.3', packageName: '@acme/ui' });
  expect(result).toMatchObject({
    name: '@acme/ui',
    version: '1.2.3',
    peerDependencies: { react: '^19.0.0' },
    devDependencies: manifest.devDependencies,
  });
  // Without a framework there is no empty `peerDependencies` either.
  expect(libraryManifest({ dependencies: { a: '1' } }, { version: '1.0.0' })).not.toHaveProperty('peerDependencies');
});

// Only "^19.1.1" is widened to take in React 18.
test.each([
  ['^19.1.1', '^18.0.0 || ^19.0.0'],
  // Somebody's own choice, though it is as narrow.
  ['^19.0.0', '^19.0.0'],
  ['^17.0.0 || ^18.0.0', '^17.0.0 || ^18.0.0'],
])('a library with React %s takes %s', (range, expected) => {
  // The `date-fns` range shows that peers other than React's stay as they are.
  const peers = { react: range, 'react-dom': range, 'date-fns': '^4.0.0' };
  expect(libraryManifest({ peerDependencies: peers }, { version: '1.0.0' }).peerDependencies).toEqual({
    react: expected,
    'react-dom': expected,
    'date-fns': '^4.0.0',
  });
});

test('the barrel exports modules, loads lone stylesheets and leaves out what no module path can be', () => {
  const entry = (name: string, stylesheets?: string[]) => ({ name, importPath: `./components/${name}`, stylesheets });
  const head = '// The public surface of this design system.\n';
  // The two names that can't be module paths are gone, and "Button" sorts before "card" because
  // capitals come first.
  expect(barrelSource([entry('card'), entry('..'), entry('Button'), entry('recipe:Home')])).toBe(
    `${head}export * from './components/Button';\nexport * from './components/card';\n`,
  );
  // With nothing to export, "export {};" still makes the file a module.
  expect(barrelSource([entry('Card', ['Card.css'])])).toBe(`${head}import './components/Card/Card.css';\nexport {};\n`);
  expect(barrelSource([])).toBe(`${head}export {};\n`);
});

// Null means that there is nothing to load alone: the component has a module of its own or no
// stylesheet. Stories, tests and type declarations don't count as modules.
test.each<[files: string[], stylesheets: string[] | null]>([
  [
    ['Card.stories.ts', 'b.scss', 'Card.css'],
    ['Card.css', 'b.scss'],
  ],
  [['types.d.ts', 'Card.test.tsx', 'Card.scss'], ['Card.scss']],
  [['Card.css', 'Card.tsx'], null],
  [['Card.css', 'Card.svelte'], null],
  [['readme.md'], null],
])('of a component with %j the package loads %j alone', (files, stylesheets) => {
  expect(stylesheetOnlyComponent(files)).toEqual(stylesheets);
});

test('only barrels that Corvalen has written are renewed', () => {
  const lines = ["export { Button } from './Button';", "export type { ButtonProps } from './Button';"];
  // Either order of the two lines and Windows line endings are still recognised.
  for (const own of [lines, lines.toReversed()]) {
    expect(isSupersededComponentBarrel(`\n${own.join('\r\n')}\n`, 'Button')).toBe(true);
  }
  // One more export is somebody's own work, and renewing the file would lose it.
  expect(isSupersededComponentBarrel([...lines, "export * from './icons';"].join('\n'), 'Button')).toBe(false);
  expect(isSupersededComponentBarrel(lines.join('\n'), 'Card')).toBe(false);
});

// An identifier can't begin with a digit, hence the "DS" before "3dKit".
test.each([
  ['@acme/design-system', 'acmeDesignSystem'],
  ['3d-kit', 'DS3dKit'],
  ['ui_', 'ui'],
  ['', 'DS'],
])('the package %j has the global name %s', (name, expected) => {
  expect(globalNameFor(name)).toBe(expected);
});
