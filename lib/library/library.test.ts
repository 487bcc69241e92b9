import { symlink, truncate, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { openCopy } from '../sync/copy.ts';
import { openLibrary } from './library.ts';

const LIBRARY = 'platforms/react/ds-lib';
const MANIFEST = { 'platforms/platforms.json': { active: 'react', platforms: ['react'] } };
const FLAT = { 'platforms/react/platform.yml': 'paths: { componentDir: "" }\n' };

async function open(files: Record<string, string | object>) {
  await freshHome();
  const project = await freshProject({ ...MANIFEST, ...files });
  const { files: units, specs } = await openLibrary(await openCopy(project.root), 'react');
  return { project, units, specs };
}

test.each([
  { kind: 'component', name: 'Button', folder: `${LIBRARY}/src/components/Button`, file: 'Button.tsx' },
  { kind: 'recipe', name: 'recipe:Checkout', folder: `${LIBRARY}/src/recipes/Checkout`, file: 'Checkout.tsx' },
  { kind: 'flat component', name: 'Button', folder: `${LIBRARY}/src/components`, file: 'Button.tsx', more: FLAT },
  { kind: 'library entry', name: 'library:.storybook', folder: LIBRARY, file: '.storybook/main.ts' },
  { kind: 'platform file', name: 'library:@platform.yml', folder: 'platforms/react', file: 'platform.yml' },
  { kind: 'project document', name: 'project:AGENTS.md', folder: '.', file: 'AGENTS.md' },
])('a $kind is read, mirrored and never led astray', async ({ name, folder, file, more = {} }) => {
  const { project, units } = await open({ [`${folder}/${file}`]: 'one: 1\n', ...more });
  expect(units.list()).toContain(name);
  expect(units.read(name)).toEqual({ [file]: 'one: 1\n' });
  const before = await project.files();
  for (const key of ['../x', '/x', '', `${file}/../../../x`, 'a//b', 'a\\b', '..x']) {
    const refused = units.write(name, { [file]: 'two: 2\n', [key]: 'x' });
    await expect(refused).rejects.toThrow(/^Refusing (component|library) file outside its (directory|unit): /);
  }
  expect([await project.files(), await project.text(`${folder}/${file}`)]).toEqual([before, 'one: 1\n']);
  await units.write(name, { [file]: 'two: 2\n' });
  expect(await project.text(`${folder}/${file}`)).toBe('two: 2\n');
  await units.remove(name);
  const stays = name.startsWith('library:') || name.startsWith('project:');
  expect((await project.files(folder)).includes(file)).toBe(stays);
});

test('a version says which files are gone, but nothing of subfolders from before they travelled', async () => {
  const button = `${LIBRARY}/src/components/Button`;
  const { project, units } = await open({
    [`${button}/Button.tsx`]: '',
    [`${button}/Button.css`]: '',
    [`${button}/icons/add.ts`]: '',
    [`${button}/icons/old/remove.ts`]: '',
    [`${button}/.DS_Store`]: 'finder',
  });
  await units.write('Button', { 'Button.tsx': '' });
  expect(await project.files(button)).toEqual(['.DS_Store', 'Button.tsx', 'icons/add.ts', 'icons/old/remove.ts']);
  await units.write('Button', { 'Button.tsx': '', 'icons/add.ts': '' });
  expect(await project.files(button)).toEqual(['.DS_Store', 'Button.tsx', 'icons/add.ts']);
  await units.remove('Button');
  expect(await project.files(button)).toEqual(['.DS_Store']);
});

test('in a folder that all components share, each has only the files that bear its name', async () => {
  const components = `${LIBRARY}/src/components`;
  const names = ['Button.css', 'Button.stories.tsx', 'Button.tsx', 'Card.tsx', 'deep/Button.tsx', 'utils.css'];
  const { project, units } = await open({
    ...FLAT,
    ...Object.fromEntries(names.map((file) => [`${components}/${file}`, file])),
  });
  expect(units.list().slice(0, 2)).toEqual(['Button', 'Card']);
  await units.write('Button', { 'Button.tsx': '', 'Button.css': '' });
  expect(await project.files(components)).toEqual(names.filter((file) => !file.includes('stories')));
  await expect(units.write('button', { 'button.tsx': '' })).rejects.toThrow('already has "Button"');
});

test('what is ignored, secret, linked or built belongs to no unit', async () => {
  const { project, units } = await open({
    '.gitignore': '*.log\n/platforms/react/ds-lib/private/\n',
    [`${LIBRARY}/src/components/Button/Button.tsx`]: '',
    [`${LIBRARY}/src/components/Button/.gitignore`]: '!keep.log\n',
    [`${LIBRARY}/src/components/Button/keep.log`]: '',
    [`${LIBRARY}/src/components/Button/drop.log`]: '',
    [`${LIBRARY}/src/components/Button/.npmrc`]: 'token',
    [`${LIBRARY}/src/components/Button/id_ed25519`]: '',
    [`${LIBRARY}/src/components/Button/server.key`]: '-----BEGIN PRIVATE KEY-----',
    [`${LIBRARY}/src/components/Button/public.pem`]: '-----BEGIN CERTIFICATE-----',
    [`${LIBRARY}/src/components/Button/Button.tsx.corvalen.tmp`]: '',
    [`${LIBRARY}/src/tokens/variables.css`]: '',
    [`${LIBRARY}/src/style.css`]: '',
    [`${LIBRARY}/private/notes.md`]: '',
    [`${LIBRARY}/node_modules/react/index.js`]: '',
    [`${LIBRARY}/.env.production`]: '',
    [`${LIBRARY}/.envrc`]: '',
    [`${LIBRARY}/notes.local`]: '',
    [`${LIBRARY}/large.csv`]: '',
    [`${LIBRARY}/limit.csv`]: '',
  });
  await truncate(project.at(`${LIBRARY}/large.csv`), 10 * 1024 * 1024 + 1);
  await writeFile(project.at(`${LIBRARY}/limit.csv`), 'x'.repeat(10 * 1024 * 1024));
  await writeFile(project.at(`${LIBRARY}/logo.png`), Buffer.from([0x89, 0x50, 0xff]));
  await symlink('/etc/hostname', project.at(`${LIBRARY}/linked.txt`));
  expect(units.list()).toEqual(['Button', 'library:.envrc', 'library:limit.csv', 'library:logo.png', 'library:src']);
  expect(Object.keys(units.read('Button'))).toEqual(['.gitignore', 'Button.tsx', 'keep.log', 'public.pem']);
  expect(Object.keys(units.read('library:src'))).toEqual(['src/style.css']);
});

test('a version lands nowhere outside the project, though a link leads there', async () => {
  const outside = await freshProject();
  const { project, units } = await open({ [`${LIBRARY}/src/components/Button/Button.tsx`]: 'button' });
  await symlink(outside.root, project.at(`${LIBRARY}/src/components/Button/icons`));
  const version = { 'Button.tsx': 'new', 'icons/add.svg': 'new' };
  await expect(units.write('Button', version)).rejects.toThrow('through a link. Corvalen changes nothing outside.');
  expect([await outside.files(), units.read('Button')]).toEqual([[], { 'Button.tsx': 'button' }]);
});

test('a unit of more than 100 MiB is data: nobody reads it, and it is named', async () => {
  const names = Array.from({ length: 11 }, (_, index) => `${LIBRARY}/data/${index}.json`);
  const { project, units } = await open(Object.fromEntries(names.map((name) => [name, ''])));
  await Promise.all(names.map((name) => truncate(project.at(name), 10 * 1024 * 1024)));
  expect(units.list()).toEqual(['library:data']);
  expect(() => units.look('library:data')).toThrow('library:data is not synced: it holds more than 5,000 files');
});

test('a library that lies among its components has no units of its own', async () => {
  const { units } = await open({
    'platforms/react/platform.yml': 'paths: { libraryRoot: packages/ui, componentsDir: . }\n',
    'packages/ui/Button/Button.tsx': '',
    'packages/ui/package.json': '{}',
  });
  expect(units.list()).toEqual(['Button']);
});

test('a spec is found however its file is spelled', async () => {
  const { project, specs } = await open({
    'specs/date-picker.spec.yaml': 'name: DatePicker\n',
    [`${LIBRARY}/src/components/DatePicker/DatePicker.tsx`]: '',
  });
  const found = await specs.look('DatePicker');
  await specs.write('DatePicker', 'name: New\n', { expected: found?.sha ?? null });
  expect(await specs.write('DatePicker', 'name: Newer\n', { expected: found?.sha ?? null })).toBe(null);
  expect([await project.files('specs'), await specs.read('DatePicker')]).toEqual([
    ['date-picker.spec.yaml'],
    'name: New\n',
  ]);
  await specs.remove('DatePicker');
  expect(await project.files('specs')).toEqual([]);
  await expect(specs.write('../x', '', { expected: null })).rejects.toThrow('Invalid component name: "../x"');
});
