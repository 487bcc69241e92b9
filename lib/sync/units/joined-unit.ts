/** One unit out of what two sides have made of it, file by file: what one alone has changed is taken from that side. */
import type { Manifest } from '../../../common/sync/components.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { ComponentTransport } from '../../cloud/components.ts';
import { type Content, isRemainder } from '../../files/content.ts';
import { isLockFile } from '../../library/lock-file.ts';
import { holds, isSentAs, readingOfContent } from '../../library/unit-content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import { fetchContents } from './contents.ts';
import type { UnitState } from './unit-decision.ts';

export interface OtherSide {
  /** The version that both began from. Where there is none, nothing counts as deleted. */
  known: Manifest;
  theirs: Manifest;
  /** Whose a file becomes that both have changed, and that nothing can join. */
  prefers?: 'ours' | 'theirs' | undefined;
}

export interface JoinedUnit {
  /** All that the unit is to hold; null for what it has here already. */
  version: Record<string, Content | null>;
  /** The files that both have changed, and that nothing can join unless one side is preferred. */
  contested: string[];
  /** The contents here of which all changes are in the version that takes their place. */
  carried: string[];
  /** What only we have changed, but for files that were added and are no text. */
  ours: string[];
  /** What only they have changed. */
  theirs: string[];
}

export async function joinUnit(
  unit: UnitState,
  { known, theirs: given, prefers }: OtherSide,
  files: UnitFiles,
  transport: Pick<ComponentTransport, 'download'>,
): Promise<JoinedUnit> {
  const { name, found, base, stays } = unit;
  const missing = Object.entries(given).filter(([key, sha]) => !isSentAs(found.get(key), sha));
  const fetched = await fetchContents(
    missing.map(([, sha]) => sha),
    transport.download,
  );
  const contents = new Map(missing.map(([key, sha]) => [key, fetched.get(sha) as Content]));
  const sent = { ...given };
  for (const [key, content] of contents) {
    const sha = ownMember(known, key);
    if (sha === undefined || !isRemainder(content)) continue;
    const before = await transport.download(sha);
    if (!isSentAs(readingOfContent(before), given[key])) continue;
    sent[key] = sha;
    contents.set(key, before);
  }
  const isText = (key: string) => typeof (contents.get(key) ?? '') === 'string' && found.get(key)?.isText !== false;
  const unsent = files.isLoose(name) && Object.keys(sent).every(isText) ? picturesOf(unit, known) : {};
  const theirs: Manifest = { ...unsent, ...sent };
  const own = [...found].map(([key, reading]) => {
    const isEdited = base && !holds(reading, ownMember(base.here ?? base.files, key));
    const isSame = isEdited ? holds : isSentAs;
    const same = [known, theirs].map((side) => ownMember(side, key)).find((sha) => isSame(reading, sha));
    return [key, same ?? reading.sha] as const;
  });
  const ours: Manifest = { ...stays, ...Object.fromEntries(own) };

  const clashes = new Set<string>();
  const joined = mergeChange(known, ours, theirs, (key) => clashes.add(key)) as Manifest;
  // A file can read otherwise here than in the version that it was taken from, which is no edit.
  const isOtherHere = (key: string) =>
    Object.hasOwn(theirs, key) &&
    holds(found.get(key), ownMember(base?.here, key)) &&
    base?.here?.[key] !== base?.files[key];
  for (const key of found.keys()) if (isOtherHere(key) && theirs[key] !== base?.files[key]) clashes.add(key);

  const result: JoinedUnit = { version: {}, contested: [], carried: [], ours: [], theirs: [] };
  const texts = files.read(name);
  for (const key of new Set([...Object.keys(joined), ...clashes])) {
    const [here, there] = [ownMember(ours, key), ownMember(theirs, key)];
    const isTheirs = here === undefined || (!clashes.has(key) && joined[key] !== here);
    if (there === undefined || (!isTheirs && !clashes.has(key))) result.version[key] = null;
    else if (isTheirs) result.version[key] = contents.get(key) ?? null;
    else result.version[key] = await joinFile(key);
  }
  const isChanged = (key: string, side: Manifest) => ownMember(known, key) !== ownMember(side, key);
  const all = [...new Set([...Object.keys(known), ...Object.keys(ours), ...Object.keys(theirs)])].filter(
    (key) => !clashes.has(key) && ownMember(ours, key) !== ownMember(theirs, key),
  );
  result.ours = all.filter((key) => isChanged(key, ours) && (Object.hasOwn(known, key) || found.get(key)?.isText));
  result.theirs = all.filter((key) => isChanged(key, theirs));
  return result;

  async function joinFile(key: string): Promise<Content | null> {
    const [mine, sentContent] = [ownMember(texts, key), contents.get(key)];
    if (mine === undefined || sentContent === undefined) return null;
    if (isLockFile(key)) return null;
    const other = files.travelling(name, sentContent);
    const sha = ownMember(known, key);
    const before = sha === undefined ? null : files.travelling(name, await transport.download(sha));
    let decided = prefers === 'theirs' ? sentContent : null;
    if (typeof mine === 'string' && typeof other === 'string' && typeof (before ?? '') === 'string') {
      const sides = { base: before as string | null, ours: mine, theirs: other };
      const asSent = (text: string) => (text === other ? sentContent : text);
      const both = files.merge(name, key, sides);
      if (both !== null) {
        result.carried.push(found.get(key)?.sha ?? '');
        return asSent(both);
      }
      const preferred = prefers ? files.merge(name, key, { ...sides, prefers }) : null;
      if (preferred !== null) decided = asSent(preferred);
    }
    if (isOtherHere(key)) return decided ?? sentContent;
    result.contested.push(key);
    return decided;
  }
}

/** Text studios send none from beside the components, and mean none to go. */
function picturesOf({ found }: UnitState, known: Manifest): Manifest {
  return Object.fromEntries(Object.entries(known).filter(([key]) => found.get(key)?.isText === false));
}
