/*
 * Assembles the studio around one layout model and one set of panel hosts, both created with the
 * component. Each render derives the arrangement from the model's state and hands it to the rails,
 * the pinned column and the dock; their actions change the model, whose store renders the shell
 * again. Panel contents are rendered beside the layout and reach their hosts through portals, so
 * they stay mounted while a panel is closed or moved. They have to be inside the provider, since
 * StudioPanel throws without it.
 */
import './studio-shell.css';
import { type CSSProperties, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useStore } from '../store/store.ts';
import { arrange, dockMode } from './layout/arrangement.ts';
import { Dock, PinnedColumn } from './layout/columns.tsx';
import { handOnFocus } from './layout/hand-on-focus.ts';
import {
  useFlashEnd,
  useFloatingDockDismissal,
  useLibraryShortcut,
  useMeasurement,
  useStoredLayout,
} from './layout/studio-effects.ts';
import { createStudioModel } from './layout/studio-model.ts';
import type { PanelRequest } from './panel-request.ts';
import { panelFrameId } from './panels/panel-frame.tsx';
import { createPanelHosts } from './panels/panel-hosts.ts';
import { usePanelRequest } from './panels/use-panel-request.ts';
import type { StudioPanelId } from './panels.ts';
import { PanelRail, panelTabId } from './rails/panel-rail.tsx';
import { ToolRail } from './rails/tool-rail.tsx';
import { type StudioContext, StudioProvider } from './studio-context.ts';
import { StudioPanel } from './studio-panel.tsx';

export interface StudioShellProps {
  library: ReactNode;
  agent: ReactNode;
  /** Without it there is no Checks panel. */
  checks?: ReactNode;
  /**
   * Null and 0 both leave the tab without a number.
   */
  checksBadge?: number | null | undefined;
  docBar: ReactNode;
  stage: ReactNode;
  taskbar: ReactNode;
  request?: PanelRequest | null | undefined;
  isAgentRunning?: boolean;
  /** The agent waits for an answer, which is given in its panel. */
  isAgentAsking?: boolean;
}

/** The workspace around the stage: tools and pinned panels to its left, the dock and the tabs of all panels to its right. */
export function StudioShell({
  library,
  agent,
  checks = null,
  checksBadge = null,
  docBar,
  stage,
  taskbar,
  request = null,
  isAgentRunning = false,
  isAgentAsking = false,
}: StudioShellProps) {
  // The factory is passed, not called: React runs it for the initial state only, whereas a call
  // here would read the stored layout on every render.
  const [studio] = useState(createStudioModel);
  const [hosts] = useState(createPanelHosts);
  const state = useStore(studio.state, (now) => now);
  const arrangement = arrange(state);
  const { docked, pinned, pinnedWidth, dockWidth } = arrangement;
  const { size, short } = state;
  const mode = dockMode(size);

  const element = useRef<HTMLDivElement>(null);
  const stageElement = useRef<HTMLDivElement>(null);
  // State rather than a ref, so that users of the context render again once the element exists.
  const [railEl, setRailEl] = useState<HTMLElement | null>(null);
  const [optionsEl, setOptionsEl] = useState<HTMLElement | null>(null);
  const [isResizing, setIsResizing] = useState(false);

  useLayoutEffect(() => hosts.attach(element.current as HTMLElement), [hosts]);
  useMeasurement(element, studio.measure);
  // Has to come after the measurement, as effects run in this order. Opening a panel sets
  // `dockOpen` or `floatOpen` according to the size, and a measurement that changes the dock's
  // mode clears `floatOpen`, which would close a panel requested too early.
  usePanelRequest(request, studio.openPanel);
  useStoredLayout(state.layout);
  useFlashEnd(state.flashed, studio.endFlash);
  useLibraryShortcut(studio.openPanel, hosts.panelHost('library'));
  // Does nothing when the dock is empty. Otherwise the focus, if it was inside the dock, passes to
  // the tab of the panel that was closed.
  const closeDock = () => docked && handOnFocus(studio.closeDock, panelTabId(docked));
  // A question holds the dock open only while the agent's own panel is in it; another panel is
  // dismissed as usual.
  const isAwaited = isAgentAsking && docked === 'agent';
  useFloatingDockDismissal(mode === 'float' && docked !== null, isAwaited, stageElement, closeDock);

  // Joined into a string so that the memo below compares the ids by value; an array built on each
  // render would give every user of the context a new value. Library pinned and agent docked make
  // "library agent". With no panel on screen, the split leaves one blank entry, which the filter
  // drops.
  const visibleIds = [...pinned, ...(docked ? [docked] : [])].join(' ');
  const context = useMemo<StudioContext>(
    () => ({
      railEl,
      optionsEl,
      panelHost: hosts.panelHost,
      setPanelState: studio.setPanelState,
      openPanel: studio.openPanel,
      visible: visibleIds.split(' ').filter(Boolean) as StudioPanelId[],
      size,
      short,
    }),
    [railEl, optionsEl, hosts, studio, visibleIds, size, short],
  );

  // A floating dock counts as 0px in `--studio-dock-w` and has its width in `--studio-float-w`
  // alone: at 340 the two are 0px and 340px, while a docked one has 340px in both.
  const widths = {
    '--studio-dock-w': `${mode === 'docked' && docked ? dockWidth : 0}px`,
    '--studio-pinned-w': `${pinned.length > 0 ? pinnedWidth : 0}px`,
    '--studio-float-w': `${dockWidth}px`,
  } as CSSProperties;
  // `setIsResizing` keeps its identity between renders, which the resize handle relies on: its
  // cleanup would otherwise report the end of a drag on every render.
  const column = { studio, state, arrangement, hosts, onDragChange: setIsResizing };
  return (
    <StudioProvider value={context}>
      <div
        ref={element}
        className={`studio ${isResizing ? 'studio--resizing' : ''}`.trim()}
        style={widths}
        data-surface="inverse"
        data-size={size}
        data-short={short || undefined}
        data-dock-mode={mode}
        data-dock-open={docked !== null || undefined}
      >
        <ToolRail onElement={setRailEl} />
        <PinnedColumn {...column} />
        <div className="studio__centre">
          <div ref={setOptionsEl} className="studio__options" role="toolbar" aria-label="Tool options" />
          <div className="studio__doc-bar">{docBar}</div>
          <section ref={stageElement} className="studio__stage" aria-label="Canvas" tabIndex={-1}>
            {stage}
            {taskbar}
          </section>
        </div>
        <Dock {...column} onClose={closeDock} />
        <PanelRail
          arrangement={arrangement}
          panels={state.panels}
          isAgentRunning={isAgentRunning}
          onPress={(id) => {
            // Flushed so that the frame is already in the page when it is looked up. Pressing the
            // tab of the docked panel closes it, so no frame is found and the focus stays where it
            // was.
            flushSync(() => studio.pressTab(id));
            // It stands before its tab: the next stop of the Tab key would lead past it.
            document.getElementById(panelFrameId(id))?.focus({ preventScroll: true });
          }}
        />
      </div>
      <StudioPanel id="library">{library}</StudioPanel>
      <StudioPanel id="agent">{agent}</StudioPanel>
      {checks !== null && checks !== false && (
        <StudioPanel id="checks" badge={checksBadge}>
          {checks}
        </StudioPanel>
      )}
    </StudioProvider>
  );
}
StudioShell.displayName = 'StudioShell';
