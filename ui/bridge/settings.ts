/*
 * Reads and saves the settings, checks Node and npm, and fetches models. Saving sends a patch, not
 * the whole settings. The API key goes through the same operation, but with its own request for
 * use outside the desktop shell.
 */
import type { RecentProject, Settings } from '../../common/account/settings.ts';
import { outside } from '../../common/contract/operation.ts';
import { settings } from '../../common/contract/settings.ts';
import { client, nothing } from './client.ts';

export const refreshConsumerGuidance = client(settings.refreshConsumerGuidance);
export const getSettings = client(settings.getSettings);
export const saveSettings = client(settings.saveSettings, (patch: Partial<Settings>) => patch, nothing);
/**
 * Any value is accepted and made a boolean: undefined, 0 and an empty string give false, but the
 * string 'false' gives true.
 */
export const validateNodeNpm = client(settings.validateNodeNpm, (useSystemNode: unknown) => ({
  useSystemNode: Boolean(useSystemNode),
}));
export const fetchModels = client(settings.fetchModels);

/**
 * With the `fixed` form a failed response gives this sentence, whatever its body says.
 */
const saveKeyOutside = outside.post('/api/settings', 'fixed', 'Failed to save API key');
export const saveApiKey = client(
  { ...settings.saveSettings, outside: saveKeyOutside },
  (apiKey: string) => ({ apiKey }),
  nothing,
);

/** Drops one entry from the list of recent projects. */
export async function removeRecentProject(path: string): Promise<void> {
  // The current list is read first because the patch saved below carries the whole list, not the
  // one removal.
  const { recentProjects } = await getSettings();
  // Entries are rebuilt field by field, so a field not named here is lost on saving, and a new one
  // has to be added. A missing `lastOpenedAt` becomes an empty string.
  const kept = recentProjects
    .filter((entry) => entry.path !== path)
    .map(
      ({ path, name, lastOpenedAt, cloudSlug, cloudProject }): RecentProject => ({
        path,
        name,
        lastOpenedAt: lastOpenedAt ?? '',
        ...(cloudSlug && { cloudSlug }),
        ...(cloudProject && { cloudProject }),
      }),
    );
  await saveSettings({ recentProjects: kept });
}
