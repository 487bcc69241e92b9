/**
 * Git brings a teammate's commit after the cloud has brought what became of it. Such a file is nobody's edit here, and the
 * commit has nothing to add to it.
 */
import { join } from 'node:path';
import { ownMember } from '../../common/values/records.ts';
import { type ComponentTransport, makeComponentTransport } from '../cloud/components.ts';
import { portableRelative } from '../files/portable-path.ts';
import type { CommittedTexts } from '../git/exchange.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { type FileReading, holds, readingOfContent } from '../library/unit-content.ts';
import type { Copy } from './copy.ts';
import { findOvertakenTokens } from './tokens/overtaken-tokens.ts';
import { builtAmong } from './undertaking.ts';
import { unitsHere } from './units/edited-units.ts';

/** Each is a request. Who has saved more often since the commit pulls as without the cloud. */
const MOST_VERSIONS = 50;

/** A file of a unit, or its spec, that a commit has otherwise. */
interface Clash {
  path: string;
  /** Null for the spec. */
  key: string | null;
  /** What the commit has replaced; null for a new file. */
  before: FileReading | null;
  theirs: FileReading;
}

/**
 * Among the committed texts, by their paths in the project, finds those that the cloud had in an earlier version, where
 * the file here is in step with a later one. What a colleague committed without the cloud is none of them: it would be
 * undone by whoever commits next.
 */
export async function findOvertaken(copy: Copy, committed: CommittedTexts): Promise<string[]> {
  const { projectRoot, index, config } = copy;
  if (!index.readFile()) return [];
  const tokens = await findOvertakenTokens(copy, committed);
  const overtaken = new Set(tokens.overtaken);
  if (tokens.overtaken.length > 0 && tokens.others.length === 0) {
    // The stylesheets are as the tokens here, and nobody writes them.
    for (const path of await builtAmong(projectRoot, [...committed.keys()])) overtaken.add(path);
  }
  for await (const { name, platform, base, here, spec, library } of unitsHere(copy)) {
    if (!base) continue;
    const clashes: Clash[] = [];
    const compare = (file: string | null, key: string | null, travelling?: (text: string) => string) => {
      const path = file && portableRelative(projectRoot, file);
      const commit = path && committed.get(path);
      if (!commit) return;
      const before = commit.before === null ? null : readingOfContent(commit.before, travelling);
      clashes.push({ path, key, before, theirs: readingOfContent(commit.text, travelling) });
    };
    for (const [key, reading] of here) {
      if (!holds(reading, ownMember(base.here ?? base.files, key))) continue;
      compare(library.files.pathOf(name, key), key, (text) => String(library.files.travelling(name, text)));
    }
    if (spec && holds(spec, base.specSha)) compare(join(specsFolder(projectRoot), spec.file), null);
    if (clashes.length === 0) continue;
    const transport = makeComponentTransport({ ...config, platform });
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
  const found: string[] = [];
  let open = clashes;
  for (const { version, specSha } of history.filter((entry) => entry.version <= newest).slice(0, MOST_VERSIONS)) {
    if (open.length === 0) break;
    const { manifest } = await transport.version(name, version);
    const shaOf = ({ key }: Clash) => (key === null ? specSha : ownMember(manifest, key));
    found.push(...open.filter((clash) => holds(clash.theirs, shaOf(clash))).map(({ path }) => path));
    // A still older version doesn't count: the commit may have gone back to it.
    open = open.filter((clash) => ![clash.theirs, clash.before ?? undefined].some((text) => holds(text, shaOf(clash))));
  }
  return found;
}
