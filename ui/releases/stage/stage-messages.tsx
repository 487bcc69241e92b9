/*
 * Shows the progress, success and error that `branchWork` holds for one stage, and passes each
 * message to `bringIntoView`.
 */
import { Alert, bringIntoView, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { branchWork, type StageName } from './undertaking.ts';

/** How it goes with what was begun in a stage. */
export function StageMessages({ stage }: { stage: StageName }) {
  const { progress, success, error } = useStore(branchWork, (now) => now[stage]);
  // The status region is rendered even while empty, because screen readers announce reliably only
  // what changes inside a region they already know.
  return (
    <>
      <div className="release-stage__news" role="status">
        {progress !== null && (
          <p className="release-stage__progress" ref={bringIntoView}>
            <Spinner size="small" announce={false} />
            {progress}
          </p>
        )}
        {success !== null && (
          <Alert variant="success" ref={bringIntoView}>
            {success}
          </Alert>
        )}
      </div>
      {error !== null && (
        <Alert variant="error" ref={bringIntoView} className="release-stage__error">
          {error}
        </Alert>
      )}
    </>
  );
}
