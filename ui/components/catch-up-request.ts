import { stringify } from 'yaml';
import type { RenderingSource } from '../../common/components/components.ts';
import { type SpecChange, specChanges } from '../../common/specs/spec-changes.ts';
import { contractOf, withoutDescriptions } from '../../common/specs/spec-contract.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { DEVIATION_RULE, mainFilesOf } from './port-prompt.ts';

/**
 * Asks the agent to bring a component up to its spec, on the platform where it lives. `model` is the same component on a
 * platform that follows the spec already.
 */
export function catchUpRequest(behind: RenderingSource, model: RenderingSource | null): string {
  const { name } = behind;
  const changes = changesSince(behind);
  return [
    `Review "${name}" against its spec, and bring it up to the spec where it is behind.`,
    changes === null
      ? 'Nobody has noted yet which state of the spec the component follows: compare it with the whole spec, which stands below.'
      : 'What has changed in the spec since the component followed it stands below. Look whether the component has each change already, and make those that it lacks, in its stories too.',
    "Use the means of this platform, and leave everything else as it is. The spec is right: don't change it.",
    DEVIATION_RULE,
    `Once the component has all that the spec says, but for such deviations, call \`record_component_conformance\` for "${name}".`,
    ...(changes === null
      ? ['', '=== Spec ===', behind.spec]
      : ['', '=== Changes in the spec ===', ...changes.map(describe)]),
    ...(model ? modelLines(model) : []),
  ].join('\n');
}

/** Null where the record doesn't hold what the component followed. */
function changesSince({ metadata, spec }: RenderingSource): SpecChange[] | null {
  const { contract } = fieldsOf(metadata?.followedSpec);
  const now = contractOf(spec);
  if (!isRecord(contract) || !now) return null;
  const places = specChanges(withoutDescriptions(contract), withoutDescriptions(now)).map(({ place }) => place);
  // Other descriptions alone are no change, but what has changed is told with its own.
  const changes = specChanges(contract, now).filter(({ place }) => places.includes(place));
  return changes.length > 0 ? changes : null;
}

function describe({ place, before, after }: SpecChange): string {
  if (before === undefined) return `New: ${place}\n${stringify(after)}`;
  if (after === undefined) return `Gone: ${place}\n${stringify(before)}`;
  return `Changed: ${place}\nfrom\n${stringify(before)}to\n${stringify(after)}`;
}

function modelLines(model: RenderingSource): string[] {
  return [
    '',
    `The "${model.platform}" platform has all of this already. Its source shows how the component looks and behaves, not how to write it here.`,
    ...mainFilesOf(model).flatMap(({ label, text }) => [`=== ${label} ===`, text, '']),
  ];
}
