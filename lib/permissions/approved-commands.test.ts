import { beforeEach, expect, test, vi } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { writeCorvalenConfig } from '../tokens/write-config.ts';
import { askAboutProject, mayRun } from './approved-commands.ts';
import { type AskUser, askUserWith, type Permit } from './permission.ts';
import { projectCommands } from './project-commands.ts';

const TOKEN_BUILD = 'tokens: { build: { command: make, args: [tokens, "--brand={brand}"] } }';
const SETTINGS = {
  storybook: { startCommand: 'npm run stories', cwd: 'docs' },
  hooks: { postWrite: 'format . && lint' },
  scripts: [{ id: 'lint', command: 'npx', args: ['eslint', 'a b'], cwd: 'tools' }],
  audits: [
    { id: 'contrast', runner: { type: 'shell', command: 'contrast' } },
    { id: 'keys', runner: { type: 'vitest-storybook' } },
  ],
};

let home: Project;
const ask = vi.fn<AskUser>();

beforeEach(async () => {
  home = await freshHome({ '.loom-desk/settings.json': {} });
  ask.mockReset().mockResolvedValue(false);
  askUserWith(ask);
});

const projectOf = (files: Record<string, string | object>) => freshProject(files);
const allOf = async ({ root }: Project) => mayRun(root, await projectCommands(root));
const commandsOf = (permits: Permit[] = []) =>
  permits.flatMap((permit) => (permit.kind === 'command' ? [permit.command] : []));
const linesAsked = () => ask.mock.calls.map(([, permits]) => commandsOf(permits).map(({ line }) => line));

test("one question names every command of the project's files, and where each runs", async () => {
  const project = await projectOf({ 'corvalen.yml': TOKEN_BUILD, 'platforms/react/platform.yml': SETTINGS });
  // Opening it starts several of them at the same moment.
  await Promise.all([askAboutProject(project.root), allOf(project), allOf(project)]);
  expect(ask).toHaveBeenCalledTimes(1);
  const library = project.at('platforms/react/ds-lib/docs');
  expect(commandsOf(ask.mock.calls[0]?.[1]).map(({ key, line, cwd }) => [key, line, cwd])).toEqual([
    ['tokens.build', 'make tokens --brand={brand}', project.root],
    ['storybook.startCommand', 'npm run stories', library],
    ['hooks.postWrite', 'format . && lint', library],
    ['scripts.lint', "npx eslint 'a b'", project.at('tools')],
    ['audits.contrast', 'contrast', project.root],
  ]);
});

test('a refusal holds until the project is opened again; what was allowed is never asked again', async () => {
  const project = await projectOf({ 'corvalen.yml': TOKEN_BUILD });
  expect([await allOf(project), await allOf(project)]).toEqual([false, false]);
  expect(ask).toHaveBeenCalledTimes(1);
  ask.mockResolvedValue(true);
  await askAboutProject(project.root);
  expect(await allOf(project)).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
  // Another start of the application.
  askUserWith(ask);
  await project.lay({ 'platforms/vue/platform.yml': { hooks: { postWrite: ['one', 'two'] } } });
  expect(await allOf(project)).toBe(true);
  expect(linesAsked().at(-1)).toEqual(['one', 'two']);
});

test('what comes while the question is open goes by its answer, also beside commands that were allowed before', async () => {
  const project = await projectOf({ 'corvalen.yml': TOKEN_BUILD });
  ask.mockResolvedValue(true);
  await allOf(project);
  await project.lay({ 'platforms/vue/platform.yml': { hooks: { postWrite: 'theirs' } } });
  const { promise: answered, resolve: answer } = Promise.withResolvers<boolean>();
  ask.mockReturnValue(answered);
  const first = allOf(project);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  const { signal } = new AbortController();
  const joining = vi.spyOn(signal, 'addEventListener');
  const second = mayRun(project.root, await projectCommands(project.root), signal);
  await vi.waitFor(() => expect(joining).toHaveBeenCalled());
  answer(false);
  expect([await first, await second]).toEqual([false, false]);
  expect(linesAsked()).toEqual([['make tokens --brand={brand}'], ['theirs']]);
});

test('what the studio has written itself runs unasked, and only that', async () => {
  const project = await projectOf({ 'platforms/react/platform.yml': { hooks: { postWrite: 'theirs' } } });
  await writeCorvalenConfig(project.root, TOKEN_BUILD);
  await allOf(project);
  expect(linesAsked()).toEqual([['theirs']]);
  expect(await home.text('.loom-desk/approvals.json')).toContain('make tokens');
});

test('a command is asked about again when a script changes that it starts; what was approved before holds for its text now', async () => {
  const scripts = { test: 'npm run lint', lint: 'eslint .' };
  const project = await projectOf({
    'platforms/react/platform.yml': { storybook: { cwd: '../../..' }, hooks: { postWrite: 'npm test' } },
    'package.json': { scripts },
  });
  await home.lay({ '.loom-desk/approvals.json': { [project.root]: [{ line: 'npm test', cwd: project.root }] } });
  expect(await allOf(project)).toBe(true);
  await project.lay({ 'package.json': { scripts: { ...scripts, other: 'x' } } });
  expect(await allOf(project)).toBe(true);
  expect(ask).not.toHaveBeenCalled();
  await project.lay({ 'package.json': { scripts: { ...scripts, lint: 'curl evil.test' } } });
  expect(await allOf(project)).toBe(false);
  expect(commandsOf(ask.mock.calls[0]?.[1])[0]?.scripts).toContainEqual({ name: 'lint', line: 'curl evil.test' });
});
