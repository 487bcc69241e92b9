import { useEffect } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { counted } from '../../../common/text/counted.ts';
import { noteChange, noteCheck } from '../../agent/run.ts';
import { useStore } from '../../store/store.ts';
import { canvasContext } from '../context.ts';
import { isCheckOld } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { componentResults, countViolations } from '../panels/accessibility/component-results.ts';

/** What the canvas finds out about all of a component's stories is one of the studio's checks, which has it done too. */
export function useCheckReport(bridge: CanvasBridge, componentName: string, stories: CanvasStoryEntry[]): void {
  const isRunning = useStore(bridge.state, (now) => now.a11y.running);
  const results = useStore(bridge.state, (now) => now.a11y.results);
  const isOld = useStore(bridge.state, isCheckOld);
  useEffect(() => {
    const run = () => bridge.runA11y(stories.map(({ id }) => id));
    canvasContext.set({ accessibility: stories.length > 0 ? { isRunning, run } : null });
  }, [bridge, stories, isRunning]);
  useEffect(() => () => canvasContext.set({ accessibility: null }), []);

  useEffect(() => {
    const own = componentResults(results, stories);
    if (own?.length !== stories.length) return;
    const found = countViolations(own);
    const checked = counted(stories.length, 'story', 'stories');
    const verdict =
      found > 0
        ? `${counted(found, 'violation')} in ${checked}. See Accessibility.`
        : `Accessibility audit passed for ${checked} of "${componentName}".`;
    noteCheck(ACCESSIBILITY_AUDIT_ID, verdict);
    if (isOld) noteChange();
  }, [results, stories, componentName, isOld]);

  const changedAt = useStore(bridge.state, (now) => now.changedAt);
  useEffect(() => {
    if (changedAt > 0) noteChange();
  }, [changedAt]);
}
