/**
 * The packages that product teams install. They bear other names than in a checkout, and only the cloud knows them: until
 * it is asked again, those that stand in the text stay.
 */
import { installCommand, installNote } from '../../common/releases/package-installing.ts';
import type { DistributionTarget } from '../../common/releases/releases.ts';
import { isRecord } from '../../common/values/records.ts';
import { block, type OfferedComponent } from '../components/package-example.ts';
import { frameworkOf, type IndexedPlatform } from './consumer/component-index.ts';
import { firstPageText } from './consumer/first-page.ts';

export interface ReleasedPackage extends Pick<DistributionTarget, 'registryUrl'> {
  packageName: string;
  /** The newest that can be installed. */
  version?: string;
  /** What that version has, as long as there is no first page. */
  components?: string[];
  /** Written when the version was new: the components here go on. */
  firstPage?: string[];
}

/** By platform id. */
export type ReleasedPackages = Readonly<Record<string, ReleasedPackage>>;

const NOTE = /<!-- corvalen:released (\{.*\}) -->/;

/** Ends our section of the text for agents. */
export function releasedNote(released: ReleasedPackages): string[] {
  if (Object.keys(released).length === 0) return [];
  return [`<!-- corvalen:released ${JSON.stringify(released).replaceAll('>', '\\u003e')} -->`];
}

export function releasedIn(section: string): ReleasedPackages {
  try {
    const noted: unknown = JSON.parse(NOTE.exec(section)?.[1] ?? '{}');
    return isRecord(noted) ? (noted as ReleasedPackages) : {};
  } catch {
    return {};
  }
}

export async function withFirstPage(
  found: ReleasedPackage,
  library: IndexedPlatform,
  offered: readonly OfferedComponent[],
): Promise<ReleasedPackage> {
  if (found.version && found.firstPage) return found;
  const { components, ...released } = found;
  const { packageName } = released;
  const firstPage = await firstPageText(library, {
    packageName,
    framework: frameworkOf(library.id, library.conventions),
    components: offered.filter(({ name }) => components?.includes(name) ?? true),
    stylesheets: ['tokens', 'style'].map((name) => `${packageName}/${name}.css`),
  });
  return firstPage.length > 0 ? { ...released, firstPage } : found;
}

/** `ownName` is the one that the package has in the checkout. */
export function releasedText(released: ReleasedPackage, ownName: string | null): string[] {
  const { packageName, firstPage = [] } = released;
  const place = { ...released, kind: 'npm' as const };
  const note = installNote(place);
  return [
    '#### The released package',
    `Product teams install \`${packageName}\`:`,
    block('sh', installCommand(place) ?? ''),
    ...(note ? [note] : []),
    ...firstPage,
    ...(ownName && ownName !== packageName
      ? [
          `Only in this checkout it is named \`${ownName}\`. Never install that name from a registry, where it may be a stranger’s.`,
        ]
      : []),
  ];
}
