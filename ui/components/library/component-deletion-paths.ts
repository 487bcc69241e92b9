import { componentSpecFile, specSpelling } from '../../../common/component-spec.ts';
import type { PlatformComponentListing } from '../../../common/components.ts';

/** What goes with a component, relative to the project. `libraryRoot` is where the platform keeps its library, if not in the usual place. */
export function componentDeletionPaths(
  platformId: string,
  name: string,
  componentsRel: string,
  flatLayout: boolean,
  libraryRoot: string | null = null,
): string[] {
  const library = plainPath(libraryRoot ?? `platforms/${platformId}/ds-lib`);
  const base = plainPath(`${library}/${componentsRel}`);
  const files = flatLayout
    ? [`${base}/${name}.* (this component's files only)`, `${base}/.corvalen/${name}.json`]
    : [`${base}/${name}/`];
  return [
    ...files,
    specPath(name),
    `${base}/index.ts (barrel export cleanup)`,
    `${library}/src/index.ts (barrel export cleanup)`,
  ];
}

export const specPath = (name: string) => `specs/${componentSpecFile(name)}`;

/** The names of the other platforms that have the component. Its spec is theirs too and stays. */
export function platformsSharing(
  listings: Record<string, PlatformComponentListing>,
  platformId: string,
  name: string,
): string[] {
  const idOf = (listing: PlatformComponentListing | undefined, component: string) =>
    listing?.componentStatus[component]?.componentId ?? component;
  const own = [name, idOf(listings[platformId], name)].map(specSpelling);
  const isSame = (listing: PlatformComponentListing, component: string) =>
    [component, idOf(listing, component)].some((other) => own.includes(specSpelling(other)));
  return Object.entries(listings)
    .filter(([id, listing]) => id !== platformId && listing.components.some((other) => isSame(listing, other)))
    .map(([, listing]) => listing.name);
}

/** Without the "." and ".." that a declared folder may hold. */
function plainPath(path: string): string {
  const segments: string[] = [];
  for (const segment of path.split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '.' && segment !== '') segments.push(segment);
  }
  return segments.join('/');
}
