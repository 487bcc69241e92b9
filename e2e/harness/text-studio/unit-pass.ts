/*
 * Brings the units of a folder and the cloud's main branch into step, with a saved base per unit
 * as the third side of the comparison. syncUnits weighs file hashes and version numbers, then
 * sends, fetches, reports a conflict or merely notes that both sides agree. A conflict leaves its
 * base alone, so it can come back in the next pass until resolveUnit moves the base to the
 * reported head. Bases are saved last, after the transfers.
 */
import { existsSync, readFileSync } from 'node:fs';
import { type Cloud, shaOf } from './cloud-requests.ts';
import { loadState, replaceFile, saveSlice, sliceOf, type UnitBase } from './sync-file.ts';
import { readUnit, specPath, unitNames, writeUnit } from './unit-files.ts';

type Manifest = Record<string, string>;

interface Head {
  name: string;
  version: number;
  manifest: Manifest;
  spec_sha: string | null;
}

export interface UnitConflict {
  name: string;
  base: number;
  head: Pick<Head, 'version' | 'manifest' | 'spec_sha'>;
}

interface Listing {
  components: Head[];
  multi_platform: boolean;
}

const COMPONENTS = '/branches/main/components';
const QUERY = '?platform=react';

/** What only one side has changed is taken or sent whole. What both have changed is a conflict. */
export async function syncUnits(root: string, cloud: Cloud) {
  const listing = await cloud.json<Listing>('GET', COMPONENTS + QUERY);
  const key = listing.multi_platform ? 'react' : '';
  const { renderings } = sliceOf(loadState(root));
  const bases = new Map(Object.entries(renderings[key] ?? {}));
  const heads = new Map(listing.components.map((head) => [head.name, head]));
  const here = new Set(unitNames(root));
  const end = { pushed: [] as string[], pulled: [] as string[], conflicts: [] as UnitConflict[] };

  // A name known only from its base is on neither side: it isn't visited, and its base is saved as
  // it was.
  for (const name of new Set([...here, ...heads.keys()])) {
    const head = heads.get(name);
    const base = bases.get(name);
    const texts = here.has(name) ? readUnit(root, name) : null;
    const files = texts && manifestOf(texts);
    const spec = readSpec(root, name);
    // An undefined specSha means that no agreement on a spec is recorded, so a difference is no
    // edit. Null records that there was none, and a spec added since then counts.
    const isSpecEdited = base?.specSha !== undefined && spec.sha !== base.specSha;
    const isEdited = files !== null && (!base || !isSame(files, base.files) || isSpecEdited);
    // Without a base the version counts as 0, so a head at 1 that is missing here is fetched. With
    // base 3 and head 3 nothing has moved.
    const hasMoved = head !== undefined && head.version !== (base?.baseVersion ?? 0);
    const isAsThere = files !== null && head !== undefined && isSame(files, head.manifest);
    const agree = (specSha: string | null | undefined, { version, manifest }: Omit<Head, 'name' | 'spec_sha'>) =>
      bases.set(name, { baseVersion: version, files: manifest, ...(specSha !== undefined && { specSha }) });

    if (head && isAsThere && !base) agree(spec.sha === head.spec_sha ? spec.sha : undefined, head);
    else if (head && isAsThere && isEdited && hasMoved && (!isSpecEdited || spec.sha === head.spec_sha)) {
      // Both sides hold the same files after a change, so the head becomes the base. A spec not
      // edited here follows the cloud's.
      agree(await landSpec(root, cloud, head), head);
    } else if (isEdited && head && hasMoved) end.conflicts.push({ name, base: base?.baseVersion ?? 0, head });
    else if (isEdited) {
      const blobs = await cloud.store([...Object.values(texts ?? {}), ...(spec.text === null ? [] : [spec.text])]);
      const version = { parent_version: base?.baseVersion ?? 0, spec_sha: spec.sha, manifest: files, blobs };
      const path = `${COMPONENTS}/${encodeURIComponent(name)}/versions${QUERY}`;
      const answer = await cloud.json<{ version?: number }>('POST', path, version, 409);
      // Somebody was faster: the next pass will see a conflict.
      if (answer.version === undefined) continue;
      // The base takes its number from the answer: if 3 was the parent and 4 comes back, a head at
      // 4 won't count as moved next time.
      agree(spec.sha, { version: answer.version, manifest: files });
      end.pushed.push(name);
    } else if (head && hasMoved) {
      // The texts are all fetched before writeUnit is called, so a failed download leaves the
      // unit's files untouched.
      writeUnit(root, name, await textsOf(cloud, head.manifest));
      agree(await landSpec(root, cloud, head), head);
      end.pulled.push(name);
    } else if (base && base.specSha === undefined && head && spec.sha === head.spec_sha) agree(spec.sha, head);
  }
  // Saved once, after the loop. If a pass throws earlier, the next one finds a unit that was
  // already sent equal on both sides and just records it.
  saveBases(root, key, bases);
  return end;
}

/** With "mine" the next pass sends what is here. */
export async function resolveUnit(
  root: string,
  cloud: Cloud,
  { name, head }: UnitConflict,
  resolution: 'mine' | 'theirs',
): Promise<void> {
  const { multi_platform } = await cloud.json<Listing>('GET', COMPONENTS + QUERY);
  const key = multi_platform ? 'react' : '';
  let specSha: string | null | undefined = head.spec_sha;
  if (resolution === 'theirs') {
    writeUnit(root, name, await textsOf(cloud, head.manifest));
    specSha = await landSpec(root, cloud, { ...head, name });
  }
  // After a conflict of base 3 and head 5 the base is 5. Under "mine" the local files still differ
  // from it, so syncUnits sends them with parent 5, but a head that has gone on to 6 by then is a
  // conflict again.
  const base = { baseVersion: head.version, files: head.manifest, ...(specSha !== undefined && { specSha }) };
  const bases = new Map(Object.entries(sliceOf(loadState(root)).renderings[key] ?? {}));
  saveBases(root, key, bases.set(name, base));
}

function saveBases(root: string, key: string, bases: Map<string, UnitBase>): void {
  // Read again here so that the renderings under other keys are carried over.
  const { renderings } = sliceOf(loadState(root));
  const saved = { ...renderings, [key]: Object.fromEntries(bases) };
  saveSlice(root, { renderings: saved, ...(key === '' && { platform: 'react' }) });
}

function manifestOf(texts: Record<string, string>): Manifest {
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, shaOf(text)]));
}

function isSame(one: Manifest, other: Manifest): boolean {
  const keys = Object.keys(one);
  return keys.length === Object.keys(other).length && keys.every((key) => one[key] === other[key]);
}

async function textsOf(cloud: Cloud, manifest: Manifest): Promise<Record<string, string>> {
  const texts: Record<string, string> = {};
  for (const [key, sha] of Object.entries(manifest)) texts[key] = await cloud.text(sha);
  return texts;
}

function readSpec(root: string, name: string): { text: string | null; sha: string | null } {
  const path = specPath(root, name);
  const text = existsSync(path) ? readFileSync(path, 'utf8') : null;
  return { text, sha: text === null ? null : shaOf(text) };
}

/** Answers which spec both sides have now. One that the cloud lacks stays here. */
async function landSpec(root: string, cloud: Cloud, { name, spec_sha }: Head): Promise<string | null> {
  const { sha } = readSpec(root, name);
  // With no spec in the cloud the local hash is returned. Recorded in the base, it won't look like
  // an edit in the next pass.
  if (spec_sha === null || sha === spec_sha) return sha;
  replaceFile(specPath(root, name), await cloud.text(spec_sha));
  return spec_sha;
}
