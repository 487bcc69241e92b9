import type { AccountSession } from '../../common/account/account.ts';
import {
  BUILT_IN_CONTROL_PLANE_URL,
  CORVALEN_HOSTED_MODEL,
  DEFAULT_AI_PROVIDER,
  isAiSetUp,
  isHostedProvider,
  type Settings,
  type SettingsView,
} from '../../common/account/settings.ts';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';

/** For a page without services, which know better: the environment may name another one when they start. */
export const DEFAULT_CONTROL_PLANE_URL =
  import.meta.env.VITE_CORVALEN_CONTROL_PLANE_URL?.trim() || BUILT_IN_CONTROL_PLANE_URL;

/** Where teammates review, and all else of the account is. */
export const dashboardAddress = (controlPlaneUrl: string | null | undefined): string =>
  withoutTrailingSlashes(controlPlaneUrl?.trim() || DEFAULT_CONTROL_PLANE_URL);

export const HOSTED_DEFAULT_TIER = CORVALEN_HOSTED_MODEL;

/** There is one tier to choose for now, whatever an older installation stored. */
export function normalizeHostedTier(_model?: string | null): typeof HOSTED_DEFAULT_TIER {
  return HOSTED_DEFAULT_TIER;
}

type StoredProvider = Pick<SettingsView, 'provider' | 'baseUrl' | 'hasApiKey'>;

/** Whether a sign-in also moves generation to the hosted AI: unless the user has a model of their own. */
export function shouldUseHostedAi(settings?: StoredProvider | null): boolean {
  const provider = settings?.provider || DEFAULT_AI_PROVIDER;
  if (isHostedProvider(provider)) return true;
  return !isAiSetUp({ provider, baseUrl: settings?.baseUrl ?? '', hasApiKey: settings?.hasApiKey === true });
}

/** What to save once a sign-in has answered its session. An empty address stands for the services' own one. */
export function hostedAccountSettings(
  { sessionToken, team, user }: AccountSession,
  settings: StoredProvider | null | undefined,
  controlPlaneUrl: string,
  usesHostedAi = shouldUseHostedAi(settings),
): { fields: Partial<Settings>; usesHostedAi: boolean } {
  const fields: Partial<Settings> = {
    controlPlaneUrl,
    corvalenSessionToken: sessionToken,
    corvalenTeamName: team?.name ?? '',
    corvalenTeamSlug: team?.slug ?? '',
    corvalenUserName: user?.name ?? '',
    corvalenUserEmail: user?.email ?? '',
    corvalenUserAvatar: user?.avatar ?? '',
    ...(usesHostedAi && { provider: 'corvalen', model: HOSTED_DEFAULT_TIER, baseUrl: '' }),
    // For the hosted provider this is where older installations keep a session: another provider's key may not stay.
    ...((usesHostedAi || isHostedProvider(settings?.provider)) && { apiKey: '' }),
  };
  return { fields, usesHostedAi };
}
