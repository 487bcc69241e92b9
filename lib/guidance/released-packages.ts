/**
 * The packages that product teams install. They bear other names than in a checkout, and only the cloud knows them: until
 * it is asked again, those that stand in the text stay.
 */
import { installCommand, installNote } from '../../common/releases/package-installing.ts';
import type { DistributionTarget } from '../../common/releases/releases.ts';
import { isRecord } from '../../common/values/records.ts';
import { block } from '../components/package-example.ts';

export type ReleasedPackage = Pick<DistributionTarget, 'packageName' | 'registryUrl'> & { packageName: string };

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

/** `ownName` is the one that the package has in the checkout. */
export function releasedText(
  released: ReleasedPackage,
  ownName: string | null,
  firstPage: readonly string[],
): string[] {
  const { packageName } = released;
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
