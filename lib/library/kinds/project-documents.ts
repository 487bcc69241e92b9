import { PROJECT_DOCS, PROJECT_PREFIX } from '../../../common/sync/unit-names.ts';
import { inLineEndsOf, withLineFeeds } from '../../../common/text/line-ends.ts';
import { withManagedSectionOf, withoutManagedSection } from '../../guidance/managed-sections.ts';
import type { FolderRules } from '../ignored-files.ts';
import type { UnitKind } from '../unit-files.ts';
import { holdsFiles, type UnitPlace } from '../unit-place.ts';
import { entryPlace } from './library-units.ts';

/** The documents at the project's root, as units. One platform of a project carries them. */
export function projectDocuments(projectRoot: string, rules: FolderRules): UnitKind {
  const place = (name: string): UnitPlace | null => {
    const file = PROJECT_DOCS.find((document) => name === PROJECT_PREFIX + document);
    if (file === undefined) return null;
    return {
      ...entryPlace(name, projectRoot, file, rules),
      // The section names the project's folder, which each machine calls as it likes.
      travelling: (text) => withoutManagedSection(withLineFeeds(text)),
      landing: (text, here) => inLineEndsOf(here, withManagedSectionOf(withLineFeeds(text), here)),
    };
  };
  const names = PROJECT_DOCS.map((file) => PROJECT_PREFIX + file);
  return { list: () => names.filter((name) => holdsFiles(place(name))), place };
}
