import { useEffect, useEffectEvent } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { useStore } from '../../store/store.ts';
import { CANVAS_PANELS } from '../../studio/panels.ts';
import { useStudio } from '../../studio/studio-context.ts';
import { StudioPanel } from '../../studio/studio-panel.tsx';
import type { CanvasBridgeState } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { readyNotes } from '../frame/notes.ts';
import { type CanvasPanelId, type CanvasPanelProps, PANELS } from './canvas-panels.ts';
import { PanelBody } from './panel-body.tsx';

interface DockedPanelsProps extends Omit<CanvasPanelProps, 'componentStories' | 'agentBusy'> {
  stories: CanvasStoryEntry[];
  isGenerating: boolean;
}

const BADGES: Partial<Record<CanvasPanelId, (now: CanvasBridgeState, quickFixId: string | null) => number>> = {
  a11y: ({ a11y }) => a11y.results?.reduce((sum, { violations }) => sum + violations.length, 0) ?? 0,
  notes: ({ annotations }, quickFixId) => readyNotes(annotations, quickFixId).length,
};

/** Fills the studio's panels as long as the canvas runs. */
export function DockedPanels({ stories, isGenerating, ...props }: DockedPanelsProps) {
  const { bridge, quickFixId } = props;
  useTokensPanel(bridge);
  return CANVAS_PANELS.map((id) => {
    const Content = PANELS[id];
    return (
      <DockedPanel key={id} id={id} bridge={bridge} quickFixId={quickFixId}>
        <Content {...props} componentStories={stories} agentBusy={isGenerating} />
      </DockedPanel>
    );
  });
}

interface DockedPanelProps extends Pick<CanvasPanelProps, 'bridge' | 'quickFixId'> {
  id: CanvasPanelId;
  children: React.ReactNode;
}

function DockedPanel({ id, bridge, quickFixId, children }: DockedPanelProps) {
  const badge = useStore(bridge.state, (now) => BADGES[id]?.(now, quickFixId) || null);
  return (
    <StudioPanel id={id} badge={badge}>
      <PanelBody bridge={bridge}>{children}</PanelBody>
    </StudioPanel>
  );
}

/** Who inspects wants to see the tokens, unless the layers are being read: a press on one of them inspects too. */
function useTokensPanel({ state }: CanvasBridge): void {
  const studio = useStudio();
  const isInspecting = useStore(state, (now) => now.pointerMode === 'inspect');
  const inspected = useStore(state, (now) => now.inspected);
  const open = useEffectEvent((onlyWide: boolean) => {
    if (!studio || studio.visible.includes('layers')) return;
    if (!onlyWide || studio.size === 'wide') studio.openPanel('tokens');
  });
  useEffect(() => {
    if (isInspecting) open(true);
  }, [isInspecting]);
  useEffect(() => {
    if (inspected) open(false);
  }, [inspected]);
}
