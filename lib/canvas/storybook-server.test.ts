/*
 * Drives the one shared `storybookServer` through starts, failures, switches and quitting, with
 * fake Storybook projects whose child processes listen on real ports. Each test gets the server
 * freshly opened onto a list that records its events, and closes it at the end. The tests then
 * compare three things: the order of the statuses sent, the state with its log, and whether a port
 * is really in use. `start` resolves once the child has been spawned, so a test that needs a ready
 * server waits for the status as well.
 */
import { rename, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type StorybookEvent, strangerAtAddress } from '../../common/canvas/storybook.ts';
import { allowCommands } from '../../e2e/harness/commands.ts';
import { type FakeLibrary, projectWithStorybook, STORYBOOK_PROGRAM } from '../../e2e/harness/fake-storybook.ts';
import { freePort, isListening } from '../../e2e/harness/ports.ts';
import type { Project } from '../../e2e/harness/project.ts';
import { forgetRefusals } from '../permissions/approved-commands.ts';
import { askUserWith } from '../permissions/permission.ts';
import { endChild } from '../process/children.ts';
import { startProcess } from '../process/run-process.ts';
import { storybookServer } from './storybook-server.ts';

beforeEach(allowCommands);

let events: StorybookEvent[];

// The server outlives a single test. `open` is needed each time because `close` leaves it refusing
// starts, and the returned function is the teardown that ends a child which a test left running.
beforeEach(() => {
  events = [];
  storybookServer.open({ send: (_, event) => void events.push(event as StorybookEvent) });
  return () => storybookServer.close();
});

/**
 * Leaves out the log events. The first entry after a start is 'stopped', since a launch clears
 * away its predecessor even when there is none.
 */
const statuses = () => events.flatMap((event) => (event.type === 'status' ? [event.status] : []));
const log = () => storybookServer.state.logs.join('');
/**
 * Polls the present state, not the events: a status that is held already passes at once, and one
 * that passes quickly can be missed.
 */
const becomes = (status: string) => vi.waitFor(() => expect(storybookServer.state.status).toBe(status));

/**
 * Hands back `start` uncalled, so that a test can change the project's files first.
 */
async function projectOf(library: Omit<FakeLibrary, 'port'> = {}) {
  const port = await freePort();
  const project = await projectWithStorybook({ react: { port, ...library } });
  return { port, project, start: () => storybookServer.start(project.root, 'react') };
}

test('serves a platform until it is stopped, and leaves nothing behind', async () => {
  const { port, start } = await projectOf();
  await start();
  await becomes('running');
  const address = `http://localhost:${port}/`;
  expect(events).toContainEqual({ type: 'status', status: 'running', platformId: 'react', address });
  // The port may be read from the banner before the rest of it has arrived, so this line is waited
  // for.
  await vi.waitFor(() => expect(log()).toContain(`- Local:   http://localhost:${port}/   │\n`));
  // A failed token build doesn't stop the start. The line break at the end is added by the server,
  // to keep Storybook's first output off the warning's line.
  expect(log()).toContain('Warning: token build failed — components may be unstyled\n');
  expect(log()).toContain('\n┌  storybook v10.0.0\n');

  // A start for what runs already returns the earlier outcome and sends nothing, not even a log
  // line.
  const { length } = events;
  await start();
  expect(events).toHaveLength(length);

  await storybookServer.stop();
  expect(storybookServer.state).toEqual({ status: 'stopped', platformId: null, logs: [] });
  expect(statuses()).toEqual(['stopped', 'starting', 'running', 'stopped']);
  expect(await isListening(port)).toBe(false);
});

const LIBRARY = 'platforms/react/ds-lib';

test('a library that the project brought along starts without a word about tokens, and gets no file', async () => {
  const { port, project, start } = await projectOf();
  // The port is named here too, since the start takes its address from this platform.yml.
  const settings = { paths: { libraryRoot: LIBRARY }, storybook: { baseUrl: `http://localhost:${port}/` } };
  await project.lay({ 'platforms/react/platform.yml': settings });
  await start();
  await becomes('running');
  expect(log()).not.toContain('token');
  expect(await project.files('tokens')).toEqual([]);
});

test('starts with settings that lie elsewhere, and names them where only people know which are meant', async () => {
  const { project, start } = await projectOf();
  // Moves the settings out of their usual folder. At first the `-c storybook` in the package's
  // script tells where they are.
  const move = (from: string, to: string) => rename(project.at(`${LIBRARY}/${from}`), project.at(`${LIBRARY}/${to}`));
  await move('.storybook', 'storybook');
  await project.lay({ [`${LIBRARY}/package.json`]: { scripts: { storybook: 'storybook dev -c storybook' } } });
  await start();
  await becomes('running');
  // Without this the next start would find its child still running and return before it reads the
  // changed settings.
  await storybookServer.stop();

  // Now no script names a folder and two of them hold a main file, so the start fails before
  // anything is spawned.
  await project.lay({ [`${LIBRARY}/package.json`]: {}, [`${LIBRARY}/docs/main.ts`]: 'export default { stories: [] }' });
  await project.lay({ [`${LIBRARY}/storybook/main.js`]: 'module.exports = { stories: [] }' });
  await start();
  await becomes('error');
  expect(log()).toContain('docs and storybook each hold settings of a Storybook. Name the one to use');
});

test('starts with packages that Yarn keeps packed', async () => {
  const { project, start } = await projectOf();
  // The hook answers for `storybook/package.json` alone. Its `bin` leads to start.mjs, which loads
  // the fake program, and all other names take the normal way.
  await project.lay({
    // As Yarn's own file does it, but for one package.
    '.pnp.cjs': `const Module = require('node:module');
const find = Module._resolveFilename;
Module._resolveFilename = (name, ...more) =>
  name === 'storybook/package.json' ? ${JSON.stringify(project.at('packed/package.json'))} : find(name, ...more);`,
    'packed/package.json': { bin: './start.mjs' },
    'packed/start.mjs': `await import(${JSON.stringify(STORYBOOK_PROGRAM)});`,
  });
  // With the folder gone, Storybook can be found only by way of .pnp.cjs.
  await rm(project.at(`${LIBRARY}/node_modules`), { recursive: true });
  await start();
  await becomes('running');
});

// Each row holds a title, how the fake behaves, what is done to the project before the start, and
// the last sentence of the log. `{project}` is filled in later, as the folder is not known until
// the test has made it.
test.each<[string, Omit<FakeLibrary, 'port'>, (project: Project) => unknown, sentence: string]>([
  ['a story that breaks the start', { exitCode: 1 }, () => {}, 'Storybook exited with code 1'],
  [
    'no installed packages',
    {},
    (project) => rm(project.at(`${LIBRARY}/node_modules`), { recursive: true }),
    `Storybook is not installed in {project}/${LIBRARY}. Run "npm install" there, then press Restart.`,
  ],
  [
    'a Node.js that is too old',
    { exitCode: 1 },
    (project) => project.lay({ [`${LIBRARY}/package.json`]: { engines: { node: '>=99' } } }),
    `This library's tools need Node.js >=99, and ${process.version} runs them. Choose another under Runtime in Settings, then press Restart.`,
  ],
  [
    'no configuration',
    {},
    (project) => rm(project.at(`${LIBRARY}/.storybook`), { recursive: true }),
    `No Storybook config found at {project}/${LIBRARY}/.storybook. Point \`storybook.cwd\` in platforms/react/platform.yml at the directory holding .storybook/.`,
  ],
  [
    'a typing error in the settings',
    {},
    (project) => project.lay({ 'platforms/react/platform.yml': 'storybook:\n  baseUrl: http://localhost: 7007' }),
    'platforms/react/platform.yml has a mistake in line 2. A second key stands in the same line. Give it its own, or put the value with the colon in quotes. Put it right, then press Restart.',
  ],
  [
    'a command that does not exist',
    { startCommand: 'no-such-program --here' },
    () => {},
    'Storybook could not be started (spawn no-such-program ENOENT). Check `storybook.startCommand` in platforms/react/platform.yml, then press Restart.',
  ],
])('tells of %s, and starts once that is mended', async (_, behaviour, spoil, sentence) => {
  const { project, start, port } = await projectOf(behaviour);
  await spoil(project);
  await start();
  await becomes('error');
  expect(storybookServer.state).toMatchObject({ platformId: null });
  // The sentence has to be the very last entry. For missing packages or an old Node.js the exit
  // code is told first and the cause after it.
  expect(storybookServer.state.logs.at(-1)).toBe(sentence.replace('{project}', project.root));

  // A sound project on the same port stands in for the mended one. It shows too that the failure
  // left neither the port taken nor the server stuck.
  const { root } = await projectWithStorybook({ react: { port } });
  await storybookServer.start(root, 'react');
  await becomes('running');
});

test('a command that is new here waits for the user, and an open question keeps nobody from quitting', async () => {
  const port = await freePort();
  const startCommand = `node node_modules/.bin/storybook dev -p ${port}`;
  const { root } = await projectWithStorybook({ react: { port, startCommand } });
  const start = () => storybookServer.start(root, 'react');
  // The user says no, so the first start ends in a log entry and nothing listens.
  askUserWith(async () => false);
  await start();
  expect(log()).toContain(`"${startCommand}" was not started, since it is not approved on this machine`);
  expect(await isListening(port)).toBe(false);
  // The second start has to get as far as the question again, so the refusal is dropped first.
  forgetRefusals(root);
  // An answer that never comes. The launch races it against its abort signal; without that race
  // `asked` would stay pending and the `Promise.all` below would hang.
  askUserWith(() => new Promise(() => {}));
  const asked = start();
  await becomes('starting');
  await Promise.all([storybookServer.stop(), asked]);
  expect(storybookServer.state.status).toBe('stopped');
});

test('leaves a port to the program that has it', async () => {
  const { port, start } = await projectOf();
  // The test's own process holds the port, hence `process.pid` in the message. It doesn't run in
  // the library's folder, so it counts as a stranger.
  const server = createServer().listen(port, '127.0.0.1');
  onTestFinished(() => void server.close());
  await start();
  // No 'starting' in between: the place is looked for before that status is set.
  expect(statuses()).toEqual(['stopped', 'error']);
  expect(log()).toContain(`Port ${port} is taken by node (process ${process.pid}).`);
  expect(strangerAtAddress(storybookServer.state)).toBe(log());
});

test('takes the next free port where a stranger has the usual one', async () => {
  const stranger = createServer();
  // Somebody else on this machine may have it already.
  await new Promise((resolve) => stranger.on('error', resolve).listen(6006, '127.0.0.1', () => resolve(null)));
  onTestFinished(() => void stranger.close());
  // Unlike the port in the test before, 6006 may be left for another. The search begins one above
  // it, at 6007.
  const project = await projectWithStorybook({ react: { port: 6006 } });
  await storybookServer.start(project.root, 'react');
  await becomes('running');
  const { address = '' } = storybookServer.state;
  expect(Number(new URL(address).port)).toBeGreaterThan(6006);
  expect(events).toContainEqual({ type: 'status', status: 'running', platformId: 'react', address });
  expect(await isListening(Number(new URL(address).port))).toBe(true);
  // The move lives in the server's state only; the project's file keeps its port.
  expect(await project.text('platforms/react/platform.yml')).toContain(':6006');
  await storybookServer.stop();
  // A stop forgets the address, so the next start tries the usual port again.
  expect(storybookServer.state.address).toBeUndefined();
});

test('a port that is taken while Storybook starts costs no more than another one', async () => {
  const project = await projectWithStorybook({ react: { port: 6006, waitsFor: 'taken' } });
  await storybookServer.start(project.root, 'react');
  // The address is set before the child is spawned, so it is known here although nothing serves
  // yet. It is read and not assumed, because 6006 itself may be taken on this machine.
  const port = Number(URL.parse(storybookServer.state.address ?? '')?.port);
  const stranger = createServer();
  await new Promise((resolve) => stranger.listen(port, '127.0.0.1', () => resolve(null)));
  onTestFinished(() => void stranger.close());
  // Lets the waiting child go on. Laid any earlier, it could get the port before the stranger
  // does.
  await project.lay({ [`${LIBRARY}/taken`]: '' });
  await movesOnFrom(port);
});

test('nor does one that is free again by the time Storybook has ended for it', async () => {
  // The port is free again when the child's end is handled, so the server must judge by the
  // EADDRINUSE in the log and not by a new look at the port.
  const project = await projectWithStorybook({ react: { port: 6006, losesPort: true } });
  await storybookServer.start(project.root, 'react');
  await movesOnFrom(Number(URL.parse(storybookServer.state.address ?? '')?.port));
  // Storybook writes this file when it fails, and the server removes it after a lost port.
  expect(await project.files(LIBRARY)).not.toContain('debug-storybook.log');
});

async function movesOnFrom(port: number): Promise<void> {
  await becomes('running');
  const { address = '' } = storybookServer.state;
  expect(Number(new URL(address).port)).toBeGreaterThan(port);
  expect(await isListening(Number(new URL(address).port))).toBe(true);
  // The lost port must not show as a failure on the way: the next child is spawned while the
  // status is still 'starting'.
  expect(statuses()).not.toContain('error');
}

test("names the library's own Storybook that runs in a terminal", async () => {
  const { project, port, start } = await projectOf();
  // Any program will do, as the server goes by the holder's working directory and not by what it
  // runs.
  const script = `require("http").createServer().listen(${port}, "127.0.0.1")`;
  const terminal = startProcess(process.execPath, ['-e', script], { cwd: project.at(LIBRARY) });
  onTestFinished(() => endChild(terminal));
  // Until it listens the port counts as free, and the start would go ahead.
  await vi.waitFor(async () => expect(await isListening(port)).toBe(true));
  await start();
  expect(log()).toContain(
    `This library's Storybook runs already, started outside of the studio (process ${terminal.pid}).`,
  );
  expect(strangerAtAddress(storybookServer.state)).toBeNull();
});

test('never calls a server on another port running', async () => {
  const other = await freePort();
  // The command names one port and the settings another. Since this project may not move, the
  // server ends the child instead of following it.
  const { port, start } = await projectOf({ startCommand: `node node_modules/.bin/storybook dev -p ${other}` });
  await start();
  await becomes('error');
  expect(log()).toContain(`Storybook came up on port ${other} instead of ${port}.`);
  expect(statuses()).toEqual(['stopped', 'starting', 'error']);
  // Holds at once, because 'error' is set only after the child has been ended.
  expect(await isListening(other)).toBe(false);
});

test('starts anew where Storybook still counts a story that was moved', async () => {
  const port = await freePort();
  const project = await projectWithStorybook({ react: { port, startCommand: `node once.mjs dev -p ${port}` } });
  const complaint =
    '▲  🚨 Unable to index\n│  ./src/Tag.stories.tsx,./src/atoms/Tag.stories.tsx:\n│  Error: Duplicate stories with id: tag\n';
  // Of the two paths in the complaint only the one under atoms exists, and the server starts anew
  // just when one is there and another gone. The wrapper deletes `moved` before it complains;
  // otherwise the second child would complain again, and the restarts would go on.
  await project.lay({
    [`${LIBRARY}/src/atoms/Tag.stories.tsx`]: '',
    [`${LIBRARY}/once.mjs`]: `import { existsSync, rmSync } from 'node:fs';
setInterval(() => {
  if (!existsSync('moved')) return;
  rmSync('moved');
  process.stderr.write(${JSON.stringify(complaint)});
}, 50);
await import('./node_modules/.bin/storybook');`,
  });
  await storybookServer.start(project.root, 'react');
  await becomes('running');
  await project.lay({ [`${LIBRARY}/moved`]: '' });
  await vi.waitFor(() => expect(statuses().slice(-4)).toEqual(['running', 'stopped', 'starting', 'running']));
  // The restart empties the log, so the old complaint can't set off another one.
  expect(log()).not.toContain('Duplicate');
});

test('a stop during the token build keeps Storybook from starting', async () => {
  const { project, port, start } = await projectOf();
  // The build takes half a second, which leaves time for the stop to come in the middle of it.
  const wait = 'setTimeout(() => require("fs").writeFileSync("built", ""), 500)';
  await project.lay({ 'corvalen.yml': { tokens: { build: { command: 'node', args: ['-e', wait] } } } });
  const started = start();
  await becomes('starting');
  await Promise.all([storybookServer.stop(), started]);
  expect(storybookServer.state.status).toBe('stopped');
  // The build itself isn't ended, only no longer waited for, so its file still appears.
  await vi.waitFor(async () => expect(await project.files()).toContain('built'));
  expect(statuses()).toEqual(['stopped', 'starting', 'stopped']);
  expect(await isListening(port)).toBe(false);
});

test('of ten quick switches only the last platform is left running', async () => {
  const ports = [await freePort(), await freePort()] as const;
  const project = await projectWithStorybook({ react: { port: ports[0] }, vue: { port: ports[1] } });
  // Even turns ask for react and odd ones for vue, so turn 9 leaves vue as the last. The pauses
  // grow from 0 to 630 ms, and no start is awaited.
  for (let turn = 0; turn < 10; turn++) {
    void storybookServer.start(project.root, turn % 2 ? 'vue' : 'react');
    // Some are overtaken before they begin, some while they start, some while they run.
    await new Promise((resolve) => setTimeout(resolve, turn * 70));
  }
  await becomes('running');
  expect(storybookServer.state.platformId).toBe('vue');
  expect(await Promise.all(ports.map(isListening))).toEqual([false, true]);
});

test('quitting ends a server that refuses to go, and nothing starts after it', async () => {
  const port = await freePort();
  const startCommand = `node node_modules/.bin/storybook dev -p ${port}`;
  const project = await projectWithStorybook({ react: { port, startCommand, ignoresSignals: true } });
  await storybookServer.start(project.root, 'react');
  await becomes('running');
  // Faked only now, so that the start above ran on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const closed = storybookServer.close();
  // The timer has to be set before the clock is moved on, or the advance would pass it by.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0));
  // The time that a child has to go by itself. No more of it passes.
  vi.advanceTimersByTime(3000);
  await closed;
  vi.useRealTimers();
  expect(await isListening(port)).toBe(false);
  // Resolves without doing anything, since the server is closed; the last 'stopped' below comes
  // from `close`.
  await storybookServer.start(project.root, 'react');
  expect(statuses()).toEqual(['stopped', 'starting', 'running', 'stopped']);
});
