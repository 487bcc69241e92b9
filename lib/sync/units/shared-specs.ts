import { specSpelling } from '../../../common/components/component-spec.ts';
import { RECIPE_PREFIX } from '../../../common/sync/unit-names.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { SyncFile } from '../state/sync-file.ts';
import type { SyncIndex } from '../sync-state.ts';
import type { SharedSpec } from './unit-decision.ts';

/** What this copy has agreed on with the cloud about the specs of all other platforms' components. */
export function sharedSpecs(index: SyncIndex, file: SyncFile | undefined): (unitName: string) => SharedSpec {
  const renderings = (file && ownMember(file.branches, index.activeBranch(file))?.renderings) ?? {};
  const found = new Map<string, { platform: string; specSha: string }[]>();
  for (const platform of Object.keys(renderings).sort()) {
    if (platform === index.platform) continue;
    for (const [name, base] of Object.entries(renderings[platform] ?? {})) {
      if (typeof base?.specSha !== 'string') continue;
      const key = keyOf(name);
      found.set(key, [...(found.get(key) ?? []), { platform, specSha: base.specSha }]);
    }
  }
  return (unitName) => {
    const others = found.get(keyOf(unitName)) ?? [];
    const [first] = others;
    return {
      leading: first && first.platform < index.platform ? first.specSha : undefined,
      agreed: others.map(({ specSha }) => specSha),
    };
  };
}

/** Each platform has its own way to spell a component. */
function keyOf(unitName: string): string {
  return `${unitName.startsWith(RECIPE_PREFIX)} ${specSpelling(unitName)}`;
}
