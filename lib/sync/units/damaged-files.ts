/**
 * Text studios read the files of a component as texts, and send what remains of its pictures then. From a library's other
 * files they leave pictures out. Where the pictures are, neither is a change. Whoever goes without finds them in the unit's
 * history.
 */
import { posix } from 'node:path';
import { DEFAULT_BRANCH } from '../../../common/sync/branches.ts';
import { type ComponentTransport, makeComponentTransport } from '../../cloud/components.ts';
import { blobSha, type Content, isRemainder } from '../../files/content.ts';
import { holds, isSentAs, readingOfContent } from '../../library/unit-content.ts';
import { historyOf } from './common-version.ts';
import { fetchNeverHad } from './left-out-pictures.ts';
import { completeUnit } from './lost-files.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { Head, UnitState } from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';
import type { OutgoingVersion } from './unit-version.ts';

/** As an import or a stylesheet names one that lies near it. */
const PICTURE = /['"(](\.{1,2}\/[^'"()?#]+\.(?:png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm))\b/gi;

/** What no version has had whole. A look costs many requests. */
const lost = new Set<string>();

/** The files of which only a remainder is here. */
export const damagedFiles = ({ found }: UnitState): string[] =>
  [...found].flatMap(([key, { isDamaged }]) => (isDamaged ? [key] : []));

/** Units that came with another branch, when nothing could be asked for. Their texts have yet to be looked through. */
const arrived = new Set<string>();
const placeOf = ({ projectRoot, platform }: PlatformCopy, name: string) =>
  JSON.stringify([projectRoot, platform, name]);

export const mendLater = (copy: PlatformCopy, name: string) => arrived.add(placeOf(copy, name));

/**
 * Fetches what only a remainder of is here, and what texts name that have just come. Answers whether there was any of it in the
 * cloud.
 */
export async function mendUnit(
  copy: PlatformCopy,
  memory: UnitMemory,
  unit: UnitState,
  { hasCome = false } = {},
): Promise<boolean> {
  const { files } = copy.library;
  const { name, base } = unit;
  const place = placeOf(copy, name);
  const isNew = (hasCome || arrived.has(place)) && files.isLoose(name);
  const missing = isNew ? missingPictures(unit, files.read(name)) : [];
  const whole = {
    ...(await fetchNeverHad(copy, unit, { isNew })),
    ...(await findWhole(unit, [...damagedFiles(unit), ...missing], copy)),
  };
  arrived.delete(place);
  if (Object.keys(whole).length === 0 || !(await completeUnit(copy, unit, whole))) return false;
  const mended = Object.fromEntries(Object.entries(whole).map(([key, content]) => [key, blobSha(content)]));
  if (base) memory.agree(name, { ...base, here: { ...(base.here ?? base.files), ...mended } });
  return true;
}

/** Whoever sends a version with pictures means those to go that it lacks. */
const hasPictures = ({ found, head }: UnitState): boolean =>
  Object.keys(head?.manifest ?? {}).some((key) => found.get(key)?.isText === false);

/** The files that a unit's texts name and that aren't here, unless somebody has deleted them who sends pictures. */
function missingPictures(unit: UnitState, contents: Readonly<Record<string, Content>>): string[] {
  if (hasPictures(unit)) return [];
  const named = Object.entries(contents).flatMap(([key, text]) =>
    typeof text === 'string'
      ? [...text.matchAll(PICTURE)].map(([, path = '']) => posix.join(posix.dirname(key), path))
      : [],
  );
  const isGone = (key: string) => unit.found.has(key) || unit.base?.gone?.includes(key);
  return [...new Set(named)].filter((key) => !key.startsWith('../') && !isGone(key));
}

/**
 * Whether a version would only bring back pictures that the cloud has had, and that the head was sent without, or with no more
 * than a remainder of them. That happens where such a studio works in this folder, too.
 */
export async function isOnlyLeftOut(
  unit: UnitState,
  { manifest, specSha, contents }: OutgoingVersion,
  { library, transport }: PlatformCopy,
): Promise<boolean> {
  const { name, head, found } = unit;
  if (!head || specSha !== head.specSha || Object.keys(head.manifest).some((key) => !manifest[key])) return false;
  const mayLack = library.files.isLoose(name) && !hasPictures(unit);
  const news = Object.entries(manifest).filter(([key, sha]) => {
    return head.manifest[key] !== sha && !holds(found.get(key), head.manifest[key]);
  });
  const isLeftOut = (key: string) =>
    found.get(key)?.isText === false && (head.manifest[key] ? isSentAs(found.get(key), head.manifest[key]) : mayLack);
  if (news.length === 0 || !news.every(([key]) => isLeftOut(key))) return false;
  // Most are new, and a look at the history costs many requests. Whatever keeps them from being sent, the push will tell.
  const blobs = news.map(([, sha]) => ({ sha, size: contents.get(sha)?.length ?? 0 }));
  const areKnown = await transport.prepare(blobs).then(
    (unknown) => unknown.length === 0,
    () => false,
  );
  if (!areKnown) return false;
  const wanted = new Map(news);
  for await (const older of versionsOf(name, head, transport)) {
    for (const [key, sha] of wanted) if (older[key] === sha) wanted.delete(key);
    if (wanted.size === 0) return true;
  }
  return false;
}

/** Of these files, what the newest version holds that has them whole. */
async function findWhole(
  { name, head, base, found }: UnitState,
  files: readonly string[],
  { config, platform, transport }: PlatformCopy,
): Promise<Record<string, Content>> {
  const fileOf = (key: string) => JSON.stringify([name, head, key, found.get(key)?.sha]);
  const wanted = new Set(files.filter((key) => !lost.has(fileOf(key))));
  const whole: Record<string, Content> = {};
  for await (const manifest of manifests()) {
    for (const key of wanted) {
      const sha = manifest[key];
      const here = found.get(key);
      if (sha === undefined || holds(here, sha)) continue;
      const content = await transport.download(sha);
      if (typeof content === 'string' || isRemainder(content)) continue;
      if (here && !isSentAs(readingOfContent(content), here.sha)) continue;
      whole[key] = content;
      wanted.delete(key);
    }
    if (wanted.size === 0) break;
  }
  for (const key of wanted) lost.add(fileOf(key));
  return whole;

  async function* manifests() {
    if (wanted.size === 0 || !head) return;
    yield head.manifest;
    if (base) yield base.files;
    yield* versionsOf(name, head, transport);
    // A branch has got only the last of what "main" had meanwhile.
    if (config.branch === DEFAULT_BRANCH) return;
    yield* versionsOf(name, undefined, makeComponentTransport({ ...config, platform, branch: DEFAULT_BRANCH }));
  }
}

/** The newest first. */
async function* versionsOf(name: string, head: Head | undefined, transport: ComponentTransport) {
  const history = await historyOf(name, transport);
  for (const { version } of history.toSorted((one, other) => other.version - one.version)) {
    if (version !== head?.version) yield (await transport.version(name, version)).manifest;
  }
}
