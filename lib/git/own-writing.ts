/**
 * What the studio writes into a project by itself, and can write again: the exports of a library, the lists for other
 * people's agents, the stylesheets of the tokens. Two versions of it never stand in the way of a pull, a switch or a merge.
 */
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { mergeBarrels, withoutExports } from '../components/barrel-merge.ts';
import { isWithin } from '../files/portable-path.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { hasManagedSection, withManagedSectionOf, withoutManagedSection } from '../guidance/managed-sections.ts';
import { isComponentRecord, mergeRecords } from '../layout/conformance-record.ts';
import { builtFromTokens } from '../layout/library-root.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { buildSavedTokens, noteSaved } from '../tokens/saved-tokens.ts';
import { gitBytes, otherwise, type Repository } from './git-command.ts';
import { projectPrefix } from './repository/staging.ts';
import { fromTop } from './repository/work-tree.ts';

/** Three texts of one file, a character for each byte; null where there is none. */
export interface Versions {
  /** What both began from. */
  base: string | null;
  /** Of the commit that the files are taken to. */
  target: string | null;
  own: string | null;
  /** Where both sides have changed the same, the lines of both stay. */
  keepsBoth?: boolean;
}

export interface OwnWriting {
  /** Whether a token build writes the file. All paths begin at the repository's top folder. */
  isBuilt(path: string): boolean;
  /** Whether people have written nothing of what is uncommitted in a file. */
  isAllOf(path: string): Promise<boolean>;
  /**
   * The file as both sides mean it: one text, or three that differ only in what people wrote, for git to merge. Null where
   * git alone has to decide.
   */
  join(path: string, versions: Versions): string | Versions | null;
}

const INDEX = /^index\.[cm]?[jt]sx?$/;

const isIgnoreList = (path: string) => basename(path) === '.gitignore';

/** Storybook writes it as soon as it finds none, on each machine with another time, and wants it committed. */
const isStorybookRecord = (path: string) => basename(path) === 'storybook.lock';

export async function openOwnWriting(repository: Repository): Promise<OwnWriting> {
  const { folder } = repository;
  const [libraries, prefix, top] = await Promise.all([
    libraryFolders(folder),
    projectPrefix(repository),
    fromTop(repository),
  ]);
  const layout = resolveTokenLayout(folder);
  const built = [...layout.builtCss, ...libraries.flatMap((library) => builtFromTokens(layout, library))];
  // Git knows the real place of a project that was opened through a link.
  const isIn = (places: string[], path: string) =>
    path.startsWith(prefix) && places.some((place) => isWithin(place, join(folder, path.slice(prefix.length))));
  const isBuilt = (path: string) => isIn(built, path);
  const isIndex = (path: string) => INDEX.test(basename(path)) && isIn(libraries, path);
  /** Null for a file that holds none of our writing. */
  const writtenByPeople = (path: string, text: string) => {
    if (isIndex(path)) return withoutExports(text);
    if (hasManagedSection(text)) return withoutManagedSection(text);
    return isIgnoreList(path) || isStorybookRecord(path) || isComponentRecord(path, text) ? '' : null;
  };
  return {
    isBuilt,
    async isAllOf(path) {
      if (isBuilt(path)) return true;
      const [before, now] = await Promise.all([
        gitBytes(top, ['cat-file', '--filters', `HEAD:${path}`]).then(String, otherwise(null)),
        readFile(join(top.folder, path), 'utf8').catch(otherwise(null)),
      ]);
      if (now === null) return false;
      const ofPeople = writtenByPeople(path, now);
      // Beside a new file, a commit may have the same one, and only then does it fit.
      return ofPeople !== null && (before === null || writtenByPeople(path, before) === ofPeople);
    },
    join(path, { base, target, own }) {
      if (isBuilt(path)) return { base, target, own: base };
      if (target === null || own === null) return null;
      // Its checksum allows no joined one.
      if (isStorybookRecord(path)) return base === null ? target : null;
      if (isIndex(path)) return mergeBarrels(base, own, target, () => true);
      if (isIgnoreList(path)) return { base: base ?? linesOfBoth(target, own), target, own, keepsBoth: true };
      if (hasManagedSection(target)) {
        const aligned = (text: string) => withManagedSectionOf(text, target);
        return { base: base && aligned(base), target, own: aligned(own) };
      }
      // Each edit of a spec changes its hash and date there, so two people's edits always meet in it.
      return isComponentRecord(path, own) ? mergeRecords(own, target) : null;
    },
  };
}

/** By project, the files in which some was joined since it was last written. */
const joinedFiles = new Map<string, string[]>();

/** Some was joined on the way to other files: of two versions, neither knows what the other one has. */
export function noteJoined(projectRoot: string, paths: readonly string[]): void {
  joinedFiles.set(projectRoot, [...(joinedFiles.get(projectRoot) ?? []), ...paths]);
}

/** Writes it for the files as they are now, if there is need. Never fails. */
export async function writeJoined(repository: Repository): Promise<void> {
  const projectRoot = repository.folder;
  const joined = joinedFiles.get(projectRoot);
  if (!joined?.length) return;
  joinedFiles.delete(projectRoot);
  const { isBuilt } = await openOwnWriting(repository);
  if (joined.some(isBuilt)) {
    noteSaved(projectRoot);
    await buildSavedTokens(projectRoot);
  }
  await refreshConsumerGuidanceIfEnabled(projectRoot);
}

/** Asks no manifest, which would be made where it is missing. */
async function libraryFolders(projectRoot: string): Promise<string[]> {
  const entries = await readdir(join(projectRoot, 'platforms'), { withFileTypes: true }).catch(otherwise([]));
  const ids = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  const found = await Promise.all(ids.map((id) => getPlatformContext(projectRoot, id).catch(otherwise(null))));
  return found.flatMap((platform) => (platform ? [platform.dsLibDir] : []));
}

function linesOfBoth(one: string, other: string): string {
  const lines = other.split('\n');
  return one
    .split('\n')
    .filter((line) => lines.includes(line))
    .join('\n');
}
