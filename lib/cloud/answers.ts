/** Reads what the cloud has answered. What can't be read fails a request: nobody may take it for nothing. */
import type { Manifest } from '../../common/sync/components.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { isBlobSha } from '../files/content.ts';

/** For whatever the server puts together from all that a project holds before it answers. */
export const LONG_ANSWER_MS = 120_000;

export const unreadable = (failure: string) => new Error(`${failure}: the cloud's answer can't be read.`);

/** The page of a proxy is no list, nor an empty one. */
export function listIn(value: unknown, failure: string): unknown[] {
  if (Array.isArray(value)) return value;
  throw new Error(`${failure}: the cloud sent no list.`);
}

export function nameIn(value: unknown, failure: string): string {
  if (filledText(value) === null) throw unreadable(failure);
  return String(value);
}

export function wholeNumber(value: unknown, failure: string): number {
  if (!Number.isInteger(value)) throw unreadable(failure);
  return Number(value);
}

export function toManifest(value: unknown, failure: string): Manifest {
  const files = manifestIn(value ?? {});
  if (!files) throw unreadable(failure);
  return files;
}

/** Null for anything else. Some servers write a record without members as an empty list. */
export function manifestIn(value: unknown): Manifest | null {
  const files = Array.isArray(value) && value.length === 0 ? {} : value;
  return isRecord(files) && Object.values(files).every(isBlobSha) ? (files as Manifest) : null;
}
