/*
 * Declares the calls around settings, models, the Node check, picking a directory, signing in and
 * consumer guidance. Some fall back to HTTP routes in an ordinary browser, the others need the
 * bridge object. Reading and saving settings share one route and differ by method.
 */
import type { AccountSession } from '../account/account.ts';
import type { ModelList, NodeNpmCheck, Settings, SettingsView } from '../account/settings.ts';
import type { ConsumerGuidanceResult } from '../project/consumer-guidance.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, flag, optional, record, text } from './shapes.ts';

/**
 * `saveSettings` refuses an array or text but looks at no member, so an unknown key passes this
 * check. `selectDirectory` takes a call without an argument.
 */
export const settings = family({
  refreshConsumerGuidance: operation<ConsumerGuidanceResult>(
    outside.post('/api/refresh-consumer-guidance', 'readable', 'Failed to refresh consumer guidance'),
  ),
  validateNodeNpm: operation<NodeNpmCheck>(outside.bridgeOnly).taking(record({ useSystemNode: flag })),
  getSettings: operation<SettingsView>(outside.get('/api/settings', 'fixed', 'Failed to fetch settings')),
  saveSettings: operation<{ ok: true }>(outside.post('/api/settings', 'fixed', 'Failed to save settings')).taking(
    anyRecord<Partial<Settings>>(),
  ),
  fetchModels: operation<ModelList>(outside.get('/api/models', 'lenient', 'Failed to fetch models')),
  selectDirectory: operation<string | null>(outside.bridgeOnly).taking(
    optional(record({ title: optional(text), buttonLabel: optional(text) })),
  ),
  /** An ordinary browser signs in by a device code instead. */
  startCorvalenAccountSignIn: operation<AccountSession>(outside.bridgeOnly).taking(record({ controlPlaneUrl: text })),
});
