import type { AccountSession } from '../../common/account/account.ts';
import { isHostedProvider, type Settings } from '../../common/account/settings.ts';
import { settings } from '../../common/contract/settings.ts';
import { client } from './client.ts';
import { runDeviceSignIn } from './device-sign-in.ts';
import { getSettings, saveSettings } from './settings.ts';
import { isDesktopShell } from './shell.ts';

const signInThroughShell = client(settings.startCorvalenAccountSignIn, (controlPlaneUrl: string) => ({
  controlPlaneUrl,
}));

/** Resolves once the user has approved the sign-in in the browser. Storing the session is the caller's part. */
export async function startCorvalenAccountSignIn(controlPlaneUrl: string): Promise<AccountSession> {
  return isDesktopShell() ? signInThroughShell(controlPlaneUrl) : runDeviceSignIn(controlPlaneUrl);
}

/** The settings that end the account's session. A model key of the user's own stays. */
export function corvalenSignOutFields(provider: string | undefined): Partial<Settings> {
  return {
    corvalenSessionToken: '',
    corvalenTeamName: '',
    corvalenTeamSlug: '',
    corvalenUserName: '',
    corvalenUserEmail: '',
    corvalenUserAvatar: '',
    // Older installations kept the session of the hosted provider here.
    ...(isHostedProvider(provider) && { apiKey: '' }),
  };
}

export async function signOutOfCorvalen(): Promise<void> {
  const stored = await getSettings().catch(() => null);
  await saveSettings(corvalenSignOutFields(stored?.provider));
}
