/**
 * A component that is deleted here stays with everybody else. The library's file of exports names it there and not here,
 * which is no edit.
 */

import { basename, posix } from 'node:path';
import { COMPONENT_SPEC_ENDING } from '../../../common/components/component-spec.ts';
import { isInfrastructureSyncName, SOURCES_UNIT, SPEC_PREFIX, unitSpecFile } from '../../../common/sync/unit-names.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { ComponentTransport } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import { componentPlaces } from '../../library/moved-components.ts';
import { holds } from '../../library/unit-content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import { savedJustNow } from '../../library/unit-place.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { UnitState } from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';

type Texts = Record<string, string>;
type Contents = Readonly<Record<string, Content>>;

/** The texts of ours that say less than the head's of what was deleted here, or of what is about to come, with that. */
export async function withDeleted(
  { name, head, found }: UnitState,
  own: Contents,
  files: UnitFiles,
  transport: ComponentTransport,
  coming?: { name: string; keys: readonly string[] },
): Promise<Texts> {
  const texts: Texts = {};
  for (const [key, ours] of Object.entries(own)) {
    const sha = ownMember(head?.manifest, key);
    const isSame = sha === undefined || holds(found.get(key), sha);
    if (isSame || typeof ours !== 'string' || files.withDeleted(name, key, { ours, theirs: ours }) === null) continue;
    const theirs = String(files.travelling(name, await transport.download(sha)));
    const both = files.withDeleted(name, key, { ours, theirs }, coming);
    if (both !== null && both !== ours) texts[key] = both;
  }
  return texts;
}

/**
 * Names what is about to come of a component here again, if it was deleted here. Whoever found it here without its export
 * would take that for a removal on purpose.
 */
export async function nameAgain(
  { name, found }: Pick<UnitState, 'name' | 'found'>,
  version: Readonly<Record<string, Content | null>>,
  { library, transport }: PlatformCopy,
  memory: UnitMemory,
): Promise<void> {
  const places = componentPlaces(library.conventions, name, Object.keys(version)).filter((prefix) => prefix !== '');
  const folderOf = (key: string) => places.find((prefix) => key.startsWith(prefix)) ?? posix.dirname(key);
  const here = new Set([...found.keys()].map(folderOf));
  const coming = {
    name,
    keys: Object.keys(version).filter((key) => version[key] !== null && !here.has(folderOf(key))),
  };
  if (coming.keys.length === 0 || isInfrastructureSyncName(name) || !memory.baseOf(SOURCES_UNIT)) return;
  const { files } = library;
  const unit = await memory.look(SOURCES_UNIT, undefined);
  if (!unit.base) return;
  const agreed = { version: unit.base.baseVersion, manifest: unit.base.files, specSha: null };
  const own = files.read(unit.name);
  const texts = await withDeleted({ ...unit, head: agreed }, own, files, transport, coming);
  if (Object.keys(texts).length === 0) return;
  const asHere = Object.fromEntries(Object.keys(own).map((key) => [key, null]));
  // It only gets longer, so that no copy is owed.
  const landing = { expected: unit.found, isInCloud: () => true };
  if (!(await files.write(unit.name, { ...asHere, ...texts }, landing)).isWritten) throw savedJustNow(unit);
}

/** Lets specs that were deleted here along with their components come back with these. */
export function expectSpecs(
  { name, found }: Pick<UnitState, 'name' | 'found'>,
  version: Readonly<Record<string, Content | null>>,
  { library: { conventions, files } }: PlatformCopy,
  memory: UnitMemory,
): void {
  const coming = Object.keys(version).filter((key) => version[key] !== null);
  for (const prefix of componentPlaces(conventions, name, coming)) {
    if (prefix === '' || [...found.keys()].some((key) => key.startsWith(prefix))) continue;
    const spec = SPEC_PREFIX + basename(unitSpecFile(basename(prefix)), COMPONENT_SPEC_ENDING);
    if (files.look(spec).size === 0) memory.forget(spec);
  }
}

/** The head's texts without what they say of components that are deleted here. */
export async function withoutDeleted(
  { name, base, head, here }: UnitState,
  files: UnitFiles,
  transport: ComponentTransport,
): Promise<Texts> {
  const texts: Texts = {};
  if (!base?.here || !here) return texts;
  const own = files.read(name);
  const load = async (sha: string) => String(files.travelling(name, await transport.download(sha)));
  for (const [key, sha] of Object.entries(base.files)) {
    const [ours, newest] = [ownMember(own, key), ownMember(head?.manifest, key)];
    const isSame = typeof ours !== 'string' || newest === undefined || ownMember(base.here, key) === sha;
    if (isSame || files.withDeleted(name, key, { ours, theirs: ours }) === null) continue;
    const theirs = await load(newest);
    const merged = files.merge(name, key, { base: await load(sha), ours, theirs });
    const landing = merged === null ? null : files.merge(name, key, { base: null, ours: theirs, theirs: merged });
    if (landing !== null && landing !== theirs) texts[key] = landing;
  }
  return texts;
}
