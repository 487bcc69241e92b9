/*
 * Renders the published versions from the shared store, marking the first as the latest, since the
 * store keeps the newest first.
 */
import { Check } from 'lucide-react';
import { Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { published } from './published-releases.ts';
import { componentCount, releaseDate } from './release-texts.ts';

export function ReleaseList() {
  const { releases, isFormOpen, isLoaded } = useStore(published, (now) => now);
  if (releases.length === 0) {
    // An empty list proves nothing until loadList has answered, so before that nothing is
    // rendered. The sentence also gives way while the publish form is open.
    return isLoaded && !isFormOpen && <p className="published__text">Nothing published yet.</p>;
  }
  return (
    <ul className="published__releases">
      {releases.map((release, index) => {
        const { version, name, author, changelog } = release;
        // Facts that aren't known come out falsy: false for a null component count, undefined for
        // a missing author, '' for an unreadable date. Filtering them before the join keeps stray
        // dots out of the line.
        const facts = [componentCount(release), author && `by ${author}`, releaseDate(release)];
        return (
          <li key={version} className="published__release">
            <span className="published__mark">
              {index === 0 && <Icon icon={Check} tone="success" aria-label="Latest" />}
            </span>
            <strong className="published__version">{version}</strong>
            {name && <span>{name}</span>}
            <span className="published__muted">{facts.filter(Boolean).join(' · ')}</span>
            {changelog && (
              <details className="published__details">
                <summary>What changed</summary>
                <pre className="published__pre">{changelog}</pre>
              </details>
            )}
          </li>
        );
      })}
    </ul>
  );
}
