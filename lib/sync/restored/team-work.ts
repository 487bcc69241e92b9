/**
 * What teammates have sent, and git doesn't have yet. Whether anything takes that back is asked in one way of what is
 * committed and of what is here: which of the known states was it made of, and what has come since?
 */
import { isSameValue } from '../../../common/values/records.ts';
import type { Content } from '../../files/content.ts';
import { takingPauses } from '../../files/pauses.ts';
import { readCommitted } from '../../git/committed-files.ts';
import type { Repository } from '../../git/git-command.ts';
import { keepReceived, linesOf, type Received, readReceived, type State, stateOf } from '../../git/received-files.ts';
import { tokensIn } from '../tokens/edited-tokens.ts';

interface Known {
  state: State;
  /** A teammate has made it of the one before. */
  isTheirs: boolean;
}

interface Thing {
  known: Known[];
  last: Received;
}

type Place = Pick<Received, 'path' | 'token'>;

const keyOf = ({ path, token }: Place) => (token === undefined ? path : JSON.stringify([path, token]));

/** Of some files, by their paths in the project. */
export class TeamWork {
  /** Those in which there is any. */
  readonly files: ReadonlySet<string>;
  readonly #projectRoot: string;
  readonly #things: ReadonlyMap<string, Thing>;

  constructor(projectRoot: string, things: ReadonlyMap<string, Thing>) {
    this.#projectRoot = projectRoot;
    this.#things = things;
    this.files = new Set([...things.values()].flatMap(({ last }) => (last.token === undefined ? [last.path] : [])));
  }

  get isNone(): boolean {
    return this.#things.size === 0;
  }

  tokensIn(path: string): ReadonlySet<string> {
    return new Set([...this.#things.values()].flatMap(({ last }) => (last.path === path ? (last.token ?? []) : [])));
  }

  isTakenBack(path: string, content: Content | null): boolean {
    const thing = this.#things.get(path);
    return thing !== undefined && isOlder(stateOf(content), thing.known);
  }

  /** Null for one that is gone, or a whole group. */
  isTokenTakenBack(path: string, token: string, value: unknown): boolean {
    const things = [this.#things.get(keyOf({ path, token })) ?? []].flat();
    if (value === null) {
      for (const thing of this.#things.values()) {
        if (thing.last.path === path && thing.last.token?.startsWith(`${token}.`)) things.push(thing);
      }
    }
    return things.some(({ known }) => isOlder({ value }, known));
  }

  /** The designer means it so: whatever is made of that takes nothing back. */
  async accept(path: string, content: Content | null): Promise<void> {
    const thing = this.#things.get(path);
    if (!thing) return;
    const { was: _, ...last } = thing.last;
    await keepReceived(this.#projectRoot, [{ ...last, is: stateOf(content), isOwn: true }]);
  }
}

/** What a commit lacks of it. Null where git can't be asked. */
export async function findTeamWork(
  repository: Repository,
  commit: string | null,
  paths: Iterable<string>,
): Promise<TeamWork> {
  const received = await readReceived(repository.folder, new Set(paths));
  const things = new Map<string, Thing>();
  const inFiles = Map.groupBy(received, ({ path }) => path);
  const own = [...inFiles.values()].flatMap((inFile) =>
    [...Map.groupBy(inFile, ({ token }) => token).values()].map((notes) => ({ notes, last: notes.at(-1) as Received })),
  );
  const files = new Set(inFiles.keys());
  const commits = new Set(commit === null ? [] : [commit, ...own.map(({ last }) => last.commit)]);
  const inGit = new Map<string, Committed>();
  for (const one of files.size > 0 ? commits : [])
    inGit.set(one, new Committed(await readCommitted(repository, one, files)));
  const pause = takingPauses();
  for (const { notes, last } of own) {
    await pause();
    // What came while an earlier commit was checked out may be in this one.
    const first = notes.find((one) => one.commit === last.commit);
    const replaced = inGit.get(last.commit)?.stateOf(last);
    const known = notes.flatMap((one): Known[] => [
      ...(one === first && replaced ? [{ state: replaced, isTheirs: false }] : []),
      ...(one.was ? [{ state: one.was, isTheirs: false }] : []),
      { state: one.is, isTheirs: !one.isOwn },
    ]);
    const now = commit === null ? undefined : inGit.get(commit)?.stateOf(last);
    if (!now || isOlder(now, known)) things.set(keyOf(last), { known, last });
  }
  return new TeamWork(repository.folder, things);
}

/** The files of one commit. */
class Committed {
  readonly #files: ReadonlyMap<string, Content>;
  readonly #tokens = new Map<string, ReturnType<typeof tokensIn>>();

  constructor(files: ReadonlyMap<string, Content>) {
    this.#files = files;
  }

  stateOf({ path, token }: Place): State {
    const content = this.#files.get(path) ?? null;
    if (token === undefined) return stateOf(content);
    const tokens = this.#tokens.get(path) ?? tokensIn(content && String(content));
    this.#tokens.set(path, tokens);
    return { value: tokens.get(token) ?? null };
  }
}

/** Whether a teammate's work has come since the state that another one is nearest to, which it was made of. */
function isOlder(state: State, known: readonly Known[]): boolean {
  const lines = linesOf(state);
  let [nearest, least] = [0, Infinity];
  for (const [index, one] of known.entries()) {
    const distance = isSameValue(one.state.value, state.value) ? -1 : distanceOf(lines, linesOf(one.state));
    // In doubt it was made of what is here.
    if (distance <= least) [nearest, least] = [index, distance];
  }
  return known.slice(nearest + 1).some(({ isTheirs }) => isTheirs);
}

/** In how many lines two texts differ. Where one of them is none, neither was made of the other. */
function distanceOf(one: Set<string> | null, other: Set<string> | null): number {
  if (!one || !other) return Infinity;
  const shared = [...one].filter((line) => other.has(line)).length;
  return one.size + other.size - 2 * shared;
}
