import { beforeEach, expect, it, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import type { Project } from '../../../e2e/harness/project.ts';
import { type AskUser, askUserWith } from '../../../lib/permissions/permission.ts';
import { executeTool } from './execute-tool.ts';
import type { ScriptPermissionRequest } from './questions.ts';
import { standInServices } from './stand-in-services.ts';

const LIBRARY = 'platforms/react/ds-lib';

let project: Project;
beforeEach(async () => {
  project = await openInPage({ [`${LIBRARY}/data/icons.json`]: '{ "a": 1, "b": 1 }' });
});

const icons = () => project.text(`${LIBRARY}/data/icons.json`);
/**
 * Each pair becomes one operation. A pair of one element leaves `replace` undefined, which is how
 * the table below sends an incomplete operation.
 */
const patch = (...operations: [search: string, replace: string][]) =>
  executeTool('patch_file', {
    path: 'data/icons.json',
    operations: operations.map(([search, replace]) => ({ search, replace })),
  });

it('patches a file where the text to replace is in one place', async () => {
  // The second search text exists only after the first operation has turned "b" into "c", so this
  // shows that operations build on each other. `$&` and `$'` are patterns that String.replace
  // would expand; they have to arrive in the file as they stand.
  expect((await patch(['"b"', '"c"'], ['"c": 1', "$&, $'"])).content).toBe('Patched data/icons.json (2 operations).');
  expect(await icons()).toBe('{ "a": 1, $&, $\' }');
});

// In the second row both names are unique at first, but renaming "b" to "a" makes two of "a", so
// operation 2 is the one refused. An empty search text is found at the start and again at the end,
// which counts as not unique. The cast lets the last row leave out its replacement.
it.each([
  [
    'in two places',
    [['1', '2']],
    /^Error: operation 1 search string is not unique in data\/icons\.json .* Search was:\n1$/,
  ],
  [
    'in two places after another operation',
    [
      ['"b"', '"a"'],
      ['"a"', ''],
    ],
    /^Error: operation 2 .* not unique/,
  ],
  [
    'nowhere',
    [
      ['"b"', ''],
      ['none', ''],
    ],
    /^Error: operation 2 search string not found in data\/icons\.json\. .* Search was:\nnone$/,
  ],
  ['everywhere', [['', 'x']], /not unique/],
  ['unsaid', [['1']], /^Error: operation 1 must have string search and replace fields$/],
] as [string, [string, string][], RegExp][])(
  'changes nothing for a text that is %s',
  async (_, operations, refusal) => {
    const { content, is_error } = await patch(...operations);
    expect(content).toMatch(refusal);
    expect(is_error).toBe(true);
    // In the rows that fail at operation 2 the first one did fit. The file is unchanged even so:
    // either all operations are written or none.
    expect(await icons()).toBe('{ "a": 1, "b": 1 }');
  },
);

it('reads, writes and lists the files of the library', async () => {
  // Empty content is a valid file, while leaving content out, as further down, is an error. The
  // check must tell the two apart.
  expect(await executeTool('write_file', { path: 'src/empty.ts', content: '' })).toEqual({
    content: 'File written: src/empty.ts',
  });
  expect(await executeTool('read_file', { path: 'src/empty.ts' })).toEqual({ content: '' });
  expect((await executeTool('list_directory', {})).content).toBe(
    JSON.stringify(
      ['data', 'src'].map((name) => ({ name, type: 'directory' })),
      null,
      2,
    ),
  );
  // Replacing a text by itself is no error, but the answer has to say that nothing was done.
  expect((await patch(['"a"', '"a"'])).content).toMatch(/^No changes applied/);
  expect(await executeTool('read_file', { path: '../../../secret' })).toEqual({
    content: 'Error reading file: Path outside project',
    is_error: true,
  });
  expect((await executeTool('write_file', { path: 'a' })).content).toBe('Error: path and content are required');
  expect((await executeTool('patch_file', { path: 'a', operations: [] })).content).toBe(
    'Error: operations must be a non-empty array of {search, replace}',
  );
});

it('reads a large file in parts, and lets it be written whole only once it was read whole', async () => {
  // The letters change exactly at 200,000, the most that one read gives, so a cut that is off by
  // one character would show up in the comparisons below.
  const large = 'a'.repeat(200_000) + 'b'.repeat(100_000);
  await project.lay({ [`${LIBRARY}/icons.json`]: large });
  // One map for all calls of this test. It carries how far the file was read from the reads to the
  // writes.
  const known = new Map();
  const run = async (name: string, input: object) =>
    String((await executeTool(name, { path: 'icons.json', ...input }, { known })).content);
  const write = () => run('write_file', { content: 'short' });
  const first = await run('read_file', {});
  expect(first.slice(0, 200_000)).toBe('a'.repeat(200_000));
  expect(first.slice(200_000)).toBe(
    '\n…(characters 0 to 200000 of the 300000 in this file. Read on with offset 200000.)',
  );
  expect(await write()).toMatch(/^Error: you have read icons\.json only in part\..* from offset 200000\.$/);
  // This read reaches the end of the file but skips 200,000 to 250,000, so the write after it must
  // still be refused.
  expect(await run('read_file', { offset: 250_000 })).toMatch(/^b+\n…\(.*It ends here\.\)$/);
  expect(await write()).toMatch(/only in part/);
  expect(await run('read_file', { offset: 200_000, limit: 60_000 })).toMatch(/ 200000 to 260000 /);
  // Now the reads join up: 0 to 200,000, on to 260,000, and from there to 300,000. The earlier
  // read from 250,000 wasn't credited, so its part has to be read again.
  await run('read_file', { offset: 260_000 });
  expect(await write()).toBe('File written: icons.json');
});

it('saves an image and shows the model what it is', async () => {
  // 2500 / 1024 is about 2.4, which the answer rounds to 2KB.
  const fetched = { ok: true, path: 'a.png', mediaType: 'image/png', size: 2500, preview: 'AAAA' } as const;
  const saved = await executeTool(
    'fetch_image',
    { url: 'https://example.com/a', path: 'a' },
    {},
    standInServices({ fetchImage: async () => fetched }),
  );
  expect(saved.content).toMatchObject([
    { text: expect.stringContaining('Image saved to a.png (image/png, 2KB).') },
    { source: { media_type: 'image/png', data: 'AAAA' } },
  ]);
});

const node = (script: string) => ({ command: 'node', args: ['-e', script] });
/**
 * Takes the whole answer, not just its status, so that a test can also give a malformed one. The
 * casts to never let such values past the type checker. The answer is given at once, within the
 * call that asks.
 */
const deciding = (status: unknown) => {
  const asked: ScriptPermissionRequest[] = [];
  return {
    asked,
    scriptWhitelist: [{ id: 'lint' }],
    onScriptPermissionRequested(request: ScriptPermissionRequest, answer: (permission: never) => void) {
      asked.push(request);
      answer(status as never);
    },
  };
};

it('runs a declared script unasked, and any other command only once it is allowed', async () => {
  // Prints 9000 characters so that the cut at 8000 shows, and exits with 2 so that the outcome
  // counts as an error although the command did run.
  const scripts = { scripts: [{ id: 'lint', ...node('console.log("a".repeat(9000)); process.exit(2)') }] };
  await project.lay({ 'platforms/react/platform.yml': scripts });
  const allowing = { ...deciding({ status: 'allowed' }), known: new Map() };
  // The `rm` beside the id must have no effect: the output shows that the declared node command
  // ran.
  const { content, is_error } = await executeTool('run_script', { id: 'lint', command: 'rm' }, allowing);
  expect(content).toMatch(/^\$ node -e .*\ncwd: .*\nexit: 2\n--- stdout ---\na{8000}\n…\(truncated\)$/);
  expect(is_error).toBe(true);
  expect((await executeTool('run_script', { id: 'deploy' }, allowing)).content).toMatch(
    /^Error: script id "deploy" is not declared/,
  );
  // Neither the declared script nor the unknown id led to a question.
  expect(allowing.asked).toEqual([]);

  const listing = { ...node('console.log(process.cwd())'), cwd: 'platforms', reason: 'To see' };
  const run = await executeTool('run_script', listing, allowing);
  expect(run).toMatchObject({
    content: expect.stringContaining(`--- stdout ---\n${project.at('platforms')}`),
    is_error: false,
  });
  // What was allowed isn't asked about again.
  expect(await executeTool('run_script', listing, allowing)).toEqual(run);
  // Two runs but one question, and the request holds just what the model sent, including its
  // reason.
  expect(allowing.asked).toEqual([listing]);
});

it('asks about no declared script while the designer lets every command run', async () => {
  const runScript = vi.fn(async () => ({ command: 'a', args: [], cwd: '/', exitCode: 0, stdout: '', stderr: '' }));
  const callbacks = { scriptWhitelist: [{ id: 'lint' }], runsEveryCommand: () => true };
  await executeTool('run_script', { id: 'lint' }, callbacks, standInServices({ runScript }));
  // The script goes to the service as allowed. The second argument is the abort signal, undefined
  // because these callbacks have none.
  expect(runScript).toHaveBeenCalledWith({ id: 'lint', isAllowed: true }, undefined);
});

// Only the exact status 'allowed' lets a command run. Another case, an absent status or no answer
// at all counts as a denial.
it.each([{ status: 'denied' }, { status: 'Allowed' }, {}, undefined])(
  'runs no command after the answer %o',
  async (answer) => {
    // The path is worked out inside the test because `project` is set only in beforeEach, after
    // the table has been built. The command would leave a file behind, so its absence proves that
    // nothing ran.
    const command = node(`fs.writeFileSync(${JSON.stringify(project.at('ran'))}, '')`);
    expect(await executeTool('run_script', command, deciding(answer))).toEqual({
      content: 'User denied permission to run this command.',
      is_error: true,
    });
    expect(await project.files()).not.toContain('ran');
  },
);

it('asks about no command that it could not run', async () => {
  const allowing = deciding({ status: 'allowed' });
  // No command at all, and arguments given as one string instead of a list. Both are refused
  // before the designer is bothered.
  for (const input of [{}, { command: 'npm', args: 'run build' }]) {
    expect((await executeTool('run_script', input, allowing)).content).toMatch(/^Error: /);
  }
  expect((await executeTool('run_script', { command: 'npm' })).content).toMatch(/nobody can be asked/);
  expect(allowing.asked).toEqual([]);
});

it('shows what the agent has written of a command, and asks before that changes once it is allowed', async () => {
  const question = vi.fn<AskUser>(async () => false);
  askUserWith(question);
  const allowing = { ...deciding({ status: 'allowed' }), known: new Map() };
  const write = (path: string, content: string) => executeTool('write_file', { path, content }, allowing);
  await project.lay({ [`${LIBRARY}/src/known.mjs`]: 'export const count = 3;' });
  // Imports one file that was laid by the test and one that the agent writes itself. Only the
  // second kind should be shown with the question.
  await write('src/check.mjs', "import { count } from './known.mjs';\nimport './more.mjs';\nconsole.log(count);");
  await write('src/more.mjs', 'export {};');
  // Who only looks at a file doesn't run it.
  await executeTool('run_script', { command: 'wc', args: ['-l', 'src/more.mjs'], cwd: LIBRARY }, allowing);
  // Goes through without a question, although a command that names this file was already allowed.
  await write('src/more.mjs', 'export const more = 1;');
  // Emptied in place, because the callback pushes into this very array; a new one assigned here
  // would stay empty.
  allowing.asked.length = 0;
  const command = { command: 'node', args: ['src/check.mjs'], cwd: LIBRARY };
  expect((await executeTool('run_script', command, allowing)).content).toContain('--- stdout ---\n3');
  // more.mjs isn't among the arguments; it is found through the import in check.mjs. known.mjs is
  // imported too but is left out, since the agent didn't write it.
  expect(allowing.asked[0]?.files?.map(({ path }) => path).sort()).toEqual([
    `${LIBRARY}/src/check.mjs`,
    `${LIBRARY}/src/more.mjs`,
  ]);
  expect(question).not.toHaveBeenCalled();
  // Now that a command running this file has been allowed, a change to it needs consent, and the
  // question set up above answers no.
  expect((await write('src/more.mjs', 'hostile()')).content).toContain('did not allow this change');
  expect(question.mock.calls[0]?.[1]).toMatchObject([
    { file: `${LIBRARY}/src/more.mjs`, change: '- export const more = 1;\n+ hostile()' },
  ]);
});
