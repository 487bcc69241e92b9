/*
 * Runs audits from their declaration in a platform's file to their result, with real Node
 * processes for the shell commands. One table holds commands that end in a result, even when they
 * fail or cannot start; the other holds requests that are rejected before anything runs. The last
 * test reads made-up output of the Vitest runner without starting it.
 */
import { beforeEach, expect, test } from 'vitest';
import { allowCommands } from '../../e2e/harness/commands.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { runAudit } from './audits.ts';
import { interpretVitestStorybookOutput } from './storybook-tests.ts';

beforeEach(allowCommands);

async function audit(runner: object, componentName?: string) {
  // JSON is valid YAML as well, so the runner object can be written into platform.yml as it is.
  const project = await freshProject({
    'platforms/react/platform.yml': JSON.stringify({ audits: [{ id: 'check', runner }] }),
    'docs/notes.md': '',
  });
  const platform = await getPlatformContext(project.root, 'react');
  return runAudit('check', { componentName }, { projectRoot: project.root, platform, standInBrowser: null });
}
/**
 * `rest` is spread last, so a case may replace `args` altogether, as the first one does to add an
 * argument after the script.
 */
const node = (script: string, rest: object = {}) => ({ type: 'shell', command: 'node', args: ['-e', script], ...rest });

test.each<[what: string, runner: object, result: object]>([
  [
    'its arguments, and its folder',
    node('console.log(process.argv[1], process.cwd().slice(-4))', {
      args: ['-e', 'console.log(process.argv[1], process.cwd().slice(-4))', '{component-name}:80'],
      cwd: 'docs',
    }),
    { stdout: 'date-picker:80 docs\n', exitCode: 0 },
  ],
  ['findings', node('console.error("2 faults"); process.exit(2)'), { stderr: '2 faults\n', exitCode: 2 }],
  [
    'a time limit',
    node('console.log("so far"); setInterval(() => {}, 9)', { timeout: 1500 }),
    { exitCode: 1, stopped: 'node was stopped after 1500 ms' },
  ],
  [
    'no program',
    { type: 'shell', command: 'no-such-program' },
    { stdout: '', stderr: '', exitCode: 1, args: [], stopped: 'spawn no-such-program ENOENT' },
  ],
  ['JSON', node('console.log("[1]")', { parser: 'json' }), { parsed: [1], exitCode: 0 }],
  ['no JSON', node('', { parser: 'json' }), { parseError: 'Unexpected end of JSON input', exitCode: 0 }],
])('a command with %s gives a result', async (_, runner, result) => {
  // Only the listed fields are compared. "DatePicker" is what turns "{component-name}:80" into
  // "date-picker:80" in the first case.
  expect(await audit(runner, 'DatePicker')).toMatchObject({ runnerType: 'shell', ...result });
});

test.each<[runner: object, componentName: string | undefined, reason: string]>([
  [node('', { cwd: '../sibling' }), 'Card', 'Audit cwd escapes project root: ../sibling'],
  [{ type: 'http' }, 'Card', 'Unsupported audit runner type: {"type":"http"}'],
  [{ type: 'vitest-storybook' }, undefined, 'vitest-storybook audit requires componentName'],
  [
    { type: 'vitest-storybook', filter: '{ComponentName}.stories.ts' },
    'date-picker',
    'Stories file not found: DatePicker.stories.ts',
  ],
])('refuses %j', async (runner, componentName, reason) => {
  // These have to reject, whereas a command that fails or is stopped resolves with its exit code.
  await expect(audit(runner, componentName)).rejects.toThrow(reason);
});

test('finds the report behind all else that the test runner says', () => {
  const read = (stdout: string, stderr = '') => interpretVitestStorybookOutput(stdout, stderr, 'storybook');
  const report = { numTotalTestSuites: 1, testResults: [] };
  // An object and a line with braces come before the report, so taking the first brace as its
  // start would fail.
  expect(read(`{ "a": 1 }\nInfo: {x}\n${JSON.stringify(report)}\n`)).toEqual(report);
  expect(read('', 'Error: No projects matched the filter "storybook".')).toEqual({
    error: expect.stringMatching(/^This library has no "storybook" Vitest project, /),
  });
  // The beginning has 10 characters, and with 4990 more the quoted output ends at 5000 of the 6010
  // given.
  expect(read(`{"numTotal${'x'.repeat(6000)}`, 'why')).toEqual({
    error: 'Failed to parse vitest output',
    stdout: `{"numTotal${'x'.repeat(4990)}`,
    stderr: 'why',
  });
});
