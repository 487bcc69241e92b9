import './live-preview.css';
import { useState } from 'react';
import { strangerAtAddress } from '../../common/canvas/storybook.ts';
import { storybookRoot } from '../../common/canvas/storybook-address.ts';
import { useAgentRunning } from '../agent/run.ts';
import { Button, EmptyState } from '../kit/kit.ts';
import { useAttempt } from '../store/attempt.ts';
import { useStore } from '../store/store.ts';
import { showNotice } from '../workspace/notice.ts';
import { knownStorybookUrl, loadPlatforms, platforms } from '../workspace/platforms.ts';
import { ProjectFrame } from './project-frame.tsx';
import { NothingYet } from './stage/nothing-yet.tsx';
import { Waiting } from './states/waiting.tsx';
import { PreviewHeader } from './storybook/preview-header.tsx';
import { expectedDocsId, findEntry } from './storybook/story-lookup.ts';
import { StorybookAway, Trouble } from './storybook/storybook-away.tsx';
import { useFirstValue } from './storybook/use-first-value.ts';
import { type StoryLookup, useLaterIndex, useStoryLookup } from './storybook/use-story-lookup.ts';
import { useStorybookStatus } from './storybook/use-storybook-status.ts';

export interface LivePreviewProps {
  /** The open component or recipe. */
  componentName: string;
  /** It has been written, so there is something to show. */
  hasComponent: boolean;
  /** The default address when empty. */
  storybookBaseUrl?: string;
  /** The first part of a title, as Storybook writes it into ids. */
  storyPrefix?: string;
  /** A change loads the preview again. */
  refreshKey?: number;
  /** Left out where the canvas can't show the platform. */
  onUseCanvas?: () => void;
  /** Why this stands in for the canvas. */
  notice?: string | null;
  platformId?: string | null;
  platformName?: string | null;
}

const NOT_OURS: StoryLookup = { kind: 'not ours' };

/** The open component in the project's own Storybook, without Storybook's navigation. */
export function LivePreview(props: LivePreviewProps) {
  if (props.hasComponent) return <StorybookPane {...props} />;
  return (
    <section className="live-preview" aria-label="Preview">
      <NothingYet description="Describe what you want in the panel on the right." />
    </section>
  );
}
LivePreview.displayName = 'LivePreview';

function StorybookPane({
  componentName,
  storybookBaseUrl = '',
  storyPrefix = 'components',
  refreshKey = 0,
  onUseCanvas,
  notice,
  platformId,
  platformName,
}: LivePreviewProps) {
  const isAgentRunning = useAgentRunning();
  const storybook = useStorybookStatus();
  const { error: failure, attempt } = useAttempt();
  const [restored, setRestored] = useState(0);
  const restore = () => {
    setRestored(restored + 1);
    void readAddressAgain();
  };
  const unknown = useStore(platforms, (now) => (knownStorybookUrl(now) === null ? now.conventionsProblem : null));
  const root = storybookRoot(storybookBaseUrl);
  const docsId = expectedDocsId(storyPrefix, componentName);
  const isRunning = storybook.status === 'running';
  const found = useStoryLookup(root, componentName, docsId, refreshKey, restored, storybook.platformId, isRunning);
  // Another project may have a component of the same name.
  const lookup = strangerAtAddress(storybook) === null ? found : NOT_OURS;
  const lacksIndex = lookup.kind === 'ready' && !lookup.hasIndex;
  const lacks =
    lookup.kind === 'missing'
      ? (index: unknown) => findEntry(index, componentName, docsId) === null
      : isRunning && lacksIndex
        ? () => false
        : null;
  useLaterIndex(root, lacks, () => setRestored(restored + 1));
  useFirstValue(root, lookup, isAgentRunning);

  const { viewMode, id } = lookup.kind === 'ready' ? lookup.entry : { viewMode: 'docs', id: docsId };
  const page = `${root}/?path=/${viewMode}/${id}`;
  const servesOther = !!platformId && !!storybook.platformId && platformId !== storybook.platformId;
  return (
    <section className="live-preview" aria-label="Preview">
      <PreviewHeader
        componentName={componentName}
        page={page}
        notice={notice}
        onUseCanvas={onUseCanvas}
        onRestore={restore}
      />
      {unknown ? (
        <div className="live-preview__stage">
          <Trouble title="Storybook’s address can’t be read" reason={unknown} action="Try again" onAct={restore} />
        </div>
      ) : servesOther ? (
        <Waiting label={`Starting Storybook for ${platformName || platformId}…`}>
          {storybook.status !== 'starting' && (
            <Button variant="secondary" size="small" onClick={() => attempt(storybook.start)}>
              Start Storybook
            </Button>
          )}
          {failure && <p role="alert">{failure}</p>}
        </Waiting>
      ) : lookup.kind === 'not ours' ? (
        <div className="live-preview__stage">
          <StorybookAway storybook={storybook} onRetry={restore} />
        </div>
      ) : lookup.kind === 'missing' ? (
        <EmptyState
          size="large"
          className="preview-state"
          title={`No Storybook story found for “${componentName}”`}
          description={`Expected a docs entry like “${docsId}”. Add a story for this component, then refresh the preview.`}
        />
      ) : lookup.kind === 'loading' ? (
        <Waiting label="Loading preview..." />
      ) : (
        <div className="live-preview__stage">
          {/* Each look at the index takes it away and brings a new one. Two in a row, and the second may stay white. */}
          <ProjectFrame
            className="live-preview__frame"
            title="Component Preview"
            src={`${page}&nav=false&panel=false`}
          />
          {lacksIndex && <StorybookAway storybook={storybook} onRetry={restore} />}
        </div>
      )}
    </section>
  );
}

/** It may have been changed in the platform's settings. With a mistake in there, the one from before still holds. */
async function readAddressAgain(): Promise<void> {
  await loadPlatforms();
  const now = platforms.get();
  if (now.conventionsProblem && knownStorybookUrl(now) !== null) {
    showNotice(`${now.conventionsProblem} The preview stays at the address from before.`);
  }
}
