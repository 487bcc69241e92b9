import './cloud-projects.css';
import { ArrowLeft, Cloud, CloudOff } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { CloudProject } from '../../../common/project/cloud-projects.ts';
import { getCloudProjects } from '../../bridge/cloud-projects.ts';
import { Alert, Button, Heading, Icon, Spinner } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { teamSwitch } from '../welcome/account-row.tsx';
import { TeamPicker } from '../welcome/team-picker.tsx';
import type { WelcomeScreenProps } from '../welcome/welcome-props.ts';

export interface CloudProjectsProps extends WelcomeScreenProps {
  onBack: () => void;
}

export function CloudProjects({ onBack, ...props }: CloudProjectsProps) {
  const { projects, error, load } = useCloudProjects();
  const isLoading = projects === null;
  const reload = async () => {
    await teamSwitch(props)();
    await load();
  };
  return (
    <div className="welcome__cloud">
      <header className="welcome__cloud-header">
        <Button
          variant="ghost"
          size="small"
          title="Back"
          aria-label="Back"
          leadingIcon={<Icon icon={ArrowLeft} />}
          onClick={onBack}
        />
        <Icon icon={Cloud} tone="muted" size="large" />
        <Heading level="h1" size="section">
          Cloud Projects
        </Heading>
        {props.corvalenSignedIn && <TeamPicker disabled={isLoading} onSwitched={reload} />}
      </header>
      <p className="welcome__cloud-note">Checking a project out to this computer comes with a later version.</p>
      {isLoading && (
        <p className="welcome__cloud-loading">
          <Spinner size="small" announce={false} /> Loading projects
        </p>
      )}
      {projects && projects.length > 0 && (
        <ul className="welcome__cloud-list">
          {projects.map(({ name, slug, uuid, checkoutAvailable }) => (
            <li key={uuid ?? slug} className="welcome__cloud-project">
              <Icon icon={checkoutAvailable ? Cloud : CloudOff} tone="muted" />
              <span className="welcome__recent-names">
                <strong>{name}</strong>
                <span>{slug}</span>
              </span>
              {!checkoutAvailable && <span className="welcome__recent-time">Not published</span>}
            </li>
          ))}
        </ul>
      )}
      {projects?.length === 0 && !error && <p className="welcome__cloud-note">No cloud projects</p>}
      {error && <Alert variant="error">{error}</Alert>}
    </div>
  );
}

/** The list is null while it is being read. */
function useCloudProjects() {
  const [projects, setProjects] = useState<CloudProject[] | null>(null);
  const { error, attempt } = useAttempt();
  const load = useCallback(() => {
    setProjects(null);
    return attempt(
      async (signal) => {
        const { projects: found } = await getCloudProjects();
        if (!signal.aborted) setProjects(found);
      },
      (message) => message || 'Could not load cloud projects.',
    );
  }, [attempt]);
  useEffect(() => {
    void load();
  }, [load]);
  return { projects: error === null ? projects : [], error, load };
}
