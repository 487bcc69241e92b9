import { type ReactNode, useState } from 'react';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { page } from '../../workspace/page.ts';
import { loadPlatforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { isSignedIn, mirrorSettings, refreshSettings, settings } from '../../workspace/settings.ts';
import { startTour } from '../../workspace/tour.ts';
import { visitWelcomeToOpen } from '../../workspace/welcome-visit.ts';
import { ComingPage } from './coming-page.tsx';
import { MatrixPage } from './matrix-page.tsx';
import { StudioPage } from './studio-page.tsx';

const SettingsPage = lazily(async () => (await import('../../settings/settings-page.tsx')).SettingsPage);
const TokensPage = lazily(async () => (await import('./tokens-page.tsx')).TokensPage);

/** One of them is shown. Tokens and guidance stay mounted after their first visit, with whatever was being edited. */
export function Pages() {
  const shown = useStore(page, (now) => now.id);
  const hasTokens = useStore(project, (now) => now.hasTokens);
  const signedIn = useStore(settings, isSignedIn);
  const hasWorkOrders = useStore(settings, (now) => now.workOrdersEnabled);
  return (
    <>
      <KeptPage isShown={shown === 'guidance'}>
        <ComingPage id="guidance" />
      </KeptPage>
      <KeptPage isShown={shown === 'tokens' && hasTokens}>
        <TokensPage visible={shown === 'tokens'} />
      </KeptPage>
      {shown === 'matrix' && (
        <Page>
          <MatrixPage />
        </Page>
      )}
      {shown === 'releases' && signedIn && (
        <Page>
          <ComingPage id="releases" />
        </Page>
      )}
      {shown === 'work-orders' && hasWorkOrders && (
        <Page>
          <ComingPage id="work-orders" />
        </Page>
      )}
      {shown === 'settings' && (
        <Page>
          <Settings />
        </Page>
      )}
      {shown === 'components' && (
        <Page className="app__workspace--studio">
          <StudioPage />
        </Page>
      )}
    </>
  );
}

function Settings() {
  return (
    <SettingsPage
      settings={useStore(settings, (now) => now)}
      refreshSettings={refreshSettings}
      mirrorSettings={mirrorSettings}
      onPendingOpen={visitWelcomeToOpen}
      onPlatformsChanged={loadPlatforms}
      onStartTour={startTour}
    />
  );
}

function Page({ className = '', children }: { className?: string; children: ReactNode }) {
  return <main className={`app__workspace app__workspace--full app__appear ${className}`.trim()}>{children}</main>;
}

function KeptPage({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  const [isMounted, setIsMounted] = useState(isShown);
  if (isShown && !isMounted) setIsMounted(true);
  return isMounted && <Page className={isShown ? '' : 'app__workspace--hidden'}>{children}</Page>;
}
