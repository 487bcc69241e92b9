/** What is done with one unit outside a pass, and what that shares with one. */
import type { ComponentSyncResult } from '../../../common/sync/components.ts';
import type { SyncState } from '../sync-state.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { Head, UnitState } from './unit-decision.ts';
import { UnitExchange } from './unit-exchange.ts';
import { UnitMemory } from './unit-memory.ts';
import { UnitMerge } from './unit-merge.ts';

/** The platform whose library the history from before platforms had names holds, when it is another's. */
export function foreignPlatform(state: SyncState, platform: string, isNamed: boolean): string | null {
  return isNamed || !state.platform || state.platform === platform ? null : state.platform;
}

export function assertOwnPlatform(state: SyncState, platform: string, isNamed: boolean): void {
  const recorded = foreignPlatform(state, platform, isNamed);
  if (recorded === null) return;
  throw new Error(
    `This project's synced history belongs to the "${recorded}" library, but "${platform}" is active. Switch back to ${recorded} to continue.`,
  );
}

/** Does something with one unit outside a pass. Fails when the history in question is another platform's. */
export async function withUnit<Answer>(
  copy: PlatformCopy,
  name: string,
  head: Head | undefined,
  work: (unit: UnitState, by: { exchange: UnitExchange; merge: UnitMerge }) => Promise<Answer>,
): Promise<Answer> {
  const state = copy.index.load();
  assertOwnPlatform(state, copy.platform, copy.isNamed);
  const memory = new UnitMemory(copy, state);
  const by = { exchange: new UnitExchange(copy, emptyResult(), memory), merge: new UnitMerge(copy, memory) };
  try {
    const answer = await work(await memory.look(name, head), by);
    memory.settled(name);
    return answer;
  } finally {
    memory.save();
  }
}

export const emptyResult = (): ComponentSyncResult => ({ pushed: [], pulled: [], conflicts: [], unchanged: [] });
