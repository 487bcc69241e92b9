import { type ReactNode, useLayoutEffect } from 'react';
import { createPortal } from 'react-dom';
import type { StudioPanelId } from './panels.ts';
import { useStudio } from './studio-context.ts';

export interface StudioPanelProps {
  id: StudioPanelId;
  /** The number on the panel's tab. */
  badge?: number | null;
  children: ReactNode;
}

/** Fills one of the studio's panels, from anywhere inside it. The panel is offered as long as this is mounted. */
export function StudioPanel({ id, badge = null, children }: StudioPanelProps) {
  const studio = useStudio();
  if (!studio) throw new Error('A StudioPanel stands inside a StudioShell.');
  const { panelHost, setPanelState } = studio;
  useLayoutEffect(() => setPanelState(id, { available: true, badge }), [id, badge, setPanelState]);
  useLayoutEffect(() => () => setPanelState(id, { available: false, badge: null }), [id, setPanelState]);
  return createPortal(children, panelHost(id));
}
