/*
 * Plays short histories of edits and sync passes by two designers who share one cloud project,
 * some drawn at random and some written out as fixed cases. Each pass first notes which tokens
 * differ from what the same designer's last pass left behind, then syncs, perhaps with a cut
 * request, an edit in the middle or an early end. After the last step both sync without trouble
 * until nothing should be outstanding, and their files must match as text. Where the clocks agree
 * and no edit fell inside a pass, the tokens must also be those of the latest noted edits.
 */
import * as fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCloud } from '../../../e2e/harness/cloud.ts';
import { type Designer, openDesigner } from '../../../e2e/harness/designer.ts';
import { freshHome } from '../../../e2e/harness/project.ts';
import { type CloudServer, cutAfter, cutBefore } from '../../../stand-ins/cloud/cloud-server.ts';
import { formatJson } from '../../files/json-file.ts';
import { indexPath, SyncIndex } from '../sync-state.ts';
import { sharedTokens } from './document-changes.ts';

const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const DARK = 'tokens/default/semantic.dark.tokens.json';
const START = {
  'corvalen.yml': 'tokens:\n  modes: { contexts: [light, dark] }\n',
  [PRIMITIVE]: formatJson({
    color: { $type: 'color', blue: { $value: '#00f' }, red: { $value: '#f00' }, tan: { $value: 'tan' } },
    size: { '1.5': { $value: 1.5 }, s: { $value: 'small' }, l: { $value: 'large' } },
  }),
  [DARK]: formatJson({ text: { $value: 'white' } }),
};
/**
 * Some of these exclude each other on purpose: `color.tan` is a token or, with `color.tan.deep`, a
 * group, but not both. `size.500` has an integer-like key, which JavaScript objects list before
 * their other keys, whenever it was added.
 */
const PATHS = [
  'color.blue',
  'color.red',
  'color.tan',
  'color.tan.deep',
  'color.new.$root',
  'color.new',
  'size.s',
  'size.500',
  'size.deep.er',
  'size.deep.$root',
];
/**
 * Generated edits refer to this list by index, so a change in its order or length gives the same
 * seed other histories.
 */
const PLACES = [
  ...[...PATHS, 'lime'].map((path) => ({ path, layer: 'primitive' })),
  ...['text', 'page.face'].map((path) => ({ path, layer: 'semantic', mode: 'dark' })),
];
/**
 * The first word picks the branch in `pass`. The second is the way the request is cut or, after
 * `dies`, the number of saves until the end.
 */
const TROUBLES = ['POST lost', 'POST unanswered', 'GET lost', 'GET unanswered', 'dies 1', 'dies 2', 'dies 3'];

const edit = fc.record({ place: fc.nat(PLACES.length - 1), isRemoval: fc.boolean() });
const step = fc.record({
  who: fc.nat(1),
  edits: fc.array(edit, { maxLength: 3 }),
  trouble: fc.option(fc.constantFrom(...TROUBLES), { freq: 2 }),
  /** While the pass waits for the cloud. */
  lateEdit: fc.option(edit, { freq: 4 }),
});
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;
type Edit = Step['edits'][number];

// Only `Date` is faked. Real timers go on running, so whatever waits on them during a pass isn't
// stuck.
beforeEach(() => {
  // An hour after it was written, a file that looks the same is the same.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  return () => void vi.useRealTimers();
});

/** `RUNS=1000 vitest run lib/sync/tokens/two-designers` goes through many more, and with another `SEED` through others. */
const { RUNS = 15, SEED = 1 } = process.env;

// Zero stands twice among the four skews, so that about half the runs can qualify for the stricter
// check on the latest edit. With -90000 the second clock is 90 s behind while passes are 1 s
// apart, so an edit that is really later can carry the earlier time.
test('two designers end with the same files, and with the later one of two edits', async () => {
  await freshHome();
  const cloud = await freshCloud();
  const skews = fc.constantFrom(0, 0, 5000, -90_000);
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 12 }), skews, (steps, skew) => live(cloud, steps, skew)),
    { seed: Number(SEED), numRuns: Number(RUNS) },
  );
});

/**
 * The path has to be in `PLACES`: for another one the index is -1, and `change` fails on it.
 */
const set = (path: string): Edit => ({ place: PLACES.findIndex((place) => place.path === path), isRemoval: false });
const remove = (path: string): Edit => ({ ...set(path), isRemoval: true });
const by = (who: number, edits: Edit[] = [], more: Partial<Step> = {}): Step => ({
  ...{ who, edits, trouble: null, lateEdit: null },
  ...more,
});

/** What the random cases have found, with the skew of the second clock. */
test.each<[string, number, Step[]]>([
  [
    'a pass without an answer after one that died while it wrote',
    0,
    [
      by(1, [set('text')]),
      by(0, [remove('color.blue')], { trouble: 'dies 2' }),
      by(0, [], { trouble: 'GET unanswered' }),
    ],
  ],
  ['a deletion that a later edit outdoes', -90_000, [by(0, [set('size.s')]), by(1, [remove('size.s')])]],
  [
    'a token that is made again, and then outdone',
    5000,
    [by(0, [], { lateEdit: remove('color.red') }), by(1, [set('color.red')]), by(0, [set('color.red')])],
  ],
  [
    'a group that loses its last token, and gets another before everybody has heard',
    0,
    [
      by(0, [remove('color.blue'), remove('color.red')]),
      by(0, [remove('color.tan')]),
      by(0, [], { lateEdit: set('color.blue') }),
    ],
  ],
  [
    'a group that comes back before others',
    -90_000,
    [
      by(1, [remove('color.tan')], { trouble: 'POST lost', lateEdit: remove('color.red') }),
      by(0, [], { lateEdit: set('color.red') }),
      by(0, [remove('color.blue')]),
    ],
  ],
  ['a group whose only token came and went', 0, [by(0, [set('page.face'), remove('page.face')])]],
])('%s', async (_, skew, steps) => {
  await freshHome();
  await live(await freshCloud(), steps, skew);
});

async function live(cloud: CloudServer, steps: Step[], skew: number): Promise<void> {
  // All random runs use one cloud, so the count of its projects gives each run a slug of its own.
  const shared = cloud.addProject({ slug: `northwind-${cloud.projects.length}` });
  const designers = [await openDesigner(cloud, shared, START), await openDesigner(cloud, shared, START)];
  const [mira, noor] = designers as [Designer, Designer];
  let now = Date.UTC(2027, 0);
  // Both designers draw from this counter. No two edits set the same value, so a set token always
  // differs from what was there before.
  let count = 0;
  const seen: { token: string; value: string | undefined; at: number }[] = [];
  // These start empty, so the first pass of each designer notes all tokens of the start files as
  // edits.
  const left = new Map<Designer, Map<string, string>>(designers.map((one) => [one, new Map()]));

  const change = (one: Designer, { place, isRemoval }: Edit) => {
    const { path, ...where } = PLACES[place] as (typeof PLACES)[number];
    return one.edit(path, isRemoval ? null : ++count, where);
  };

  async function pass(one: Designer, trouble: string | null = null, lateEdit: Edit | null = null): Promise<void> {
    // The true time moves on by 1 s with each pass. Only the designer's own clock gets the skew;
    // `seen` keeps the true time.
    now += 1000;
    one.now = now + (one === noor ? skew : 0);
    const before = await tokensOf(one);
    const known = left.get(one) as Map<string, string>;
    // The keys of both sides are needed: a removed token is only in `known`, and is noted with an
    // undefined value. Edits that cancel out between two passes, such as a token set and removed
    // again, leave no trace.
    for (const token of new Set([...before.keys(), ...known.keys()])) {
      if (before.get(token) !== known.get(token)) seen.push({ token, value: before.get(token), at: now });
    }
    const [kind = '', what] = trouble?.split(' ') ?? [];
    const studio = one.config.token;
    const route = `${kind} /token-ops`;
    const mend =
      kind === 'POST' || kind === 'GET'
        ? cloud.hinder(route, what === 'lost' ? cutBefore : cutAfter, { studio })
        : null;
    // The edit is finished before the request is answered, so it falls in the middle of the pass,
    // after the files were first looked at.
    const save: Parameters<CloudServer['hinder']>[1] = async (answer) => {
      if (lateEdit) await change(one, lateEdit);
      return answer();
    };
    const isOver = lateEdit && cloud.hinder('GET /token-ops', save, { studio, times: 1 });
    const index = kind === 'dies' ? new LastIndex(one, Number(what)) : one.index;
    // An error is accepted only where trouble was asked for. A late edit alone must not make a
    // pass fail.
    await one.sync(index).catch((error) => {
      if (!trouble) throw error;
    });
    // Both hindrances are lifted even if they never took effect: a pass that ends early may not
    // have sent the request, and the next one would be hit instead.
    mend?.();
    isOver?.();
    // Taken after failed passes, too, so that what a broken pass wrote into the files isn't noted
    // as an edit next time. Late edits also end up in here and are never noted, which is why the
    // check against `seen` leaves such histories out.
    left.set(one, await tokensOf(one));
  }

  for (const one of designers) await pass(one);
  for (const { who, edits, trouble, lateEdit } of steps) {
    const one = designers[who] as Designer;
    for (const each of edits) await change(one, each);
    await pass(one, trouble, lateEdit);
  }
  // Three untroubled rounds, in turn, let edits held back by earlier trouble go out and reach the
  // other side.
  for (const one of [...designers, ...designers, ...designers]) await pass(one);

  const files = await Promise.all(
    designers.map(({ project }) => Promise.all([PRIMITIVE, DARK].map((file) => project.text(file)))),
  );
  expect(files[1]).toEqual(files[0]);
  // Which of two edits was the later one is only known where the clocks are right, and both were made between passes.
  if (skew === 0 && steps.every(({ lateEdit }) => !lateEdit)) {
    expect([...(await tokensOf(mira))].sort()).toEqual(latest(seen));
  }
  // Not only after the test: a long run that is ended would leave thousands.
  for (const { project } of designers) await project.remove();
}

/** The edit that has to stand: between a token and a group in its place, the later one. */
function latest(seen: { token: string; value: string | undefined; at: number }[]): [string, string][] {
  // A later entry replaces an earlier one with the same key, so sorting by time leaves the last
  // edit of each token.
  const last = new Map(seen.toSorted((a, b) => a.at - b.at).map((edit) => [edit.token, edit]));
  const standing: [string, string][] = [];
  for (const { token, value } of [...last.values()].sort((a, b) => b.at - a.at)) {
    // The newest edits choose first. With `color.tan` set at 5000 and `color.tan.deep` at 7000,
    // the deeper one stands and `color.tan` is dropped. The dot in the prefix keeps a mere
    // similarity such as `color.tango` from counting as a clash.
    const isTaken = standing.some(([other]) => other.startsWith(`${token}.`) || token.startsWith(`${other}.`));
    if (value !== undefined && !isTaken) standing.push([token, value]);
  }
  return standing.sort();
}

async function tokensOf({ project }: Designer): Promise<Map<string, string>> {
  const files = [PRIMITIVE, DARK].map(async (file) => {
    const tokens = [...sharedTokens(await project.json(file))];
    return tokens.map(([path, token]) => [`${file} ${path}`, JSON.stringify(token.$value)] as const);
  });
  return new Map((await Promise.all(files)).flat());
}

/** The process ends once it has saved the state so many times. */
class LastIndex extends SyncIndex {
  #savesLeft: number;

  constructor({ project }: Designer, saves: number) {
    super(indexPath(project.root));
    this.#savesLeft = saves;
  }

  /**
   * The state is stored before the error is thrown, so the next pass starts from a completed save.
   * If a pass saves fewer times than the limit, it ends normally.
   */
  override save(...state: Parameters<SyncIndex['save']>): void {
    super.save(...state);
    this.#savesLeft -= 1;
    if (this.#savesLeft === 0) throw new Error('The process has ended.');
  }
}
