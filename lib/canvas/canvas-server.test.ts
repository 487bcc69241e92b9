/*
 * Runs the canvas server against real child processes in temporary projects, where a small script
 * stands in for Vite and answers with its own process id in the header the server looks for. One
 * helper lays out platforms with a port of their own, another builds a server that records its
 * states and children. The tests then compare those records with what start and stop answer,
 * through restarts, overlapping requests, crashes and contested ports.
 */
import type { ChildProcess } from 'node:child_process';
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import { freePort, isListening } from '../../e2e/harness/ports.ts';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { startProcess } from '../process/run-process.ts';
import { CanvasServer, type CanvasServerOptions } from './canvas-server.ts';

/** Does for a library's Vite. */
const SERVES = `const port = process.argv[process.argv.indexOf('--port') + 1];
console.log('\\x1b[32mready\\x1b[39m\\n\\n on ' + port);
require('http').createServer((_, response) => response.setHeader('x-corvalen-canvas', process.pid).end('ok'))
  .listen(port, 'localhost');`;
const library = (id: string) => `platforms/${id}/ds-lib`;

/**
 * Lays down just enough for a start to succeed: settings that name a free port, a package.json, a
 * Vite whose bin is the given script, and one Storybook package. Naming the port lets a test know
 * the address beforehand.
 */
async function projectOf(ids: string[], vite = SERVES) {
  const project = await freshProject();
  const ports: Record<string, number> = {};
  for (const id of ids) {
    ports[id] = await freePort();
    await project.lay({
      [`platforms/${id}/platform.yml`]: { canvas: { baseUrl: `http://localhost:${ports[id]}` } },
      [`${library(id)}/package.json`]: {},
      [`${library(id)}/node_modules/vite/package.json`]: { name: 'vite' },
      [`${library(id)}/node_modules/vite/bin/vite.js`]: vite,
      [`${library(id)}/node_modules/@storybook/react/package.json`]: { name: '@storybook/react' },
    });
  }
  return { project, ports };
}

/**
 * The given options are spread last, so a test can replace the spawning or shorten the time limit.
 * A replaced spawnNode no longer fills the list of children.
 */
function serve(project: Project, options: Partial<CanvasServerOptions> = {}) {
  const states: CanvasServerState[] = [];
  const children: ChildProcess[] = [];
  const server = new CanvasServer({
    spawnNode: (script, args, cwd) => {
      const child = startProcess(process.execPath, [script, ...args], { cwd });
      children.push(child);
      return child;
    },
    onChange: (state) => states.push(state),
    ...options,
  });
  // Registered before anything starts, so a failing test leaves no child running either.
  onTestFinished(() => server.close());
  const start = (id: string) => server.start(project.root, id);
  return { server, start, states, children };
}

test('serves a platform until it is stopped, and leaves nothing behind', async () => {
  const { project, ports } = await projectOf(['react']);
  const { server, start, states, children } = serve(project);
  const url = `http://localhost:${ports.react}`;
  // The script prints colour codes and an empty line too. The codes are stripped and the blank
  // line is dropped, but the space before "on" stays.
  const logs = ['ready', ` on ${ports.react}`];
  const running = { status: 'running', platformId: 'react', url, reason: null, logs };
  expect(await start('react')).toEqual(running);
  expect(await start('react')).toEqual(running);
  // Two states, starting and running, for two calls: the second start finds the same platform
  // running with unchanged settings and returns without a change.
  expect([states.length, children.length]).toEqual([2, 1]);
  const stopped = { status: 'stopped', platformId: null, url: null, reason: null, logs: [] };
  await server.leaveOthers(project.root);
  expect(server.getState()).toEqual(running);
  await server.leaveOthers('/another');
  expect(server.getState()).toEqual(stopped);
  // Stopping what is already stopped still reports a state, hence the second "stopped" in the list
  // below.
  expect(await server.stop()).toEqual(stopped);
  expect(states.map(({ status }) => status)).toEqual(['starting', 'running', 'stopped', 'stopped']);
  expect(await isListening(ports.react ?? 0)).toBe(false);
});

test('starts anew when platform.yml says other things', async () => {
  const { project, ports } = await projectOf(['react']);
  const { start, children } = serve(project);
  await start('react');
  // The added name changes the settings that the server remembers from its start, so the next
  // start ends the child and spawns a second on the same port.
  await project.lay({
    'platforms/react/platform.yml': { name: 'Web', canvas: { baseUrl: `http://localhost:${ports.react}` } },
  });
  expect((await start('react')).status).toBe('running');
  expect(children.length).toBe(2);
  // This can't be parsed, so the running child is kept and the count stays at two.
  await project.lay({ 'platforms/react/platform.yml': 'name: [' });
  expect((await start('react')).status).toBe('running');
  expect(children.length).toBe(2);
});

test("tells a library that another bundler builds from one whose packages aren't there", async () => {
  const project = await freshProject({ [`${library('react')}/package.json`]: {} });
  const { start } = serve(project);
  const reason = "The canvas runs on the library's own Vite, and this library has none installed.";
  expect(await start('react')).toMatchObject({ status: 'error', reason, lacksPackages: true });
  // With some package installed but still no Vite, the reason stays the same and only the hint
  // that packages are missing goes.
  await project.lay({ [`${library('react')}/node_modules/storybook/package.json`]: { name: 'storybook' } });
  expect(await start('react')).toMatchObject({ status: 'error', reason, lacksPackages: undefined });
});

test('of three platforms asked for at once the first and the last are started, and one asked for twice once', async () => {
  const { project } = await projectOf(['a', 'b', 'c']);
  const { start, states } = serve(project);
  // The first request begins at once, "b" gives way to "c" while it waits, and the second "c"
  // joins the one on its way. The four answers are read after that, so they agree.
  const answers = await Promise.all(['a', 'b', 'c', 'c'].map(start));
  expect(new Set(answers.map(({ platformId, status }) => `${platformId} ${status}`))).toEqual(new Set(['c running']));
  expect(states.flatMap(({ status, platformId }) => (status === 'starting' ? platformId : []))).toEqual(['a', 'c']);
});

test('a stop during the start holds', async () => {
  // The half second before the script listens gives the stop time to arrive in the middle of the
  // start.
  const { project, ports } = await projectOf(['react'], `setTimeout(() => { ${SERVES} }, 500)`);
  const { server, start } = serve(project);
  const started = start('react');
  await vi.waitFor(() => expect(server.getState().status).toBe('starting'));
  expect((await server.stop()).status).toBe('stopped');
  expect((await started).status).toBe('stopped');
  expect(await isListening(ports.react ?? 0)).toBe(false);
});

test('one that ends by itself says with which words, and can be started again', async () => {
  const { project, ports } = await projectOf(['react']);
  const { server, start, children } = serve(project);
  await start('react');
  children[0]?.kill('SIGKILL');
  // The two logged lines are joined by a space, and the second begins with one, which makes two
  // spaces after "ready".
  const reason = `The canvas server stopped (SIGKILL). ready  on ${ports.react}`;
  // The state changes when the child's close event arrives, some time after the kill.
  await vi.waitFor(() => expect(server.getState()).toMatchObject({ status: 'error', reason }));
  expect((await start('react')).status).toBe('running');
});

const failing = (text: string) => `console.error(${JSON.stringify(text)}); process.exit(1);`;

// Each row gives a name, the script used as Vite, a change to the project before the start, and
// the expected state. For the Vite that gives up, the "at load" line is filtered out and the last
// three of the remaining four lines are kept, so "One" is missing.
test.each<[string, string, (project: Project) => Promise<unknown>, Partial<CanvasServerState>]>([
  [
    'another framework',
    SERVES,
    (project) => project.lay({ 'platforms/react/platform.yml': { framework: 'vue' } }),
    {
      status: 'unsupported',
      reason: 'The canvas renders React stories so far; this platform is vue, so the preview uses its Storybook.',
    },
  ],
  [
    'a typing error in the settings',
    SERVES,
    (project) => project.lay({ 'platforms/react/platform.yml': 'name: React\npaths: {' }),
    { reason: expect.stringContaining('platforms/react/platform.yml has a mistake in line 2. ') },
  ],
  [
    'a library outside the project',
    SERVES,
    (project) => project.lay({ 'platforms/react/platform.yml': { paths: { libraryRoot: '../elsewhere' } } }),
    { reason: expect.stringContaining('points outside the project') },
  ],
  [
    'a Vite that gives up',
    failing('One\nTwo\nThree\nNo plugin there.\n    at load (vite.js:1:1)'),
    async () => {},
    { reason: 'The canvas server stopped (exit code 1). Two Three No plugin there.' },
  ],
  [
    'a server that never answers',
    'setInterval(() => {}, 1000)',
    async () => {},
    { reason: 'The canvas server did not start within a minute.' },
  ],
])('%s fails the start with a sentence', async (_, vite, prepare, expected) => {
  const { project } = await projectOf(['react'], vite);
  await prepare(project);
  // One second instead of sixty keeps the silent server's row short; the message speaks of a
  // minute all the same.
  const { start, children } = serve(project, { startLimitMs: 1000 });
  // The row's own values are spread last, so "unsupported" can replace the usual "error".
  expect(await start('react')).toMatchObject({ status: 'error', url: null, ...expected });
  // A failed start must not leave its child behind. Rows that fail before spawning pass at once,
  // since the list is empty.
  await vi.waitFor(() => expect(children.every(({ exitCode, signalCode }) => exitCode ?? signalCode)).toBeTruthy());
});

test('another program on the port that the platform names keeps it', async () => {
  const { project, ports } = await projectOf(['react']);
  // Taking one of the two localhost addresses is enough for the port to count as used.
  const other = createServer().listen(ports.react, '127.0.0.1');
  onTestFinished(() => void other.close());
  const { start } = serve(project);
  const reason = `Port ${ports.react} (canvas.baseUrl in platform.yml) is already in use by another program.`;
  expect(await start('react')).toMatchObject({ status: 'error', reason });
});

test('a port that another canvas takes at the last moment is left to it', async () => {
  const { project, ports } = await projectOf(['a', 'b']);
  const one = serve(project);
  let taken: Promise<unknown> | undefined;
  // Spawning comes after the port check, so starting the first canvas from here creates the race:
  // both have chosen the same port by then.
  const other = serve(project, {
    // By then its port was found free.
    spawnNode: (script, args, cwd) => {
      // The child looks every 50 ms until the port accepts a connection and only then loads the
      // real script, so it loses the race each time. Its server finds the port taken, chooses
      // again and fails with that reason.
      const late = `const look = () => {
        const socket = require('node:net').connect(${ports.a}, 'localhost');
        socket.on('error', () => setTimeout(look, 50));
        socket.on('connect', () => { socket.destroy(); import(${JSON.stringify(script)}); });
      };
      look();`;
      // Not awaited, because spawnNode has to return the child itself and not a promise.
      taken = one.start('a');
      return startProcess(process.execPath, ['-e', late, '--', ...args], { cwd });
    },
  });
  // Platform "b" is given the port of "a", so both servers want the same one.
  await project.lay({ 'platforms/b/platform.yml': { canvas: { baseUrl: `http://localhost:${ports.a}` } } });
  expect(await other.start('b')).toMatchObject({
    status: 'error',
    reason: expect.stringContaining('is already in use'),
  });
  await taken;
  expect(one.server.getState().status).toBe('running');
});

test('a Node runtime that can’t be started says so', async () => {
  const { project } = await projectOf(['react']);
  // The child emits an error instead of its spawn event, which rejects the wait for that event and
  // ends the start with the system's message.
  const spawnNode = () => startProcess('/no/such/node', []);
  expect(await serve(project, { spawnNode }).start('react')).toMatchObject({
    status: 'error',
    reason: expect.stringContaining('ENOENT'),
  });
});
