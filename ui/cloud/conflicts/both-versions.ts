/** What both versions of a unit hold, as a designer looks at it: what differs comes first. */
import type { ConflictVersion } from '../../../common/contract/sync.ts';
import type { ComparedFile, FileContent } from '../../../common/sync/components.ts';
import { unitSpecFile } from '../../../common/sync/unit-names.ts';
import { compareVersions } from '../../bridge/sync.ts';

export async function readBothVersions(conflict: ConflictVersion): Promise<ComparedFile[]> {
  const files = await compareVersions(conflict);
  const spec = unitSpecFile(conflict.name);
  // The spec says most to a designer, and the record of how a component conforms to it the least.
  const rankOf = ({ name, changedBy }: ComparedFile) =>
    `${changedBy === null ? 1 : 0}${name === spec ? 0 : name.startsWith('.') ? 2 : 1}${name}`;
  return files
    .map((file) => ({ ...file, theirs: shown(file.name, file.theirs), mine: shown(file.name, file.mine) }))
    .filter(({ theirs, mine }) => theirs !== null || mine !== null)
    .sort((one, other) => (rankOf(one) < rankOf(other) ? -1 : 1));
}

/** An empty file says as much as none. A drawing is shown as what it draws, though it is a text. */
function shown(name: string, content: FileContent | null): FileContent | null {
  if (typeof content !== 'string') return content;
  return content && /\.svg$/i.test(name)
    ? { address: `data:image/svg+xml,${encodeURIComponent(content)}` }
    : content || null;
}

/** The files that both have changed and nobody can combine: one of the two stays. */
export const eitherOr = (files: readonly ComparedFile[]): ComparedFile[] =>
  files.filter(({ theirs, mine, changedBy }) => {
    return (
      changedBy === 'both' &&
      theirs !== null &&
      mine !== null &&
      (typeof theirs !== 'string' || typeof mine !== 'string')
    );
  });

const TEXTS = /\.(?:[cm]?[jt]sx?|s?css|less|json|ya?ml|mdx?|html?|vue|svelte|txt|template|snap)$/i;

/** Whether a version may hold pictures. Whoever wants to know it for sure has to fetch it. */
export const mayHoldPictures = (files: readonly string[]): boolean => files.some((file) => !TEXTS.test(file));
