/** A closer look at a unit that both this copy and the cloud have changed: many a clash is none. */
import type { Manifest } from '../../../common/sync/components.ts';
import { isSameValue, ownMember } from '../../../common/values/records.ts';
import type { ComponentTransport } from '../../cloud/components.ts';
import type { UnitContent } from '../state/sync-file.ts';
import { holds, isSameAs } from './unit-content.ts';
import { type Head, isSpecContested, isVersion, type UnitState } from './unit-decision.ts';
import type { UnitFiles } from './unit-files.ts';

/**
 * The version that this copy's files are really based on, where that isn't the one last agreed on: git has brought them,
 * or the answer to a push was lost. The newest one counts.
 */
export async function findOwnVersion(
  unit: UnitState,
  pushed: UnitContent | undefined,
  transport: ComponentTransport,
): Promise<Head | null> {
  const { name, base, here, sharedSpec } = unit;
  const head = unit.head as Head;
  // They have edited only the spec, and that is settled with another platform's component, or here already.
  const isSpecSettled = sharedSpec.leading !== undefined || holds(unit.spec ?? undefined, head.specSha);
  if (base && isSpecSettled && isSameValue(head.manifest, base.files)) return head;
  // Only our spec is more than the cloud has.
  if (here && head.specSha === null && isSameAs(here, head.manifest)) return head;
  const { history } = await transport.detail(name);
  const newer = history.filter(({ version }) => version > (base?.baseVersion ?? 0) && version !== head.version);
  for (const { version, specSha } of newer.sort((one, other) => other.version - one.version)) {
    if (!isSpecAs(unit, specSha) && specSha !== pushed?.specSha) continue;
    const { manifest } = await transport.version(name, version);
    const candidate = { version, manifest, specSha };
    if (isVersion(candidate, pushed)) return candidate;
    if (here && isSameAs(here, manifest) && isSpecAs(unit, specSha)) return candidate;
  }
  return null;
}

/** The texts that differ, each with the changes of both sides; null where one has no such text. */
export async function mergeWithHead(
  unit: UnitState,
  files: UnitFiles,
  transport: ComponentTransport,
): Promise<Record<string, string> | null> {
  const { name, here } = unit;
  const { manifest } = unit.head as Head;
  if (!here || isSpecContested(unit)) return null;
  const keys = [...new Set([...here.keys(), ...Object.keys(manifest)])];
  const differing = keys.filter((key) => !holds(here.get(key), ownMember(manifest, key)));
  if (differing.length === 0 || differing.some((key) => !here.has(key) || !ownMember(manifest, key))) return null;

  const texts = files.read(name);
  const merged: [string, string][] = [];
  for (const key of differing) {
    const sent = await transport.download(ownMember(manifest, key) as string);
    const [ours, theirs] = [texts[key] ?? '', files.travelling(name, sent)];
    const both = ours === theirs ? theirs : await mergeText(unit, key, { ours, theirs }, files, transport);
    if (both === null) return null;
    // As the cloud has it, so that it counts as the same from now on.
    merged.push([key, both === theirs ? sent : both]);
  }
  return Object.fromEntries(merged);
}

async function mergeText(
  { name, base }: UnitState,
  key: string,
  sides: { ours: string; theirs: string },
  files: UnitFiles,
  transport: ComponentTransport,
): Promise<string | null> {
  // Most files have no rule by which they could be merged, whatever they began from.
  if (files.merge(name, key, { base: null, ours: sides.ours, theirs: sides.ours }) === null) return null;
  const sha = ownMember(base?.files, key);
  const before = sha === undefined ? null : files.travelling(name, await transport.download(sha));
  return files.merge(name, key, { base: before, ...sides });
}

function isSpecAs({ spec, takenSpec, sharedSpec }: UnitState, specSha: string | null): boolean {
  if (!spec || specSha === null || sharedSpec.leading !== undefined) return true;
  return holds(spec, specSha) || spec.sha === takenSpec;
}

/** The texts of a version, each content fetched once. Writes nothing. */
export async function fetchComponentFiles(
  manifest: Manifest,
  { download }: Pick<ComponentTransport, 'download'>,
): Promise<Record<string, string>> {
  const texts = new Map<string, string>();
  for (const sha of Object.values(manifest)) if (!texts.has(sha)) texts.set(sha, await download(sha));
  return Object.fromEntries(Object.entries(manifest).map(([key, sha]) => [key, texts.get(sha) as string]));
}
