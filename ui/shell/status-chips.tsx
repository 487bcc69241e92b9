import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { useAgentRunning } from '../agent/run.ts';
import { GitChip } from '../git/git-chip.tsx';
import { followRepository } from '../git/git-state.ts';
import { APP_STATUS_SLOT_ID } from './app-status-bar.tsx';

/** How the project stands with what keeps it, in the application's status bar. */
export function StatusChips() {
  useEffect(followRepository, []);
  const isAgentRunning = useAgentRunning();
  const slot = document.getElementById(APP_STATUS_SLOT_ID);
  return slot && createPortal(<GitChip isAgentRunning={isAgentRunning} />, slot);
}
