import { isRecord } from '../values/records.ts';

/** For text that others wrote. Undefined when it isn't JSON. */
export function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Null for text that holds anything else than a record. */
export function jsonRecord(text: string): Record<string, unknown> | null {
  const value = parsedJson(text);
  return isRecord(value) ? value : null;
}
