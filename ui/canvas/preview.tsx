import { useEffect, useState } from 'react';
import type { CanvasStoryEntry } from '../../common/canvas/protocol.ts';
import { useAgentRunning } from '../agent/run.ts';
import { canvasContext } from './context.ts';
import { useCanvasServer } from './frame/use-canvas-server.ts';
import { LivePreview } from './live-preview.tsx';
import { CanvasPreview } from './stage/canvas-preview.tsx';

export interface PreviewSwitchProps {
  /** The open component or recipe; empty when there is none. */
  componentName: string;
  /** It has been written, so there is something to show. */
  hasComponent: boolean;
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
  /** Opens the component that the story belongs to. */
  onOpenElsewhere: (story: CanvasStoryEntry) => void;
}

/**
 * The open component on the canvas, or in the project's own Storybook: by choice, and where there is no canvas for it.
 */
export function PreviewSwitch({
  isShown,
  platformKey,
  platformId,
  platformName,
  storyPrefix,
  refreshKey,
  onOpenElsewhere,
  ...preview
}: PreviewSwitchProps) {
  const [prefersStorybook, setPrefersStorybook] = useState(false);
  const isAgentRunning = useAgentRunning();
  const isWanted = !prefersStorybook && (preview.hasComponent || isAgentRunning);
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
      onOpenElsewhere={onOpenElsewhere}
      server={server}
      platformKey={platformKey}
      restart={restart}
      onUseStorybook={() => setPrefersStorybook(true)}
    />
  );
}
PreviewSwitch.displayName = 'PreviewSwitch';
