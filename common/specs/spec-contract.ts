/** What a platform's component has to have of its spec. */
import { isRecord } from '../values/records.ts';
import { parseSpecForDisplay } from './spec-source.ts';

/** For readers: no component changes with them. */
const REASONING = new Set(['intent', 'usage', 'decisions', 'example', 'examples']);

export type SpecContract = Readonly<Record<string, unknown>>;

/** As JSON keeps it. Null for a text that is no spec, or that can't be read. */
export function contractOf(specText: string): SpecContract | null {
  const parsed = parseSpecForDisplay(specText);
  if (!parsed.ok) return null;
  const entries = Object.entries(parsed.spec).filter(([key]) => !REASONING.has(key));
  try {
    const contract: unknown = JSON.parse(JSON.stringify(Object.fromEntries(entries)));
    return isRecord(contract) ? contract : null;
  } catch {
    // An alias may lead to the very list that it stands in.
    return null;
  }
}

/**
 * Where a member called "description" is the format's own: properties and fields may bear that name, too. Some write the
 * lists as mappings of names.
 */
const DESCRIBED =
  /^(|\/structure\/regions\/[^/]+|\/api\/events\/[^/]+|\/api\/(props|events\/[^/]+\/payload)\/[^/]+(\/items\/properties\/[^/]+)*)$/;

/** What is compared: a component stays as it is when they are worded anew. */
export function withoutDescriptions(contract: unknown, path = ''): unknown {
  if (Array.isArray(contract)) return contract.map((entry, index) => withoutDescriptions(entry, `${path}/${index}`));
  if (!isRecord(contract)) return contract;
  const members = Object.entries(contract).filter(
    ([key, value]) => key !== 'description' || typeof value !== 'string' || !DESCRIBED.test(path),
  );
  return Object.fromEntries(members.map(([key, value]) => [key, withoutDescriptions(value, `${path}/${key}`)]));
}
