/**
 * What replaces many files of a project at once, such as a git switch, closes the project's gate for that time. A save
 * that comes meanwhile waits, and reads and merges only once the gate is open again. Whoever closed it writes through
 * the same functions as everybody.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { isWithin } from './portable-path.ts';

interface Passage {
  /** What a save writes, or the folder whose gate is closed. */
  path: string;
  closesGate: boolean;
  /** What was begun in a passage and outlives it, such as a timer, has to ask again. */
  isOver: boolean;
}

const passage = new AsyncLocalStorage<Passage>();
const saves = new Map<Passage, Promise<unknown>>();
/** The folders whose gate is closed, each with the moment at which it opens. */
const closed = new Map<string, Promise<void>>();

/** Runs a save of one or more files, those that it writes on the way included. Saves never wait for each other here. */
export function throughGate<Result>(path: string, save: () => Promise<Result>): Promise<Result> {
  if (currentPassage()) return save();
  const gate = closedGate((folder) => isWithin(folder, path));
  if (gate) return gate.then(() => throughGate(path, save));
  const own = { path: resolve(path), closesGate: false, isOver: false };
  const result = passage.run(own, save);
  saves.set(own, result);
  const leave = () => {
    own.isOver = true;
    saves.delete(own);
  };
  result.then(leave, leave);
  return result;
}

/**
 * Runs work that replaces files all over the folder: after the saves under way, with no other such work beside it. What
 * comes from the network is fetched before, so that nobody waits for a slow server.
 */
export async function withGateClosed<Result>(folder: string, work: () => Promise<Result>): Promise<Result> {
  const current = currentPassage();
  if (current?.closesGate) return work();
  // It would wait for its own end.
  if (current) throw new Error(`A save of ${current.path} can't replace the folder that it writes to.`);
  const names = [resolve(folder)];
  const concernsIt = (path: string) => names.some((name) => isWithin(name, path) || isWithin(path, name));
  // An installation may take minutes, and nobody else has to wait for that.
  if (savesUnder(concernsIt).length > 0) await Promise.allSettled(savesUnder(concernsIt));
  for (let gate = closedGate(concernsIt); gate; gate = closedGate(concernsIt)) await gate;
  const own = { path: names[0] as string, closesGate: true, isOver: false };
  const { promise: opened, resolve: open } = Promise.withResolvers<void>();
  const close = (name: string) => closed.set(name, opened);
  names.forEach(close);
  try {
    // A project that was opened through a link has two names, and saves come under both.
    names.push(await realpath(folder).catch(() => resolve(folder)));
    names.forEach(close);
    await Promise.allSettled(savesUnder(concernsIt));
    return await passage.run(own, work);
  } finally {
    own.isOver = true;
    for (const name of names) closed.delete(name);
    open();
  }
}

/** Whether the caller is part of a save, or of what has closed a gate. */
export const isInPassage = (): boolean => currentPassage() !== undefined;

function savesUnder(isMeant: (path: string) => boolean): Promise<unknown>[] {
  return [...saves].flatMap(([{ path }, result]) => (isMeant(path) ? [result] : []));
}

function currentPassage(): Passage | undefined {
  const current = passage.getStore();
  return current?.isOver ? undefined : current;
}

function closedGate(concerns: (folder: string) => boolean): Promise<void> | undefined {
  return [...closed].find(([folder]) => concerns(folder))?.[1];
}
