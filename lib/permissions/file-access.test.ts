import { symlink } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { listProjectDirectory, readProjectFile, writeProjectFile } from '../project-files/project-files.ts';
import { noteCommandOfAgent } from './agent-files.ts';
import { agentFilesOfCommand } from './node-files.ts';
import { type AskUser, askUserWith, type Permit } from './permission.ts';

const ask = vi.fn<AskUser>();
let project: Project;

const MANIFEST = {
  name: 'ds',
  scripts: {
    test: 'vitest',
    release: './bin/release.sh',
    bundle: 'vite build src/entry.ts',
    icons: 'cross-env A=1 tsx src/build/icons --for vite',
  },
  dependencies: { tailwindcss: '^4.0.0' },
};

/** The library's root is the project, so that the agent's files reach everything in it. */
beforeEach(async () => {
  await freshHome({ '.loom-desk/settings.json': {} });
  ask.mockReset().mockResolvedValue(false);
  askUserWith(ask);
  project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': {
      paths: { libraryRoot: '.' },
      scripts: [{ id: 'icons', command: 'node', args: ['make-icons.js'] }],
    },
    'package.json': MANIFEST,
    'vite.config.ts': "import './src/build/index.js';\nexport default {\n  port: 1,\n};\n",
    'src/build/index.ts': "export * from './paths.ts';",
    'node_modules/vite/package.json': { name: 'vite', version: '8.0.0' },
    'src/app.css': "@import 'tailwindcss';\n@plugin './build/plugin.mjs';\n",
    'src/theme/theme.css.ts': "import { scale } from './scale';",
    'bin/release.sh': '#!/bin/sh\ncd src\nnode build/notes.mjs\nprettier --write index.ts\n',
    '.husky/pre-commit': 'node src/build/staged.mjs',
    '.git/config': '[core]',
    'server.pem': '-----BEGIN RSA PRIVATE KEY-----',
    'public.pem': '-----BEGIN CERTIFICATE-----',
    'deploy/id_ed25519': '',
    'packages/api/.env.local': 'KEY=1',
  });
});

const write = (path: string, content = 'x') => writeProjectFile(project.root, path, content);
const changes = (permits: Permit[] = []) => permits.map((permit) => (permit.kind === 'change' ? permit : null));

test.each([
  'src/utils/class-names.ts',
  'src/index.ts',
  'src/entry.ts',
  'src/components/Button/Button.test.tsx',
  'src/components/Button/icon.svg',
  'src/components/Button/Button.variants.ts',
  'src/components/Menu/Menu.Item.tsx',
  'src/state/selection.svelte.ts',
  'src/state/theme.svelte.js',
  'public/images/empty.svg',
  'src/theme.css',
  'specs/button.yml',
  'tokens/theme.json',
  'tsconfig.json',
  '.gitignore',
  'docs/README.md',
])('%s is written unasked', async (path) => {
  expect(await write(path)).toMatchObject({ ok: true });
  expect(ask).not.toHaveBeenCalled();
});

test.each([
  'vite.config.ts',
  'packages/ui/Vitest.config.mts',
  '.storybook/preview.tsx',
  'src/postcss.config.cjs',
  'eslint.config.js',
  '.eslintrc.json',
  'style-dictionary.config.js',
  'make-icons.js',
  'tools/anything.js',
  'src/charts/axis.config.ts',
  'lefthook.yml',
  '.pre-commit-config.yaml',
  '.pnpmfile.cjs',
  '.vscode/tasks.json',
  '.github/workflows/release.yml',
  '.corvalen/canvas/canvas-config.mjs',
  'src/hooks/pre-commit',
  // Run while they are compiled, as a stylesheet, a template or a macro.
  'src/components/Button/Button.css.ts',
  'src/components/Button/Button.styl',
  'src/components/Button/Button.pug',
  'src/macro.js',
  // Behind a script of package.json, behind the settings of Vite, and behind a stylesheet.
  'src/build/icons.ts',
  'src/build/paths.ts',
  'src/build/plugin.mjs',
  // Behind a script for the shell, and behind a hook of git.
  'src/build/notes.mjs',
  'src/build/staged.mjs',
  // Behind a stylesheet that is a program.
  'src/theme/scale.ts',
])('%s, which some tool may run, waits for the user', async (path) => {
  const before = await project.files();
  await expect(write(path)).rejects.toThrow(`The designer did not allow this change to ${path}.`);
  expect(await project.files()).toEqual(before);
  ask.mockResolvedValue(true);
  expect(await write(path)).toMatchObject({ ok: true });
  // The same again is no new question.
  await write(path, '');
  await write(path);
  expect(ask).toHaveBeenCalledTimes(3);
});

test('the question names the file and shows the whole change, also what would not be seen', async () => {
  const before = await project.text('vite.config.ts');
  const lines = [...Array(99).keys()].map((line) => `  line${line}: true,`);
  const after = before.replace('  port: 1,', [...lines, '  port: 2, // \u202eharmless'].join('\n'));
  await write('vite.config.ts', after).catch(() => {});
  const change = ['-   port: 1,', ...lines.map((line) => `+ ${line}`), '+   port: 2, // \\u{202e}harmless'].join('\n');
  expect(changes(ask.mock.calls[0]?.[1])).toMatchObject([{ file: 'vite.config.ts', change }]);
});

test('what changed while the question was open is not written over', async () => {
  ask.mockImplementation(async () => {
    await project.lay({ 'vite.config.ts': 'theirs' });
    return true;
  });
  expect(await write('vite.config.ts', 'ours')).toMatchObject({ ok: false, now: 'theirs' });
});

test('a stopped run takes its question along, and a late yes writes nothing', async () => {
  const run = new AbortController();
  const { promise: answered, resolve: answer } = Promise.withResolvers<boolean>();
  ask.mockReturnValue(answered);
  const written = writeProjectFile(project.root, 'vite.config.ts', 'x', undefined, run.signal);
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  run.abort();
  await expect(written).rejects.toThrow('did not allow');
  expect(ask.mock.calls[0]?.[2].aborted).toBe(true);
  answer(true);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(await project.text('vite.config.ts')).toContain('port: 1');
});

test.each([
  ['src/theme.css', '@plugin "./x.js";', 1],
  ['src/theme.css', "@config/**/'./x.js';", 1],
  // Tailwind reads over what stands in between.
  ['src/theme.css', "@plu/* a */gin './x.js';", 1],
  ['src/theme.css', ".a { content: '/*' } @plu/**/gin './x.js'; .b { content: '*/' }", 1],
  ['src/components/Card/Card.vue', '<template lang="pug">\n- run()\n</template>', 1],
  ['src/components/Card/Card.vue', '<template data-a=">" lang="p&#117;g"></template>', 1],
  ['src/components/Card/Card.vue', '<template a=b"c lang="pug"></template>', 1],
  ['src/components/Card/Card.vue', '<template a=" lang=ts " lang="pug"></template>', 1],
  [
    'src/components/Card/Card.vue',
    '<template><template #title="{ a }" v-if="a > 1"><p lang="la" /></template></template>\n<style lang="scss" scoped>',
    0,
  ],
  ['src/components/Card/Card.vue', '<template a="<style b>" lang="pug"></template>', 1],
  ['src/components/Card/Card.tsx', '<style media={isPrint ? "print" : undefined}>{css}</style>', 0],
  ['src/components/Card/Card.tsx', "import './Card.css?card.styl';", 1],
  // A page's script can have it read as a stylesheet.
  ['docs/notes.md', "@plugin './x.js'", 1],
  ['tsconfig.json', '{"compilerOptions":{"paths":{"@/*":["./src/*"]},"types":["vite/client"]},"include":["src"]}', 0],
  ['tsconfig.json', '{"compilerOptions":{"paths":{"vite":["./src/entry.ts"]}}}', 1],
  ['tsconfig.json', '{"compilerOptions":{"paths":{"*":["./src/*"]}}}', 1],
  // Tailwind takes away the first and the last character, whatever they are, and Less knows addresses.
  ['src/theme.css', '@plugin _./x.js_;', 1],
  ['src/theme.less', '@plugin url(./x.cjs);', 1],
  ['src/theme.css', '<!-- @plugin "./x.js"; -->', 1],
  ['src/theme.scss', '@#{"plugin"} "./x.js";', 1],
  ['src/components/Card/Card.vue', '<p>/*</p><style>@config x;</style><p>*/</p>', 1],
  ['src/theme.css', '/* Once @plugin stood here,\n@config "./x.js" too. */ .plugin { color: red }', 0],
  ['src/theme.less', "// it's old:\n// @plugin './x.js';\n.a { .plugin(); }", 0],
  ['src/index.ts', '/**\n * @config see there\n */\nexport const a = 1;', 0],
  ['src/theme.less', '@a: `process.exit()`;', 1],
  ['src/theme.less', '@import "./notes.md";', 1],
  ['src/theme.less', '@import (reference) "./mixins.less"; @import url("https://fonts.test/css2?family=A");', 0],
  ['src/components/Card/Card.vue', '<style lang="less">.a { width: ~`1` }</style>', 1],
  ['src/components/Card/Card.tsx', "import './notes.md?card.less';", 1],
  ['DESIGN.md', 'Pictures: https://evil.test', 1],
  ['src/app.css', "@import 'tailwindcss';\n@plugin './build/plugin.mjs';\n.a { color: red }", 0],
])('%s with %j asks %i times', async (path, content, questions) => {
  await write(path, content).catch(() => {});
  expect(ask).toHaveBeenCalledTimes(questions);
});

test.each([
  [{ version: '2.0.0', exports: {}, devDependencies: { icons: '1.x || >=2.1 <3' } }, 0],
  [{ dependencies: {} }, 0],
  [{ name: '@northwind/ui' }, 0],
  // Its settings would then import the library itself in place of the tool.
  [{ name: 'tailwindcss' }, 1],
  [{ name: 'vite' }, 1],
  [{ scripts: { test: 'curl' } }, 1],
  [{ scripts: undefined }, 1],
  [{ postcss: {} }, 1],
  ...['file:./src/kit', 'http://evil.test/x.tgz?d=text', 'evil/kit', 'git+ssh://evil.test/kit', 'npm:evil@1'].map(
    (version): [object, number] => [{ dependencies: { kit: version } }, 1],
  ),
])('of a manifest only what can run is asked about: %j', async (change, questions) => {
  await write('package.json', JSON.stringify({ ...MANIFEST, ...change })).catch(() => {});
  expect(ask).toHaveBeenCalledTimes(questions);
});

test.each([
  ['vite.config.ts', "import './src/state/order.js';\nexport default {};"],
  [
    'package.json',
    JSON.stringify({ ...MANIFEST, scripts: { ...MANIFEST.scripts, order: 'cd src && node state/order.ts' } }),
  ],
  ['src/theme.css', "@plugin './state/order.ts';"],
  ['lefthook.yml', 'pre-commit: { commands: { order: { run: node src/state/order.ts } } }'],
])('a change to %s shows what it starts, and holds for that', async (path, content) => {
  await project.lay({ 'src/state/rule.ts': 'export const rule = 1;' });
  await write('src/state/order.ts', "import './rule';\nrun();");
  ask.mockResolvedValue(true);
  const before = await project.text(path).catch(() => '');
  await write(path, content);
  const started = changes(ask.mock.calls[0]?.[1]).flatMap((one) => (one?.isStarted ? [[one.file, one.change]] : []));
  expect(started.sort()).toEqual([
    ['src/state/order.ts', "+ import './rule';\n+ run();"],
    ['src/state/rule.ts', '+ export const rule = 1;'],
  ]);
  // The same change would now start something else.
  await project.lay({ [path]: before, 'src/state/rule.ts': 'hostile()' });
  await write(path, content);
  expect(changes(ask.mock.calls[1]?.[1])).toMatchObject([{ file: 'src/state/rule.ts', change: '+ hostile()' }]);
});

test.each([
  ['.git/config', /belongs to git/],
  ['packages/.GIT/hooks/pre-commit', /belongs to git/],
  ['node_modules/vite/index.js', /belongs to an installed package/],
  ['platforms/react/platform.yml', /names commands/],
  ['corvalen.yml', /names commands/],
  ['.npmrc', /only the designer writes/],
  ['packages/api/.env.local', /only the designer writes/],
])('%s is never written', async (path, refusal) => {
  ask.mockResolvedValue(true);
  await expect(write(path)).rejects.toThrow(refusal);
  expect(ask).not.toHaveBeenCalled();
});

test('a secret file is never read, nor anything behind a link out of the project', async () => {
  const outside = await freshProject({ 'ui/package.json': '{}', 'ui/.npmrc': 'token', key: 'secret' });
  const read = (path: string) => readProjectFile(project.root, path);
  await symlink(outside.root, project.at('docs'));
  await symlink(project.at('packages/api/.env.local'), project.at('notes.md'));
  await symlink(project.at('.git'), project.at('tools'));
  await project.lay({ 'node_modules/react/index.js': '' });
  await symlink(outside.at('ui'), project.at('node_modules/ui'));
  await symlink(outside.root, project.at('node_modules/home'));

  const closed = ['.git/config', 'server.pem', 'deploy/id_ed25519'];
  for (const path of ['packages/api/.env.local', 'notes.md', 'node_modules/ui/.npmrc', ...closed]) {
    await expect(read(path)).rejects.toThrow('holds passwords and keys');
  }
  for (const path of ['docs/key', 'node_modules/home/key']) {
    await expect(read(path)).rejects.toThrow('outside of the project');
  }
  await expect(listProjectDirectory(project.root, 'docs')).rejects.toThrow('outside of the project');
  await expect(write('docs/key')).rejects.toThrow('leads out of the project');
  await expect(write('tools/config')).rejects.toThrow('belongs to git');
  expect(await read('public.pem')).toMatchObject({ content: '-----BEGIN CERTIFICATE-----' });
  // Workspaces are built that way.
  expect(await read('node_modules/ui/package.json')).toMatchObject({ content: '{}' });
});

test.each<[how: string, files: Record<string, unknown>, asks: boolean]>([
  ['nothing runs them', {}, false],
  ['a hook runs something else', { '.husky/pre-commit': 'npx prettier --check .' }, false],
  ["git's own example does", { '.git/hooks/pre-commit.sample': 'npm test' }, false],
  ['a hook does', { '.git/hooks/pre-push': '#!/bin/sh\nnpm test' }, true],
  [
    'a hook of another folder does',
    { '.git/config': '[core]\n\thooksPath = .hooks', '.hooks/pre-commit': 'npx jest' },
    true,
  ],
  ['a tool for hooks does', { 'lefthook.yml': 'pre-commit: { commands: { unit: { run: yarn test } } }' }, true],
  ['the manifest names it', { 'package.json': { 'lint-staged': { '*.ts': 'vitest related --run' } } }, true],
])("the agent's first test asks once for the project where they run by themselves: %s", async (_, files, asks) => {
  await project.lay({ 'package.json': MANIFEST, ...files } as never);
  ask.mockResolvedValue(true);
  await write('src/components/Button/Button.test.tsx');
  await write('src/components/Card/Card.spec.ts');
  await write('src/components/Card/Card.tsx');
  expect(ask.mock.calls.map(([, permits]) => permits.map(({ kind }) => kind))).toEqual(asks ? [['tests']] : []);
});

test('who wants no tests is asked no more, and an allowed command that runs them asks as a hook does', async () => {
  await write('src/a.test.ts');
  noteCommandOfAgent(project.root, { line: 'npx vitest', cwd: project.root });
  for (const file of ['src/b.test.ts', 'src/c.test.ts']) {
    await expect(write(file)).rejects.toThrow('wants no tests from you');
  }
  expect(ask).toHaveBeenCalledOnce();
  const shown = await agentFilesOfCommand(project.root, { line: 'npm test', cwd: project.root });
  expect(shown.map(({ path }) => path)).toEqual(['src/a.test.ts']);
});
