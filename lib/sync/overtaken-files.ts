/**
 * Git brings a teammate's commit after the cloud has brought what became of it. Such a file is nobody's edit here, and the
 * commit has nothing to add to it.
 */
import { join } from 'node:path';
import { ownMember } from '../../common/values/records.ts';
import type { HttpClient } from '../account/control-plane.ts';
import { type ComponentTransport, makeComponentTransport } from '../cloud/components.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { portableRelative } from '../files/portable-path.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { openSyncIndex } from './sync-state.ts';
import { unitsHere } from './units/edited-units.ts';
import { type FileReading, holds, readingOfText } from './units/unit-content.ts';

/** Each is a request. Who has saved more often since the commit pulls as without the cloud. */
const MOST_VERSIONS = 50;

/** A file of a unit, or its spec, that a commit has otherwise. */
interface Clash {
  path: string;
  /** Null for the spec. */
  key: string | null;
  theirs: FileReading;
}

/**
 * Among the committed texts, by their paths in the project, finds those that an earlier version in the cloud had, where
 * the file here is as the cloud's later one.
 */
export async function findOvertaken(
  projectRoot: string,
  config: TransportConfig,
  committed: ReadonlyMap<string, string>,
  http?: HttpClient,
): Promise<string[]> {
  const index = await openSyncIndex(projectRoot);
  const { specsDir } = resolveProjectPaths(projectRoot);
  const overtaken = new Set<string>();
  for await (const { name, platform, base, here, spec, library } of unitsHere(projectRoot, index)) {
    if (!base) continue;
    const clashes: Clash[] = [];
    const compare = (file: string | null, key: string | null, travelling?: (text: string) => string) => {
      const path = file === null ? '' : portableRelative(projectRoot, file);
      const text = committed.get(path);
      if (text !== undefined) clashes.push({ path, key, theirs: readingOfText(text, travelling) });
    };
    for (const [key, reading] of here) {
      if (!holds(reading, ownMember(base.here ?? base.files, key))) continue;
      compare(library.files.pathOf(name, key), key, (text) => library.files.travelling(name, text));
    }
    if (spec && holds(spec, base.specSha)) compare(join(specsDir, spec.file), null);
    if (clashes.length === 0) continue;
    const transport = makeComponentTransport({ ...config, branch: index.currentBranch(), platform }, undefined, http);
    for (const path of await findInHistory(transport, name, base.baseVersion, clashes)) overtaken.add(path);
  }
  return [...overtaken];
}

async function findInHistory(
  transport: ComponentTransport,
  name: string,
  newest: number,
  clashes: Clash[],
): Promise<string[]> {
  const { history } = await transport.detail(name);
  const found = new Set<string>();
  for (const { version, specSha } of history.filter((entry) => entry.version <= newest).slice(0, MOST_VERSIONS)) {
    const open = clashes.filter(({ path }) => !found.has(path));
    if (open.length === 0) break;
    const { manifest } = await transport.version(name, version);
    for (const { path, key, theirs } of open) {
      if (holds(theirs, key === null ? specSha : ownMember(manifest, key))) found.add(path);
    }
  }
  return [...found];
}
