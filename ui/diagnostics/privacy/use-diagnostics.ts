import { useEffect, useRef, useState } from 'react';
import type { DiagnosticsChoice, DiagnosticsPreferences } from '../../../common/product-metrics-types.ts';
import { configureDiagnostics, getDiagnosticsPreferences } from '../../bridge/diagnostics.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';

/** The user's choice about diagnostics: null until it is loaded, and always outside the desktop application. */
export function useDiagnostics() {
  const [preferences, setPreferences] = useState<DiagnosticsPreferences | null>(null);
  const { error, attempt } = useAttempt();
  const [turn] = useState(createTurns);
  /** Ahead of the preferences while a save is under way, so that a second change keeps the first. */
  const wanted = useRef<DiagnosticsChoice>({ usageEnabled: false, errorsEnabled: false });

  const load = async () => {
    if (!isDesktopShell()) return;
    const isNewest = turn();
    const found = await getDiagnosticsPreferences().catch(() => null);
    if (!found || !isNewest()) return;
    wanted.current = found;
    setPreferences(found);
  };

  const save = async (change: Partial<DiagnosticsChoice>) => {
    const isNewest = turn();
    const { usageEnabled, errorsEnabled } = { ...wanted.current, ...change };
    const choice = { usageEnabled, errorsEnabled };
    wanted.current = choice;
    const isSaved = await attempt(
      async () => {
        await configureDiagnostics(choice);
        if (isNewest()) setPreferences((shown) => shown && { ...shown, ...choice, chosen: true });
      },
      () => 'Could not save your preferences. Try again.',
    );
    if (!isSaved && isNewest() && preferences) wanted.current = preferences;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once; later loads follow the dialog
  useEffect(() => void load(), []);
  return { preferences, error, load, save };
}
