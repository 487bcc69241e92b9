/*
 * Shows a component's page from the project's Storybook in an iframe, or a placeholder while the
 * component isn't written yet. LivePreview chooses between the two. StorybookPane follows the
 * server, looks up the component's entry, builds the address from it and hands the frame to Body,
 * which puts a message in its place while the lookup is loading or has found nothing. The refresh
 * key from outside and the counter of the restore button both go into the lookup and the frame's
 * key, so a change of either mounts a new frame.
 */
import './live-preview.css';
import { ExternalLink, Info, RotateCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { storybookRoot } from '../../../common/storybook-address.ts';
import { Button, EmptyState, Icon, PaneTitle, Spinner } from '../../kit/kit.ts';
import { PreviewPlaceholder } from './preview-placeholder.tsx';
import { RendererToggle } from './renderer-toggle.tsx';
import { expectedDocsId } from './story-lookup.ts';
import { StorybookAway } from './storybook-away.tsx';
import { useFirstValue } from './use-first-value.ts';
import { type StoryLookup, useStoryLookup } from './use-story-lookup.ts';
import { type FollowedStorybook, useStorybookStatus } from './use-storybook-status.ts';

export interface LivePreviewProps {
  /** Of the open component or recipe. */
  componentName: string;
  /** It has been written, so there is something to show. */
  hasComponent: boolean;
  /**
   * Before the component exists this chooses the waiting label over the placeholder. Afterwards it
   * is only passed on to useFirstValue, and the preview stays in view.
   */
  isGenerating?: boolean;
  /** What the agent is doing. */
  generatingLabel?: string | null;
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
  /**
   * Compared with the platform that the followed Storybook reports. When they differ, the preview
   * gives way to a waiting message.
   */
  platformId?: string | null;
  /**
   * For the waiting message; the id is shown when this is empty.
   */
  platformName?: string | null;
}

/** The open component in the project's own Storybook, without Storybook's navigation. */
export function LivePreview(props: LivePreviewProps) {
  // The hooks that follow the server and look up the story live in StorybookPane, so none of them
  // runs before there is a component.
  if (props.hasComponent) return <StorybookPane {...props} />;
  return (
    <section className="live-preview" aria-label="Preview">
      {props.isGenerating ? (
        <Waiting label={props.generatingLabel || 'Generating...'} />
      ) : (
        <PreviewPlaceholder description="Describe what you want in the panel on the right." />
      )}
    </section>
  );
}
LivePreview.displayName = 'LivePreview';

/**
 * The frame's key holds the component, the refresh key, the restore counter and whether the server
 * runs. A change in one of them discards the iframe with all that was done in it and loads the
 * page afresh, so a server that comes up after the frame was mounted gets a new request.
 */
function StorybookPane({
  componentName,
  isGenerating = false,
  storybookBaseUrl = '',
  storyPrefix = 'components',
  refreshKey = 0,
  onUseCanvas,
  notice,
  platformId,
  platformName,
}: LivePreviewProps) {
  const storybook = useStorybookStatus();
  // Only the change matters, not the number: each click gives a value that the lookup and the
  // frame's key haven't had before.
  const [restored, setRestored] = useState(0);
  const root = storybookRoot(storybookBaseUrl);
  const docsId = expectedDocsId(storyPrefix, componentName);
  const isRunning = storybook.status === 'running';
  const lookup = useStoryLookup(root, componentName, docsId, refreshKey, restored, storybook.platformId, isRunning);
  useFirstValue(root, lookup, isGenerating);

  // Until the lookup is ready the address points to the docs entry that would be expected, so that
  // the link in the header has a target. For DatePicker with the default prefix that is
  // /docs/components-datepicker--docs.
  const { viewMode, id } = lookup.kind === 'ready' ? lookup.entry : { viewMode: 'docs', id: docsId };
  // The address already has a query, which is why the frame adds its own parameters with an
  // ampersand. The link leaves them out and so opens Storybook with its navigation.
  const page = `${root}/?path=/${viewMode}/${id}`;
  // Both ids have to be known. If either is missing the platforms count as the same, or the
  // preview would wait for a switch that nobody asked for.
  const servesOther = !!platformId && !!storybook.platformId && platformId !== storybook.platformId;
  return (
    <section className="live-preview" aria-label="Preview">
      <header className="live-preview__header">
        <PaneTitle name={componentName} detail="Storybook" />
        <div className="live-preview__tools">
          {onUseCanvas && <RendererToggle value="storybook" onChange={onUseCanvas} />}
          {notice && (
            <span className="live-preview__notice" title={notice}>
              <Icon icon={Info} size="small" />
              Storybook view
            </span>
          )}
          <Button
            variant="ghost"
            size="small"
            href={page}
            target="_blank"
            rel="noreferrer"
            title="Open in Storybook"
            trailingIcon={<Icon icon={ExternalLink} size="small" />}
          >
            Storybook
          </Button>
          <Button
            className="live-preview__restore"
            variant="ghost"
            size="small"
            aria-label="Restore preview"
            title="Restore preview"
            leadingIcon={<Icon icon={RotateCw} size="small" />}
            onClick={() => setRestored(restored + 1)}
          />
        </div>
      </header>
      {onUseCanvas && (
        <div className="live-preview__note">
          This is the reference Storybook. Go back to the Canvas to inspect tokens, measure spacing and give the AI
          context.
          <Button variant="secondary" size="small" onClick={onUseCanvas}>
            Back to Canvas
          </Button>
        </div>
      )}
      {servesOther ? (
        <Waiting label={`Starting Storybook for ${platformName || platformId}…`}>
          {storybook.status !== 'starting' && (
            <Button variant="secondary" size="small" onClick={storybook.start}>
              Start Storybook
            </Button>
          )}
        </Waiting>
      ) : (
        <Body lookup={lookup} componentName={componentName} docsId={docsId} storybook={storybook}>
          <iframe
            key={`${componentName} ${refreshKey} ${restored} ${isRunning}`}
            className="live-preview__frame"
            title="Component Preview"
            src={`${page}&nav=false&panel=false`}
            sandbox="allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads"
          />
        </Body>
      )}
    </section>
  );
}

interface BodyProps {
  lookup: StoryLookup;
  componentName: string;
  /**
   * Only for the message when nothing was found; the search itself is over by then.
   */
  docsId: string;
  storybook: FollowedStorybook;
  children: ReactNode;
}

/**
 * A missing or loading entry takes the place of the frame, which isn't mounted then and requests
 * nothing.
 */
function Body({ lookup, componentName, docsId, storybook, children }: BodyProps) {
  if (lookup.kind === 'missing') {
    return (
      <EmptyState
        size="large"
        className="live-preview__state"
        title={`No Storybook story found for “${componentName}”`}
        description={`Expected a docs entry like “${docsId}”. Add a story for this component, then refresh the preview.`}
      />
    );
  }
  if (lookup.kind === 'loading') return <Waiting label="Loading preview..." />;
  // The frame stays mounted when the entry is known but not served; StorybookAway comes after it
  // in the same stage.
  return (
    <div className="live-preview__stage">
      {children}
      {!lookup.isServed && <StorybookAway storybook={storybook} />}
    </div>
  );
}

/**
 * The spinner is told not to announce itself, because the paragraph with the status role already
 * does so and the label would be heard twice.
 */
function Waiting({ label, children }: { label: string; children?: ReactNode }) {
  return (
    <div className="live-preview__state">
      <Spinner size="large" label={label} announce={false} />
      <p role="status">{label}</p>
      {children}
    </div>
  );
}
