/*
 * Connects the welcome screen to the stores: it passes on the result of the Node.js check, the
 * account and the current visit, and renders anew when one of them changes. Signing in or
 * switching the team refreshes the settings, from which the account values are derived.
 */
import { useEffect } from 'react';
import { WelcomeScreen } from '../projects/welcome-screen.tsx';
import { useStore } from '../store/store.ts';
import { nodeCheck, watchNode } from '../workspace/node-check.ts';
import { accountLabel, isSignedIn, refreshSettings, settings } from '../workspace/settings.ts';
import { leaveWelcome, welcomeVisit } from '../workspace/welcome-visit.ts';
import { gates } from './flows/gates.ts';

/** The welcome screen, as the studio stands: with a way back where it was the studio that asked for it. */
export function WelcomeGate() {
  useEffect(watchNode, []);
  const nodeNpmStatus = useStore(nodeCheck, (now) => now.result);
  const signedIn = useStore(settings, isSignedIn);
  const label = useStore(settings, accountLabel);
  // Without a visit the phase and the pending folder aren't passed at all, rather than as
  // undefined.
  const visit = useStore(welcomeVisit, (now) => now.current);
  // The way back needs both a visit and a project. With only one of them `onClose` stays
  // undefined.
  const hasProject = useStore(gates, (now) => now.hasProject);
  return (
    <WelcomeScreen
      nodeNpmStatus={nodeNpmStatus}
      cloudProjectsEnabled={signedIn}
      corvalenSignedIn={signedIn}
      corvalenAccountLabel={label}
      onCorvalenSignedIn={refreshSettings}
      onTeamSwitched={refreshSettings}
      {...(visit && { initialPhase: visit.phase, pendingOpen: visit.pendingOpen })}
      onClose={visit && hasProject ? leaveWelcome : undefined}
    />
  );
}
