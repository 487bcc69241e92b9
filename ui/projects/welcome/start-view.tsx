/*
 * Lays out the first view of the welcome screen: the cards that start, open or check out a
 * project, the account row, and beside them the recent projects or a picture. The welcome hook
 * owns the opening path, the error and the actions; the list of recents has a hook of its own.
 * Both meet here, as the path being opened decides which spinner turns. A failed toolchain check
 * brings up an alert and disables the cards for new and cloud projects.
 */
import { ArrowLeft, ChevronRight, Cloud, FolderOpen, Plus } from 'lucide-react';
import { Alert, Button, Icon, type IconComponent, LinkOrButton, Logo, Spinner } from '../../kit/kit.ts';
import { isNodeSound } from '../../workspace/node-check.ts';
import { AccountRow } from './account-row.tsx';
import { NodeAlert } from './node-alert.tsx';
import { RecentProjects } from './recent-projects.tsx';
import { SystemPicture } from './system-picture.tsx';
import { useRecentProjects } from './use-recent-projects.ts';
import type { useWelcome } from './use-welcome.ts';
import type { WelcomeScreenProps } from './welcome-props.ts';

interface StartViewProps extends WelcomeScreenProps {
  welcome: ReturnType<typeof useWelcome>;
}

export function StartView({ welcome, ...props }: StartViewProps) {
  const { onClose, cloudProjectsEnabled = false, nodeNpmStatus: toolchain } = props;
  const { opening, error } = welcome;
  // Null while the list is being read, which leaves its side of the screen empty; an empty list
  // brings the picture, a filled one the rows.
  const { recent, remove } = useRecentProjects();
  // Null means that the check has not answered, and doesn't count as broken: the cards stay
  // enabled, and startWizard makes the check itself.
  const isBroken = toolchain !== null && !isNodeSound(toolchain);
  // A path from the list has its spinner in its row, any other on the Open Project card. Before
  // the list is read, recent is null and the card gets it.
  const isOpeningFolder = opening !== null && !recent?.some(({ path }) => path === opening);
  return (
    <div className="welcome__start">
      <section className="welcome__actions" aria-label="Start">
        {onClose && (
          <Button
            className="welcome__back"
            variant="ghost"
            size="small"
            leadingIcon={<Icon icon={ArrowLeft} />}
            onClick={onClose}
          >
            Back to project
          </Button>
        )}
        <header className="welcome__header">
          <h1 className="welcome__name">
            <Logo surface="dark" />
          </h1>
          <p className="welcome__subtitle">Multi-platform design system generator</p>
        </header>
        {isBroken && <NodeAlert check={toolchain} />}
        {error && (
          <Alert variant="error" className="welcome__message">
            {error}
          </Alert>
        )}
        <div className="welcome__cards">
          <ActionCard
            icon={Plus}
            label="New Project"
            description="Start from scratch and pick your platform"
            isMain
            disabled={isBroken}
            onClick={() => welcome.startWizard(toolchain)}
          />
          <ActionCard
            icon={FolderOpen}
            label="Open Project"
            description="Open one already on this computer"
            isWorking={isOpeningFolder}
            onClick={welcome.openFolder}
          />
          {cloudProjectsEnabled && (
            <ActionCard
              icon={Cloud}
              label="Cloud Project"
              description="Check out a project from your Corvalen team"
              disabled={isBroken}
              onClick={welcome.showCloudProjects}
            />
          )}
        </div>
        <AccountRow {...props} isBusy={opening !== null} />
      </section>
      {recent && recent.length > 0 ? (
        <RecentProjects projects={recent} opening={opening} onOpen={welcome.openRecent} onRemove={remove} />
      ) : (
        recent && <SystemPicture />
      )}
    </div>
  );
}

interface ActionCardProps {
  icon: IconComponent;
  label: string;
  description: string;
  /** What a new user most likely wants. */
  isMain?: boolean;
  /**
   * Swaps the icon for a spinner; the card can still be clicked.
   */
  isWorking?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

function ActionCard({ icon, label, description, isMain, isWorking, disabled, onClick }: ActionCardProps) {
  return (
    <LinkOrButton
      className={`welcome__card ${isMain ? 'welcome__card--main' : ''}`.trim()}
      disabled={disabled}
      onClick={onClick}
    >
      <span className="welcome__card-icon">{isWorking ? <Spinner size="small" /> : <Icon icon={icon} />}</span>
      <span className="welcome__card-words">
        <strong>{label}</strong>
        <span>{description}</span>
      </span>
      <Icon icon={ChevronRight} className="welcome__card-arrow" />
    </LinkOrButton>
  );
}
