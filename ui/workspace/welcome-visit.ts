import { createStore } from '../store/store.ts';
import type { PendingOpen } from './open-project.ts';

export type WelcomePhase = 'choose' | 'naming' | 'scaffolding' | 'open-confirm' | 'token-import' | 'cloud-projects';

/** The welcome screen as the studio asked for it. Such a visit can be ended without opening anything. */
export interface WelcomeVisit {
  phase: WelcomePhase;
  pendingOpen: PendingOpen | null;
}

export const welcomeVisit = createStore<{ current: WelcomeVisit | null }>({ current: null });

export function visitWelcome(phase: WelcomePhase): void {
  welcomeVisit.set({ current: { phase, pendingOpen: null } });
}

/** Asks what has to be known of a chosen folder before it becomes the project. */
export function visitWelcomeToOpen(pendingOpen: PendingOpen): void {
  const phase = pendingOpen.status === 'needs-confirm' ? 'open-confirm' : 'token-import';
  welcomeVisit.set({ current: { phase, pendingOpen } });
}

export function leaveWelcome(): void {
  welcomeVisit.set({ current: null });
}
