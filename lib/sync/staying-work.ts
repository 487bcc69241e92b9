/**
 * What a commit holds of teammates' work, which came through the cloud and was committed with one's own. It stays when the
 * commit is undone: taken back, it would be sent as if somebody had made the older state again.
 */
import { basename, dirname, join, posix } from 'node:path';
import { isInfrastructureSyncName, unitLabel, unitSpecFile } from '../../common/sync/unit-names.ts';
import { shownPath } from '../../common/tokens/token-tree.ts';
import { withModulesOf } from '../components/barrel-merge.ts';
import { portableRelative } from '../files/portable-path.ts';
import { committedText } from '../git/committed-files.ts';
import { openRepository, type Repository } from '../git/git-command.ts';
import { lastChanges, lastFiles, type StayingWork } from '../git/undone-commit.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { componentPlaces, outermost } from '../library/moved-components.ts';
import type { LocalCopy } from './copy.ts';
import { findTeamWork, type TeamWork } from './restored/team-work.ts';
import { withoutOwnTokens } from './tokens/own-tokens.ts';
import { findTokenPlaces } from './tokens/token-scopes.ts';
import { builtAmong, rebuildStylesheets } from './undertaking.ts';
import { unitsHere } from './units/edited-units.ts';

/**
 * Matches `src/index.ts` and `index.mjs`, but not `src/my-index.ts`, as the name has to begin the
 * path or follow a slash.
 */
const INDEX = /(^|\/)index\.[cm]?[jt]sx?$/;
const DEPENDENCIES = /(^|\/)(package|package-lock|npm-shrinkwrap)\.json$/;

type Changes = Awaited<ReturnType<typeof lastChanges>>;

/** Of the last commit. Null where it holds no teammate's work. */
export async function findStayingWork(copy: LocalCopy): Promise<StayingWork | null> {
  const { projectRoot } = copy;
  const repository = openRepository(projectRoot);
  // Keyed by path. Everything below compares the last commit, HEAD, with its parent, HEAD^.
  const changes = await lastChanges(repository);
  const received = await findTeamWork(repository, 'HEAD^', changes.keys());
  if (received.isNone) return null;
  const names: string[] = [];
  const texts = new Map<string, string>();
  for (const { path } of (await findTokenPlaces(projectRoot)).listed) {
    const document = portableRelative(projectRoot, path);
    const theirs = received.tokensIn(document);
    // A token document is looked at only if it holds teammates' tokens and the commit has touched
    // it. One that it left alone needs no new text.
    if (theirs.size === 0 || !changes.has(document)) continue;
    const [before, after] = await textsOf(repository, document);
    const { text, staying } = withoutOwnTokens(before, after, theirs);
    // Tokens are separated one by one within a document, so it gets a text in which one's own
    // changes are undone and theirs stand. Where none of theirs stay, no text is set here.
    if (staying.length > 0) texts.set(document, text);
    names.push(...staying.map(shownPath));
  }
  // Has to be read before the loop below, which adds the texts of indexes to the same map. Only
  // tokens that stayed call for stylesheets to be built again.
  const haveTokensStayed = texts.size > 0;
  const whole = await findStayingFiles(copy, changes, received);
  for (const path of whole.keys()) {
    // An index inside a component, such as `Button/index.ts`, stays as it is with its component.
    // One that lists several modules is put together anew, since it may hold lines of both sides.
    if (INDEX.test(path) && !whole.get(path)?.isComponent) {
      texts.set(path, await withStayingExports(repository, path, changes, new Set(whole.keys())));
    }
  }
  // A path is either kept as a file or written from a text, not both.
  const files = [...whole.keys()].filter((path) => !texts.has(path));
  if (files.length + texts.size === 0) return null;
  names.push(...files.map((path) => whole.get(path)?.name as string));
  const built = haveTokensStayed ? await builtAmong(projectRoot, [...changes.keys()]) : [];
  return {
    names: [...new Set(names)],
    files,
    texts,
    built: built.length > 0 ? { files: built, build: () => rebuildStylesheets(projectRoot) } : null,
  };
}

/** By their paths, with what designers call them. A component stays whole. */
async function findStayingFiles(
  copy: LocalCopy,
  changes: Changes,
  { files: received }: TeamWork,
): Promise<Map<string, { name: string; isComponent: boolean }>> {
  const staying = new Map<string, { name: string; isComponent: boolean }>();
  const changed = [...changes.keys()];
  // Spares the walk through all units where no changed file came from a teammate.
  if (!changed.some((path) => received.has(path))) return staying;
  const specsDir = specsFolder(copy.projectRoot);
  const inProject = (path: string) => portableRelative(copy.projectRoot, path);
  for await (const { name, here, library } of unitsHere(copy)) {
    const places = new Map(
      [...here.keys()].flatMap((key) => {
        // A file that has no path in this library is left out, so `places` can be empty even for a
        // unit that has files.
        const path = library.files.pathOf(name, key);
        return path === null ? [] : [[inProject(path), key] as const];
      }),
    );
    if (isInfrastructureSyncName(name)) {
      // The files of such a unit don't belong together as those of a component do, so each is
      // judged by itself.
      for (const path of places.keys()) {
        if (received.has(path) && changes.has(path)) staying.set(path, { name: unitLabel(name), isComponent: false });
      }
      continue;
    }
    // The unit's folder is the path without the key: `src/components/Button/Button.tsx` with the
    // key `Button.tsx` gives `src/components/Button/`. Without any place it is empty.
    const [[path, key] = ['', '']] = places;
    const folder = path.slice(0, path.length - key.length);
    // Taken from the commit, so that a file counts, too, that `here` doesn't list. The check for
    // an empty folder matters because every path starts with an empty string.
    const below = changed.filter((one) => one.startsWith(folder) && folder !== '');
    const keys = [...here.keys(), ...below.map((one) => one.slice(folder.length))];
    const prefixes = outermost(componentPlaces(library.conventions, name, keys));
    const spec = await library.specs.pathOf(name);
    // In a folder for all components, the unit's own files are all that is known of it.
    const components =
      prefixes.length === 0
        ? [{ label: unitLabel(name), spec, files: changed.filter((one) => places.has(one)) }]
        : prefixes.map((prefix) => {
            const label = prefix === '' ? unitLabel(name) : basename(prefix);
            // The empty prefix is the unit itself, with its own spec. A component nested below it
            // is called by the last part of its prefix and has its spec under that name.
            return {
              label,
              spec: prefix === '' ? spec : join(specsDir, unitSpecFile(label)),
              files: below.filter((one) => one.startsWith(folder + prefix)),
            };
          });
    for (const component of components) {
      // The spec belongs to the component: if a teammate changed that alone, the changed source
      // files stay with it.
      const own = [...component.files, ...(component.spec ? [inProject(component.spec)] : [])];
      if (!own.some((one) => received.has(one) && changes.has(one))) continue;
      // One received file is enough to hold every changed file of the component, one's own
      // included, so that it doesn't end up half old and half new.
      for (const one of own) if (changes.has(one)) staying.set(one, { name: component.label, isComponent: true });
    }
  }
  // What no unit has claimed is still kept if it was received, and goes by its path for want of a
  // better name.
  for (const one of changed) {
    if (received.has(one) && !staying.has(one)) staying.set(one, { name: one, isComponent: false });
  }
  // The packages that are installed follow from all of them together.
  const folders = new Set([...staying.keys()].flatMap((one) => (DEPENDENCIES.test(one) ? [dirname(one)] : [])));
  for (const one of changed) {
    // If `package.json` stays, a `package-lock.json` that the commit changed in the same folder
    // stays with it, whoever changed it.
    if (!DEPENDENCIES.test(one) || !folders.has(dirname(one)) || staying.has(one)) continue;
    staying.set(one, { name: unitLabel(`library:${basename(one)}`), isComponent: false });
  }
  return staying;
}

/** An index that teammates have changed, too, without what this folder's own modules have there, which go. */
async function withStayingExports(
  repository: Repository,
  path: string,
  changes: Changes,
  staying: ReadonlySet<string>,
): Promise<string> {
  // Files that stay are out of the reckoning. Of the others, those without a state before the
  // commit vanish with the undoing, and those without one after it return.
  const undone = [...changes].filter(([file]) => !staying.has(file));
  const going = new Set(undone.flatMap(([file, { was }]) => (was ? [] : [file])));
  const coming = undone.flatMap(([file, { is }]) => (is ? [] : [file]));
  const last = await lastFiles(repository);
  // Resolves a module against the index's folder. `./components/Select` fits `Select.tsx` and
  // `Select/Select.tsx` there, but not `SelectBox.tsx`, thanks to the dot or slash after it. The
  // name of a package fits nothing.
  const isIn = (files: Iterable<string>, module: string) => {
    const place = posix.join(posix.dirname(path), module);
    return (
      module.startsWith('.') && [...files].some((file) => file.startsWith(`${place}.`) || file.startsWith(`${place}/`))
    );
  };
  const rest = last.filter((file) => !going.has(file));
  const [before, after] = await textsOf(repository, path);
  return withModulesOf(after, before, {
    // A module has gone when the undoing removes files of it and leaves none. If one file goes and
    // another remains, its line is still needed. Likewise, a module is back only if the last
    // commit had no file of it.
    hasGone: (module) => isIn(going, module) && !isIn(rest, module),
    isBack: (module) => isIn(coming, module) && !isIn(last, module),
  });
}

async function textsOf(repository: Repository, path: string): Promise<[before: string, after: string]> {
  const [before, after] = await Promise.all(['HEAD^', 'HEAD'].map((commit) => committedText(repository, path, commit)));
  // A missing text counts as empty, as for an index that the commit has added.
  return [before ?? '', after ?? ''];
}
