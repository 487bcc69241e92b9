/**
 * The code of a story file may never end, and its page can't say so any more. The page that takes its place loads the
 * files one by one and names each before; the page after that does without the one that was named last.
 */
const ONE_BY_ONE = 'one-by-one';
/** Each says when the file was named, and which one it is. */
const WITHOUT = 'without';
/** A message leaves only once no code is running. */
const LEAVES_MS = 10;

/** A file on the disk has changed. */
export interface FileChange {
  /** In milliseconds of the epoch. */
  at: number;
  /** The file and all that import it. */
  importPaths: string[];
  /** The library's preview file is one of them, which has a part in every story. */
  isForAll: boolean;
}

const query = () => new URLSearchParams(location.search);

function leftOut(): { text: string; since: number; importPath: string }[] {
  return query()
    .getAll(WITHOUT)
    .map((text) => {
      const end = text.indexOf(' ');
      return { text, since: Number(text.slice(0, end)), importPath: text.slice(end + 1) };
    });
}

/** Tells the studio of a file whose code is about to run, or of none. */
export type TellRunning = (importPath: string | null) => void;

let last: Promise<unknown> = Promise.resolve();

/** The files may be listed anew before all are loaded, and of two at a time the wrong one would be blamed. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work);
  last = result.catch(() => {});
  return result;
}

/** As `Promise.all` for the loading of all files, or one by one where a file is looked for. */
export async function loadAll<Loaded>(
  files: readonly { importPath: string; load: () => Promise<Loaded> }[],
  tell: TellRunning,
): Promise<Loaded[]> {
  if (!query().has(ONE_BY_ONE)) return Promise.all(files.map(({ load }) => load()));
  const loading = files.map(({ importPath, load }) =>
    inTurn(async () => {
      tell(importPath);
      await new Promise((resolve) => setTimeout(resolve, LEAVES_MS));
      const loaded = await load();
      tell(null);
      return loaded;
    }),
  );
  return Promise.all(loading);
}

export const isLeftOut = (importPath: string): boolean => leftOut().some((one) => one.importPath === importPath);

/**
 * Files that have changed since they were left out may come to an end now. What others import too, which were loaded, had
 * no part in it. Answers whether there is one to be tried.
 */
export function tryAgain({ at, importPaths }: Omit<FileChange, 'isForAll'>, listed: readonly string[]): boolean {
  const without = leftOut();
  const isHarmless = listed.some((path) => importPaths.includes(path) && !isLeftOut(path));
  const rest = without.filter(({ since, importPath }) => isHarmless || since > at || !importPaths.includes(importPath));
  if (rest.length === without.length) return false;
  const address = new URL(location.href);
  address.searchParams.delete(WITHOUT);
  for (const { text } of rest) address.searchParams.append(WITHOUT, text);
  history.replaceState(history.state, '', address);
  return true;
}

/** With those that changed before the page was there. A server that has started anew knows of none before. */
export function tryChanged(
  { startedAt, changes }: { startedAt: number; changes: readonly FileChange[] },
  listed: readonly string[],
): void {
  tryAgain({ at: startedAt, importPaths: leftOut().map(({ importPath }) => importPath) }, listed);
  for (const change of changes) tryAgain(change, listed);
}
