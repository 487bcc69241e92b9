/*
 * Puts the studio together: library, agent panel, checks, document tabs, stage and taskbar are
 * handed to StudioShell, which lays them out. The parts don't talk to one another but read the
 * same stores and call the same flows, so a document picked in the library reaches the tabs and
 * the stage through the documents and artifact stores. A running agent locks whatever would change
 * the document in hand.
 */
import './studio-page.css';
import { useMemo } from 'react';
import { canvasFramework, isCanvasFramework } from '../../../common/canvas/canvas-framework.ts';
import {
  conventionText,
  conventionValue,
  DEFAULT_COMPONENTS_DIR,
} from '../../../common/platforms/platform-conventions.ts';
import { agentRun, failedChecks, isAsking, stop, useActivity, useAgentRunning } from '../../agent/run.ts';
import { canvasContext } from '../../canvas/context.ts';
import { LibrarySidebar } from '../../components/library-sidebar.tsx';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { DocTabs } from '../../studio/doc-tabs.tsx';
import { panelRequest } from '../../studio/panel-request.ts';
import { StudioShell } from '../../studio/studio-shell.tsx';
import { StudioTaskbar } from '../../studio/studio-taskbar.tsx';
import { artifact } from '../../workspace/artifact.ts';
import { documents } from '../../workspace/documents.ts';
import { libraryFiles } from '../../workspace/library-files.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
import { platforms } from '../../workspace/platforms.ts';
import { requestFix, sendRequest } from '../flows/change-requests.ts';
import { closeDocuments, dropComponent, revealInLibrary, selectArtifact } from '../flows/documents.ts';
import { AgentPanel } from './agent-panel.tsx';
import { CanvasContextChips } from './canvas-context-chips.ts';
import { RecordingBanner } from './recording-banner.tsx';
import { Stage } from './studio-stage.tsx';

const AuditChecklist = lazily(async () => (await import('../../agent/checks.tsx')).AuditChecklist);

export function StudioPage() {
  // Without a written component the shell gets false for its checks.
  const hasChecks = useStore(artifact, (now) => now.componentWritten);
  return (
    <>
      <h1 className="visually-hidden">Components</h1>
      <RecordingBanner />
      <StudioShell
        request={useStore(panelRequest, (now) => now.latest)}
        isAgentRunning={useAgentRunning()}
        isAgentAsking={useStore(agentRun, isAsking)}
        library={<Library />}
        agent={<AgentPanel />}
        checks={hasChecks && <Checks />}
        checksBadge={useFailedChecks()}
        docBar={<Documents />}
        stage={<Stage />}
        taskbar={<Taskbar />}
      />
    </>
  );
}

/** Null while none has failed. */
function useFailedChecks(): number | null {
  // Earlier checks come before the events of the current run, in the same order as in Checks, so
  // that the badge and the list judge the same sequence.
  const events = useStore(agentRun, (now) => now.events);
  const earlier = useStore(agentRun, (now) => now.earlierChecks);
  const files = useFilesAtRest();
  // Two failed checks give 2; none gives 0, which || turns into null so that no badge with a zero
  // appears. The memo spares the evaluation when the store changes in other fields.
  return useMemo(() => failedChecks([...earlier, ...events], files).length || null, [earlier, events, files]);
}

/** What is in hand; null while the agent may change it. */
function useFilesAtRest() {
  const isAgentRunning = useAgentRunning();
  const files = useStore(artifact, (now) => now.component);
  // Null covers two cases: a run is on, or nothing is in hand. Both useFailedChecks and Checks go
  // through here, so neither compares its results with files that are still being written.
  return isAgentRunning ? null : files;
}

function Library() {
  // Null when no document is open; the sidebar then gets no selected name and falls back to the
  // kind 'component'.
  const current = useStore(documents, (now) => now.current);
  const conventions = useStore(platforms, (now) => now.conventions);
  // The two keys are counters from the stores: a new version of the library files or a new reveal
  // changes the prop, even if the selected document stays the same. During a run the lock carries
  // the text that tells why other documents can't be opened.
  return (
    <LibrarySidebar
      platformId={useStore(platforms, (now) => now.active)}
      componentsRel={conventionText(conventions, 'paths', 'componentsDir') ?? DEFAULT_COMPONENTS_DIR}
      flatLayout={conventionValue(conventions, 'paths', 'componentDir') === ''}
      libraryRoot={conventionText(conventions, 'paths', 'libraryRoot')}
      refreshKey={useStore(libraryFiles, (now) => now.version)}
      revealKey={useStore(documents, (now) => now.reveals)}
      selectedName={current?.name ?? null}
      selectedKind={current?.kind ?? 'component'}
      stories={useStore(canvasContext, (now) => now.stories)}
      hasCanvas={isCanvasFramework(canvasFramework(conventions))}
      selectedStoryId={useStore(canvasContext, (now) => now.context?.story.id ?? null)}
      view={useStore(documents, (now) => now.view)}
      locked={useAgentRunning() ? 'Others open once the agent is done.' : null}
      onSelect={selectArtifact}
      onDelete={dropComponent}
    />
  );
}

/**
 * The list stays readable during a run, but its fixes are disabled and it gets no files, as
 * useFilesAtRest gives null.
 */
function Checks() {
  const isAgentRunning = useAgentRunning();
  const events = useStore(agentRun, (now) => now.events);
  const earlier = useStore(agentRun, (now) => now.earlierChecks);
  // The joined array is memoized because spreading makes a new one on every render. The hooks
  // inside the props are fine here, since nothing before them returns early or makes them
  // conditional.
  return (
    <AuditChecklist
      events={useMemo(() => [...earlier, ...events], [earlier, events])}
      files={useFilesAtRest()}
      onFixIssue={requestFix}
      isDisabled={isAgentRunning}
      accessibility={useStore(canvasContext, (now) => now.accessibility)}
    />
  );
}

function Documents() {
  // Opening a tab goes through selectArtifact, as a pick in the library does, and asks for the
  // preview even if the spec was in view. Changing the view alone only sets the store and keeps
  // the document.
  return (
    <DocTabs
      docs={useStore(documents, (now) => now.open)}
      active={useStore(documents, (now) => now.current)}
      onOpen={(doc) => selectArtifact({ ...doc, view: 'preview' })}
      onClose={closeDocuments}
      onReveal={revealInLibrary}
      view={useStore(documents, (now) => now.view)}
      onViewChange={(view) => documents.set({ view })}
      disabled={useAgentRunning()}
    />
  );
}

function Taskbar() {
  const name = useStore(artifact, (now) => now.componentName);
  // Tested apart from the name: what decides is whether there is a component, not whether a name
  // is known.
  const isInHand = useStore(artifact, (now) => now.component !== null);
  const hasContext = useStore(canvasContext, (now) => now.context !== null);
  // With Card in hand the bar reads 'Describe a change to Card…'. If no component is in hand, this
  // text goes unused and the bar offers to build one.
  const change = name ? `Describe a change to ${name}…` : 'Describe a change…';
  // Wrapped in a function so that sendRequest gets no argument, whatever the taskbar passes on
  // submit. The bar isn't disabled by a run, because it is also where the run is stopped; only the
  // setup of a platform disables it.
  return (
    <StudioTaskbar
      context={hasContext && <CanvasContextChips isOneLine />}
      placeholder={isInHand ? change : 'Describe a component to build…'}
      action={isInHand ? 'Send' : 'Generate'}
      activity={useActivity()}
      disabled={useStore(platformJob, isSettingUp)}
      onSubmit={() => sendRequest()}
      onStop={stop}
    />
  );
}
