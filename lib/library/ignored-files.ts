/** Which files under a unit's folder are content. Decides as git does, with a few rules of its own ahead. */
import { readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import ignore, { type Ignore } from 'ignore';
import { hasKeyName, KEY_BEGINNING } from '../../common/project/private-keys.ts';
import { isSecretFile } from '../../common/project/secret-files.ts';
import { isBelow, portableRelative } from '../files/portable-path.ts';
import { entriesOf } from './unit-content.ts';
import { foldersBetween } from './unit-paths.ts';

interface IgnoreFile {
  folder: string;
  patterns: Ignore;
}

/** The ignore files that apply in a folder, the outermost first. */
export type IgnoreChain = readonly IgnoreFile[];

interface KeysWanted {
  entry?: string;
  /** Whatever this tells of is passed over, with all that lies below. */
  isOthers?: (path: string) => boolean;
}

/** A visit by the system's file browser must push no version, and whatever this project ignores. */
const NEVER_CONTENT = ['.DS_Store', 'Thumbs.db', 'desktop.ini', 'node_modules/', '.git/'];

/** Reads each `.gitignore` once. */
export class FolderRules {
  readonly #projectRoot: string | undefined;
  readonly #files = new Map<string, IgnoreFile | null>();

  constructor(projectRoot?: string) {
    this.#projectRoot = projectRoot;
  }

  /** For whoever looks again later. */
  readAgain(): void {
    this.#files.clear();
  }

  chainFor(folder: string): IgnoreChain {
    const root = this.#projectRoot;
    // Never above the project: a home folder may ignore everything.
    const folders = root && isBelow(root, folder) ? [root, ...foldersBetween(root, folder)] : [folder];
    return folders.flatMap((place) => this.#fileIn(place) ?? []);
  }

  withNested(chain: IgnoreChain, folder: string): IgnoreChain {
    const own = this.#fileIn(folder);
    return own ? [...chain, own] : chain;
  }

  ignores(chain: IgnoreChain, path: string, isFolder: boolean): boolean {
    const name = basename(path);
    if (NEVER_CONTENT.includes(name) || (isFolder && NEVER_CONTENT.includes(`${name}/`))) return true;
    // A crash in the middle of a write leaves the latter.
    if (isSecretFile(name) || name.endsWith('.corvalen.tmp') || (!isFolder && isPrivateKey(path))) return true;
    let isIgnored = false;
    for (const { folder, patterns } of chain) {
      if (!isBelow(folder, path)) continue;
      const { ignored, unignored } = patterns.test(portableRelative(folder, path) + (isFolder ? '/' : ''));
      if (ignored || unignored) isIgnored = ignored;
    }
    return isIgnored;
  }

  /** The content below a folder, or in one entry of it, by the paths in the folder. */
  keysBelow(folder: string, { entry: only, isOthers = () => false }: KeysWanted = {}): string[] {
    const keys: string[] = [];
    const walk = (place: string, prefix: string, chain: IgnoreChain) => {
      for (const entry of entriesOf(place)) {
        const path = join(place, entry.name);
        const isMeant = prefix !== '' || only === undefined || only === entry.name;
        if (!isMeant || isOthers(path) || this.ignores(chain, path, entry.isDirectory())) continue;
        if (entry.isDirectory()) walk(path, `${prefix}${entry.name}/`, this.withNested(chain, path));
        else keys.push(prefix + entry.name);
      }
    };
    walk(folder, '', this.chainFor(folder));
    return keys.sort();
  }

  /** The content directly in a folder, by its names. */
  filesIn(folder: string): string[] {
    const chain = this.chainFor(folder);
    const names = entriesOf(folder).flatMap((entry) => (entry.isFile() ? [entry.name] : []));
    return names.filter((name) => !this.ignores(chain, join(folder, name), false)).sort();
  }

  /** Whether a file would be found by whoever walks down to it from a folder. */
  reaches(folder: string, key: string): boolean {
    let chain = this.chainFor(folder);
    const steps = foldersBetween(folder, join(folder, key));
    return steps.every((path, index) => {
      const isFolder = index < steps.length - 1;
      if (this.ignores(chain, path, isFolder)) return false;
      if (isFolder) chain = this.withNested(chain, path);
      return true;
    });
  }

  #fileIn(folder: string): IgnoreFile | null {
    let file = this.#files.get(folder);
    if (file === undefined) {
      file = readIgnoreFile(folder);
      this.#files.set(folder, file);
    }
    return file;
  }
}

/** A presentation of Keynote has the same ending as a key, and is larger. */
const LARGEST_KEY = 50_000;

function isPrivateKey(path: string): boolean {
  if (hasKeyName(path)) return true;
  if (!/\.(pem|key|p8)$/i.test(path)) return false;
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  return size > 0 && size <= LARGEST_KEY && KEY_BEGINNING.test(readFileSync(path, 'latin1'));
}

function readIgnoreFile(folder: string): IgnoreFile | null {
  if (!entriesOf(folder).some(({ name }) => name === '.gitignore')) return null;
  try {
    return { folder, patterns: ignore({ ignorecase: false }).add(readFileSync(join(folder, '.gitignore'), 'utf8')) };
  } catch {
    return null;
  }
}
