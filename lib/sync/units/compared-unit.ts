import type { FileSide } from '../../../common/sync/components.ts';
import { unitSpecFile } from '../../../common/sync/unit-names.ts';
import { withLineFeeds } from '../../../common/text/line-ends.ts';
import { type ComponentTransport, fetchComponentFiles } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import type { SpecFiles } from '../../library/unit-specs.ts';
import { joinUnit, type OtherSide } from './joined-unit.ts';
import { type Head, isSpecContested, specLanding, type UnitState } from './unit-decision.ts';

/** A file in two versions of a unit; null where one doesn't have it. */
export interface ComparedContent {
  name: string;
  theirs: Content | null;
  mine: Content | null;
  /** Null for a file that is the same in both, or was joined: both then hold the joined text. */
  changedBy: FileSide | 'both' | null;
}

/** What is here beside another version, and what the unit holds once each side's own changes are put together. */
export async function compareUnit(
  unit: UnitState,
  side: OtherSide,
  files: UnitFiles,
  transport: Pick<ComponentTransport, 'download'>,
): Promise<{ joined: Record<string, Content | null>; compared: ComparedContent[] }> {
  const { name } = unit;
  const { version: joined, contested } = await joinUnit(unit, side, files, transport);
  const own = files.read(name);
  const sent = await fetchComponentFiles(side.theirs, transport);
  const compared = [...new Set([...Object.keys(own), ...Object.keys(sent)])].map((key): ComparedContent => {
    const mine = own[key] ?? null;
    const theirs = sent[key] === undefined ? null : files.travelling(name, sent[key]);
    const of = (changedBy: ComparedContent['changedBy']) => ({ name: key, theirs, mine, changedBy });
    if (contested.includes(key)) return of('both');
    if (isSameContent(theirs, mine)) return of(null);
    const both = joined[key];
    if (both === null) return of('mine');
    if (both === undefined || both === sent[key]) return of('theirs');
    return { name: key, theirs: both, mine: both, changedBy: null };
  });
  return { joined, compared };
}

/** Null for a unit without a spec. */
export async function compareSpec(
  unit: UnitState,
  specs: SpecFiles,
  transport: Pick<ComponentTransport, 'download'>,
): Promise<ComparedContent | null> {
  const { specSha } = unit.head as Head;
  const mine = await specs.read(unit.name);
  const theirs = specSha === null ? null : withLineFeeds(String(await transport.download(specSha)));
  if (mine === null && theirs === null) return null;
  const changedBy = isSpecContested(unit) ? 'both' : specLanding(unit).isWritten ? 'theirs' : 'mine';
  return { name: unitSpecFile(unit.name), theirs, mine, changedBy: theirs === mine ? null : changedBy };
}

function isSameContent(one: Content | null, other: Content | null): boolean {
  return typeof one === 'string' || typeof other === 'string' || !one || !other ? one === other : one.equals(other);
}
