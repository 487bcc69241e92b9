import { isAiSetUp } from '../../../common/account/settings.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { acceptTerms } from '../../bridge/terms.ts';
import { createStore, useStore } from '../../store/store.ts';
import { TERMS_VERSION } from '../../terms/terms-version.ts';
import { settings } from '../../workspace/settings.ts';
import { welcomeVisit } from '../../workspace/welcome-visit.ts';

interface Gates {
  hasReadSettings: boolean;
  hasAcceptedTerms: boolean;
  /** Stays once it was: who takes a key back or signs out is still in the studio. */
  hasAi: boolean;
  /** Null until the project's folder has been looked at. */
  hasProject: boolean | null;
}

export const gates = createStore<Gates>({
  hasReadSettings: false,
  hasAcceptedTerms: false,
  hasAi: false,
  hasProject: isDesktopShell() ? null : true,
});

settings.subscribe(() => {
  if (isAiSetUp(settings.get()) || settings.get().aiSetupCompleted) gates.set({ hasAi: true });
});

/** Where the user stands on the way into the studio; null while that isn't known yet. */
export function useGate(): 'terms' | 'ai-setup' | 'welcome' | 'studio' | null {
  const { hasReadSettings, hasAcceptedTerms, hasAi, hasProject } = useStore(gates, (now) => now);
  const isVisiting = useStore(welcomeVisit, (now) => now.current !== null);
  if (!hasReadSettings) return null;
  if (!hasAcceptedTerms) return 'terms';
  if (!hasAi) return 'ai-setup';
  if (isVisiting || hasProject === false) return 'welcome';
  return hasProject ? 'studio' : null;
}

/** A failure to record it doesn't keep the user out; the next start then asks again. */
export async function acceptCurrentTerms(): Promise<void> {
  await acceptTerms(TERMS_VERSION).catch(() => {});
  gates.set({ hasAcceptedTerms: true });
}
