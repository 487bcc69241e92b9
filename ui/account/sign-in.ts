import type { AccountSession } from '../../common/account/account.ts';
import { startCorvalenAccountSignIn } from '../bridge/account.ts';
import { getSettings, saveSettings } from '../bridge/settings.ts';
import { isDesktopShell } from '../bridge/shell.ts';
import { DEFAULT_CONTROL_PLANE_URL, hostedAccountSettings } from './hosted-account.ts';

/**
 * Signs in through the browser and stores the session. Left out, `usesHostedAi` follows from the settings as they
 * are once the user has approved; answered is whether generation moved to the hosted AI.
 */
export async function signInToCorvalen(usesHostedAi?: boolean): Promise<{ usesHostedAi: boolean }> {
  const before = await getSettings().catch(() => null);
  const controlPlaneUrl = before?.controlPlaneUrl?.trim() || (isDesktopShell() ? '' : DEFAULT_CONTROL_PLANE_URL);
  const session = await approveInBrowser(controlPlaneUrl);
  const stored = await getSettings().catch(() => null);
  const patch = hostedAccountSettings(session, stored, controlPlaneUrl, usesHostedAi);
  await saveSettings(patch.fields);
  return { usesHostedAi: patch.usesHostedAi };
}

let waiting: (PromiseWithResolvers<AccountSession> & { starts: number }) | null = null;

/**
 * Whoever has closed the browser's page begins anew, while the sign-in before still waits for its own page. The first
 * one that is approved answers them all.
 */
function approveInBrowser(controlPlaneUrl: string): Promise<AccountSession> {
  waiting ??= { ...Promise.withResolvers<AccountSession>(), starts: 0 };
  const own = waiting;
  own.starts += 1;
  const start = own.starts;
  const end = () => {
    if (waiting === own) waiting = null;
  };
  startCorvalenAccountSignIn(controlPlaneUrl).then(
    (session) => {
      end();
      own.resolve(session);
    },
    (reason) => {
      if (start < own.starts) return;
      end();
      own.reject(reason);
    },
  );
  return own.promise;
}
