/**
 * The code of a story file may never end, and its page can't say so any more. The page that takes its place loads the
 * files one by one and names each before; the page after that does without the one that was named last.
 */
const ONE_BY_ONE = 'one-by-one';
const WITHOUT = 'without';
/** A message leaves only once no code is running. */
const LEAVES_MS = 10;

const query = () => new URLSearchParams(location.search);

/** Tells the studio of a file whose code is about to run, or of none. */
export type TellRunning = (importPath: string | null) => void;

/** As `Promise.all` for the loading of all files, or one by one where a file is looked for. */
export async function loadAll<Loaded>(
  files: readonly { importPath: string; load: () => Promise<Loaded> }[],
  tell: TellRunning,
): Promise<Loaded[]> {
  if (!query().has(ONE_BY_ONE)) return Promise.all(files.map(({ load }) => load()));
  const loaded: Loaded[] = [];
  for (const { importPath, load } of files) {
    tell(importPath);
    await new Promise((resolve) => setTimeout(resolve, LEAVES_MS));
    loaded.push(await load());
  }
  tell(null);
  return loaded;
}

export const isLeftOut = (importPath: string): boolean => query().getAll(WITHOUT).includes(importPath);

/** They have changed, and may come to an end now. Answers whether one of them was left out. */
export function tryAgain(importPaths: readonly string[]): boolean {
  const address = new URL(location.href);
  const leftOut = address.searchParams.getAll(WITHOUT);
  const rest = leftOut.filter((path) => !importPaths.includes(path));
  address.searchParams.delete(WITHOUT);
  for (const path of rest) address.searchParams.append(WITHOUT, path);
  if (rest.length < leftOut.length) history.replaceState(history.state, '', address);
  return rest.length < leftOut.length;
}
