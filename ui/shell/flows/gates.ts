import type { TokenImportProposal } from '../../../common/token-import.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { acceptTerms } from '../../bridge/terms.ts';
import { createStore, useStore } from '../../store/store.ts';
import { TERMS_VERSION } from '../terms/terms-version.ts';
import { settings } from './settings.ts';

export type WelcomePhase = 'choose' | 'naming' | 'scaffolding' | 'open-confirm' | 'token-import' | 'cloud-projects';

/** A chosen folder that needs an answer from the user before it becomes the project. */
export type PendingOpen =
  | { status: 'needs-confirm'; dir: string }
  | { status: 'needs-token-import'; dir: string; proposal: TokenImportProposal };

/** A visit to the welcome screen that the studio asked for. It can be ended without opening anything. */
export interface WelcomeVisit {
  phase: WelcomePhase;
  pendingOpen: PendingOpen | null;
}

interface Gates {
  hasReadSettings: boolean;
  hasAcceptedTerms: boolean;
  /** Stays once it was: who takes a key back or signs out is still in the studio. */
  hasAi: boolean;
  /** Null until the project's folder has been looked at. */
  hasProject: boolean | null;
  welcomeVisit: WelcomeVisit | null;
}

export const gates = createStore<Gates>({
  hasReadSettings: false,
  hasAcceptedTerms: false,
  hasAi: false,
  hasProject: isDesktopShell() ? null : true,
  welcomeVisit: null,
});

settings.subscribe(() => {
  const { hasApiKey, aiSetupCompleted } = settings.get();
  if (hasApiKey || aiSetupCompleted) gates.set({ hasAi: true });
});

/** Where the user stands on the way into the studio; null while that isn't known yet. */
export function useGate(): 'terms' | 'ai-setup' | 'welcome' | 'studio' | null {
  const { hasReadSettings, hasAcceptedTerms, hasAi, hasProject, welcomeVisit } = useStore(gates, (now) => now);
  if (!hasReadSettings) return null;
  if (!hasAcceptedTerms) return 'terms';
  if (!hasAi) return 'ai-setup';
  if (welcomeVisit || hasProject === false) return 'welcome';
  return hasProject ? 'studio' : null;
}

/** A failure to record it doesn't keep the user out; the next start then asks again. */
export async function acceptCurrentTerms(): Promise<void> {
  await acceptTerms(TERMS_VERSION).catch(() => {});
  gates.set({ hasAcceptedTerms: true });
}

export function visitWelcome(phase: WelcomePhase): void {
  gates.set({ welcomeVisit: { phase, pendingOpen: null } });
}

export function visitWelcomeToOpen(pendingOpen: PendingOpen): void {
  const phase = pendingOpen.status === 'needs-confirm' ? 'open-confirm' : 'token-import';
  gates.set({ welcomeVisit: { phase, pendingOpen } });
}

export function leaveWelcome(): void {
  gates.set({ welcomeVisit: null });
}
