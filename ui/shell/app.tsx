/*
 * Chooses what fills the window from the single value of `useGate`, so at most one of the gates
 * and the workspace is shown. Accepting the terms or finishing the AI setup changes what that
 * value rests on, and the next screen follows. The changelog and notices are left out during the
 * terms and the AI setup.
 */
import { lazily } from '../store/lazily.tsx';
import { useStore } from '../store/store.ts';
import { refreshSettings } from '../workspace/settings.ts';
import { acceptCurrentTerms, useGate } from './flows/gates.ts';
import { changelog, useMenuCommands } from './flows/menu-commands.ts';

/**
 * Dynamic imports keep each screen's code out of the first load.
 */
const Frame = lazily(async () => (await import('./frame.tsx')).Frame);
const AiSetupScreen = lazily(async () => (await import('../settings/ai-setup-screen.tsx')).AiSetupScreen);
const ChangelogModal = lazily(async () => (await import('./updates/changelog-modal.tsx')).ChangelogModal);
const NoticeDialog = lazily(async () => (await import('./notice-dialog.tsx')).NoticeDialog);
const TermsModal = lazily(async () => (await import('../terms/terms-modal.tsx')).TermsModal);
const WelcomeGate = lazily(async () => (await import('./welcome-gate.tsx')).WelcomeGate);

/** The studio's root: the gates on the way in, then the workspace. */
export function App() {
  useMenuCommands();
  const gate = useGate();
  return (
    <>
      {gate === 'terms' && <TermsModal onAccept={acceptCurrentTerms} />}
      {gate === 'ai-setup' && <AiSetupScreen onDone={refreshSettings} />}
      {gate === 'welcome' && <WelcomeGate />}
      {gate === 'studio' && <Frame />}
      {(gate === 'welcome' || gate === 'studio') && (
        <>
          <Changelog />
          <NoticeDialog />
        </>
      )}
    </>
  );
}

/**
 * While it is closed the modal is not rendered at all, and closing goes through the store that
 * opened it.
 */
function Changelog() {
  const isOpen = useStore(changelog, (now) => now.isOpen);
  return isOpen && <ChangelogModal open onClose={() => changelog.set({ isOpen: false })} />;
}
