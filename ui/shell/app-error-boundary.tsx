/*
 * Catches errors thrown while the studio renders, reports them and shows a fallback screen in
 * place of the whole tree. React first asks for the new state, then hands over the error for the
 * report. The way back is a reload, which opens another page than the one that failed.
 */
import './app-error-boundary.css';
import { Component, type ReactNode } from 'react';
import { SUPPORT_PAGE_URL } from '../account/support.ts';
import { Button, Heading, Logo } from '../kit/kit.ts';
import { mayLeave } from '../workspace/leaving.ts';
import { page, setPage } from '../workspace/page.ts';
import { project } from '../workspace/project.ts';
import { reportRendererError } from './start-up/error-reports.ts';

/** Shows the fallback screen from the first failed rendering on, until the page is loaded again. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  /**
   * React calls this while rendering, so it must have no side effects; the report waits for
   * `componentDidCatch`.
   */
  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown) {
    reportRendererError(error);
  }

  override render() {
    return this.state.failed ? <Fallback /> : this.props.children;
  }
}

/** The page that has failed may do so again at once. */
async function startElsewhere(): Promise<void> {
  // If leaving is declined, neither the page nor the window changes.
  if (!(await mayLeave())) return;
  // Has to come before the reload. A failure on `components` leads to `settings`, and one anywhere
  // else leads to `components`.
  setPage(page.get().id === 'components' ? 'settings' : 'components');
  window.location.reload();
}

function Fallback() {
  return (
    <main className="app-error-fallback app__gate" data-project={project.get().root !== null || undefined}>
      <div className="app-error-fallback__content">
        <Logo mark="icon" surface="dark" className="app-error-fallback__logo" />
        <Heading level="h1" size="subsection">
          Corvalen hit a problem.
        </Heading>
        <p>Your project files are still on disk. Reload to try again, or use Help & feedback to contact us.</p>
        <div className="app-error-fallback__actions">
          <Button size="small" onClick={() => void startElsewhere()}>
            Reload Corvalen
          </Button>
          <a href={SUPPORT_PAGE_URL} target="_blank" rel="noreferrer">
            Open support
          </a>
        </div>
      </div>
    </main>
  );
}
