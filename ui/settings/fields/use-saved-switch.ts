import { useState } from 'react';
import type { SettingsView } from '../../../common/settings.ts';
import { saveSettings } from '../../bridge/settings.ts';
import { createTurns, useStore } from '../../store/store.ts';
import { mirrorSettings, settings } from '../../workspace/settings.ts';

type SwitchName =
  | 'useSystemNode'
  | 'workOrdersEnabled'
  | 'gitAutoCommit'
  | 'agentGitEnabled'
  | 'visualTestingEnabled'
  | 'usageStatsEnabled';

/** A switch that moves at once, saves at once, and moves back when that fails. */
export function useSavedSwitch(name: SwitchName) {
  const stored = useStore(settings, (now) => now[name]);
  const [pending, setPending] = useState<boolean | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [turn] = useState(createTurns);
  const change = async (isOn: boolean) => {
    const isNewest = turn();
    setPending(isOn);
    setError(null);
    try {
      await saveSettings({ [name]: isOn });
      mirrorSettings({ [name]: isOn } satisfies Partial<SettingsView>);
    } catch (reason) {
      if (isNewest()) setError((reason as Error).message);
    }
    if (isNewest()) setPending(null);
  };
  return { isOn: pending ?? stored, error, change };
}
