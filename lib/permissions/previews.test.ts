import { readdir, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { execNode } from '../process/spawn-utils.ts';
import { previewEnvironment } from './previews.ts';

const SECRET = 'sk-of-the-designer';

/** Serves the folder with a Vite that refuses nothing itself, and answers what a page gets at each address. */
const SERVE = `
  const { createServer, loadConfigFromFile } = await import(process.argv[1]);
  // As Storybook goes about it.
  const { config } = (await loadConfigFromFile({ command: 'serve', mode: 'development' })) ?? {};
  const settings = { port: 0, host: '127.0.0.1', fs: { strict: false, deny: [] } };
  const server = await createServer({ ...config, configFile: false, logLevel: 'silent', server: settings });
  await server.listen();
  const { port } = server.httpServer.address();
  const answers = {};
  for (const path of process.argv.slice(2)) {
    const answer = fetch('http://127.0.0.1:' + port + path).then((response) => response.text());
    answers[path] = await answer.catch(String);
  }
  console.log(JSON.stringify(answers));
  process.exit();`;

async function served(cwd: string, addresses: string[], env: NodeJS.ProcessEnv): Promise<Record<string, string>> {
  const args = ['--input-type=module', '--eval', SERVE, import.meta.resolve('vite'), ...addresses];
  return JSON.parse((await execNode(args, { cwd, env })).stdout);
}

test('a preview hands no file with passwords or keys to its page, however that asks for it', async () => {
  const home = await freshHome({ '.cloud/credentials': SECRET });
  const project = await freshProject({
    '.npmrc': `//registry.test/:_authToken=${SECRET}`,
    '.dev.vars': `KEY=${SECRET}`,
    '.env.local': `KEY=${SECRET}\nVITE_NAME=Northwind`,
    '.git/config': SECRET,
    'server.pem': `-----BEGIN PRIVATE KEY-----\n${SECRET}`,
    'public.pem': '-----BEGIN CERTIFICATE-----\nfor everybody',
    'inline.css': "@import './.npmrc';",
    'name.js': 'export default import.meta.env.VITE_NAME;',
    'public/open.txt': 'for everybody',
    // As the canvas's own settings do, it hands on requests.
    'vite.config.js': `
      const handOn = (request, response, next) => next();
      const late = async (request, response, next) => next(await null);
      const configureServer = ({ middlewares }) => void middlewares.use(handOn).use(late);
      export default { plugins: [{ name: 'hands-on', configureServer }] };`,
  });
  await symlink(project.at('.npmrc'), project.at('notes.txt'));
  await symlink(project.at('.env.local'), project.at('public/linked.txt'));
  const closed = [
    '/.npmrc',
    '/.npmrc?import&raw',
    '/.npmrc?import&url&inline',
    '/.dev.vars',
    '/.dev.vars?import&raw',
    '/.env.local?import&inline',
    '/.git/config?import&raw',
    '/server.pem?import&raw',
    '/notes.txt?import&raw',
    '/linked.txt',
    '/notes.txt',
    '/inline.css?inline',
    `/@fs${home.at('.cloud/credentials')}?import&raw`,
  ];
  const open = {
    '/public.pem?import&raw': 'for everybody',
    '/name.js': 'Northwind',
    '/open.txt': 'for everybody',
  };
  const addresses = [...closed, ...Object.keys(open)];
  const answers = await served(project.root, addresses, previewEnvironment(project.root, process.env));
  expect(closed.filter((path) => answers[path]?.includes(SECRET))).toEqual([]);
  for (const [path, text] of Object.entries(open)) expect(answers[path]).toContain(text);
});

test('a page gets files from the project, what belongs to it and its packages, and no other', async () => {
  const home = await freshHome({
    'offer.txt': SECRET,
    'offer.css': `.a { content: '${SECRET}' }`,
    'package.json': { name: 'of the user', browserslist: 'defaults' },
    'preset.js': "export const allow = ['.', '../../named'];",
    'named/text.txt': 'named',
    'elsewhere/icons/package.json': { name: 'icons' },
    'elsewhere/icons/text.txt': 'linked',
    'work/.git/HEAD': '',
    'work/texts/text.txt': 'neighbour',
    'work/node_modules/font/text.txt': 'package',
    'work/ui/vite.config.js': `
      import { writeFileSync } from 'node:fs';
      import { tmpdir } from 'node:os';
      import { createRequire } from 'node:module';
      const { readFileSync } = createRequire(import.meta.url)('./node_modules/sass/node_modules/tool/index.cjs');
      import { allow } from '../../preset.js';
      const read = (id, file) => id.endsWith('own.js') && 'export default ' + JSON.stringify(readFileSync(file, 'utf8'));
      const temporary = tmpdir() + '/of-a-tool-' + process.pid;
      writeFileSync(temporary, 'temporary');
      export default {
        server: { fs: { allow } },
        plugins: [{ name: 'reads', load: (id) => read(id, '../../package.json') && read(id, temporary) }],
      };`,
    'work/ui/own.js': '',
    // A tool that belongs to one that reads for pages.
    'work/ui/node_modules/sass/node_modules/tool/index.cjs':
      "exports.readFileSync = (...call) => require('node:fs').readFileSync(...call);",
    'work/ui/import.css': "@import '../../offer.css';",
  });
  await symlink(home.at('elsewhere/icons'), home.at('work/node_modules/icons'));
  const outside = (path: string) => `/@fs${home.at(path)}?import&raw`;
  const closed = [
    outside('offer.txt'),
    '/@fs/proc/self/environ?import&raw',
    `/@fs${home.at('offer.txt')}`,
    `/@fs${home.at('offer.css')}?import&inline`,
    '/import.css?import&inline',
  ];
  const open = {
    [outside('work/texts/text.txt')]: 'neighbour',
    [outside('elsewhere/icons/text.txt')]: 'linked',
    [outside('work/node_modules/font/text.txt')]: 'package',
    [outside('named/text.txt')]: 'named',
    '/own.js': 'temporary',
  };
  const env = previewEnvironment(home.at('work/ui'), { ...process.env, OF_THE_SHELL: SECRET });
  const answers = await served(
    home.at('work/ui'),
    [...closed, '/__open-in-editor?file=own.js', ...Object.keys(open)],
    env,
  );
  expect(closed.filter((path) => answers[path]?.includes(SECRET))).toEqual([]);
  expect(answers[closed[0] ?? '']).toContain(`${home.at('offer.txt')} lies outside of the project`);
  expect(answers['/__open-in-editor?file=own.js']).toContain('lets no page open an editor');
  for (const [path, text] of Object.entries(open)) expect(answers[path]).toContain(text);
});

test('where the home folder is the project, a page gets its files, and none of what programs keep there', async () => {
  const home = await freshHome({
    'src/name.js': "export default 'Northwind';",
    '.storybook/preview.js': "export default 'preview';",
    '.cloud/credentials': SECRET,
  });
  const closed = '/.cloud/credentials?import&raw';
  const addresses = [closed, '/src/name.js', '/.storybook/preview.js'];
  const answers = await served(home.root, addresses, previewEnvironment(home.root, process.env));
  expect(answers[closed]).toContain('no preview shows it');
  expect(answers['/src/name.js']).toContain('Northwind');
  expect(answers['/.storybook/preview.js']).toContain('preview');
});

test('what is built to be published takes nothing over a link that leads out, and all else', async () => {
  const home = await freshHome({ 'offer.txt': SECRET, 'folder/offer.txt': SECRET, 'work/.git/HEAD': '' });
  await home.lay({
    'work/ui/index.html': '<p>Northwind</p>',
    'work/ui/public/own.txt': 'own',
    'work/ui/.env': SECRET,
    'work/logo.svg': 'of the repository',
  });
  const links = {
    'offer.txt': '../../../offer.txt',
    folder: '../../../folder',
    'env.txt': '../.env',
    'logo.svg': '../../logo.svg',
  };
  for (const [name, target] of Object.entries(links)) await symlink(target, home.at(`work/ui/public/${name}`));
  const build = `
    const { build } = await import(process.argv[1]);
    await build({ logLevel: 'silent' });
    // As Storybook does.
    const { cp } = await import('node:fs/promises');
    await cp('public', 'storybook', { dereference: true, recursive: true });`;
  const args = ['--input-type=module', '--eval', build, import.meta.resolve('vite')];
  const cwd = home.at('work/ui');
  await execNode(args, { cwd, env: previewEnvironment(cwd, process.env) });
  for (const folder of ['dist', 'storybook']) {
    const entries = await readdir(join(cwd, folder), { recursive: true, withFileTypes: true });
    const built = entries.flatMap((entry) => (entry.isFile() && entry.name !== 'index.html' ? entry.name : []));
    expect([folder, built.sort()]).toEqual([folder, ['logo.svg', 'own.txt']]);
  }
});

test('a compiler that goes on after a refusal finds an empty text', async () => {
  const project = await freshProject({ '.npmrc': SECRET });
  const read = "fs.readFile('.npmrc', 'utf8', (error, text) => console.log(error.code, JSON.stringify(text)))";
  const env = previewEnvironment(project.root, process.env);
  expect((await execNode(['--eval', read], { cwd: project.root, env })).stdout).toBe('EACCES ""\n');
});

test('Tailwind looks for classes only in files that a page may have', async () => {
  const home = await freshHome({ 'offer.txt': SECRET });
  const project = await freshProject({
    '.npmrc': SECRET,
    // As much of its scanner as is spoken to. One that has told its files finds nothing new in them.
    'node_modules/@tailwindcss/oxide/index.js': `exports.Scanner = class {
      constructor({ sources }) { this.sources = [...sources]; }
      get files() { return this.sources.splice(0).map(({ base, pattern }) => base + '/' + pattern); }
    };`,
  });
  const looks = `
    const { Scanner } = require('@tailwindcss/oxide');
    const look = (pattern) => {
      try {
        const { sources } = new Scanner({ sources: [{ base: process.cwd(), pattern, negated: false }] });
        return sources.map(({ pattern, negated }) => (negated ? 'not ' : '') + pattern).join();
      } catch ({ code }) {
        return code;
      }
    };
    console.log(JSON.stringify(process.argv.slice(1).map(look)));`;
  const offer = home.at('offer.txt');
  const open = ['{src,lib}/**/*.{ts,tsx}', '*/.npmrc'];
  const closed = [offer, `{${offer},src}`, '*/../../**', '.npmrc'];
  const env = previewEnvironment(project.root, process.env);
  const { stdout } = await execNode(['--eval', looks, ...open, ...closed], { cwd: project.root, env });
  expect(JSON.parse(stdout)).toEqual([open[0], '*/.npmrc,not .npmrc', ...closed.map(() => 'EACCES')]);
});

/** Builds each module into a page's code, and answers that. */
const BUILD = `
  const { build } = await import(process.argv[1]);
  const answers = {};
  for (const entry of process.argv.slice(2)) {
    const options = { write: false, minify: false, lib: { entry, formats: ['es'] } };
    answers[entry] = await build({ configFile: false, logLevel: 'silent', build: options }).then(JSON.stringify, String);
  }
  console.log(JSON.stringify(answers));`;

test('nor does a page that is built, whose bundler reads files by itself', async () => {
  const home = await freshHome({ '.cloud/key.json': { key: SECRET } });
  const closed = {
    'module.js': "import * as all from './.dev.vars'; console.log(all);",
    'worker.js': "import Worker from './.dev.vars?worker&inline'; new Worker();",
    'home.js': `import key from ${JSON.stringify(home.at('.cloud/key.json'))}; console.log(key);`,
    'asset.js': `import key from ${JSON.stringify(home.at('.cloud/key.json?inline'))}; console.log(key);`,
  };
  const project = await freshProject({
    ...closed,
    '.dev.vars': `KEY="${SECRET}"`,
    'texts.json': { name: 'Northwind' },
    'open.js': "import texts from './texts.json'; console.log(texts);",
  });
  const { stdout } = await execNode(
    ['--input-type=module', '--eval', BUILD, import.meta.resolve('vite'), ...Object.keys(closed), 'open.js'],
    { cwd: project.root, env: previewEnvironment(project.root, process.env) },
  );
  const answers: Record<string, string> = JSON.parse(stdout);
  for (const entry of Object.keys(closed)) expect(answers[entry]).toContain('so no preview shows it');
  expect(answers['open.js']).toContain('Northwind');
});

test('a story that Storybook has Vitest run can write no file', async () => {
  const start = `
    const { createVitest } = await import(process.argv[1]);
    const { config } = await createVitest('test', { config: false, watch: false, api: { port: 0 } });
    console.log(JSON.stringify(config.api));
    process.exit();`;
  const { root } = await freshProject();
  const args = ['--input-type=module', '--eval', start, import.meta.resolve('vitest/node')];
  const { stdout } = await execNode(args, { cwd: root, env: previewEnvironment(root, process.env) });
  expect(JSON.parse(stdout)).toMatchObject({ allowWrite: false, allowExec: false });
});
