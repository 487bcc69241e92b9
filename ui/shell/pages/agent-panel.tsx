/*
 * Chooses between the intake form and the conversation from the state of the agent run and the
 * platform job. The intake can start from the document that is open, until the user dismisses
 * that; starting it hands over to startFromIntake, and the pane takes its place once the run shows
 * in the store.
 */
import { useMemo, useState } from 'react';
import { agentRun } from '../../agent/run.ts';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { documents, type OpenDoc } from '../../workspace/documents.ts';
import { libraryLists } from '../../workspace/library-lists.ts';
import { platformJob } from '../../workspace/platform-job.ts';
import { newWork, readArtifact } from '../flows/documents.ts';
import { startFromIntake } from '../flows/intake-requests.ts';
import { AgentPane } from './agent-pane.tsx';
import { CanvasContextChips } from './canvas-context-chips.ts';
import { useSystemPurpose } from './use-system-purpose.ts';

const IntakePanel = lazily(async () => (await import('../../agent/intake.tsx')).IntakePanel);

/** The conversation, or what leads to one as long as nothing was said. */
export function AgentPanel() {
  // All three must hold. A first run that failed before any message has an error, so the pane is
  // shown and can tell it.
  const isQuiet = useStore(
    agentRun,
    ({ isRunning, chatMessages, error }) => !isRunning && chatMessages.length === 0 && error === null,
  );
  const hasJob = useStore(platformJob, (now) => now.job !== null);
  return isQuiet && !hasJob ? <Intake /> : <AgentPane />;
}

function Intake() {
  const current = useStore(documents, (now) => now.current);
  // Holds the dismissed document itself, not a flag: as soon as another one is current, the intake
  // starts from that one.
  const [dismissed, setDismissed] = useState<OpenDoc | null>(null);
  // Memoized so that the intake gets the same object until the open document or the dismissal
  // changes; null means it starts from nothing.
  const start = useMemo(
    () =>
      current && current !== dismissed
        ? { mode: 'change' as const, component: current.name, kind: current.kind }
        : null,
    [current, dismissed],
  );
  return (
    <div className="app__agent-panel" data-tour="chat-pane">
      <IntakePanel
        existingComponents={useStore(libraryLists, (now) => now.components) ?? UNREAD}
        existingRecipes={useStore(libraryLists, (now) => now.recipes)}
        systemPurpose={useSystemPurpose()}
        readSpec={readSpec}
        context={<CanvasContextChips />}
        start={start}
        round={useStore(newWork, (now) => now.count)}
        onDismiss={() => setDismissed(current)}
        onStart={startFromIntake}
      />
    </div>
  );
}

/**
 * One array for all renders, so that the prop doesn't change each time while the components aren't
 * known.
 */
const UNREAD: string[] = [];

const readSpec = async (name: string, kind: OpenDoc['kind']) => (await readArtifact({ name, kind })).spec;
