/*
 * Draws the Git chip, and for a signed-in user with an open project the cloud chip, into a slot of
 * the status bar through a portal. It renders nothing when the slot isn't in the document.
 */
import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { useAgentRunning } from '../agent/run.ts';
import { CloudSyncChip } from '../cloud/cloud-chip.tsx';
import { GitChip } from '../git/git-chip.tsx';
import { followRepository, gitState } from '../git/git-state.ts';
import { useStore } from '../store/store.ts';
import { project } from '../workspace/project.ts';
import { isSignedIn, settings } from '../workspace/settings.ts';
import { APP_STATUS_SLOT_ID } from './app-status-bar.tsx';

/** How the project stands with what keeps it, in the application's status bar. */
export function StatusChips() {
  useEffect(followRepository, []);
  const isAgentRunning = useAgentRunning();
  const hasProject = useStore(project, (now) => now.root !== null);
  // The hook stands left of the && so that it runs on every render; behind it, React's order of
  // hooks would change with hasProject.
  const hasCloud = useStore(settings, isSignedIn) && hasProject;
  // Both have branches.
  const hasBoth = useStore(gitState, (now) => now.active) && hasCloud;
  const slot = document.getElementById(APP_STATUS_SLOT_ID);
  return (
    slot &&
    createPortal(
      <>
        <GitChip isAgentRunning={isAgentRunning} cloudActive={hasBoth} />
        {hasCloud && <CloudSyncChip label={hasBoth ? 'Corvalen' : undefined} />}
      </>,
      slot,
    )
  );
}
