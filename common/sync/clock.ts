/**
 * A clock that all copies of a project can compare. It follows the wall clock, and never goes back: behind what it has
 * heard of, it counts on from there.
 */
import type { Hlc } from './token-operations.ts';

const MAX_COUNTER = 0xffff;
const MILLIS_WIDTH = 15;
const COUNTER_WIDTH = 5;

/** The time of whatever was there before anybody's first edit. Every edit is later. */
export function initialHlc(node: string): Hlc {
  return { millis: 0, counter: 0, node };
}

export function isInitial({ millis, counter }: Hlc): boolean {
  return millis === 0 && counter === 0;
}

/** The time of an edit that is made here. */
export function localTick(local: Hlc, physicalNow: number): Hlc {
  const millis = Math.max(local.millis, physicalNow);
  return withBoundedCounter(millis, millis === local.millis ? local.counter + 1 : 0, local.node);
}

/** The local clock once it has heard of another's time, however far ahead that is. */
export function receiveTick(local: Hlc, remote: Hlc, physicalNow: number): Hlc {
  const millis = Math.max(local.millis, remote.millis, physicalNow);
  const counters = [local, remote].filter((clock) => clock.millis === millis).map(({ counter }) => counter + 1);
  return withBoundedCounter(millis, Math.max(0, ...counters), local.node);
}

export function compareHlc(a: Hlc, b: Hlc): -1 | 0 | 1 {
  return order(a.millis, b.millis) || order(a.counter, b.counter) || order(a.node, b.node);
}

/** Sorts as text as the clocks do. */
export function encodeHlc({ millis, counter, node }: Hlc): string {
  return `${String(millis).padStart(MILLIS_WIDTH, '0')}:${String(counter).padStart(COUNTER_WIDTH, '0')}:${node}`;
}

export function decodeHlc(encoded: string): Hlc {
  // The node's name may hold colons.
  const [, millis, counter, node] = /^(\d+):(\d+):(.+)$/s.exec(encoded) ?? [];
  const clock = { millis: Number(millis), counter: Number(counter), node: node as string };
  if (!Number.isSafeInteger(clock.millis) || !(clock.counter <= MAX_COUNTER)) {
    throw new Error(`Malformed HLC: ${encoded}`);
  }
  return clock;
}

/** Borrows a millisecond when the counter is full. */
function withBoundedCounter(millis: number, counter: number, node: string): Hlc {
  return counter > MAX_COUNTER ? { millis: millis + 1, counter: 0, node } : { millis, counter, node };
}

function order<Value extends number | string>(a: Value, b: Value): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
