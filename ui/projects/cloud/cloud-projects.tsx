/*
 * Lists the cloud projects and takes the chosen one through its checkout. The screen has no state
 * of its own: one hook supplies the list, another the progress of the checkout, and what is shown
 * or disabled follows from the two. A clean checkout reloads the window at once, while one with
 * warnings shows them in place of the list and reloads when the user continues.
 */
import './cloud-projects.css';
import { ArrowLeft, ArrowRight, ChevronRight, Cloud, CloudOff } from 'lucide-react';
import type { CloudProject } from '../../../common/project/cloud-projects.ts';
import { Alert, Button, Heading, Icon, LinkOrButton, Spinner } from '../../kit/kit.ts';
import { teamSwitch } from '../welcome/account-row.tsx';
import { TeamPicker } from '../welcome/team-picker.tsx';
import type { WelcomeScreenProps } from '../welcome/welcome-props.ts';
import { useCheckout, useCloudProjects } from './use-cloud-projects.ts';

export interface CloudProjectsProps extends WelcomeScreenProps {
  onBack: () => void;
}

/**
 * The arrow function keeps the click event out of the call and lets `reload` run as a method of
 * `location`.
 */
const reloadWindow = () => window.location.reload();

export function CloudProjects({ onBack, ...props }: CloudProjectsProps) {
  const { projects, error, load } = useCloudProjects();
  const checkout = useCheckout(reloadWindow);
  // Warnings are the only sign of a finished checkout that this screen gets to see, since without
  // them the window reloads.
  const isCheckedOut = checkout.warnings.length > 0;
  // There is no way back from the start of a checkout until it fails, and none at all once it
  // ended with warnings, as the services have moved to the new project by then. Going back,
  // switching teams and choosing another project are therefore disabled. While the folder is still
  // being chosen this is false.
  const isBound = checkout.project !== null || isCheckedOut;
  // The checkout's error comes first, being the answer to the later action.
  const failure = checkout.error ?? error;
  const switchTeam = async () => {
    // `teamSwitch` makes the handler from the props, hence the second pair of parentheses. It has
    // to finish before the list is read, or the projects could still be the former team's.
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
          disabled={isBound}
          onClick={onBack}
        />
        <Icon icon={Cloud} tone="muted" size="large" />
        <Heading level="h1" size="section">
          Cloud Projects
        </Heading>
        {props.corvalenSignedIn && <TeamPicker disabled={projects === null || isBound} onSwitched={switchTeam} />}
      </header>
      {projects === null && (
        <p className="welcome__cloud-note">
          <Spinner size="small" announce={false} /> Loading projects
        </p>
      )}
      {projects && projects.length > 0 && !isCheckedOut && (
        <ul className="welcome__cloud-list">
          {projects.map((project) => (
            <li key={keyOf(project)}>
              <ProjectButton
                project={project}
                isWorking={checkout.project !== null && keyOf(checkout.project) === keyOf(project)}
                disabled={isBound}
                onClick={() => checkout.start(project)}
              />
            </li>
          ))}
        </ul>
      )}
      {projects?.length === 0 && !failure && <p className="welcome__cloud-note">No cloud projects</p>}
      {checkout.project && (
        <p className="welcome__cloud-note" role="status">
          <Spinner size="small" announce={false} /> Checking out {checkout.project.slug || keyOf(checkout.project)}
        </p>
      )}
      {isCheckedOut && <Warnings warnings={checkout.warnings} />}
      {failure && <Alert variant="error">{failure}</Alert>}
    </div>
  );
}

/**
 * Identifies a project both as the key in the list and when looking for the one that is being
 * checked out. The slug steps in only where `uuid` is null or undefined.
 */
const keyOf = ({ uuid, slug }: CloudProject) => uuid ?? slug;

interface ProjectButtonProps {
  project: CloudProject;
  /**
   * This very project is being checked out, so a spinner takes the place of its cloud.
   */
  isWorking: boolean;
  /**
   * Set for the whole list at once. A project that isn't available for checkout stays disabled
   * without it.
   */
  disabled: boolean;
  onClick: () => void;
}

function ProjectButton({ project, isWorking, disabled, onClick }: ProjectButtonProps) {
  const { name, slug, checkoutAvailable } = project;
  return (
    <LinkOrButton
      className="welcome__recent-open welcome__cloud-project"
      disabled={disabled || !checkoutAvailable}
      onClick={onClick}
    >
      <span className="welcome__cloud-sign">
        {isWorking ? (
          <Spinner size="small" announce={false} />
        ) : (
          <Icon icon={checkoutAvailable ? Cloud : CloudOff} tone="muted" />
        )}
      </span>
      <span className="welcome__recent-names">
        <strong>{name}</strong>
        <span>{slug}</span>
      </span>
      {checkoutAvailable ? (
        <Icon icon={ChevronRight} tone="muted" />
      ) : (
        <span className="welcome__recent-time">Not published</span>
      )}
    </LinkOrButton>
  );
}

/**
 * The project is already in its folder at this point, so nothing is retried here: the only step
 * left is the reload, and its button has the focus.
 */
function Warnings({ warnings }: { warnings: readonly string[] }) {
  return (
    <>
      <Alert variant="warning">
        The project was checked out, but setup didn't finish cleanly:
        <ul className="welcome__cloud-warnings">
          {warnings.map((warning) => (
            <li key={warning}>{warning}</li>
          ))}
        </ul>
      </Alert>
      <div className="welcome__buttons">
        <Button autoFocus trailingIcon={<Icon icon={ArrowRight} />} onClick={reloadWindow}>
          Continue
        </Button>
      </div>
    </>
  );
}
