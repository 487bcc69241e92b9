import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { agentRun } from '../agent/run.ts';
import { GitChip } from '../git/git-chip.tsx';
import { useStore } from '../store/store.ts';
import { APP_STATUS_SLOT_ID } from './app-status-bar.tsx';

/** How the project stands with what keeps it, in the application's status bar. */
export function StatusChips() {
  const isAgentRunning = useStore(agentRun, (now) => now.isRunning);
  return (
    <InStatusBar>
      <GitChip isAgentRunning={isAgentRunning} />
    </InStatusBar>
  );
}

/** The bar stands beside the root, which may draw first. */
function InStatusBar({ children }: { children: ReactNode }) {
  const [slot, setSlot] = useState<HTMLElement | null>(null);
  useEffect(() => setSlot(document.getElementById(APP_STATUS_SLOT_ID)), []);
  return slot && createPortal(children, slot);
}
