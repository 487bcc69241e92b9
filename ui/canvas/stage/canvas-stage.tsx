/*
 * Shows the canvas page in a frame and puts the veil, the issue bar, the quick-fix layer and the
 * studio's tools around it. State lives in the session's stores: the components here subscribe to
 * single values of the bridge and the view, and pass the session's parts on to hooks and children.
 * A new server url or a new `frame` value in the bridge replaces the iframe, while another
 * component or story leaves it in place. Hiding the stage unmounts the tools but not the frame.
 */
import './canvas-stage.css';
import { type IframeHTMLAttributes, type RefObject, useMemo, useRef, useState } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { useAgentRunning } from '../../agent/run.ts';
import { startCanvas } from '../../bridge/canvas.ts';
import { useStore } from '../../store/store.ts';
import { useStudio } from '../../studio/studio-context.ts';
import { type CanvasBridgeState, isReady, selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { canvasIssues } from '../issues/canvas-issues.ts';
import { CanvasIssueBar } from '../issues/issue-bar.tsx';
import { DockedPanels } from '../panels/docked-panels.tsx';
import { ProjectFrame } from '../project-frame.tsx';
import { QuickFixLayer } from '../quick-fix/quick-fix-layer.tsx';
import { useUndoOrder } from '../token-edits/undo-order.ts';
import { useTokenTools } from '../token-edits/use-token-tools.ts';
import type { CanvasSession } from './canvas-session.ts';
import { CanvasVeil } from './canvas-veil.tsx';
import { CanvasOptionsBar } from './options-bar.tsx';
import { StageSign } from './stage-sign.tsx';
import { CanvasToolRail } from './tool-rail.tsx';
import { useCanvasKeys } from './use-canvas-keys.ts';
import { useCheckReport } from './use-check-report.ts';
import { useContextReport } from './use-context-report.ts';
import { type BoardChoice, useBoard, useComponentStories, useStoryChoice } from './use-stories.ts';

export interface CanvasStageProps {
  /**
   * Kept outside React, so its stores hold their values when the stage unmounts and comes back.
   */
  session: CanvasSession;
  /** The open component or recipe. */
  componentName: string;
  /** False while the studio shows something else in its place: the tools go, the story stays. */
  isShown: boolean;
  storybookBaseUrl: string;
  /** Opens the component that the story belongs to. */
  onOpenElsewhere: (story: CanvasStoryEntry) => void;
  onUseStorybook: () => void;
  /** Starts the server again. */
  restart: () => void;
  /** Null until the canvas is served. */
  url: string | null;
}

export function CanvasStage(props: CanvasStageProps) {
  const { session, componentName, onOpenElsewhere, isShown, url, restart, onUseStorybook } = props;
  const { frame, bridge, view, quickFix } = session;
  // The layer above the frame. Quick fixes get this element together with the frame.
  const over = useRef<HTMLDivElement>(null);
  const stories = useComponentStories(bridge, componentName);
  const board = useBoard(bridge, view, stories);
  useStoryChoice(bridge, view, stories, onOpenElsewhere);
  useUndoOrder(session.undoOrder, bridge, componentName);
  useCheckReport(bridge, stories);
  useContextReport(bridge, { componentName, stories, isShown, frame });
  // Part of the iframe's key: when it changes, React drops the iframe and mounts a new one, which
  // loads the page afresh.
  const page = useStore(bridge.state, (now) => now.frame);
  // Either 'fill', which leaves the width to the stylesheet, or a number of pixels set inline.
  const width = useStore(view, (now) => now.width);
  const isBoard = useStore(view, (now) => now.isBoard);
  // Stories can arrive in parts. One story of this component is enough to lift the veil, but
  // having none counts only once no more are to come; otherwise the stage would look empty too
  // early.
  const isListed = useStore(bridge.state, (now) => isReady(now) && (stories.length > 0 || !now.hasMoreStories));
  const isSearching = useStore(bridge.state, (now) => now.pageQuery.includes('one-by-one'));
  // A component without stories can't put its own in the place of another's, nor on an empty page.
  const isEmpty = isListed && stories.length === 0 && !isBoard;
  // The frame mounts as soon as there is a url, with the veil still up, because the page has to
  // load before it can list its stories. `pageQuery` is read without subscribing: only a newly
  // mounted frame makes use of it.
  return (
    <section className="canvas-stage" aria-label="Preview">
      {url && (
        <CanvasFrame
          key={`${url} ${page}`}
          ref={frame}
          className={`canvas-stage__frame ${isEmpty ? 'canvas-stage__frame--empty' : ''}`.trim()}
          style={width === 'fill' ? undefined : { width: `${width}px` }}
          url={url}
          componentName={componentName}
          query={bridge.state.get().pageQuery}
          onLoad={() => void bridge.pageLoaded()}
        />
      )}
      {url && isListed && <StageSign bridge={bridge} />}
      {!isListed && (
        <CanvasVeil
          isServed={url !== null}
          isSearching={isSearching}
          onReload={restart}
          onUseStorybook={onUseStorybook}
        />
      )}
      <div ref={over} className="canvas-stage__over">
        <Issues bridge={bridge} componentName={componentName} stories={stories} />
        {url && <QuickFixLayer frame={frame} stage={over} bridge={bridge} quickFix={quickFix} />}
      </div>
      {isShown && <StudioTools {...props} stories={stories} board={board} />}
    </section>
  );
}

interface CanvasFrameProps extends IframeHTMLAttributes<HTMLIFrameElement> {
  ref: RefObject<HTMLIFrameElement | null>;
  url: string;
  componentName: string;
  query: string;
}

/**
 * Keeps the address of its first render, since a `src` that followed the props would navigate the
 * frame whenever the component or the query changed. A new address therefore needs a new key. With
 * the query 'one-by-one' and the component 'Date Picker' it ends in `/?one-by-one#Date%20Picker`;
 * an empty query leaves out the `/?` too.
 */
function CanvasFrame({ url, componentName, query, ...props }: CanvasFrameProps) {
  // The page lists the stories of this component first. Those opened later are selected in the same page.
  const [address] = useState(`${url}${query && `/?${query}`}#${encodeURIComponent(componentName)}`);
  // `ref`, `onLoad`, class and style pass through in `props`. Title and `src` come after the
  // spread, so they win over anything passed in.
  return <ProjectFrame {...props} title="Component canvas" src={address} />;
}

interface StudioToolsProps extends CanvasStageProps {
  /** The stories of the component. */
  stories: CanvasStoryEntry[];
  board: BoardChoice;
}

/** What the canvas puts into the studio around the stage. */
function StudioTools({ session, componentName, url, stories, board, ...props }: StudioToolsProps) {
  const { bridge, view, undoOrder } = session;
  const quickFixId = useStore(session.quickFix.state, (now) => now.noteId);
  // The studio owns both places. Outside a studio, or while it has no element to offer, they are
  // null and the bars that go there aren't rendered.
  const { railEl = null, optionsEl = null } = useStudio() ?? {};
  const tokenTools = useTokenTools(session, componentName);
  // Called here rather than in the stage, so the hook runs only while the stage is shown.
  useCanvasKeys({ bridge, view, undoOrder, rail: railEl, hasBoard: board.stories.length > 0 });
  // The rail and the panels wait for a url. The options bar doesn't, so its reload can be reached
  // while nothing is served.
  return (
    <>
      {railEl && url && <CanvasToolRail rail={railEl} bridge={bridge} view={view} board={board} />}
      {optionsEl && (
        <CanvasOptionsBar
          bar={optionsEl}
          bridge={bridge}
          view={view}
          board={board}
          componentName={componentName}
          quickFixId={quickFixId}
          storybookBaseUrl={props.storybookBaseUrl}
          onUseStorybook={props.onUseStorybook}
          onReload={() => {
            // Read at the moment of the click rather than at render. If the page isn't ready, the
            // index failed or a file didn't load, the server is restarted and the steps below are
            // skipped.
            if (!isSound(bridge.state.get())) return props.restart();
            bridge.reload();
            // Another server follows only if `platform.yml` says other things by now.
            startCanvas().catch(() => {});
          }}
        />
      )}
      {url && (
        <DockedPanels bridge={bridge} componentStories={stories} tokenTools={tokenTools} quickFixId={quickFixId} />
      )}
    </>
  );
}

/**
 * For a page that lists its stories another page is enough. Where some are missing, the server may be what is wrong.
 */
const isSound = (now: CanvasBridgeState) => isReady(now) && now.indexError === null && now.failures.length === 0;

interface IssuesProps {
  bridge: CanvasBridge;
  componentName: string;
  stories: CanvasStoryEntry[];
}

/**
 * A component of its own, so that a change in errors or failures renders the issue bar again and
 * not the whole stage.
 */
function Issues({ bridge, componentName, stories }: IssuesProps) {
  const isAgentRunning = useAgentRunning();
  const indexError = useStore(bridge.state, (now) => now.indexError);
  const failures = useStore(bridge.state, (now) => now.failures);
  const shown = useStore(bridge.state, selectedStory);
  // The selected story can belong to another component, and then counts as none here. `includes`
  // compares objects, so `stories` must hold the very entries that the bridge's state holds.
  const selected = shown && stories.includes(shown) ? shown : null;
  const storyError = useStore(bridge.state, (now) => now.storyError);
  const playError = useStore(bridge.state, (now) => now.play.error);
  const hasAll = useStore(bridge.state, (now) => isReady(now) && !now.hasMoreStories);
  // Stories are called missing only when the full list is in and the agent is idle: while it
  // works, it may still be writing them.
  const missingStories = hasAll && stories.length === 0 && !isAgentRunning;
  // The list stays the same object until one of these values changes, so other renders don't hand
  // the bar a new one.
  const issues = useMemo(
    () => canvasIssues({ componentName, indexError, failures, selected, storyError, playError, missingStories }),
    [componentName, indexError, failures, selected, storyError, playError, missingStories],
  );
  return <CanvasIssueBar issues={issues} />;
}
