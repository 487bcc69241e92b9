import { startCorvalenAccountSignIn } from '../bridge/account.ts';
import { getSettings, saveSettings } from '../bridge/settings.ts';
import { hostedAccountSettings } from './hosted-account.ts';

/**
 * Signs in through the browser and stores the session. Left out, `usesHostedAi` follows from the settings as they
 * are once the user has approved; answered is whether generation moved to the hosted AI.
 */
export async function signInToCorvalen(
  controlPlaneUrl: string,
  usesHostedAi?: boolean,
): Promise<{ usesHostedAi: boolean }> {
  const session = await startCorvalenAccountSignIn(controlPlaneUrl);
  const stored = await getSettings().catch(() => null);
  const patch = hostedAccountSettings(session, stored, controlPlaneUrl, usesHostedAi);
  await saveSettings(patch.fields);
  return { usesHostedAi: patch.usesHostedAi };
}
