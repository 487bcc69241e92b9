import { AiSetupScreen } from '../settings/settings.tsx';
import { useStore } from '../store/store.ts';
import { acceptCurrentTerms, useGate } from './flows/gates.ts';
import { overlays, useMenuCommands } from './flows/menu-commands.ts';
import { refreshSettings } from './flows/settings.ts';
import { TermsModal } from './terms/terms-modal.tsx';
import { ChangelogModal } from './updates/changelog-modal.tsx';
import { WelcomeGate } from './welcome-gate.tsx';
import { Workspace } from './workspace.tsx';

/** The studio's root: the gates on the way in, then the workspace. */
export function App() {
  useMenuCommands();
  const gate = useGate();
  return (
    <>
      {gate === 'terms' && <TermsModal onAccept={acceptCurrentTerms} />}
      {gate === 'ai-setup' && <AiSetupScreen onDone={refreshSettings} />}
      {gate === 'welcome' && <WelcomeGate />}
      {gate === 'studio' && <Workspace />}
      {(gate === 'welcome' || gate === 'studio') && <Changelog />}
    </>
  );
}

function Changelog() {
  const isOpen = useStore(overlays, (now) => now.changelog);
  return <ChangelogModal open={isOpen} onClose={() => overlays.set({ changelog: false })} />;
}
