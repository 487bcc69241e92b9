/*
 * Sums up the `published` store in a few lines: the newest version, its details, and how many
 * components and tokens have changed since.
 */
import './published.css';
import { counted } from '../../../common/text/counted.ts';
import { useStore } from '../../store/store.ts';
import { published } from './published-releases.ts';
import { componentCount, releaseDate } from './release-texts.ts';

/** What "At a glance" says of the published versions. */
export function LatestRelease() {
  const { releases, unpublished, loadError } = useStore(published, (now) => now);
  // Relies on the list having the newest release first.
  const [latest] = releases;
  // Before a comparison has been loaded, both lists default to empty, and the line on unpublished
  // changes is left out.
  const { components = [], tokens = [] } = unpublished?.diff ?? {};
  const waiting = [
    ...(components.length > 0 ? [counted(components.length, 'component')] : []),
    ...(tokens.length > 0 ? [counted(tokens.length, 'token')] : []),
  ];
  return (
    <div className="latest-release">
      <dt>Latest release</dt>
      <dd>{latest?.version ?? (loadError ? 'can’t be shown now' : 'none yet')}</dd>
      {latest && (
        <dd className="published__muted">
          {[componentCount(latest), releaseDate(latest)].filter(Boolean).join(' · ')}
        </dd>
      )}
      {waiting.length > 0 && <dd className="latest-release__unpublished">{waiting.join(' · ')} unpublished</dd>}
    </div>
  );
}
