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

/** In which line text stops being JSON, from 1; null when it is JSON. The parser itself often doesn't say. */
export function jsonMistakeLine(text: string): number | null {
  if (isJsonSoFar(text) && parsedJson(text) !== undefined) return null;
  let sound = 0;
  let broken = text.length;
  while (sound < broken) {
    const middle = Math.ceil((sound + broken) / 2);
    if (isJsonSoFar(text.slice(0, middle))) sound = middle;
    else broken = middle - 1;
  }
  return text
    .slice(0, sound + 1)
    .trimEnd()
    .split('\n').length;
}

/** Whether nothing is wrong with the beginning of a text, apart from its end that is missing. */
function isJsonSoFar(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch (error) {
    const { message } = error as SyntaxError;
    const position = / at position (\d+)/.exec(message)?.[1];
    return position === undefined ? message.startsWith('Unexpected end') : Number(position) >= text.length;
  }
}
