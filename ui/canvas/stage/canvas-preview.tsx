import { useEffect, useLayoutEffect } from 'react';
import type { CanvasServerState } from '../../../common/canvas/server-state.ts';
import { useStore } from '../../store/store.ts';
import { canvasContext } from '../context.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { canvasSession } from './canvas-session.ts';
import { CanvasStage, type CanvasStageProps } from './canvas-stage.tsx';
import { CanvasTrouble } from './canvas-trouble.tsx';
import { NothingYet } from './nothing-yet.tsx';

export interface CanvasPreviewProps extends Omit<CanvasStageProps, 'url' | 'session'> {
  /** It has been written, so there is something to show. */
  hasComponent: boolean;
  server: CanvasServerState;
  /** Names the library. */
  platformKey: string;
}

/** The component on the canvas, with the canvas's tools in the studio around it. */
export function CanvasPreview(props: CanvasPreviewProps) {
  const { hasComponent, server, restart, onUseStorybook } = props;
  const url = hasComponent && server.status === 'running' ? server.url : null;
  const session = canvasSession(props.platformKey);
  const { bridge } = session;
  // Before the page in the frame can say anything.
  useLayoutEffect(() => bridge.connect(url), [bridge, url]);
  useStoriesReport(bridge);

  if (!hasComponent) return <NothingYet description="Describe it in the bar below, or pick one from the Library." />;
  if (server.status === 'error' || server.status === 'stopped') {
    return <CanvasTrouble server={server} onRetry={restart} onUseStorybook={onUseStorybook} />;
  }
  return <CanvasStage {...props} session={session} url={url} />;
}

/** Tells the rest of the studio which stories there are. */
function useStoriesReport({ state }: CanvasBridge): void {
  const stories = useStore(state, (now) => now.stories);
  const hasMore = useStore(state, (now) => now.hasMoreStories);
  useEffect(() => {
    // A page that loads again has all of them back in a moment.
    if (stories && !(hasMore && canvasContext.get().stories)) canvasContext.set({ stories });
  }, [stories, hasMore]);
}
