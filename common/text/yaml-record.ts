import { parse } from 'yaml';
import { isRecord } from '../values/records.ts';

/** Text that can't be parsed counts as empty: people edit these files while the studio is open. */
export function readYamlRecord(text: string): Record<string, unknown> {
  try {
    const parsed: unknown = parse(text, { logLevel: 'error' });
    return isRecord(parsed) ? parsed : {};
  } catch {
    return {};
  }
}
