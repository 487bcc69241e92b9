import './welcome-gate.css';
import { Cloud, Folder, FolderOpen, FolderX } from 'lucide-react';
import type { RecentProjectView } from '../../../common/settings.ts';
import { removeRecentProject } from '../../bridge/settings.ts';
import { Button, Heading, Icon, Logo, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gates, leaveWelcome } from '../flows/gates.ts';
import { refreshSettings, settings } from '../flows/settings.ts';
import { useOpenProject } from './use-open-project.ts';

/** Shown while no project is open, and whenever the studio asks for another one. */
export function WelcomeGate() {
  const canGoBack = useStore(gates, (now) => now.welcomeVisit !== null && now.hasProject === true);
  const recent = useStore(settings, (now) => now.recentProjects);
  const { opening, error, open, choose } = useOpenProject();
  return (
    <main className="welcome-gate app__gate app__appear">
      <div className="welcome-gate__content">
        <Logo surface="dark" className="welcome-gate__logo" />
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
      </div>
    </main>
  );
}

interface RecentProjectProps {
  entry: RecentProjectView;
  /** The path that is being opened. */
  opening: string | null;
  onOpen: (path: string) => void;
}

function RecentProject({ entry: { path, name, exists, cloudSlug }, opening, onOpen }: RecentProjectProps) {
  const names = (
    <span className="welcome-gate__names">
      <strong>{name}</strong>
      <span>{exists ? path : `The folder is no longer at ${path}`}</span>
    </span>
  );
  if (!exists) {
    const forget = () => removeRecentProject(path).then(refreshSettings);
    return (
      <div className="welcome-gate__project welcome-gate__project--missing">
        <Icon icon={FolderX} />
        {names}
        <Button variant="ghost" size="small" aria-label={`Remove ${name} from the list`} onClick={forget}>
          Remove
        </Button>
      </div>
    );
  }
  return (
    <button
      type="button"
      className="welcome-gate__project"
      title={path}
      disabled={opening !== null}
      onClick={() => onOpen(path)}
    >
      {opening === path ? <Spinner size="small" /> : <Icon icon={cloudSlug ? Cloud : Folder} />}
      {names}
    </button>
  );
}
