/*
 * Races Figma's answer against the time limit of a refresh, with one side held back for good, so
 * that the result shows which of them settled it.
 */
import { expect, test } from 'vitest';
import { createRunLists } from './run-lists.ts';
import type { RunServices } from './run-services.ts';

const never = () => new Promise<never>(() => {});

test.each<[string, RunServices['figmaAuthStatus'], sleeps: boolean, offered: boolean]>([
  ['can’t have them', async () => ({ mcp: { available: false } }), false, false],
  ['can have them', async () => ({ mcp: { available: true } }), false, true],
  ['hasn’t said yet', never, true, false],
  ['can’t say', () => Promise.reject(new Error('Down')), false, true],
])(
  'when the service %s, the first request after the start settles which of Figma’s tools there are',
  async (_, status, sleeps, offered) => {
    // The other services are left out, so their readers throw, the failures are swallowed and
    // those lists stay empty.
    const lists = createRunLists({
      figmaAuthStatus: status,
      sleep: sleeps ? async () => {} : never,
    } as Partial<RunServices> as RunServices);
    void lists.readFirst();
    expect((await lists.refresh()).figmaAccounts).toBe(offered);
  },
);
