import type { Settings } from '../../common/account/settings.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { readSettings, updateSettings } from '../settings/settings-store.ts';

/** Where the settings keep which plugins or skills are switched on. */
type FlagsKey = 'pluginsEnabled' | 'skillsEnabled';

/** Answers whether an id is switched on. */
export async function readFlags(key: FlagsKey): Promise<(id: string) => boolean> {
  return flagsOf(await readSettings(), key);
}

export function flagsOf(settings: Settings, key: FlagsKey): (id: string) => boolean {
  const flags = ownMap(settings[key]);
  return (id) => flags.get(id) === true;
}

export async function setFlag(key: FlagsKey, id: string, isOn: boolean): Promise<void> {
  await updateSettings((settings) => ({ [key]: withEntry(settings[key], id, isOn) }));
}

/** A map of the settings with one entry replaced; anything but a map counts as an empty one. */
export function withEntry<Value>(stored: unknown, id: string, value: Value): Record<string, Value> {
  return Object.fromEntries([...ownMap(stored), [id, value]]) as Record<string, Value>;
}

/** An id is anyone's choice, "constructor" included. */
export function ownMap(stored: unknown): Map<string, unknown> {
  return new Map(Object.entries(fieldsOf(stored)));
}
