/*
 * Pins down how component names turn into folders, file names, record paths and index texts, and
 * how files are read back into names. The layout helper builds the smallest conventions that a
 * case needs, and namesAmong runs a list of paths through componentsAmong and listedNames, so that
 * listings are tested without a disk. Most cases go in both directions: a name is rendered by a
 * pattern, then the rendered path must give the same listed name again. The test for further files
 * is the one that creates a project, since sizes and depth have to be real there.
 */
import { describe, expect, test } from 'vitest';
import { componentFileNames } from '../../common/components/component-file-names.ts';
import { namesMatch, renderNameTemplate } from '../../common/components/component-names.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import {
  buildIndexExport,
  canonicalComponentName,
  componentDirFor,
  matchComponentFile,
  recordIn,
} from './component-paths.ts';
import { collectExtraComponentFiles } from './extra-component-files.ts';
import { componentsAmong, flatComponentFiles, listedNames } from './library-components.ts';

/**
 * With componentDir undefined no folder pattern is declared, and componentDirName falls back to
 * the component's name as it stands.
 */
const layout = (componentDir: string | undefined, output = {}) => ({ paths: { componentDir }, output });
const namesAmong = (conventions: PlatformConventions, ...paths: string[]) =>
  listedNames(componentsAmong(conventions, paths));

test.each([
  ['DatePicker', 'DatePicker datePicker date-picker date_picker'],
  ['date-picker', 'DatePicker datePicker date-picker date_picker'],
  ['date picker', 'DatePicker datePicker date-picker date_picker'],
  ['datePicker', 'datePicker datePicker date-picker date_picker'],
  ['IOButton', 'IOButton iOButton io-button io_button'],
  ['Card_Header', 'Card_Header card_Header card-header card_header'],
])('%s is rendered as %s', (name, expected) => {
  expect(renderNameTemplate('{ComponentName} {componentName} {component-name} {component_name}', name)).toBe(expected);
});

test('spellings of one name match', () => {
  expect(namesMatch('IOButton', 'io-button') && namesMatch('DatePicker', 'date_picker')).toBe(true);
  // A digit counts as part of the name, so "IoButton2" is another component and not a spelling of
  // "io-button".
  expect(namesMatch('IoButton2', 'io-button')).toBe(false);
});

test.each([
  ['Button.tsx', 'source Button'],
  ['Button.stories.tsx', 'story Button'],
  ['Button.test.tsx', 'test Button'],
  ['Button.module.css', undefined],
  ['use-theme.ts', undefined],
])('%s is %s', (name, expected) => {
  // The test pattern has to be given here: its usual value has no name token, and expressionFor
  // turns such a pattern into an expression that fits nothing. "Button.module.css" does fit the
  // usual style pattern, with "Button.module" as its name, which isSafeComponentName then refuses.
  const match = matchComponentFile(layout(undefined, { testPattern: '{ComponentName}.test.tsx' }), name);
  expect(match ? `${match.role} ${match.name}` : undefined).toBe(expected);
});

describe('where folders are named in lower case', () => {
  const kebab = layout('{component-name}', { filePattern: '{ComponentName}.tsx', stylePattern: '{ComponentName}.css' });

  test.each([
    ['Button', 'button', 'Button'],
    ['button', 'button', 'Button'],
    ['datePicker', 'date-picker', 'DatePicker'],
  ])('%s lies in %s as %s.tsx, and reads back under the listed name', (name, listed, base) => {
    expect(canonicalComponentName(kebab, name)).toBe(listed);
    // The code's spelling is built again from the listed one: "date-picker" gives
    // "DatePicker.tsx".
    expect(componentFileNames(kebab, listed)).toMatchObject({ source: `${base}.tsx`, style: `${base}.css` });
    // The folder decides the listed name, not the source in it, or "DatePicker.tsx" would be
    // listed as "DatePicker".
    expect(namesAmong(kebab, `${listed}/${base}.tsx`)).toEqual([listed]);
    expect(componentDirFor(kebab, '/c', name)).toBe(`/c/${listed}`);
  });

  test('snake case too', () => {
    const snake = layout('{component_name}', { filePattern: '{ComponentName}.vue' });
    expect(componentFileNames(snake, canonicalComponentName(snake, 'DatePicker')).source).toBe('DatePicker.vue');
  });
});

test('a nested layout lists the components of every folder, and no parts of them', () => {
  // Header and Body lie alike in Card, but Header has a story of its own and is listed, while Body
  // counts as a part. Ordered is told by its file, as its folder "list" is named otherwise.
  const names = namesAmong(
    {},
    ...['DatePicker/date-picker.tsx', 'IOButton/IoButton.tsx', 'hooks/useTheme.tsx', 'hooks/index.ts', 'Toast.tsx'],
    ...['.Hidden/.Hidden.tsx', 'Card/Card.tsx', 'Card/Header/Header.tsx', 'Card/Header/Header.stories.tsx'],
    ...['Card/Body/Body.tsx', 'Card/icons/icons.stories.tsx', 'forms/inputs/Field/Field.tsx'],
    ...['forms/inputs/Field/stories/Field.stories.tsx', 'forms/inputs/shared/shared.tsx'],
    ...['forms/list/Ordered.tsx', 'forms/list/Ordered.stories.tsx'],
  );
  expect(names).toEqual(['Card', 'DatePicker', 'Field', 'Header', 'IOButton', 'Ordered']);
  const inSource = layout(undefined, { filePattern: 'src/{ComponentName}.tsx' });
  expect(namesAmong(inSource, 'Card/src/Card.tsx', 'Other/lib/Other.tsx')).toEqual(['Card']);
});

test('a flat layout tells the files of one component from all others', () => {
  const flat = layout('', { filePattern: '{component-name}.tsx', stylePattern: '{component-name}.css' });
  // "date-picker-day.tsx" begins with another component's name and must still stand alone.
  // "index.tsx" fits the source pattern but is no component.
  const files = ['date-picker.tsx', 'date-picker.css', 'date-picker-day.tsx', 'index.tsx', 'tokens.ts'];
  expect(namesAmong(flat, ...files)).toEqual(['date-picker', 'date-picker-day']);
  expect(flatComponentFiles(flat, files, 'DatePicker')).toEqual(files.slice(0, 2));
  expect(recordIn(flat, '/c', 'DatePicker')).toBe('/c/.corvalen/date-picker.json');
});

test.each(['..', '../x', 'a\\b', ' ', ''])('%j names no folder', (name) => {
  // The name is checked before the layout is looked at, so a flat layout refuses it too, although
  // no folder is named after it there.
  expect(() => componentDirFor(layout(''), '/c', name)).toThrow(`Invalid component name: ${JSON.stringify(name)}`);
});

test('a folder pattern stays in the components folder', () => {
  expect(() => componentDirFor(layout('../{ComponentName}'), '/c', 'A')).toThrow(
    'Component directory escapes the components dir: "A"',
  );
  // The pattern is joined to the base, not resolved against it, which would have given "/etc/A".
  expect(componentDirFor(layout('/etc/{ComponentName}'), '/c', 'A')).toBe('/c/etc/A');
});

test.each([
  [{ framework: 'vue' }, 'Button.vue', "export { default as Button } from './Button.vue';\n"],
  [{ framework: 'lit' }, 'Button.ts', "export { Button } from './Button';\n"],
  [{}, 'Button.tsx', "export * from './Button';\n"],
  [{ indexExportTemplate: '{ComponentName} {componentFile} {baseNoExt}' }, 'B.x.ts', 'Button B.x.ts B.x'],
  [{ output: { indexExport: false } }, 'Button.tsx', null],
])('the own index of %j', (conventions, source, expected) => {
  // The case is spread last, so its own output replaces the one that asks for an index; the last
  // case gets null that way. In "B.x.ts" just the last extension goes, which leaves "B.x".
  expect(buildIndexExport({ output: { indexExport: true }, ...conventions }, 'Button', source)).toBe(expected);
});

test('further files of a component come in order and within limits', async () => {
  // Numbers from 10 to 49 have two digits each, so that sorting them as text keeps their order.
  const small = Object.fromEntries(Array.from({ length: 40 }, (_, index) => [`many/${index + 10}.ts`, '']));
  const project = await freshProject({
    'Button.tsx': '',
    'a/b/c/three.ts': 'x',
    'a/b/c/d/four.ts': '',
    'fits.json': ' '.repeat(102_400),
    'large.json': ' '.repeat(102_401),
    'image.png': '',
    '.corvalen.json': '{}',
    'node_modules/x.ts': '',
    ...small,
  });
  const paths = (await collectExtraComponentFiles(project.root, ['Button.tsx', ''])).map(({ path }) => path);
  // "a/b/c/d/four.ts" would come before "fits.json" if it were taken, so its absence shows the
  // limit on depth. The two JSON files differ by one byte, on either side of the limit on size.
  expect(paths.slice(0, 3)).toEqual(['a/b/c/three.ts', 'fits.json', 'many/10.ts']);
  expect(paths).toHaveLength(30);
});
