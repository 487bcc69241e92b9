/*
 * Runs whole token passes between several designers and a cloud that runs inside the test, and
 * judges them by what ends up in the project files, in the cloud's log and in the answer of
 * `sync`. Each test starts with a fresh home, cloud and project and with one designer, whose
 * tokens reach the cloud only with her first `sync`; whoever joins and syncs after her meets a log
 * that is already filled. Designers have clocks of their own, which tests move by hand to decide
 * whose edit is the later one. Network trouble is laid on with `cloud.hinder`, which stays in
 * force until its answer is called, unless a number of times is given.
 */
import { rm, symlink, utimes } from 'node:fs/promises';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { freshCloud } from '../../../e2e/harness/cloud.ts';
import { type Designer, openDesigner } from '../../../e2e/harness/designer.ts';
import { freshHome, freshProject } from '../../../e2e/harness/project.ts';
import { branchOf, type CloudProject, cutBranch, type SentTokenOp } from '../../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutBefore, refuse } from '../../../stand-ins/cloud/cloud-server.ts';
import { formatJson } from '../../files/json-file.ts';
import { deleteBrand } from '../../tokens/brand-operations.ts';
import { openCopy } from '../copy.ts';
import { fetchTokens } from './token-pass.ts';

const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const SEMANTIC = 'tokens/default/semantic.tokens.json';
const DARK = 'tokens/default/semantic.dark.tokens.json';
const BRANDS = 'tokens/brands.json';
const token = ($value: unknown, $type?: string) => ({ $value, ...($type && { $type }) });
const MODES = 'tokens:\n  modes: { contexts: [light, dark] }\n';
/**
 * A path of 2000 segments. It gets as far as the cloud's log or a saved state below, but must
 * never reach a token file.
 */
const DEEP = Array(2000).fill('x').join('.');
const COLORS = { color: { blue: token('#00f'), red: token('#f00'), tan: token('tan') } };

let cloud: CloudServer;
let shared: CloudProject;
let mira: Designer;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  shared = cloud.addProject({ slug: 'northwind-ui' });
  mira = await openDesigner(cloud, shared, { [PRIMITIVE]: formatJson(COLORS) });
});

const join = (files: Record<string, string | object> = { [PRIMITIVE]: formatJson(COLORS) }) =>
  openDesigner(cloud, shared, files);
/**
 * Reads "main" alone, so an operation that was pushed to another branch doesn't show here.
 */
const log = () => branchOf(shared, 'main').tokenOps.map(({ op }) => op);
const colors = async (designer: Designer) => (await designer.project.json(PRIMITIVE)).color;

/** As a teammate's studio might send it, or a broken one. */
function say(op: Partial<SentTokenOp>): void {
  // The time is written as 15 digits of milliseconds, 5 digits of a counter and the node, so that
  // texts of equal form sort by time. Half a second ahead of Mira's clock, it is later than what
  // she has edited by then.
  const hlc = `${String(mira.now + 500).padStart(15, '0')}:00000:noor`;
  // What the caller gives comes last and replaces the defaults, even with values that the type
  // wouldn't describe; hence the cast below.
  const whole = {
    brand: 'default',
    layer: 'primitive',
    path: 'color.blue',
    op: 'set',
    value: token('#00a'),
    hlc,
    ...op,
  };
  // The operation goes straight into the log, not through a request, so it has to raise the count
  // itself: each entry needs a number of its own above the earlier ones.
  shared.tokenOpCount += 1;
  branchOf(shared, 'main').tokenOps.push({ number: shared.tokenOpCount, op: whole as SentTokenOp });
}

test('a power cut that has emptied documents takes no tokens from anybody', async () => {
  // The document of a mode is the harder case: when it is gone, that normally counts as deleting
  // its tokens, whereas a layer's own document is simply written back.
  const files = { [PRIMITIVE]: formatJson(COLORS), [SEMANTIC]: {}, [DARK]: { text: token('#fff', 'color') } };
  const noor = await join({ ...files, 'corvalen.yml': MODES });
  await noor.sync();
  const sent = log().length;
  for (const path of [PRIMITIVE, DARK]) {
    await noor.project.lay({ [path]: '' });
    // Before this computer was started.
    await utimes(noor.project.at(path), 1, 1);
  }
  // Nothing is pushed, as an emptied document must not read as three deleted colors. The same pass
  // puts the tokens back into both files.
  expect(await noor.sync()).toMatchObject({ pushed: 0 });
  expect(log()).toHaveLength(sent);
  expect([await colors(noor), await noor.project.json(DARK)]).toEqual([COLORS.color, files[DARK]]);
});

describe('what was edited', () => {
  test('keeps its time until it is in the cloud', async () => {
    await mira.sync();
    const noor = await join();
    await noor.sync();
    await mira.edit('color.red', '#a00');
    await mira.edit('color.tan', null);
    // Fails once and for Mira's requests only, so her two edits are found and given their times,
    // but stay in the outbox.
    cloud.hinder('POST /token-ops', refuse(500, 'down', 'The database is away.'), {
      times: 1,
      studio: mira.config.token,
    });
    const first = await mira.sync();
    expect(first).toMatchObject({ pushed: 0, unsent: { message: 'The database is away.' } });
    // Read from the saved state, because the times noted here are compared further down with those
    // that finally arrive.
    const { outbox } = mira.index.load(() => '');
    expect(outbox.map(({ op }) => [op.path, op.value?.$value])).toEqual([
      ['color.red', '#a00'],
      ['color.tan', undefined],
    ]);

    // A whole day without a network. Noor's edit is the later one by then.
    const mend = cloud.hinder('*', cutBefore, { studio: mira.config.token });
    await expect(mira.sync()).rejects.toThrow('could not be reached');
    // One minute after Mira's edit of the same token. Hers reaches the cloud a day later by her
    // clock; were it timed on sending, "#a00" would win over "#b00".
    noor.now += 60_000;
    await noor.edit('color.red', '#b00');
    await noor.sync();
    mira.now += 86_400_000;
    mend();
    expect(await mira.sync()).toMatchObject({ pushed: 2, unsent: null });
    // Both edits were found in one pass, which reads the clock once. They share their milliseconds
    // and differ in the counter: "color.red" came first, so "color.tan" has 00001.
    expect(
      log()
        .filter(({ path }) => path === 'color.tan')
        .at(-1)?.hlc,
    ).toBe(`${String(outbox[1]?.op.hlc.millis).padStart(15, '0')}:00001:${outbox[1]?.op.hlc.node}`);
    await noor.sync();
    expect([await colors(mira), await colors(noor)]).toEqual(
      Array(2).fill({ blue: token('#00f'), red: token('#b00') }),
    );
    const requests = cloud.plane.received.length;
    expect(await mira.sync()).toMatchObject({ pushed: 0, pulled: 0, written: [] });
    // A pass without news costs a single request, the one that asks for operations.
    expect(cloud.plane.received.slice(requests).map(({ method }) => method)).toEqual(['GET']);
  });

  test('goes on without what the cloud refuses, until that is edited again', async () => {
    await mira.sync();
    await mira.edit('color.red', '#a00');
    await mira.edit('color.blue', '#00a');
    await mira.edit('color.new', 'teal');
    // Turns down a whole request as soon as one of its operations is bad. Two pushed operations
    // therefore show that "color.blue" and "color.new" got through apart from "color.red".
    const refusal = cloud.hinder('POST /token-ops', async (answer, { body }) => {
      const { ops } = body as { ops: SentTokenOp[] };
      const isBad = ops.some(({ value }) => value?.$value === '#a00');
      return isBad ? { status: 422, body: { message: 'No red.' } } : answer();
    });
    const reason = 'The cloud refused the change of "color.red": No red.';
    expect(await mira.sync()).toMatchObject({ pushed: 2, unsent: { message: reason } });
    // The refused edit isn't forgotten: it is tried in each pass and reported with the same
    // reason.
    expect(await mira.sync()).toMatchObject({ pushed: 0, unsent: { message: reason } });
    await mira.edit('color.red', '#b00');
    // The answer of this pass is left open, as the refused operation may still be waiting beside
    // the new one. An outdated operation is given up once the cloud refuses it, so the next pass
    // must be free of it.
    await mira.sync();
    expect(await mira.sync()).toMatchObject({ pushed: 0, unsent: null });
    refusal();
    expect(
      log()
        .filter(({ path }) => path === 'color.red')
        .map(({ value }) => value?.$value),
    ).toEqual(['#f00', '#b00']);
  });
});

describe('another copy', () => {
  test('that lags behind takes over what the team has, and keeps what nobody else had', async () => {
    await mira.sync();
    await mira.edit('color.red', '#a00');
    await mira.edit('color.tan', null);
    await mira.sync();
    // Three differences at once: "color.red" is outdated, "color.tan" has been deleted by the
    // team, and "size" is unknown to the cloud. A deleted token is still known there, so only
    // "size" is added from this copy.
    const noor = await join({ [PRIMITIVE]: formatJson({ ...COLORS, size: token('1px') }) });
    const { replacedIn } = await noor.sync();
    expect(await noor.project.json(PRIMITIVE)).toEqual({
      color: { blue: token('#00f'), red: token('#a00') },
      size: token('1px'),
    });
    // What a pass overwrites is laid aside in a folder under the same paths, with the outdated
    // "color.red" and the deleted "color.tan" in it.
    expect(await noor.project.json(`${replacedIn}/${PRIMITIVE}`)).toMatchObject(COLORS);
    // Mira's file only gains "size". Nothing of hers is overwritten, so no such folder is made.
    expect((await mira.sync()).replacedIn).toBe(null);
    expect(await mira.project.text(PRIMITIVE)).toBe(await noor.project.text(PRIMITIVE));
  });

  test('that was offline from the first has the later edit all the same', async () => {
    await mira.sync();
    await mira.edit('color.red', '#a00');
    await mira.edit('color.blue', '#00a');
    await mira.sync();
    const noor = await join();
    const mend = cloud.hinder('*', cutBefore, { studio: noor.config.token });
    // This pass has to run before the edit, though it fails: what the document holds at first may
    // be outdated and is no edit, and only what differs afterwards counts as one.
    await expect(noor.sync()).rejects.toThrow('could not be reached');
    noor.now = mira.now + 60_000;
    await noor.edit('color.red', '#b00');
    await expect(noor.sync()).rejects.toThrow('could not be reached');
    mend();
    const { replacedIn } = await noor.sync();
    // "color.red" was edited a minute after Mira's change and wins. "color.blue" was never touched
    // here, so the cloud's value replaces it.
    expect(await colors(noor)).toEqual({ blue: token('#00a'), red: token('#b00'), tan: token('tan') });
    expect((await noor.project.json(`${replacedIn}/${PRIMITIVE}`)).color.blue).toEqual(token('#00f'));
  });

  test('gets each token with its type, and leaves the rest of its files as it was written', async () => {
    // Written by hand for what must survive: a type given by the group, a name with a dot in it,
    // the spelling 1.50, which parsing and printing would turn into 1.5, and a group with a member
    // called "value".
    const text = `{
    "$schema": "dtcg",
    "color": { "$type": "color", "$description": "All", "blue": { "$value": "#00f" }, "1.5": { "$value": 1.50 } },
    "size": { "s": { "value": "a group" } }
}
`;
    mira = await join({ [PRIMITIVE]: text });
    const noor = await join({ [PRIMITIVE]: text });
    const older = await join({ [PRIMITIVE]: { color: { blue: { value: '#00f', type: 'color' } } } });
    const bare = await join({});
    for (const one of [mira, noor, older, bare]) await one.sync();
    await mira.edit('color.red', '#f00');
    // Mira comes first in the list, so her edit is in the cloud before the other three ask for it.
    for (const one of [mira, noor, older, bare]) await one.sync();
    expect(await noor.project.text(PRIMITIVE)).toBe(await mira.project.text(PRIMITIVE));
    // The new token has no type of its own here, because its group already states it. Where no
    // group does, as in the two projects below, the type is written beside the value, in the
    // notation that the file uses.
    expect(await noor.project.text(PRIMITIVE)).toBe(text.replace('1.50 } }', '1.50 }, "red": { "$value": "#f00" } }'));
    expect(await older.project.json(PRIMITIVE)).toEqual({
      color: { blue: { value: '#00f', type: 'color' }, red: { value: '#f00', type: 'color' } },
    });
    expect(await bare.project.json(PRIMITIVE)).toEqual({
      color: { blue: token('#00f', 'color'), red: token('#f00', 'color') },
    });
  });

  test('loses a group that was deleted, with what it says of itself', async () => {
    const start = { color: { $type: 'color', blue: token('#00f') }, size: token('1px') };
    mira = await join({ [PRIMITIVE]: formatJson(start) });
    const noor = await join({ [PRIMITIVE]: formatJson(start) });
    await mira.sync();
    await noor.sync();
    const rest = formatJson({ size: token('1px') });
    // Deletes "color.blue", the only token of its group. The count of tokens in "color" falls from
    // 1 to 0, and a group emptied that way goes from the other copy together with its "$type".
    await mira.project.lay({ [PRIMITIVE]: rest });
    await mira.sync();
    await noor.sync();
    expect(await noor.project.text(PRIMITIVE)).toBe(rest);
  });

  test('on a branch goes on from where "main" was', async () => {
    const many = Object.fromEntries(Array.from({ length: 1100 }, (_, index) => [`t${index}`, token(index)]));
    mira = await join({ [PRIMITIVE]: formatJson(many) });
    // The 1100 operations come back as pulled, since a copy also hears its own from the cloud;
    // they change no file.
    expect(await mira.sync()).toMatchObject({ pushed: 1100, pulled: 1100, written: [] });
    cutBranch(shared, 'draft');
    // The branch is cut in the cloud and in the local state alike. With the cursor of "main"
    // carried over, the next pass pulls one operation instead of 1101.
    mira.index.forkBranch('draft', 'main');
    mira.config.branch = 'draft';
    await mira.edit('t7', 'new');
    expect(await mira.sync()).toMatchObject({ pushed: 1, pulled: 1, written: [] });
    expect(log()).toHaveLength(1100);
  });
});

describe("a group's own token", () => {
  const START = { color: { $root: token('#00f'), red: token('#f00') } };
  /** As a studio leaves it that passes over such tokens, once it has heard of them all. */
  async function makeOlder({ project }: Designer, cursor: string): Promise<void> {
    // Takes out the part of the state in which groups' own tokens are kept aside. The check that
    // follows makes sure that the rest holds none of them.
    const { passedOver, ...state } = await project.json('.corvalen/sync.json');
    expect(JSON.stringify(state)).not.toContain('$root');
    for (const document of Object.values<Record<string, unknown>>(state.notes.main.tokenDocuments)) {
      delete document.hasGroupTokens;
    }
    // The cursor stands behind operations that the state no longer knows. Asking from there on
    // would never bring them, so they arrive only if the studio asks again from further back.
    state.branches.main.cursor = cursor;
    await project.lay({ '.corvalen/sync.json': state });
  }

  test('travels beside the others, and is asked for again after an update', async () => {
    mira = await join({ [PRIMITIVE]: START });
    const noor = await join({ [PRIMITIVE]: START });
    await mira.sync();
    await noor.sync();
    await mira.edit('color.$root', '#00a');
    await mira.sync();
    await makeOlder(noor, mira.index.load().cursor);
    // What stands here may be older than the cloud's, but is no edit.
    const { pushed, replacedIn } = await noor.sync();
    // The outdated "$root" in the file is neither sent as an edit nor kept: the cloud's value
    // replaces it, and the old one is laid aside.
    expect([pushed, await colors(noor)]).toEqual([0, { ...START.color, $root: token('#00a') }]);
    expect((await noor.project.json(`${replacedIn}/${PRIMITIVE}`)).color).toEqual(START.color);
    expect(await noor.sync()).toMatchObject({ pulled: 0, written: [] });

    await noor.edit('color.$root', null);
    await noor.sync();
    await mira.sync();
    expect(await colors(mira)).toEqual({ red: token('#f00') });
  });

  test('stays on a branch that is from before it travelled', async () => {
    mira = await join({ [PRIMITIVE]: START });
    await mira.sync();
    cutBranch(shared, 'draft');
    const draft = branchOf(shared, 'draft');
    // Makes the branch one that has never heard of "$root". That it says nothing of the token must
    // not be taken for a deletion.
    draft.tokenOps = draft.tokenOps.filter(({ op }) => !op.path.includes('$root'));
    const copy = await openCopy(mira.project.root, { ...mira.config, branch: 'draft' });
    // Two steps, both awaited: `fetchTokens` answers with a function, and the files are looked at
    // only after that has run as well.
    await (await fetchTokens({ ...copy, index: mira.index.scopedTo({ branch: 'draft' }) }))();
    expect(await colors(mira)).toEqual(START.color);
  });
});

describe('what nobody could hold', () => {
  test('costs itself alone', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    await mira.sync();
    say({ hlc: 'yesterday' });
    // Well formed, with exactly 26 characters, but in the year 6000. Accepted, such a time would
    // win over every edit made until then.
    say({ hlc: `${Date.UTC(6000, 0)}:00000:noor`.padStart(26, '0') });
    say({ path: '__proto__.x' });
    say({ path: 'color.$description' });
    say({ value: { color: 'red' } });
    say({ brand: '../../x' });
    // Odd but sound: the path becomes ordinary members of the document, as the file below shows.
    say({ path: 'constructor.prototype' });
    // "color.red" is a token already and can't be a group as well. The later operation takes the
    // place in the file, while the value of "color.red" stays known.
    say({ path: 'color.red.dark' });
    say({ path: DEEP });
    say({ value: JSON.parse(`{ "$value": ${'['.repeat(100)}${']'.repeat(100)} }`) });
    await mira.sync();
    expect(warn.mock.calls.flat().join()).toMatch(/yesterday.*noor.*__proto__.*\$description.*"color":"red".*\.\.\/x/s);
    warn.mockRestore();
    expect(await mira.project.json(PRIMITIVE)).toEqual({
      color: { blue: token('#00f'), tan: token('tan'), red: { dark: token('#00a') } },
      constructor: { prototype: token('#00a') },
    });
    // "color.red" is no longer in the file as a token, yet that isn't taken for an edit and no
    // deletion is sent.
    expect(await mira.sync()).toMatchObject({ pushed: 0, written: [] });
    say({ path: 'color.red.dark', op: 'del', value: null });
    await mira.sync();
    // With the token below it gone, "color.red" is back with the value that it had all along.
    expect((await colors(mira)).red).toEqual(token('#f00'));
  });

  test('goes from a copy that has kept it', async () => {
    await mira.sync();
    const state = await mira.project.json('.corvalen/sync.json');
    const deep = { brand: 'default', layer: 'primitive', op: { path: DEEP, value: token('#00a'), hlc: state.hlc } };
    // The path is put into both the operations and the unfinished writes, as these are filtered
    // separately when the state is loaded.
    state.branches.main.ops.push(deep);
    state.notes.main.tokenWrites = [
      { brand: 'default', layer: 'primitive', path: DEEP, from: null, to: token('#00a') },
    ];
    await mira.project.lay({ '.corvalen/sync.json': state });
    // Gives the pass some news. The state is saved only if something has changed, and dropping the
    // path on loading doesn't count as a change, so it could otherwise stay in the saved state.
    say({});
    await mira.sync();
    expect(await mira.project.json(PRIMITIVE)).toEqual({ color: { ...COLORS.color, blue: token('#00a') } });
    expect(await mira.project.text('.corvalen/sync.json')).not.toContain(DEEP);
  });

  test.each([
    ['corvalen.yml', 'tokens: [', /corvalen.yml cannot be read/],
    [PRIMITIVE, '{ "color": ', /primitive.tokens.json is not valid JSON/],
    [BRANDS, '{', /brands.json is not valid JSON/],
  ])('a broken %s ends the pass before anything is sent', async (file, text, reason) => {
    await mira.sync();
    const requests = cloud.plane.received.length;
    await mira.project.lay({ [file]: text });
    await expect(mira.sync()).rejects.toThrow(reason);
    // The count of requests hasn't moved: settings, brands and documents are read before the cloud
    // is asked for anything.
    expect(cloud.plane.received).toHaveLength(requests);
  });

  test('a folder outside the project takes no part', async () => {
    await mira.sync();
    const noor = await join({ 'corvalen.yml': 'tokens: { dir: elsewhere }\n' });
    const outside = await freshProject();
    await symlink(outside.root, noor.project.at('elsewhere'));
    // The three colors are heard, but the link leads out of the project, so nothing is written
    // through it.
    expect(await noor.sync()).toMatchObject({ pulled: 3, written: [] });
    expect(await outside.files()).toEqual([]);
  });
});

describe('a document', () => {
  test('that is missing is written back; one of a mode was taken away', async () => {
    mira = await join({
      'corvalen.yml': MODES,
      [PRIMITIVE]: formatJson(COLORS),
      [SEMANTIC]: { text: token('a') },
      [DARK]: { text: token('b') },
    });
    await mira.sync();
    await rm(mira.project.at(PRIMITIVE));
    await rm(mira.project.at(DARK));
    // One operation is pushed, the deletion of the dark "text". The primitive document is restored
    // instead, and its three tokens cause no deletions.
    expect(await mira.sync()).toMatchObject({ pushed: 1, written: [{ brand: 'default', layer: 'primitive' }] });
    expect(await mira.project.text(PRIMITIVE)).toBe(formatJson(COLORS));
    expect(log().at(-1)).toMatchObject({ layer: 'semantic@dark', path: 'text', op: 'del' });
  });

  test('of a layer that isn’t declared for a moment loses neither edits nor news', async () => {
    const files = {
      'corvalen.yml': MODES,
      [SEMANTIC]: { text: token('a') },
      [DARK]: formatJson({ text: token('b'), page: token('c') }),
    };
    mira = await join(files);
    const noor = await join(files);
    await mira.sync();
    await noor.sync();
    cloud.hinder('POST /token-ops', refuse(500), { times: 1 });
    await mira.edit('text', 'mine', { layer: 'semantic', mode: 'dark' });
    await mira.sync();
    // The mode is no longer declared, while one edit is still unsent and a teammate's change is on
    // its way. Both have to wait in the state, as the layer has no place in the project.
    await mira.project.lay({ 'corvalen.yml': 'tokens: {}\n' });
    await noor.edit('page', 'hers', { layer: 'semantic', mode: 'dark' });
    await noor.sync();
    expect(await mira.sync()).toMatchObject({ pushed: 0, unrepresentable: [{ layer: 'semantic@dark', ops: 1 }] });
    await mira.project.lay({ 'corvalen.yml': MODES });
    await mira.sync();
    await noor.sync();
    for (const { project } of [mira, noor])
      expect(await project.json(DARK)).toEqual({ text: token('mine'), page: token('hers') });
  });

  test('of a brand that has just come is known before anybody edits it', async () => {
    const [light, dark] = ['tokens/acme/semantic.tokens.json', 'tokens/acme/semantic.dark.tokens.json'];
    const brands = { active: 'default', brands: ['default', 'acme'] };
    mira = await join({
      'corvalen.yml': MODES,
      [BRANDS]: brands,
      [light]: { red: token('a') },
      [dark]: { red: token('a') },
    });
    const noor = await join({ 'corvalen.yml': MODES });
    await mira.sync();
    await noor.sync();
    // The first change after the brand arrived. It counts as an edit only because the documents
    // were noted as known when they were written; otherwise "hers" would pass for an outdated
    // value and be replaced.
    await noor.project.lay({ [light]: { red: token('hers') } });
    expect(await noor.sync()).toMatchObject({ pushed: 1, written: [] });
    expect(await noor.project.json(light)).toEqual({ red: token('hers') });
    // Deleted here, it comes back with a change of one of its documents.
    await deleteBrand(noor.project.root, 'acme');
    await noor.sync();
    await mira.sync();
    await mira.project.lay({ [light]: { red: token('b') } });
    await mira.sync();
    await noor.sync();
    // Only the light document had changed when the brand came back, but the dark one returned with
    // it. It has to be known again too, or this change would be lost.
    await noor.project.lay({ [dark]: { red: token('hers') } });
    await noor.sync();
    await mira.sync();
    for (const { project } of [mira, noor])
      expect([await project.json(light), await project.json(dark)]).toEqual([
        { red: token('b') },
        { red: token('hers') },
      ]);
  });

  test('of a brand that was deleted here comes back only with a teammate’s change', async () => {
    const acme = 'tokens/acme/semantic.tokens.json';
    const files = {
      [BRANDS]: { active: 'default', brands: ['default', 'acme'] },
      [acme]: formatJson({ text: token('a') }),
    };
    mira = await join(files);
    const noor = await join({});
    await mira.sync();
    await noor.sync();
    expect(await noor.project.json(BRANDS)).toMatchObject(files[BRANDS]);
    expect(await noor.project.json(acme)).toEqual({ text: token('a') });

    await rm(noor.project.at('tokens/acme'), { recursive: true });
    await noor.project.lay({ [BRANDS]: { active: 'default', brands: ['default'] } });
    // Removing a brand is a local matter: its tokens aren't deleted for the team, and it isn't
    // written back without news.
    expect(await noor.sync()).toMatchObject({ pushed: 0, written: [] });
    await mira.project.lay({ [acme]: { text: token('b') } });
    await mira.sync();
    // Somebody has put older tokens into the folder.
    await noor.project.lay({ [acme]: { text: token('old') } });
    // Once a brand has left the project, what lies in its folder may be outdated. So "old" isn't
    // sent as an edit but laid aside, and the teammate's "b" takes its place.
    const { replacedIn } = await noor.sync();
    expect(await noor.project.json(`${replacedIn}/${acme}`)).toEqual({ text: token('old') });
    expect(await noor.project.json(acme)).toEqual({ text: token('b') });
    expect((await noor.project.json(BRANDS)).brands).toEqual(['default', 'acme']);

    await mira.project.lay({ [acme]: { text: token('c') } });
    await mira.sync();
    // Deletes the brand while the request is under way, before its answer arrives with "c". The
    // pass began with the brand in place and must notice before writing that it is gone, or the
    // folder would come back.
    cloud.hinder('GET /token-ops', async (answer) => {
      await deleteBrand(noor.project.root, 'acme');
      return answer();
    });
    expect(await noor.sync()).toMatchObject({ written: [] });
    expect(await noor.project.files('tokens/acme')).toEqual([]);
  });
});
