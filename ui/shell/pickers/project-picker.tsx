/*
 * Shows the open project in a header menu and offers ways to leave it: a recent project, a folder
 * from the system's dialog, or one of the welcome screens. Two hooks hold the state.
 * useRecentProjects reads the list anew at each opening of the menu, and useOpening runs one
 * opening at a time and keeps its error. An opening whose outcome carries a directory closes the
 * menu and goes to onPendingOpen; a failure keeps the menu on the screen until changeOpen clears
 * it.
 */
import './project-picker.css';
import { Cloud, Folder, FolderOpen, FolderPlus, LoaderCircle } from 'lucide-react';
import { useState } from 'react';
import type { RecentProjectView } from '../../../common/account/settings.ts';
import { getSettings } from '../../bridge/settings.ts';
import { getBridge } from '../../bridge/shell.ts';
import { ProjectMenuItem } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';
import { openProjectDirectory, type PendingOpen } from '../../workspace/open-project.ts';
import { baseName } from '../../workspace/project.ts';
import type { WelcomePhase } from '../../workspace/welcome-visit.ts';
import { HeaderMenu, HeaderMenuError, HeaderMenuSection } from './header-menu.tsx';

const RECENT_SHOWN = 5;

export interface ProjectPickerProps {
  projectRoot: string;
  onSwitchToWelcome: (phase: WelcomePhase) => void;
  onPendingOpen: (pending: PendingOpen) => void;
  cloudProjectsEnabled?: boolean;
}

/** Names the open project and leads to others. */
export function ProjectPicker({
  projectRoot,
  onSwitchToWelcome,
  onPendingOpen,
  cloudProjectsEnabled = false,
}: ProjectPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { recent, loadRecent } = useRecentProjects(projectRoot);
  // Runs only for an outcome that still has to be dealt with elsewhere, so the menu closes before
  // the parent takes over.
  const { opening, error, clearError, open, choose } = useOpening((pending) => {
    setIsOpen(false);
    onPendingOpen(pending);
  });
  // Closing has to clear the error as well: the menu counts as open while there is one, so setting
  // isOpen alone would leave it standing.
  const changeOpen = (next: boolean) => {
    setIsOpen(next);
    clearError();
    if (next) void loadRecent();
  };
  // Answers a handler and does nothing by itself, so it can be called while rendering.
  const leaveFor = (phase: WelcomePhase) => () => {
    setIsOpen(false);
    onSwitchToWelcome(phase);
  };
  const chooseFolder = () => {
    // The folder dialog gives the focus back to what had it, which has to be there still.
    setIsOpen(false);
    void choose();
  };
  // Disables every entry while a path is being opened, so a second opening can't start from this
  // menu. It stays false while the folder dialog is up, since no path is known then.
  const isBusy = opening !== null;
  return (
    <HeaderMenu
      block="project-picker"
      label="Project"
      name={baseName(projectRoot)}
      icon={Folder}
      // A failure still has to show after the folder dialog, which closes the list.
      isOpen={isOpen || error !== null}
      isWorking={isBusy && !isOpen}
      onOpenChange={changeOpen}
    >
      <HeaderMenuSection label="Current Project">
        <p className="project-picker__path">{projectRoot}</p>
      </HeaderMenuSection>
      {recent.length > 0 && (
        <HeaderMenuSection label="Recent">
          {recent.map(({ path, name, cloudSlug }) => (
            <ProjectMenuItem
              key={path}
              className={opening === path ? 'project-picker__opening' : ''}
              icon={opening === path ? LoaderCircle : cloudSlug ? Cloud : Folder}
              path={path}
              title={path}
              aria-busy={opening === path || undefined}
              disabled={isBusy}
              onClick={() => open(path)}
            >
              {name}
            </ProjectMenuItem>
          ))}
        </HeaderMenuSection>
      )}
      <HeaderMenuSection>
        <ProjectMenuItem icon={FolderOpen} disabled={isBusy} onClick={chooseFolder}>
          Open Project...
        </ProjectMenuItem>
        <ProjectMenuItem icon={FolderPlus} disabled={isBusy} onClick={leaveFor('naming')}>
          New Project...
        </ProjectMenuItem>
        {cloudProjectsEnabled && (
          <ProjectMenuItem icon={Cloud} disabled={isBusy} onClick={leaveFor('cloud-projects')}>
            Cloud Projects...
          </ProjectMenuItem>
        )}
      </HeaderMenuSection>
      {error && <HeaderMenuError>{error}</HeaderMenuError>}
    </HeaderMenu>
  );
}

function useRecentProjects(projectRoot: string) {
  const [recent, setRecent] = useState<RecentProjectView[]>([]);
  // Kept in state so that all loads of this picker draw from the same turns. A new one on each
  // render couldn't tell an old load from the newest.
  const [turn] = useState(createTurns);
  const loadRecent = async () => {
    const isNewest = turn();
    // Settings that can't be read give an empty list, which hides the Recent section instead of
    // showing an error.
    const known = await getSettings().then(
      ({ recentProjects }) => recentProjects,
      () => [],
    );
    // Filtered before it is cut, so the open project and folders that are gone take none of the
    // five places: of seven known with one of each, five are left.
    const others = known.filter(({ path, exists }) => exists && path !== projectRoot);
    // Menus opened twice in quick succession start two loads; the answer of the older one is
    // dropped, even if it comes last.
    if (isNewest()) setRecent(others.slice(0, RECENT_SHOWN));
  };
  return { recent, loadRecent };
}

function useOpening(onPendingOpen: (pending: PendingOpen) => void) {
  /** The path that is being opened. */
  const [opening, setOpening] = useState<string | null>(null);
  const { error, attempt, clearError } = useAttempt();

  const open = async (path: string) => {
    setOpening(path);
    try {
      const outcome = await openProjectDirectory(path);
      if ('dir' in outcome) onPendingOpen(outcome);
    } finally {
      // Also runs when the opening throws, before attempt gets the error. Without it the entries
      // would stay disabled.
      setOpening(null);
    }
  };
  const choose = async () => {
    const folder = await getBridge().selectDirectory();
    // A dialog that was cancelled gives no folder and ends here without an error. This is the bare
    // open, not the wrapped one below, so a single attempt covers the dialog and the opening.
    if (folder) await open(folder);
  };
  return {
    opening,
    error,
    clearError,
    open: (path: string) => attempt(() => open(path)),
    choose: () => attempt(choose),
  };
}
