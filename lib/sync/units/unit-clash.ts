/** A closer look at a unit that both this copy and the cloud have changed: many a clash is none. */
import { isSameValue } from '../../../common/values/records.ts';
import type { ComponentTransport } from '../../cloud/components.ts';
import { holds } from '../../library/unit-content.ts';
import type { UnitContent } from '../state/sync-file.ts';
import { type Head, isHereAs, isVersion, type UnitState } from './unit-decision.ts';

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
  if (here && head.specSha === null && isHereAs(unit, head.manifest)) return head;
  const { history } = await transport.detail(name);
  const newer = history.filter(({ version }) => version > (base?.baseVersion ?? 0) && version !== head.version);
  for (const { version, specSha } of newer.sort((one, other) => other.version - one.version)) {
    if (!isSpecAs(unit, specSha) && specSha !== pushed?.specSha) continue;
    const { manifest } = await transport.version(name, version);
    const candidate = { version, manifest, specSha };
    if (isVersion(candidate, pushed)) return candidate;
    if (here && isHereAs(unit, manifest) && isSpecAs(unit, specSha)) return candidate;
  }
  return null;
}

function isSpecAs({ spec, takenSpec, sharedSpec }: UnitState, specSha: string | null): boolean {
  if (!spec || specSha === null || sharedSpec.leading !== undefined) return true;
  return holds(spec, specSha) || spec.sha === takenSpec;
}
