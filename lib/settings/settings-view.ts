/*
 * Turns the stored settings into the record that the interface shows, with defaults applied and
 * credentials reduced to yes or no. One read of the file feeds the provider, session, address and
 * recent-project helpers, so all parts of the answer describe the same moment.
 */
import {
  type AiProvider,
  BUILTIN_AI_PROVIDERS,
  type Settings,
  type SettingsView,
} from '../../common/account/settings.ts';
import { getCorvalenSessionToken, getProviderSettings } from './provider-settings.ts';
import { listRecentProjectsForRenderer } from './recent-projects.ts';
import { isRefusedSession } from './refused-session.ts';
import { controlPlaneAddress } from './service-addresses.ts';
import { readSettings } from './settings-store.ts';

/** The settings as the interface sees them, with the AI providers that plugins add. */
export async function settingsView(pluginProviders: AiProvider[]): Promise<SettingsView> {
  const stored = await readSettings();
  const { provider, model, hasChosenModel, baseUrl, apiKey } = await getProviderSettings(stored);
  // Asked for whatever the provider, since a user with a key of their own may be signed in as
  // well.
  const session = await getCorvalenSessionToken(stored);
  // The file can be edited by hand, so a value of another type becomes null.
  const text = (key: keyof Settings) => {
    const value = stored[key];
    return typeof value === 'string' ? value : null;
  };
  // Flags compared with `!== false` are on until false is stored; the others are off until set.
  // With the hosted provider, `hasApiKey` speaks of the session token.
  return {
    hasApiKey: Boolean(apiKey),
    corvalenSignedIn: Boolean(session),
    corvalenSessionEnded: isRefusedSession(session),
    provider,
    model,
    hasChosenModel,
    baseUrl,
    aiProviders: [...BUILTIN_AI_PROVIDERS, ...pluginProviders],
    controlPlaneUrl: text('controlPlaneUrl'),
    controlPlanePage: controlPlaneAddress(stored),
    corvalenTeamName: text('corvalenTeamName'),
    corvalenTeamSlug: text('corvalenTeamSlug'),
    corvalenUserName: text('corvalenUserName'),
    corvalenUserEmail: text('corvalenUserEmail'),
    corvalenUserAvatar: text('corvalenUserAvatar'),
    projectRoot: text('projectRoot') || null,
    recentProjects: await listRecentProjectsForRenderer(stored),
    useSystemNode: Boolean(stored.useSystemNode),
    aiSetupCompleted: Boolean(stored.aiSetupCompleted),
    workOrdersEnabled: Boolean(stored.workOrdersEnabled),
    gitAutoCommit: stored.gitAutoCommit !== false,
    agentGitEnabled: stored.agentGitEnabled !== false,
    visualTestingEnabled: stored.visualTestingEnabled !== false,
    usageStatsEnabled: stored.usageStatsEnabled !== false,
    ghNudgeDismissed: stored.ghNudgeDismissed === true,
    termsAcceptedVersion: text('termsAcceptedVersion'),
    termsAcceptedAt: text('termsAcceptedAt'),
  };
}
