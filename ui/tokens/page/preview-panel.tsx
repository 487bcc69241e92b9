import { MonitorPlay } from 'lucide-react';
import { Badge, EmptyState, Spinner } from '../../kit/kit.ts';
import { SidePanel } from './side-panel.tsx';
import { useReachable } from './use-reachable.ts';

interface PreviewPanelProps {
  storybookBaseUrl: string;
  /** Empty when the project declares no modes. */
  mode: string;
  /** Another number loads the preview afresh. */
  version: number;
  visible: boolean;
}

export function PreviewPanel({ storybookBaseUrl, mode, version, visible }: PreviewPanelProps) {
  const isReachable = useReachable(storybookBaseUrl, visible);
  return (
    <SidePanel title="Storybook Preview" badge={mode && <Badge size="xx-small">{mode}</Badge>}>
      {isReachable === null && <Spinner className="token-side-panel__wait" label="Looking for Storybook" />}
      {isReachable === false && (
        <EmptyState
          size="small"
          icon={MonitorPlay}
          title="Waiting for Storybook"
          headingLevel="h3"
          description={`The preview appears as soon as it answers at ${storybookBaseUrl}. The status bar below starts it and shows its log.`}
        />
      )}
      {isReachable && (
        <iframe
          key={version}
          className="token-side-panel__frame"
          title="Storybook preview"
          src={previewAddress(storybookBaseUrl, mode, version)}
        />
      )}
    </SidePanel>
  );
}

function previewAddress(baseUrl: string, mode: string, version: number): string {
  const globals = mode && `&globals=theme:${encodeURIComponent(mode)}`;
  return `${baseUrl}?loomdesk_preview=${version}${globals}`;
}
