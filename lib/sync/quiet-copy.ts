/**
 * Spares a pass in the background whatever it would only find as it was: the folder, the sync's own state and the cloud's
 * answers are compared with those of the last one.
 */

import { statSync } from 'node:fs';
import type { HttpClient } from '../account/control-plane.ts';
import { blobSha } from '../files/content.ts';
import { stampOf } from '../files/file-stamp.ts';
import { readCheckedOut } from '../git/committed-files.ts';
import type { Copy, LocalCopy } from './copy.ts';
import { FolderWatch } from './quiet/folder-watch.ts';

interface Question {
  address: string;
  init: RequestInit;
  /** A digest. */
  answer: Promise<string | null>;
}

interface Outcome {
  result: unknown;
  place: string;
  at: number;
  questions: Question[];
}

/** Changes that were made by another machine on a shared disk are heard by nobody. */
export const MAX_REST_MS = 5 * 60_000;
/** Whoever asks for more has fetched files. */
const MAX_QUESTIONS = 20;
const TIME_LIMIT_MS = 30_000;

let watched: { projectRoot: string; watch: FolderWatch } | null = null;
/** By what was undertaken. */
const outcomes = new Map<string, Outcome>();

/**
 * The answer of the last time, for as long as the same work would come to the same end. The work says whether its result is
 * one that can be had again: nothing was changed by it.
 */
export async function unlessQuiet<Result>(
  copy: Copy,
  name: string,
  work: (copy: Copy) => Promise<Result>,
  isSettled: (result: Result) => boolean,
): Promise<Result> {
  const known = outcomes.get(name);
  const { http = globalThis } = copy.config;
  const isFresh = known && Date.now() - known.at < MAX_REST_MS;
  // The cloud first: meanwhile the system tells what has changed here.
  if (isFresh && (await areAnsweredAlike(known.questions, http)) && known.place === (await placeOf(copy))) {
    return known.result as Result;
  }
  outcomes.delete(name);
  const place = await placeOf(copy);
  const questions: Question[] = [];
  let isUnique = false;
  const listening: HttpClient = {
    async fetch(address, init) {
      const response = await http.fetch(address, init);
      if ((init.method ?? 'GET') !== 'GET' || questions.length === MAX_QUESTIONS) isUnique = true;
      if (!isUnique) questions.push({ address, init, answer: digestOf(response.clone()) });
      return response;
    },
  };
  const at = Date.now();
  const result = await work({ ...copy, config: { ...copy.config, http: listening } });
  if (place !== null && !isUnique && isSettled(result) && place === (await placeOf(copy))) {
    outcomes.set(name, { result, place, at, questions });
  }
  return result;
}

/** What the outcome depends on here; null where that can't be told without a look at everything. */
async function placeOf({ projectRoot, index }: LocalCopy): Promise<string | null> {
  if (watched?.projectRoot !== projectRoot) {
    watched?.watch.close();
    watched = { projectRoot, watch: new FolderWatch(projectRoot) };
  }
  const changes = await watched.watch.changes();
  const state = statSync(index.filePath, { throwIfNoEntry: false });
  if (changes === null || !state) return null;
  return JSON.stringify([projectRoot, index.branch, changes, stampOf(state), readCheckedOut(projectRoot) ?? null]);
}

async function areAnsweredAlike(questions: readonly Question[], http: HttpClient): Promise<boolean> {
  for (const { address, init, answer } of questions) {
    const signal = AbortSignal.timeout(TIME_LIMIT_MS);
    const response = await http.fetch(address, { ...init, signal }).catch(() => null);
    const now = response && (await digestOf(response));
    if (now === null || now !== (await answer)) return false;
  }
  return true;
}

/** Null for an answer that breaks off. */
const digestOf = (response: Response) =>
  response.arrayBuffer().then(
    (bytes) => `${response.status} ${blobSha(new Uint8Array(bytes))}`,
    () => null,
  );
