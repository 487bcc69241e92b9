/*
 * Draws the screen on which a project folder is picked. WelcomeGate takes a single opening state
 * from useOpenProject and hands it down, so the question, the folder button and the recent entries
 * all act on the same attempt. While that state carries a question, OpenQuestion stands in for the
 * choice; once it is gone, Choice is back with its button, a possible error and the recent
 * projects.
 */
import './welcome-gate.css';
import { FolderOpen } from 'lucide-react';
import { Button, Heading, Icon, Logo } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gates, leaveWelcome } from '../flows/gates.ts';
import { settings } from '../flows/settings.ts';
import { OpenQuestion } from './open-question.tsx';
import { RecentProject } from './recent-project.tsx';
import { type ProjectOpening, useOpenProject } from './use-open-project.ts';

/** Shown while no project is open, and whenever the studio asks for another one. */
export function WelcomeGate() {
  // Held here and not in Choice, which unmounts while a question is shown and would take any state
  // of the hook with it.
  const opening = useOpenProject();
  return (
    <main className="welcome-gate app__gate app__appear">
      <div className="welcome-gate__content">
        <Logo surface="dark" className="welcome-gate__logo" />
        {opening.question ? (
          <OpenQuestion question={opening.question} opening={opening} />
        ) : (
          <Choice opening={opening} />
        )}
      </div>
    </main>
  );
}

/**
 * The prop and one of its fields are both called opening. Inside, the name means the field: null
 * leaves the folder button enabled, anything else disables it.
 */
function Choice({ opening: { opening, error, open, choose } }: { opening: ProjectOpening }) {
  // Compared with true, so null or undefined in hasProject hides the way back as well.
  const canGoBack = useStore(gates, (now) => now.welcomeVisit !== null && now.hasProject === true);
  const recent = useStore(settings, (now) => now.recentProjects);
  return (
    <>
      <Heading level="h1" size="section">
        Open your design system
      </Heading>
      <p className="welcome-gate__lead">
        Choose the folder that holds its tokens, specs and component libraries. A new, empty folder is fine too.
      </p>
      <div className="welcome-gate__actions">
        <Button size="small" leadingIcon={<Icon icon={FolderOpen} />} disabled={opening !== null} onClick={choose}>
          Open folder…
        </Button>
        {canGoBack && (
          <Button size="small" variant="ghost" onClick={leaveWelcome}>
            Back to project
          </Button>
        )}
      </div>
      {error && (
        <p className="welcome-gate__error" role="alert">
          {error}
        </p>
      )}
      {recent.length > 0 && (
        <section className="welcome-gate__recent" aria-label="Recent projects">
          <h2>Recent</h2>
          <ul>
            {recent.map((entry) => (
              <li key={entry.path}>
                <RecentProject entry={entry} opening={opening} onOpen={open} />
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  );
}
