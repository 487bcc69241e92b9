/*
 * Puts a logo on the empty stage, above either an offer to set something up, when the Storybook
 * status calls for one, or an invitation to generate a component.
 */
import './preview-placeholder.css';
import { Button, EmptyState, Logo } from '../kit/kit.ts';
import { useAttempt } from '../store/attempt.ts';
import { useLibrarySetUp } from './storybook/use-library-set-up.ts';
import { useStorybookStatus } from './storybook/use-storybook-status.ts';

/** The stage while there is no component yet. */
export function PreviewPlaceholder({ description }: { description: string }) {
  const setUp = useLibrarySetUp(useStorybookStatus());
  // The text of attempt comes before setUp.failure, and that before setUp.reason. While the setup
  // is under way none of the three shows, and the button is disabled so that it can't begin twice.
  const { error, attempt } = useAttempt();
  return (
    <div className="preview-placeholder">
      <div className="preview-placeholder__artwork" aria-hidden="true">
        <Logo mark="icon" surface="dark" />
      </div>
      {setUp ? (
        <EmptyState
          size="large"
          title="One step before the preview"
          description={setUp.isUnderWay ? 'This takes a minute or two.' : (error ?? setUp.failure ?? setUp.reason)}
          actions={
            <Button variant="secondary" disabled={setUp.isUnderWay} onClick={() => attempt(setUp.begin)}>
              {setUp.isUnderWay ? 'Setting up…' : setUp.label}
            </Button>
          }
        />
      ) : (
        <EmptyState size="large" title="Generate a component to see the preview" description={description} />
      )}
    </div>
  );
}
