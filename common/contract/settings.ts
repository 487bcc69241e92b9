import type { AccountSession } from '../account/account.ts';
import type { ModelList, NodeNpmCheck, Settings, SettingsView } from '../account/settings.ts';
import type { ConsumerGuidanceResult } from '../project/consumer-guidance.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, flag, optional, record, text } from './shapes.ts';

export const settings = family({
  refreshConsumerGuidance: operation<void, ConsumerGuidanceResult>(
    outside.post('/api/refresh-consumer-guidance', 'readable', 'Failed to refresh consumer guidance'),
  ),
  validateNodeNpm: operation<{ useSystemNode: boolean }, NodeNpmCheck>(
    outside.bridgeOnly,
    record({ useSystemNode: flag }),
  ),
  getSettings: operation<void, SettingsView>(outside.get('/api/settings', 'fixed', 'Failed to fetch settings')),
  saveSettings: operation<Partial<Settings>, { ok: true }>(
    outside.post('/api/settings', 'fixed', 'Failed to save settings'),
    anyRecord(),
  ),
  fetchModels: operation<void, ModelList>(outside.get('/api/models', 'lenient', 'Failed to fetch models')),
  selectDirectory: operation<{ title?: string; buttonLabel?: string } | undefined, string | null>(
    outside.bridgeOnly,
    optional(record({ title: optional(text), buttonLabel: optional(text) })),
  ),
  /** An ordinary browser signs in by a device code instead. */
  startCorvalenAccountSignIn: operation<{ controlPlaneUrl: string }, AccountSession>(
    outside.bridgeOnly,
    record({ controlPlaneUrl: text }),
  ),
});
