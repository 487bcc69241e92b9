/*
 * Reduces the YAML text of a component's spec to its description and props. Values of an
 * unexpected shape are left out rather than reported, so a half-written spec still gives what it
 * can.
 */
import { namedEntries } from '../../../common/specs/named-entries.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';

export interface SpecSummary {
  description: string | null;
  props: SpecPropSummary[];
}

export interface SpecPropSummary {
  name: string;
  type?: string;
  enum?: string[];
  /**
   * Kept whenever the spec has the key, even as null, so "no default" and "null" stay distinct.
   */
  default?: unknown;
}

/** What the agent needs of a component to use it. Empty when the text is no spec. */
export function summarizeSpec(text: string): SpecSummary {
  const spec = readYamlRecord(text);
  const api = fieldsOf(spec.api);
  return {
    description: typeof spec.description === 'string' ? spec.description : null,
    props: namedEntries(api.props).filter(isRecord).flatMap(summarizeProp),
  };
}

function summarizeProp(prop: Record<string, unknown>): SpecPropSummary[] {
  // A missing or null name becomes '' and drops the prop, while a number such as 7 becomes "7".
  const name = String(prop.name ?? '');
  if (!name) return [];
  return [
    {
      name,
      ...(typeof prop.type === 'string' && { type: prop.type }),
      ...(Array.isArray(prop.enum) && { enum: prop.enum.map(String) }),
      ...('default' in prop && { default: prop.default }),
    },
  ];
}
