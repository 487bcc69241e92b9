import { useEffect } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { counted } from '../../../common/text/counted.ts';
import { noteChange, noteCheck } from '../../agent/run.ts';
import { useStore } from '../../store/store.ts';
import { refreshLibrary } from '../../workspace/library-files.ts';
import { canvasContext } from '../context.ts';
import type { CanvasA11yState } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { componentResults, countViolations } from '../panels/accessibility/component-results.ts';

/** The beginnings of those that were told: the stage goes and comes, and the agent may have found something newer. */
const told = new Set<number>();

/** What the canvas finds out about all of a component's stories is one of the studio's checks, which has it done too. */
export function useCheckReport(bridge: CanvasBridge, stories: CanvasStoryEntry[]): void {
  const a11y = useStore(bridge.state, (now) => now.a11y);
  const changedAt = useStore(bridge.state, (now) => now.changedAt);
  const isRunning = a11y.running;
  useEffect(() => {
    const run = () => bridge.runA11y(stories.map(({ id }) => id));
    canvasContext.set({ accessibility: stories.length > 0 ? { isRunning, run } : null });
    return () => canvasContext.set({ accessibility: null });
  }, [bridge, stories, isRunning]);
  useEffect(() => {
    const failure = a11y.unavailable ? 'axe-core isn’t installed in this component library.' : a11y.error;
    const verdict = failure ?? verdictOn(a11y, stories);
    const isOfComponent = stories.some(({ importPath }) => a11y.files.includes(importPath));
    if (verdict !== null && isOfComponent && !told.has(a11y.since)) {
      told.add(a11y.since);
      noteCheck(ACCESSIBILITY_AUDIT_ID, verdict, failure !== null, a11y.since);
    }
    noteChange(changedAt);
  }, [a11y, stories, changedAt]);
  useEffect(() => {
    if (changedAt > 0) refreshLibrary();
  }, [changedAt]);
}

/** Null for a part of the stories, which says nothing about the others. */
function verdictOn({ results }: CanvasA11yState, stories: CanvasStoryEntry[]): string | null {
  const own = componentResults(results, stories);
  if (own?.length !== stories.length) return null;
  const found = countViolations(own);
  const checked = counted(stories.length, 'story', 'stories');
  return found > 0
    ? `${counted(found, 'violation')} in ${checked}. See Accessibility.`
    : `Accessibility audit passed for ${checked}.`;
}
