import { AiSetupScreen } from '../settings/settings.tsx';
import { acceptCurrentTerms, useGate } from './flows/gates.ts';
import { useMenuCommands } from './flows/menu-commands.ts';
import { refreshSettings } from './flows/settings.ts';
import { TermsModal } from './terms/terms-modal.tsx';
import { WelcomeGate } from './welcome/welcome-gate.tsx';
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
    </>
  );
}
