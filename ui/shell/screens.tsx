/*
 * Starts the screens: it marks the html element with the shell and its platform, installs the
 * rules for keys and focus, waits for two fonts and only then renders. The status bar stands
 * beside the error boundary, not in it, so it stays when the boundary catches a failure of the
 * app.
 */
import { keepFocusInPlace } from '../kit/kit.ts';
import './theme.css';
import { createRoot } from 'react-dom/client';
import { getShellPlatform, isDesktopShell } from '../bridge/shell.ts';
import { lazily, readAhead } from '../store/lazily.tsx';
import { App } from './app.tsx';
import { AppErrorBoundary } from './app-error-boundary.tsx';
import { AppStatusBar } from './app-status-bar.tsx';
import { pressOnce } from './start-up/one-press.ts';

const BetaHelpControls = lazily(async () => (await import('../diagnostics/beta-help-controls.tsx')).BetaHelpControls);
const StorybookStatusBar = lazily(async () => (await import('../canvas/storybook-status-bar.tsx')).StorybookStatusBar);

if (isDesktopShell()) {
  const page = document.documentElement.dataset;
  page.shell = 'desktop';
  const platform = getShellPlatform();
  if (platform) page.platform = platform;
}

// Comes before the first render, and the function that would end it is dropped, so it holds as
// long as the page does.
pressOnce();
keepFocusInPlace({ isNewPage: true });

// Text drawn in another font first would jump.
await Promise.allSettled(['Archivo', 'Bricolage Grotesque'].map((name) => document.fonts.load(`1em "${name}"`)));

createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <AppErrorBoundary>
      <App />
    </AppErrorBoundary>
    <AppStatusBar actions={<BetaHelpControls />}>{isDesktopShell() && <StorybookStatusBar />}</AppStatusBar>
  </>,
);
void readAhead();
