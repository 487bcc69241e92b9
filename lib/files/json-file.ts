import { basename } from 'node:path';
import { readTextFile, updateFile, type WriteOptions, writeFileAtomic } from './atomic-file.ts';
import { editJson, joinShortLists } from './json-edit.ts';

/** A file that should hold JSON and holds something else. */
export class InvalidJsonError extends Error {
  override readonly name = 'InvalidJsonError';
  readonly path: string;

  constructor(path: string) {
    super(`${path} is not valid JSON. Fix or delete it to let Corvalen recreate it.`);
    this.path = path;
  }
}

/** For `catch`: leaves a file that holds no JSON to its owner; any other failure goes on. */
export function passOverInvalidJson(error: unknown): void {
  if (!(error instanceof InvalidJsonError)) throw error;
}

/** For bytes that have to be the same everywhere, whatever versions write them. */
export function formatJson(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

/** For files that people commit, in projects that check how their files are formatted. */
export const formatForProject = (value: unknown): string => joinShortLists(formatJson(value));

function newText(path: string, value: unknown): string {
  return basename(path) === 'package.json' ? formatJson(value) : formatForProject(value);
}

export function writeJson(path: string, value: unknown, options?: WriteOptions): Promise<void> {
  return writeFileAtomic(path, newText(path, value), options);
}

/** Undefined when there is no such file. Fails when it can't be read or holds no JSON. */
export async function readJson(path: string): Promise<unknown> {
  return parse(path, await readTextFile(path));
}

/** For what is only shown: undefined for a missing, unreadable or broken file. */
export async function readJsonLeniently(path: string): Promise<unknown> {
  return readJson(path).catch(() => undefined);
}

/**
 * Changes a JSON file as one step that no other write can interrupt, and answers what `change` answered.
 * `change` gets undefined when there is no file; answering undefined leaves the file as it is. A file that
 * can't be read or holds no JSON fails the update and stays as it is. What didn't change stays as it was written. With
 * `isOrdered` the order of members counts as well.
 */
export async function updateJson<Value>(
  path: string,
  change: (current: unknown) => Value | Promise<Value>,
  options?: WriteOptions & { isOrdered?: boolean },
): Promise<Value> {
  let next: Value | undefined;
  await updateFile(
    path,
    async (text) => {
      next = await change(parse(path, text));
      return next === undefined ? null : rewritten(path, text, next, options?.isOrdered);
    },
    options,
  );
  return next as Value;
}

function rewritten(path: string, text: string | null, next: unknown, isOrdered?: boolean): string {
  // What stands in one line was written by a program.
  if (!text?.trim().includes('\n')) return newText(path, next);
  return editJson(text, parse(path, text), JSON.parse(JSON.stringify(next)), isOrdered);
}

/** Some editors begin a file with a byte-order mark, which JSON doesn't know. */
export function parseJson(text: string): unknown {
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}

function parse(path: string, text: string | null): unknown {
  if (text === null) return undefined;
  try {
    return parseJson(text);
  } catch {
    throw new InvalidJsonError(path);
  }
}
