/*
 * Checks how single tokens are changed in a project's documents, through two entrances.
 * `saveTokens` takes changes made here: it waits at the project's gate, finds the active brand and
 * refuses bad names and new faults. It hands over to `changeTokens`, which the second group calls
 * directly, without those checks and for any brand. Both answer with `ok: false` and the clashing
 * paths when the files no longer hold what a change expects, and then write nothing. The tests
 * share `project`, which is laid afresh before each of them.
 */
import { setTimeout } from 'node:timers/promises';
import { beforeEach, describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { withGateClosed } from '../files/project-gate.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { changeTokens, saveTokens } from './token-changes.ts';

const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const SEMANTIC = 'tokens/default/semantic.tokens.json';
const DARK = 'tokens/default/semantic.dark.tokens.json';
/**
 * `$type` is left out altogether when none is given, since `toEqual` and the text comparisons
 * would show a needless one.
 */
const token = ($value: string, $type?: string) => ({ $value, ...($type && { $type }) });
const COLORS = { color: { blue: token('#00f'), red: token('#f00') } };

let project: Project;

beforeEach(async () => {
  project = await freshProject({
    'corvalen.yml': 'tokens:\n  modes: { contexts: [light, dark] }\n',
    [PRIMITIVE]: COLORS,
    [SEMANTIC]: { text: token('{color.blue}') },
  });
});

/**
 * A `value` of null deletes the token. A `before` of null says that there was none yet; the second
 * group leaves it undefined, and its changes then overwrite whatever value is there.
 */
const change = (path: string, value: object | null, before?: object | null, layer = 'primitive') => ({
  layer,
  path,
  value,
  before,
});

describe('what is made here', () => {
  it('is saved in all documents or in none', async () => {
    const text = (mode?: string) => ({ ...change('text', token('{color.red}'), null, 'semantic'), mode });
    // Light is the first mode and has no file of its own, so this token ends up in the base
    // document, as the last check on `SEMANTIC` shows.
    const page = { ...change('page', token('{color.blue}'), null, 'semantic'), mode: 'light' };
    const changes = [change('color.red', token('#a00'), COLORS.color.red), text('dark'), page];
    // Someone else has made red #b00, while the change expects #f00. That one clash also holds
    // back the two changes to the semantic layer.
    const theirs = { color: { ...COLORS.color, red: token('#b00') } };
    await project.lay({ [PRIMITIVE]: theirs });
    expect(await saveTokens(project.root, { changes })).toMatchObject({ ok: false, clashes: ['color.red (#b00)'] });
    // The dark document didn't exist before, so a missing file proves that no part of the save was
    // written.
    await expect(project.text(DARK)).rejects.toThrow('ENOENT');

    // Red is as expected again, and `size` is a token that the changes don't know of. It has to
    // survive the save and come back in `now`.
    await project.lay({ [PRIMITIVE]: { ...COLORS, size: token('1px') } });
    expect(await saveTokens(project.root, { changes })).toMatchObject({
      ok: true,
      now: { layers: { primitive: { size: token('1px') } }, overlays: { dark: { semantic: {} } } },
    });
    expect(await project.json(PRIMITIVE)).toMatchObject({ color: { red: token('#a00') }, size: token('1px') });
    expect(await project.json(DARK)).toEqual({ text: token('{color.red}') });
    expect(await project.json(SEMANTIC)).toHaveProperty('page');
    // Three saves start at once. Each reads the file only in its turn, so none overwrites
    // another's colour with an older copy.
    const names = ['cyan', 'gold', 'pink'];
    await Promise.all(
      names.map((name) => saveTokens(project.root, { changes: [change(`color.${name}`, token(name), null)] })),
    );
    expect(Object.keys((await project.json(PRIMITIVE)).color).sort()).toEqual(['blue', ...names, 'red'].sort());
  });

  it('takes the values of other modes along when a token is deleted', async () => {
    // `page` has a dark value but no base token. It stays, since only the deleted path is looked
    // for in the overlays.
    await project.lay({ [DARK]: { text: token('{color.red}'), page: token('#000') } });
    const before = token('{color.blue}');
    const { ok } = await saveTokens(project.root, { changes: [change('text', null, before, 'semantic')] });
    expect(ok).toBe(true);
    expect(await project.json(DARK)).toEqual({ page: token('#000') });
  });

  it("may be a group's own token", async () => {
    // A group can hold a token under `$root` beside its children. Changing it must leave the
    // group's `$type` and `dim` alone.
    await project.lay({ [PRIMITIVE]: { color: { $type: 'color', $root: token('#00f'), dim: token('#009') } } });
    const saved = await saveTokens(project.root, {
      changes: [
        change('color.$root', token('#00e'), token('#00f')),
        change('text', token('{color.$root}'), token('{color.blue}'), 'semantic'),
      ],
    });
    expect(saved.ok).toBe(true);
    expect(await project.json(PRIMITIVE)).toEqual({
      color: { $type: 'color', $root: token('#00e'), dim: token('#009') },
    });
  });

  it('joins what other layers change in the same file', async () => {
    // The file pattern names no layer, so both layers keep their dark values in one file. They are
    // written one after the other, and the second write has to merge with what the first stored:
    // `text` is there when `button` is added.
    await project.lay({
      'corvalen.yml':
        'tokens:\n  modes: { contexts: [light, dark], layers: [semantic, component], file: "{mode}.tokens.json" }\n',
      'tokens/default/component.tokens.json': { button: token('{text}') },
    });
    const dark = (path: string, layer: string) => ({
      ...change(path, token('{color.red}'), null, layer),
      mode: 'dark',
    });
    await saveTokens(project.root, { changes: [dark('text', 'semantic'), dark('button', 'component')] });
    expect(await project.json('tokens/default/dark.tokens.json')).toEqual({
      text: token('{color.red}'),
      button: token('{color.red}'),
    });
  });

  it('has names of its own, beside whatever others have named', async () => {
    // `color-red` and `color.red` share --color-red from the start. Such an old clash must not
    // block later saves.
    await project.lay({ [PRIMITIVE]: { ...COLORS, 'color-red': token('red') } });
    const save = (...changes: object[]) => saveTokens(project.root, { changes: changes as [] });
    // The names clash across layers: `color.blue` is primitive, the new token semantic.
    await expect(save(change('color-blue', token('#00a'), null, 'semantic'))).rejects.toThrow(
      '"color.blue" has the custom property --color-blue already. Choose another name.',
    );
    // Neither name is in the files yet; the two clash with each other within one save.
    await expect(save(change('a.b', token('1px'), null), change('a-b', token('1px'), null))).rejects.toThrow('--a-b');
    // Braces mark a reference, so a name that contains them could not be referred to.
    await expect(save(change('a.{b}', token('1px'), null))).rejects.toThrow("can't be the name of a token");
    expect(await save(change('color-red', token('#e00'), token('red')))).toMatchObject({ ok: true });
    // Deleting `color.blue` frees its custom property, so the name passes. The save then fails on
    // the reference that `semantic.text` still has to the old path.
    const renamed = [change('color.blue', null, COLORS.color.blue), change('color-blue', token('#00f'), null)];
    await expect(save(...renamed)).rejects.toThrow('Reference not found for semantic.text: {color.blue}');
  });

  it('makes room for a token before it comes, in whatever order the two are named', async () => {
    // `color.red` can't be a token and a group at once, so its deletion has to take effect first
    // although it is named second.
    const changes = [change('color.red.deep', token('#a00'), null), change('color.red', null, COLORS.color.red)];
    expect(await saveTokens(project.root, { changes })).toMatchObject({ ok: true });
    expect((await project.json(PRIMITIVE)).color.red).toEqual({ deep: token('#a00') });
  });

  it('waits while the files are replaced, and then goes where the tokens lie', async () => {
    // The gate is closed while the save below is called. The save finds its layout only after
    // passing the gate; had it done so earlier, it would have written to the old `tokens` folder.
    const replacing = withGateClosed(project.root, async () => {
      await setTimeout(20);
      await project.lay({ 'corvalen.yml': 'tokens: { dir: design }', 'design/default/primitive.tokens.json': COLORS });
    });
    await saveTokens(project.root, { changes: [change('color.red', token('#a00'), COLORS.color.red)] });
    await replacing;
    expect(await project.json(PRIMITIVE)).toEqual(COLORS);
    expect((await project.json('design/default/primitive.tokens.json')).color.red).toEqual(token('#a00'));
  });
});

describe('what comes from elsewhere', () => {
  // No `check` is passed, so names that clash and references that lead nowhere are accepted.
  const take = (changes: Parameters<typeof changeTokens>[2], brand = 'default') =>
    changeTokens(resolveTokenLayout(project.root), brand, changes);

  it('is taken as it is, in the documents of any brand, and leaves the rest as it was written', async () => {
    // The indentation, the number 1.50 and the group on one line would not survive parsing and
    // printing the whole document.
    const text = `{
    "$type": "color",
    "color": { "$description": "All", "blue": { "$value": "#00f" }, "1.5": { "$value": 1.50 } },
    "color-blue": { "$value": "navy", "$type": "color" }
}
`;
    await project.lay({ 'tokens/acme/semantic.tokens.json': text, 'tokens/acme/component.tokens.json': { old: {} } });
    // These would trip a strict or careless writer: `color-blue` clashes with `color.blue`,
    // {nowhere} doesn't exist, and `constructor` is a name that every plain object inherits.
    const changes = [
      change('color.blue', token('#00a', 'color'), undefined, 'semantic'),
      change('color.size', token('1px', 'dimension'), undefined, 'semantic'),
      change('color-blue', token('#00e', 'color'), undefined, 'semantic'),
      change('constructor.a', token('{nowhere}', 'color'), undefined, 'semantic'),
      change('old', null, undefined, 'component'),
      change('badge.face', token('red'), undefined, 'component'),
    ];
    expect(await take(changes, 'acme')).toMatchObject({ ok: true });
    // A `$type` equal to the inherited one isn't written, as for `constructor.a`; `size` differs
    // and gets its own. `color-blue` keeps the one it already had.
    expect(await project.text('tokens/acme/semantic.tokens.json')).toBe(`{
    "$type": "color",
    "color": { "$description": "All", "blue": { "$value": "#00a" }, "1.5": { "$value": 1.50 }, "size": { "$value": "1px", "$type": "dimension" } },
    "color-blue": { "$value": "#00e", "$type": "color" },
    "constructor": { "a": { "$value": "{nowhere}" } }
}
`);
    expect(await project.json('tokens/acme/component.tokens.json')).toEqual({ badge: { face: token('red') } });
    // Each brand's own tokens travel by themselves.
    await expect(project.text('tokens/default/component.tokens.json')).rejects.toThrow('ENOENT');
  });

  it('is decided by what the files hold then, and destroys no tokens that it doesn’t name', async () => {
    // Not awaited, so that the next call queues behind it. Its function must then already see the
    // green token.
    const earlier = take([change('color.green', token('#0f0'))]);
    const seen = take(({ base }) => {
      expect(base.get('primitive')).toHaveProperty('color.green');
      // Deleting the group names red, but not blue and green, so it is refused as a clash and red
      // stays too.
      return [change('color', null), change('color.red', null)];
    });
    expect(await seen).toMatchObject({ ok: false, clashes: ['color'] });
    expect(await earlier).toMatchObject({ ok: true });
    // Deleting a token that isn't there is no clash.
    expect(await take([change('color.red', null), change('color.gone', null)])).toMatchObject({ ok: true });
    expect(await project.json(PRIMITIVE)).toEqual({ color: { blue: token('#00f'), green: token('#0f0') } });
  });

  it('ends with the same text on the machine that made the tokens and on those that met them otherwise', async () => {
    const text = `{
  "$type": "color",
  "brand": { "red": { "$value": "#f00" }, "500": { "$value": "#555" } },
  "size": { "$value": "1px" }
}
`;
    const paths = ['brand.tan', 'brand.100', 'lime', 'brand.deep.sea', 'brand.aqua', 'age.old'];
    const tokenLayout = resolveTokenLayout(project.root);
    const make = (path: string) => saveTokens(project.root, { changes: [change(path, token(path, 'color'), null)] });
    const meet = (path: string) => take([change(path, token(path, 'color'))]);
    const ends = [];
    // One round saves the tokens as the machine that made them, the others take them in reverse
    // and in a mixed order. Each starts from the same text.
    for (const [add, met] of [
      [make, paths],
      [meet, paths.toReversed()],
      [meet, ['age.old', 'lime', 'brand.aqua', 'brand.100', 'brand.deep.sea', 'brand.tan']],
    ] as const) {
      await project.lay({ [PRIMITIVE]: text });
      for (const path of met) await add(path);
      // There are no changes here; the order alone makes `changeTokens` visit the document and
      // rearrange it.
      await changeTokens(tokenLayout, 'default', [], { order: () => [{ layer: 'primitive', paths }] });
      ends.push(await project.text(PRIMITIVE));
    }
    expect(new Set(ends).size).toBe(1);
    // `brand.100` comes before `red`, although `paths` names it after `tan`: JavaScript lists
    // whole-number keys first. The other new tokens follow the order of `paths` within their
    // groups, so `lime` precedes `age`.
    expect(ends[0]).toBe(`{
  "$type": "color",
  "brand": { "100": { "$value": "brand.100" }, "red": { "$value": "#f00" }, "tan": { "$value": "brand.tan" }, "deep": { "sea": { "$value": "brand.deep.sea" } }, "aqua": { "$value": "brand.aqua" }, "500": { "$value": "#555" } },
  "size": { "$value": "1px" },
  "lime": { "$value": "lime" },
  "age": { "old": { "$value": "age.old" } }
}
`);
  });
});
