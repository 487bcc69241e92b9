/*
 * Checks that three sign-ins begun side by side share one result: the first page fails, the second
 * is approved, the third never answers, and all three callers still succeed. It also checks that a
 * missing control plane address is passed on and saved as an empty string.
 */
import { expect, test } from 'vitest';
import type { AccountSession } from '../../common/account/account.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { signInToCorvalen } from './sign-in.ts';

test('begun anew, the first page that is approved counts, and no address is made up for the services', async () => {
  const pages: PromiseWithResolvers<AccountSession>[] = [];
  const addresses: string[] = [];
  const saved: Record<string, unknown>[] = [];
  standInDesktop({
    getSettings: () => ({ provider: 'anthropic', hasApiKey: false, controlPlaneUrl: null }),
    saveSettings: (patch: Record<string, unknown>) => saved.push(patch),
    startCorvalenAccountSignIn: ({ controlPlaneUrl }: { controlPlaneUrl: string }) => {
      addresses.push(controlPlaneUrl);
      pages.push(Promise.withResolvers());
      return pages.at(-1)?.promise;
    },
  });
  const signIns = [signInToCorvalen(), signInToCorvalen(), signInToCorvalen()];
  // Each sign-in awaits the settings before it opens a page. All three must have started, or the
  // rejection could count as the latest one's and fail them.
  await expect.poll(() => pages.length).toBe(3);
  pages[0]?.reject(new Error('Expired.'));
  pages[1]?.resolve({ sessionToken: 'approved', team: null, user: null } as unknown as AccountSession);
  expect(await Promise.all(signIns)).toEqual(Array(3).fill({ usesHostedAi: true }));
  expect(addresses).toEqual(['', '', '']);
  expect(saved[0]).toMatchObject({ corvalenSessionToken: 'approved', controlPlaneUrl: '', baseUrl: '' });
});
