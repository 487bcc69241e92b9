import { componentSpecFile } from '../../../common/components/component-spec.ts';
import type { PlatformComponentListing } from '../../../common/components/components.ts';

/**
 * What goes with a component, relative to the project. `libraryRoot` is where the platform keeps its library, if not in
 * the usual place, `folder` the component's own among the components.
 */
export function componentDeletionPaths(
  platformId: string,
  name: string,
  componentsRel: string,
  flatLayout: boolean,
  libraryRoot: string | null,
  folder: string,
): string[] {
  const library = plainPath(libraryRoot ?? `platforms/${platformId}/ds-lib`);
  const base = plainPath(`${library}/${componentsRel}`);
  const files = flatLayout
    ? [`${base}/${name}.* (this component's files only)`, `${base}/.corvalen/${name}.json`]
    : [`${base}/${folder}/`];
  return [
    ...files,
    specPath(name),
    // The components' own folder may be sorted into others.
    ...new Set([plainPath(`${base}/${folder}/..`), base].map((one) => `${one}/index.ts (barrel export cleanup)`)),
    `${plainPath(`${library}/src`)}/index.ts (barrel export cleanup)`,
  ];
}

export const specPath = (name: string) => `specs/${componentSpecFile(name)}`;

export interface FollowedSpec {
  /** Null when the component has none. */
  path: string | null;
  /** Who else follows it, and keeps it: platforms, and components of the same one. */
  sharedWith: string[];
}

export function followedSpec(
  listings: Record<string, PlatformComponentListing>,
  platformId: string,
  name: string,
): FollowedSpec {
  const file = listings[platformId]?.componentStatus[name]?.specFile;
  if (!file) return { path: null, sharedWith: [] };
  const sharing = Object.entries(listings).flatMap(([id, { name: platformName, componentStatus }]) => {
    const isHere = id === platformId;
    const followers = Object.keys(componentStatus).filter(
      (other) => componentStatus[other]?.specFile === file && !(isHere && other === name),
    );
    return isHere ? followers : followers.map(() => platformName);
  });
  return { path: `specs/${file}`, sharedWith: [...new Set(sharing)] };
}

/** Where the component lies, and the others that lie there too, and go with it. */
export function sharedFolder(listing: PlatformComponentListing | undefined, name: string) {
  const statuses = listing?.componentStatus ?? {};
  const folder = statuses[name]?.folder;
  if (!folder) return { folder: name, companions: [] };
  const companions = Object.keys(statuses).filter((other) => other !== name && statuses[other]?.folder === folder);
  return { folder, companions };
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
