import { DEFAULT_AI_PROVIDER, type SettingsView } from '../../common/account/settings.ts';
import { getSettings } from '../bridge/settings.ts';
import { isDesktopShell } from '../bridge/shell.ts';
import { createStore, createTurns } from '../store/store.ts';

/** The settings as last read. Until then, what holds for a new installation. */
export const settings = createStore<SettingsView>({
  hasApiKey: false,
  corvalenSignedIn: false,
  corvalenSessionEnded: false,
  provider: DEFAULT_AI_PROVIDER,
  model: '',
  hasChosenModel: false,
  baseUrl: '',
  aiProviders: [],
  controlPlaneUrl: null,
  controlPlanePage: null,
  corvalenTeamName: null,
  corvalenTeamSlug: null,
  corvalenUserName: null,
  corvalenUserEmail: null,
  corvalenUserAvatar: null,
  projectRoot: null,
  recentProjects: [],
  useSystemNode: false,
  aiSetupCompleted: false,
  workOrdersEnabled: false,
  gitAutoCommit: true,
  agentGitEnabled: true,
  visualTestingEnabled: true,
  usageStatsEnabled: true,
  ghNudgeDismissed: false,
  termsAcceptedVersion: null,
  termsAcceptedAt: null,
});

const turn = createTurns();
let changedWhileReading: Partial<SettingsView> = {};

/** Reads the settings afresh. Null when the read failed; the studio then keeps what it had. */
export async function refreshSettings(): Promise<SettingsView | null> {
  const isNewest = turn();
  changedWhileReading = {};
  try {
    const read = await getSettings();
    if (isNewest()) settings.set({ ...read, ...changedWhileReading });
    return read;
  } catch {
    return null;
  }
}

/** Takes over a setting that a screen has just saved. */
export function mirrorSettings(change: Partial<SettingsView>): void {
  Object.assign(changedWhileReading, change);
  settings.set(change);
}

/** Cloud features are there exactly while this holds. */
export const isSignedIn = ({ corvalenSignedIn }: SettingsView): boolean => isDesktopShell() && corvalenSignedIn;

/** Whether somebody whom the cloud names is whoever is signed in. */
export const isAccountOf = (
  { corvalenUserName, corvalenUserEmail }: SettingsView,
  person: string | undefined,
): boolean => Boolean(person) && [corvalenUserName, corvalenUserEmail].includes(person as string);

export const accountLabel = ({ corvalenUserName, corvalenUserEmail }: SettingsView): string | null =>
  corvalenUserName || corvalenUserEmail;
