import { parse } from 'yaml';
import { fieldsOf } from '../values/records.ts';

/** Text that can't be parsed counts as empty: people edit these files while the studio is open. */
export function readYamlRecord(text: string): Record<string, unknown> {
  try {
    return fieldsOf(parse(text, { logLevel: 'error' }));
  } catch {
    return {};
  }
}
