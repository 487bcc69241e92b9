/** Which files under a unit's folder are content. Decides as git does, with a few rules of its own ahead. */
import { type Dirent, readFileSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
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
  readonly #chains = new Map<string, IgnoreChain>();

  constructor(projectRoot?: string) {
    this.#projectRoot = projectRoot;
  }

  /** For whoever looks again later. */
  readAgain(): void {
    this.#files.clear();
    this.#chains.clear();
  }

  /** `entries` is what lies in the folder, for whoever has looked. */
  chainFor(folder: string, entries?: readonly Dirent[]): IgnoreChain {
    const known = this.#chains.get(folder);
    if (known) return known;
    // Never above the project: a home folder may ignore everything.
    const isInside = this.#projectRoot !== undefined && isBelow(this.#projectRoot, folder);
    const chain = this.withNested(isInside ? this.chainFor(dirname(folder)) : [], folder, entries);
    this.#chains.set(folder, chain);
    return chain;
  }

  withNested(chain: IgnoreChain, folder: string, entries?: readonly Dirent[]): IgnoreChain {
    const own = this.#fileIn(folder, entries);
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
    const walk = (place: string, prefix: string, outer?: IgnoreChain) => {
      const entries = entriesOf(place);
      const chain = outer ? this.withNested(outer, place, entries) : this.chainFor(place, entries);
      for (const entry of entries) {
        const path = join(place, entry.name);
        const isMeant = prefix !== '' || only === undefined || only === entry.name;
        if (!isMeant || isOthers(path) || this.ignores(chain, path, entry.isDirectory())) continue;
        if (entry.isDirectory()) walk(path, `${prefix}${entry.name}/`, chain);
        else keys.push(prefix + entry.name);
      }
    };
    walk(folder, '');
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

  #fileIn(folder: string, entries?: readonly Dirent[]): IgnoreFile | null {
    let file = this.#files.get(folder);
    if (file === undefined) {
      file = readIgnoreFile(folder, entries);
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

function readIgnoreFile(folder: string, entries = entriesOf(folder)): IgnoreFile | null {
  if (!entries.some(({ name }) => name === '.gitignore')) return null;
  try {
    return { folder, patterns: ignore({ ignorecase: false }).add(readFileSync(join(folder, '.gitignore'), 'utf8')) };
  } catch {
    return null;
  }
}
