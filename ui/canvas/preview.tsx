import { useEffect, useState } from 'react';
import type { CanvasStoryEntry } from '../../common/canvas/protocol.ts';
import { type BeforeWork, proceedImmediately } from '../branches/edit-intent.ts';
import { canvasContext } from './context.ts';
import { useCanvasServer } from './frame/use-canvas-server.ts';
import { LivePreview } from './live-preview.tsx';
import type { RequestChange } from './request-change.ts';
import { CanvasPreview } from './stage/canvas-preview.tsx';

export interface PreviewSwitchProps {
  /** Of the open component or recipe; empty when there is none. */
  componentName: string;
  /** It has been written, so there is something to show. */
  hasComponent: boolean;
  isGenerating: boolean;
  /** What the agent is doing. */
  generatingLabel: string | null;
  /** False while the studio shows something else in its place. */
  isShown: boolean;
  /** Names the library: another one has other stories. */
  platformKey: string;
  platformId: string;
  platformName: string;
  storybookBaseUrl: string;
  /** The first part of a title, as Storybook writes it into ids. */
  storyPrefix: string;
  /** A change loads the Storybook view again. */
  refreshKey: number;
  /** The story that the library asked for, and who forgets that once it shows. */
  requestedStoryId: string | null;
  onStoryRequestHandled: () => void;
  /** Opens the component that the story belongs to. */
  onOpenElsewhere: (story: CanvasStoryEntry) => void;
  onFix: RequestChange;
  /** Asks whether the designer may edit. */
  beforeWork?: BeforeWork;
  /** Takes the designer to where the agent is asked. */
  onAsk?: () => void;
}

/** The open component on the canvas, or in the project's own Storybook: by choice, and where there is no canvas for it. */
export function PreviewSwitch({
  isShown,
  platformKey,
  platformId,
  platformName,
  storyPrefix,
  refreshKey,
  requestedStoryId,
  onStoryRequestHandled,
  onOpenElsewhere,
  onFix,
  beforeWork = proceedImmediately,
  ...preview
}: PreviewSwitchProps) {
  const [prefersStorybook, setPrefersStorybook] = useState(false);
  const isWanted = !prefersStorybook && (preview.hasComponent || preview.isGenerating);
  const { server, restart } = useCanvasServer(isWanted, platformKey);
  const isUnsupported = server.status === 'unsupported';
  const showsStorybook = prefersStorybook || isUnsupported;
  useEffect(() => {
    if (showsStorybook) canvasContext.set({ stories: null });
  }, [showsStorybook]);

  if (showsStorybook) {
    const standing = isUnsupported ? { notice: server.reason } : { onUseCanvas: () => setPrefersStorybook(false) };
    return <LivePreview {...preview} {...standing} {...{ storyPrefix, refreshKey, platformId, platformName }} />;
  }
  return (
    <CanvasPreview
      {...preview}
      isShown={isShown}
      requestedStoryId={requestedStoryId}
      onStoryRequestHandled={onStoryRequestHandled}
      onOpenElsewhere={onOpenElsewhere}
      onFix={onFix}
      beforeWork={beforeWork}
      server={server}
      platformKey={platformKey}
      restart={restart}
      onUseStorybook={() => setPrefersStorybook(true)}
    />
  );
}
PreviewSwitch.displayName = 'PreviewSwitch';
