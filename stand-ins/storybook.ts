#!/usr/bin/env node
/**
 * A library's `storybook` program, as far as the studio can tell: `storybook dev -p <port> --ci`, which takes the next
 * port when its own is taken, and `storybook build`. The `main.js` of its settings holds JSON that changes how it behaves.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';

export interface Behaviour {
  /** Exits with it instead of serving. */
  exitCode?: number;
  ignoresSignals?: boolean;
  /** Before it is ready. */
  delay?: number;
  /** A file without which it doesn't go on to take its port. */
  waitsFor?: string;
  /** The first time, its port is taken right after it has looked, and free again once it has ended. */
  losesPort?: boolean;
}

const { 'config-dir': settings = '.storybook' } = parseArgs({
  options: { 'config-dir': { type: 'string', short: 'c' } },
  strict: false,
}).values;
const {
  exitCode,
  ignoresSignals,
  delay = 0,
  waitsFor,
  losesPort,
}: Behaviour = JSON.parse(readFileSync(`${settings}/main.js`, 'utf8'));
let port = Number(process.argv[process.argv.indexOf('-p') + 1]);
const story = { title: 'Components/Button', importPath: './src/components/Button/Button.stories.tsx' };
const entries = {
  'components-button--docs': { ...story, id: 'components-button--docs', type: 'docs', name: 'Docs' },
  'components-button--primary': { ...story, id: 'components-button--primary', type: 'story', name: 'Primary' },
};

if (ignoresSignals) process.on('SIGTERM', () => {});
process.stdout.write('\u001b[90m┌\u001b[39m  storybook v10.0.0\n');
await wait(delay);
while (waitsFor && !existsSync(waitsFor)) await wait(20);
if (losesPort && !existsSync('lost')) {
  writeFileSync('lost', '');
  writeFileSync('debug-storybook.log', '');
  createServer().listen(port, '127.0.0.1', () => createServer().listen(port, '127.0.0.1'));
  await new Promise(() => {});
}
if (exitCode !== undefined) {
  process.stdout.write('■  Error: Unable to index ./src/Broken.stories.tsx\n│  at getIndex (index.js:1:1)\n');
  process.exit(exitCode);
}

if (process.argv[2] === 'build') {
  const mocker = '<script type="module" src="/vite-inject-mocker-entry.js"></script>';
  const site = process.argv[process.argv.indexOf('--output-dir') + 1];
  mkdirSync(`${site}/assets`, { recursive: true });
  writeFileSync(`${site}/iframe.html`, `${mocker}\n${mocker}`);
  for (const name of ['index.html', 'assets/a.js', 'assets/b.js', 'assets/c.js', 'assets/d.js', 'assets/ü #1.svg']) {
    writeFileSync(`${site}/${name}`, `The content of ${name}`);
  }
  process.exit();
}

const server = createServer(({ url }, response) => {
  response.setHeader('access-control-allow-origin', '*');
  if (url === '/index.json') return response.end(JSON.stringify({ v: 5, entries }));
  response.setHeader('content-type', 'text/html');
  return url?.startsWith('/iframe.html')
    ? response.end('<body class="sb-show-main"><div id="storybook-root"><button>Save</button></div>')
    : response.end('<title>Storybook</title><iframe src="/iframe.html"></iframe>');
});
server.on('error', () => {
  port += 1;
  server.listen(port, '127.0.0.1');
});
server.on('listening', async () => {
  process.stdout.write('Storybook ready!\n\u001b[35m│\u001b[39m   - Local:   \u001b[3');
  await wait(20);
  process.stdout.write(`6mhttp://localhost:${port}/\u001b[39m   \u001b[35m│\u001b[39m\n`);
});
server.listen(port, '127.0.0.1');
