/*
 * Builds the title bar from the project picker, the page tabs and the actions at the end. The
 * parts read the stores themselves, so FrameHeader holds no state and passes nothing down. The
 * project picker and the account are left out when there is nothing to show, while the studio's
 * actions are only hidden by a class.
 */
import { projectSlug } from '../../../common/project/cloud-projects.ts';
import './frame-header.css';
import { Plus, Settings } from 'lucide-react';
import { AccountMenu } from '../../account/account-menu.tsx';
import { useAgentRunning } from '../../agent/run.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { page, setPage } from '../../workspace/page.ts';
import { baseName, project } from '../../workspace/project.ts';
import { accountLabel, isSignedIn, refreshSettings, settings } from '../../workspace/settings.ts';
import { visitWelcome, visitWelcomeToOpen } from '../../workspace/welcome-visit.ts';
import { startNewWork } from '../flows/documents.ts';
import { ProjectPicker } from '../pickers/project-picker.tsx';
import { ActivePlatform } from './active-platform.tsx';
import { PageTabs } from './page-tabs.tsx';

/** The window's title bar. */
export function FrameHeader() {
  // PageTabs has to stay a direct child of the header with an element right after it:
  // useRoomForLabels takes the tabs' parent for the header and measures the gap up to the next
  // sibling.
  return (
    <header className="app__header">
      <OpenProject />
      <PageTabs />
      <div className="app__header-actions">
        <StudioActions />
        <Account />
        <SettingsButton />
      </div>
    </header>
  );
}

/**
 * A project is enough for the picker to appear. Being signed in only adds the cloud projects to
 * it.
 */
function OpenProject() {
  const root = useStore(project, (now) => now.root);
  const signedIn = useStore(settings, isSignedIn);
  if (!root) return null;
  return (
    <ProjectPicker
      projectRoot={root}
      onSwitchToWelcome={visitWelcome}
      onPendingOpen={visitWelcomeToOpen}
      cloudProjectsEnabled={signedIn}
    />
  );
}

/** They keep their room on every page, or the pages' tabs would move under the pointer that chooses one. */
function StudioActions() {
  // On other pages only the class changes. Both children stay mounted and keep their state.
  const isShown = useStore(page, (now) => now.id === 'components');
  return (
    <div className={`app__studio-actions ${isShown ? '' : 'app__studio-actions--away'}`.trim()}>
      <ActivePlatform />
      <NewButton />
    </div>
  );
}

function NewButton() {
  // Starting over waits for the agent, as the platform picker beside it does.
  const isAgentRunning = useAgentRunning();
  return (
    <Button
      variant="secondary"
      size="small"
      inverted
      leadingIcon={<Icon icon={Plus} />}
      title="Start over: build something new or pick what to change"
      disabled={isAgentRunning}
      onClick={startNewWork}
    >
      New
    </Button>
  );
}

function Account() {
  const account = useStore(settings, (now) => now);
  const root = useStore(project, (now) => now.root);
  if (!accountLabel(account)) return null;
  // The settings are read first, so that the page opens with the new account and not the former
  // one.
  const onAccountChanged = async () => {
    await refreshSettings();
    setPage('settings');
  };
  // The slug comes from the project's base name, not its whole path. Without a project the empty
  // root is passed on instead.
  return (
    <AccountMenu
      name={account.corvalenUserName}
      email={account.corvalenUserEmail}
      avatar={account.corvalenUserAvatar}
      teamName={account.corvalenTeamName}
      controlPlaneUrl={account.controlPlanePage}
      projectSlug={root && projectSlug(baseName(root))}
      onAccountChanged={onAccountChanged}
    />
  );
}

function SettingsButton() {
  // The button looks pressed while its page is shown, but it is no toggle: a second click sets the
  // same page again.
  const isShown = useStore(page, (now) => now.id === 'settings');
  return (
    <Button
      className={`app__settings-btn ${isShown ? 'app__settings-btn--active' : ''}`.trim()}
      variant="tertiary"
      size="small"
      inverted
      leadingIcon={<Icon icon={Settings} />}
      aria-label="Settings"
      title="Settings"
      aria-pressed={isShown}
      onClick={() => setPage('settings')}
    />
  );
}
