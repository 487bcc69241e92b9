/*
 * Runs the agent's tools on a project with a few seeded files while somebody else changes those
 * files underneath, and checks that neither side's text is lost. Reads and writes go through `run`
 * and share one `known` map of what the model has seen. `project.lay` and `rm` change the files
 * without touching that map, so the order of read, foreign change and write decides what a test
 * expects. The last test works on a text in memory instead, to place a foreign write inside a
 * single tool call.
 */
import { rm } from 'node:fs/promises';
import { beforeEach, expect, it } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import type { Project } from '../../../e2e/harness/project.ts';
import { listAllPlatformComponents } from '../../../lib/components/platform-renderings.ts';
import { executeTool } from './execute-tool.ts';
import { standInServices } from './stand-in-services.ts';

const LIBRARY = 'platforms/react/ds-lib';
const CODE = `${LIBRARY}/src/components/Button/Button.tsx`;
const SPEC = 'specs/button.spec.yaml';
const TOKENS = 'tokens/default/semantic.tokens.json';
const token = ($value: string) => ({ $value });

let project: Project;
/**
 * Renewed before each test: a file read in an earlier one would otherwise count as read here, and
 * the refusals would not come.
 */
let known: Map<string, unknown>;

beforeEach(async () => {
  known = new Map();
  project = await openInPage({
    [CODE]: 'one',
    [SPEC]: 'name: Button\nnote: a\n',
    [TOKENS]: { a: token('1px'), b: token('2px') },
    [`${LIBRARY}/notes.md`]: 'one',
  });
});

const run = async (name: string, input: object) => (await executeTool(name, { ...input }, { known })).content;

it.each([
  ['component "Button"', CODE, 'read_component', 'write_component', { name: 'Button' }, { tsx: 'three' }],
  ['file "notes.md"', `${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md' }, { content: 'three' }],
])('never puts an old text of the %s over a newer one', async (what, path, read, write, thing, text) => {
  await run(read, thing);
  await run(write, { ...thing, ...text });
  expect(await project.text(path)).toBe('three');
  await project.lay({ [path]: 'theirs' });
  const newer = Object.fromEntries(Object.keys(text).map((key) => [key, 'four']));
  // Two rounds, because a refusal must not count as a reading. If the first one put "theirs" into
  // `known`, the second would pass as built on it and replace it.
  for (const _ of ['first', 'again']) {
    // It repeats what it wrote last, as it does with the files that it has no change for.
    expect(await run(write, { ...thing, ...text })).toMatch(/thers have changed its tsx|somebody else has changed/);
    expect(await run(write, { ...thing, ...newer })).toMatch(`Error: somebody else has changed the ${what}`);
  }
  expect(await project.text(path)).toBe('theirs');
  // Once "theirs" has been read, the very text that was held back above goes through.
  await run(read, thing);
  await run(write, { ...thing, ...text });
  expect(await project.text(path)).toBe('three');
});

it.each([
  ['component "Button" (tsx)', CODE, 'read_component', 'write_component', { name: 'Button', tsx: 'three' }],
  ['file "notes.md"', `${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md', content: 'three' }],
  ['file "notes.md"', `${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md', content: '' }],
  ['spec "Button"', SPEC, 'read_component', 'update_spec', { name: 'Button', yaml: 'name: Button\nnote: b\n' }],
])('replaces no %s unread', async (what, path, read, write, input) => {
  // Compared before and after the refused write, since the message alone would not prove that the
  // file was left as it was.
  const before = await project.text(path);
  expect(await run(write, input)).toContain(`Error: there is a ${what} already, and you haven't read it.`);
  expect(await project.text(path)).toBe(before);
  await run(read, input);
  await run(write, input);
  expect(await project.text(path)).not.toBe(before);
});

it.each([
  [CODE, 'read_component', 'write_component', { name: 'Button', tsx: 'one' }],
  [CODE, 'read_component', 'write_component', { name: 'Button', tsx: 'two' }],
  [`${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md', content: 'one' }],
  [`${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md', content: 'two' }],
  [`${LIBRARY}/notes.md`, 'read_file', 'write_file', { path: 'notes.md', content: 'new', limit: 1 }],
])('writes anew what was removed: %s with %s, %s of %j', async (path, read, write, input) => {
  await run(read, input);
  // Goes past the tools, so `known` still holds the text of a file that is gone. The write has to
  // notice that, and not report a foreign change.
  await rm(project.at(path));
  await run(write, input);
  // The text must stay the second member of each row's input: of `{ path, content: 'new', limit: 1
  // }` this takes "new".
  expect(await project.text(path)).toBe(Object.values(input)[1]);
});

it('writes what is new without having read anything', async () => {
  await run('write_component', { name: 'Card', tsx: 'one' });
  // Needs no reading in between: the model knows "one" because it wrote it, and there is no css
  // yet that it could have missed.
  await run('write_component', { name: 'Card', tsx: 'two', css: 'a' });
  await run('write_file', { path: 'empty.md', content: '' });
  await run('update_spec', { name: 'Card', yaml: 'name: Card\n' });
  expect(await project.text(`${LIBRARY}/src/components/Card/Card.tsx`)).toBe('two');
  expect(await project.text(`${LIBRARY}/empty.md`)).toBe('');
  expect(await project.text('specs/card.spec.yaml')).toBe('name: Card\n');
});

it('adds its change to a spec that others have changed, unless they changed the same', async () => {
  await run('read_component', { name: 'Button' });
  await project.lay({ [SPEC]: 'name: Button\nnote: theirs\n' });
  const yaml = 'name: Button\nnote: a\nintent: Mine\n';
  // Three texts meet here: the one read has "note: a", the file now has "note: theirs", and the
  // model's adds an intent. The model left the note as it had read it, so the foreign note stays
  // and the intent joins it.
  expect(await run('update_spec', { name: 'Button', yaml })).toBe(
    'Spec for "Button" saved. It also holds what others have changed meanwhile.',
  );
  const merged = 'name: Button\nnote: theirs\nintent: Mine\n';
  expect(await project.text(SPEC)).toBe(merged);
  // Now both sides depart from "Mine", the file to "Theirs" and the model to "Newer". No merge can
  // keep both, so the answer names the member and quotes what the file holds.
  await project.lay({ [SPEC]: merged.replace('Mine', 'Theirs') });
  expect(await run('update_spec', { name: 'Button', yaml: merged.replace('Mine', 'Newer') })).toMatch(
    /^Error: somebody else has changed the spec .*\nThe intent was changed in the file too\. There it says: "Theirs"$/,
  );
});

it('says of no component that it has what others have added to its spec', async () => {
  const standing = async () => (await listAllPlatformComponents(project.root)).react?.componentStatus;
  expect(await run('record_component_conformance', { name: 'Button' })).toMatch(/^Error: you haven't read the spec/);
  await run('read_component', { name: 'Button' });
  await run('record_component_conformance', { name: 'Button' });
  expect(await standing()).toMatchObject({ Button: { status: 'synced' } });
  await project.lay({ [SPEC]: 'name: Button\nnote: theirs\n' });
  await run('update_spec', { name: 'Button', yaml: 'name: Button\nnote: a\nstatus: stable\n' });
  await run('record_component_conformance', { name: 'Button' });
  // The save merged in "note: theirs", which the model was not shown. Conformance therefore has to
  // be recorded for the spec that it knows, which leaves the component behind the file.
  expect(await standing()).toMatchObject({ Button: { status: 'stale' } });
  // A port under another name hands on what it was given.
  await run('update_spec', { name: 'VButton', yaml: 'name: Button\nnote: a\nstatus: stable\n' });
  // The call says "VButton" but its yaml says "Button", and that must not create a second spec
  // file.
  expect(await project.files('specs')).toEqual(['button.spec.yaml']);
});

it('changes only those tokens of a layer, and those members of a token, that it means to', async () => {
  await run('read_token_files', { layer: 'semantic' });
  const theirs = { a: { ...token('1px'), $extensions: { 'org.test': 7 } }, b: token('5px') };
  await project.lay({ [TOKENS]: theirs });
  // Against what was read, only `a` differs (1px to 9px). `b` repeats the old 2px, which is no
  // change of the model's, so the foreign 5px has to survive this.
  await run('write_token_layer', { layer: 'semantic', content: { a: token('9px'), b: token('2px') } });
  // Called twice, before and after the second reading: first the model still takes `b` for 2px
  // while the file has 5px, then it knows the 5px.
  const writeB = () =>
    run('write_token', { layer: 'semantic', path: 'b', token: { ...token('6px'), $description: 'New' } });
  expect(await writeB()).toBe(
    'Error: somebody else has changed the token layer "semantic" (b (5px)) since you last read it. Nothing was written. Read it again and make your change in what it holds now.',
  );
  // Clashes are judged token by token: `a` can be written although `b` was refused just before.
  await run('write_token', { layer: 'semantic', path: 'a', token: token('8px') });
  await run('read_token_files', { layer: 'semantic' });
  await writeB();
  // The foreign `$extensions` of `a` outlive two writes that gave nothing but a `$value`.
  expect(await project.json(TOKENS)).toEqual({
    a: { ...theirs.a, $value: '8px' },
    b: { $value: '6px', $description: 'New' },
  });
});

it.each([
  ['patch_file', { path: 'a.md', operations: [{ search: 'one', replace: 'ONE' }] }],
  ['patch_component', { name: 'A', patches: [{ file: 'tsx', operations: [{ search: 'one', replace: 'ONE' }] }] }],
])('%s goes into what somebody has written in this very moment', async (tool, input) => {
  let inFile = 'one';
  const save = (text: string, base: string | undefined) => {
    // Somebody else gets in just before the first save, and just once, as the text is no longer
    // "one" afterwards. A save based on "one" fails then, and one based on "one, theirs" succeeds.
    if (inFile === 'one') inFile = 'one, theirs';
    if (base !== inFile) return false;
    inFile = text;
    return true;
  };
  const texts = () => ({ tsx: inFile, css: '', stories: '', template: '', schema: '' });
  const services = standInServices({
    readFile: async (path) => ({ path, content: inFile }),
    writeFile: async (path, content, base) =>
      save(content, base) ? { ok: true, path } : { ok: false, clashes: [path], now: inFile },
    readComponent: async (name) => ({ name, spec: '', ...texts() }),
    writeComponentFiles: async ({ tsx = '', base }) =>
      save(tsx, base?.tsx) ? { ok: true, path: '' } : { ok: false, clashes: ['tsx'], now: texts() },
  });
  // Without a `known` map, the base of the save can't come from an earlier call. The tool has to
  // take it from its own reading, and patch anew once it is refused.
  await executeTool(tool, input, {}, services);
  expect(inFile).toBe('ONE, theirs');
});
