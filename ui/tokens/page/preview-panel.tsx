/*
 * Shows the project's Storybook in a side panel, or says why there is nothing to show. The answer
 * of `useStorybook` picks what is drawn: a spinner while it is null, an empty state without a
 * server or stories, the frame otherwise. The frame doesn't follow the props directly: when
 * address, mode or version changes, `Preview` first asks which story is shown, then stores all
 * four together, and the frame's address is made from that stored set.
 */
import { MonitorPlay } from 'lucide-react';
import { useEffect, useState } from 'react';
import { getStorybookStatus } from '../../bridge/storybook.ts';
import { ProjectFrame } from '../../canvas/project-frame.tsx';
import { Badge, EmptyState, Spinner } from '../../kit/kit.ts';
import { SidePanel } from './side-panel.tsx';
import { useStorybook } from './use-storybook.ts';

interface PreviewSubject {
  storybookBaseUrl: string;
  /** Empty when the project declares no modes. */
  mode: string;
  /** Another number loads the preview afresh. */
  version: number;
}

interface PreviewPanelProps extends Omit<PreviewSubject, 'storybookBaseUrl'> {
  /** Null while nobody knows it. */
  storybookBaseUrl: string | null;
  /**
   * While this is false, `useStorybook` asks nothing.
   */
  visible: boolean;
  /** There are changes that the preview can't show before the next build. */
  isBehind: boolean;
  onShown: () => void;
}

export function PreviewPanel({ storybookBaseUrl, mode, version, visible, isBehind, onShown }: PreviewPanelProps) {
  // An unknown address comes back as 'nobody', not as null, so it leads to the empty state and its
  // second description rather than to an endless spinner.
  const found = useStorybook(storybookBaseUrl, visible);
  return (
    <SidePanel
      title="Storybook Preview"
      badge={mode && <Badge size="xx-small">{mode}</Badge>}
      note={isBehind && 'Build to see your changes'}
    >
      {found === null && <Spinner className="token-side-panel__wait" label="Looking for Storybook" />}
      {(found === 'nobody' || found === 'no stories') && (
        <EmptyState
          size="small"
          icon={MonitorPlay}
          headingLevel="h3"
          {...(found === 'nobody' ? whyNobody(storybookBaseUrl) : NO_COMPONENTS)}
        />
      )}
      {found === 'stories' && storybookBaseUrl && (
        <Preview storybookBaseUrl={storybookBaseUrl} mode={mode} version={version} onShown={onShown} />
      )}
    </SidePanel>
  );
}

const NO_COMPONENTS = {
  title: 'No components yet',
  description: 'Once the library has one, it shows here with these tokens.',
};

const whyNobody = (address: string | null) => ({
  title: 'Waiting for Storybook',
  description: address
    ? `The preview appears as soon as it answers at ${address}. The status bar below starts it and shows its log.`
    : 'It can’t start yet. The log in the status bar below says why.',
});

/** Each time that it loads, it comes back with the story that it showed. */
function Preview({ onShown, ...subject }: PreviewSubject & Pick<PreviewPanelProps, 'onShown'>) {
  const { storybookBaseUrl, mode, version } = subject;
  // Begins equal to the props, so the first load starts at once and without a story; only later
  // changes wait for the status.
  const [shown, setShown] = useState({ ...subject, story: '' });
  // When version goes from 3 to 4 this turns false, the old frame stays while the effect asks, and
  // `setShown` makes it true again.
  const isShown = shown.storybookBaseUrl === storybookBaseUrl && shown.mode === mode && shown.version === version;
  useEffect(() => {
    if (isShown) return;
    // The cleanup clears this when the props change again or the panel goes, so a late answer
    // can't put back an older subject.
    let isWanted = true;
    const show = (story: string | null) => {
      if (isWanted) setShown({ storybookBaseUrl, mode, version, story: story ?? '' });
    };
    // A failed question still moves the frame on, only without a story; otherwise it would stay at
    // the old subject.
    getStorybookStatus().then(
      ({ shownStory }) => show(shownStory),
      () => show(null),
    );
    return () => {
      isWanted = false;
    };
  }, [isShown, storybookBaseUrl, mode, version]);
  // The key makes a new version mount a fresh frame, while another mode alone only changes `src`.
  return (
    <ProjectFrame
      key={shown.version}
      className="token-side-panel__frame"
      title="Storybook preview"
      src={previewAddress(shown)}
      onLoad={onShown}
    />
  );
}

function previewAddress({ storybookBaseUrl, mode, version, story }: PreviewSubject & { story: string }): string {
  // Mode “high contrast” gives `&globals=theme:high%20contrast`; an empty mode leaves the
  // parameter out.
  const globals = mode && `&globals=theme:${encodeURIComponent(mode)}`;
  return `${storybookBaseUrl}?loomdesk_preview=${version}${globals}${story && `&path=${story}`}`;
}
