/*
 * Ties one boolean setting to the shared settings store. While a save runs the switch shows
 * `pending`; otherwise it shows what the store holds.
 */
import { useState } from 'react';
import type { Settings, SettingsView } from '../../../common/account/settings.ts';
import { saveSettings } from '../../bridge/settings.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { mirrorSettings, settings } from '../../workspace/settings.ts';

type Shared = keyof SettingsView & keyof Settings;
/**
 * Names whose value isn't a boolean map to `never`, which vanishes from the union, so naming such
 * a setting is a type error.
 */
type SwitchName = { [Name in Shared]: SettingsView[Name] extends boolean ? Name : never }[Shared];

/** A switch that moves at once, saves at once, and moves back when that fails. */
export function useSavedSwitch(name: SwitchName) {
  const stored = useStore(settings, (now) => now[name]);
  const [pending, setPending] = useState(stored);
  const { error, isBusy, attempt } = useAttempt();
  const change = (isOn: boolean) => {
    setPending(isOn);
    return attempt(async () => {
      // The store is changed only after the save has succeeded. A failed save skips the mirroring,
      // so the switch falls back to `stored` without any undo.
      await saveSettings({ [name]: isOn });
      mirrorSettings({ [name]: isOn } satisfies Partial<SettingsView>);
    });
  };
  return { isOn: isBusy ? pending : stored, error, change };
}
