import { useEffect } from 'react';
import type { CanvasA11yStoryResult, CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { counted } from '../../../common/text/counted.ts';
import { noteChange, noteCheck } from '../../agent/run.ts';
import { useStore } from '../../store/store.ts';
import { canvasContext } from '../context.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { componentResults, countViolations } from '../panels/accessibility/component-results.ts';

/** Each is told once: the stage goes and comes, and the agent may have found something newer. */
const told = new WeakSet<CanvasA11yStoryResult[]>();

/** What the canvas finds out about all of a component's stories is one of the studio's checks, which has it done too. */
export function useCheckReport(bridge: CanvasBridge, componentName: string, stories: CanvasStoryEntry[]): void {
  const isRunning = useStore(bridge.state, (now) => now.a11y.running);
  useEffect(() => {
    const run = () => bridge.runA11y(stories.map(({ id }) => id));
    canvasContext.set({ accessibility: stories.length > 0 ? { isRunning, run } : null });
    return () => canvasContext.set({ accessibility: null });
  }, [bridge, stories, isRunning]);

  const results = useStore(bridge.state, (now) => now.a11y.results);
  useEffect(() => {
    const own = componentResults(results, stories);
    if (!results || told.has(results) || own?.length !== stories.length) return;
    told.add(results);
    const found = countViolations(own);
    const checked = counted(stories.length, 'story', 'stories');
    const verdict =
      found > 0
        ? `${counted(found, 'violation')} in ${checked}. See Accessibility.`
        : `Accessibility audit passed for ${checked} of "${componentName}".`;
    const { a11y, changedAt } = bridge.state.get();
    noteCheck(ACCESSIBILITY_AUDIT_ID, verdict, false, a11y.since);
    noteChange(changedAt);
  }, [bridge, results, stories, componentName]);

  const changedAt = useStore(bridge.state, (now) => now.changedAt);
  useEffect(() => noteChange(changedAt), [changedAt]);
}
