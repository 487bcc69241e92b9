/*
 * Shows what has changed since the last version, as loadUnpublished or openPublishForm left it in
 * the store, and stays out of the way until there is an answer.
 */
import { useStore } from '../../store/store.ts';
import { published } from './published-releases.ts';
import { changeText, releaseDiffSummary } from './release-texts.ts';

/** What the next version would bring. */
export function UnpublishedChanges() {
  const unpublished = useStore(published, (now) => now.unpublished);
  if (!unpublished) return null;
  const { previousVersion, diff } = unpublished;
  const summary = releaseDiffSummary(diff);
  if (summary.length === 0) {
    // With neither changes nor an earlier version, previousVersion is null and nothing is
    // rendered.
    return previousVersion && <p className="published__text">Nothing has changed since {previousVersion}.</p>;
  }
  // One component going from version 1 to 2 gives “components: 1 changed” here and “v1 → v2” in
  // the list below.
  return (
    <div>
      <p className="published__summary">
        <strong>{previousVersion ? `Unpublished since ${previousVersion}` : 'Ready for the first release'}</strong>
        {` — ${summary.join(' · ')}`}
      </p>
      {diff.components.length > 0 && (
        <details className="published__details">
          <summary>Which components</summary>
          <ul className="published__changes">
            {diff.components.map((change) => (
              <li key={change.name}>
                <span>{change.name}</span>
                <span className="published__muted">{changeText(change)}</span>
              </li>
            ))}
          </ul>
        </details>
      )}
    </div>
  );
}
