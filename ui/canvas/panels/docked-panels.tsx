/*
 * Puts one docked panel in the studio for each id in CANVAS_PANELS, pairing its content from
 * PANELS with a badge worked out from the bridge's state. The content gets all the props, while
 * the badge reads only the bridge's state, the component's stories and the id of the open note.
 * Beside that, a hook watches the pointer mode and the inspections, and brings the tokens panel
 * forward when they call for it.
 */
import { useEffect, useEffectEvent } from 'react';
import { useStore } from '../../store/store.ts';
import { CANVAS_PANELS } from '../../studio/panels.ts';
import { useStudio } from '../../studio/studio-context.ts';
import { StudioPanel } from '../../studio/studio-panel.tsx';
import { type CanvasBridgeState, isCheckOld } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { readyNotes } from '../frame/notes.ts';
import { componentResults, countViolations } from './accessibility/component-results.ts';
import { type CanvasPanelId, type CanvasPanelProps, PANELS } from './canvas-panels.ts';

type ShownProps = Pick<CanvasPanelProps, 'bridge' | 'componentStories' | 'quickFixId'>;

/**
 * Panels without an entry here show no badge. A function returns a plain count, and the caller
 * turns 0 into no badge.
 */
const BADGES: Partial<Record<CanvasPanelId, (now: CanvasBridgeState, props: ShownProps) => number>> = {
  a11y: (now, { componentStories }) =>
    isCheckOld(now) ? 0 : countViolations(componentResults(now.a11y.results, componentStories)),
  notes: ({ annotations }, { quickFixId }) => readyNotes(annotations, quickFixId).length,
};

/** Fills the studio's panels as long as the canvas runs. */
export function DockedPanels(props: CanvasPanelProps) {
  const { bridge, componentStories, quickFixId } = props;
  useTokensPanel(bridge);
  return CANVAS_PANELS.map((id) => {
    const Content = PANELS[id];
    return (
      <DockedPanel key={id} id={id} bridge={bridge} componentStories={componentStories} quickFixId={quickFixId}>
        <Content {...props} />
      </DockedPanel>
    );
  });
}

interface DockedPanelProps extends ShownProps {
  id: CanvasPanelId;
  children: React.ReactNode;
}

function DockedPanel({ id, children, ...props }: DockedPanelProps) {
  // The `||` turns both a missing entry and a count of 0 into null, so a panel with nothing to
  // count shows no zero.
  const badge = useStore(props.bridge.state, (now) => BADGES[id]?.(now, props) || null);
  return (
    <StudioPanel id={id} badge={badge}>
      <div className="canvas-panel">{children}</div>
    </StudioPanel>
  );
}

/** Who inspects wants to see the tokens, unless the layers are being read: a press on one of them inspects too. */
function useTokensPanel({ state }: CanvasBridge): void {
  const studio = useStudio();
  const isInspecting = useStore(state, (now) => now.pointerMode === 'inspect');
  const inspections = useStore(state, (now) => now.inspections);
  // As an effect event it reads the studio of the latest render, so the effects below needn't
  // depend on the studio and don't run again when its size or its visible panels change.
  const open = useEffectEvent((onlyWide: boolean) => {
    if (!studio || studio.visible.includes('layers')) return;
    if (!onlyWide || studio.size === 'wide') studio.openPanel('tokens');
  });
  // Turning inspecting on opens the tokens only in a wide studio. At other sizes they wait for an
  // element to be inspected, below.
  useEffect(() => {
    if (isInspecting) open(true);
  }, [isInspecting]);
  // It follows the count of inspections, so inspecting the same element twice asks for the panel
  // twice. The count starts above 0 only after an inspection, and a cleared result opens nothing.
  useEffect(() => {
    if (inspections > 0 && state.get().inspected) open(false);
  }, [state, inspections]);
}
