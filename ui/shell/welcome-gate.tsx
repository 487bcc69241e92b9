import { WelcomeScreen } from '../projects/projects.tsx';
import { useStore } from '../store/store.ts';
import { gates, leaveWelcome } from './flows/gates.ts';
import { nodeCheck } from './flows/node-check.ts';
import { accountLabel, isSignedIn, refreshSettings, settings } from './flows/settings.ts';

/** The welcome screen, as the studio stands: with a way back where it was the studio that asked for it. */
export function WelcomeGate() {
  const nodeNpmStatus = useStore(nodeCheck, (now) => now.result);
  const signedIn = useStore(settings, isSignedIn);
  const label = useStore(settings, accountLabel);
  const visit = useStore(gates, (now) => now.welcomeVisit);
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
