import { useEffect, useRef, useState } from 'react';
import type { DiagnosticsChoice, DiagnosticsPreferences } from '../../../common/account/product-metrics-types.ts';
import { configureDiagnostics, getDiagnosticsPreferences } from '../../bridge/diagnostics.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';

/** The user's choice about diagnostics: null until it is loaded, and always outside the desktop application. */
export function useDiagnostics() {
  const [preferences, setPreferences] = useState<DiagnosticsPreferences | null>(null);
  const { error, attempt, clearError } = useAttempt();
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
    clearError();
  };

  const save = async (change: Partial<DiagnosticsChoice>) => {
    const isNewest = turn();
    const { usageEnabled, errorsEnabled } = { ...wanted.current, ...change };
    const choice = { usageEnabled, errorsEnabled };
    wanted.current = choice;
    const isSaved = await attempt(
      () => configureDiagnostics(choice),
      () => 'Could not save your preferences. Try again.',
    );
    if (!isNewest()) return;
    // It holds in any case. The question stays, with the failure below it.
    const outcome = isSaved ? { isUnsaved: false, chosen: true } : { isUnsaved: true };
    setPreferences((shown) => shown && { ...shown, ...choice, ...outcome });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once; later loads follow the dialog
  useEffect(() => void load(), []);
  return { preferences, error, load, save };
}
