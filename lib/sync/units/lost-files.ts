/** What a power cut has emptied: nobody means that as an edit. */
import { fetchComponentFiles } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import { isLost } from '../../library/unit-content.ts';
import { requireOwnFiles } from '../restored-files.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { UnitState } from './unit-decision.ts';

/** Takes it from the cloud again, as it was last agreed on. Answers whether there was any. */
export async function refillUnit(copy: PlatformCopy, unit: UnitState): Promise<boolean> {
  const { library, transport, refilled } = copy;
  const { name, found, spec, base } = unit;
  const before = refilled.size;
  const lost = Object.entries(base?.files ?? {}).filter(([key, sha]) => isLost(found.get(key), sha));
  const files = await fetchComponentFiles(Object.fromEntries(lost), transport);
  if (lost.length > 0 && (await completeUnit(copy, unit, files))) {
    for (const [key] of lost) refilled.add(library.files.pathOf(name, key) as string);
  }
  if (spec && base?.specSha && isLost(spec, base.specSha)) {
    const yaml = String(await transport.download(base.specSha));
    await requireOwnFiles(copy);
    await library.specs.write(name, yaml, { expected: spec.sha, isInCloud: () => true });
    refilled.add((await library.specs.pathOf(name)) as string);
  }
  return refilled.size > before;
}

/** Writes some of a unit's files, and leaves the others as they are. False when somebody saves them just now. */
export async function completeUnit(
  copy: PlatformCopy,
  { name, found }: UnitState,
  files: Readonly<Record<string, Content>>,
): Promise<boolean> {
  await requireOwnFiles(copy);
  const asHere = Object.fromEntries([...found.keys()].map((key) => [key, null]));
  const landing = { expected: found, isInCloud: () => true };
  return (await copy.library.files.write(name, { ...asHere, ...files }, landing)).isWritten;
}
