/**
 * Studios up to 0.1.0 read the files of a component as texts, and send what remains of its pictures then. From a library's other
 * files they leave pictures out. Where the pictures are, neither is a change. Whoever goes without finds them in the unit's
 * history.
 */
import { posix } from 'node:path';
import type { ComponentTransport } from '../../cloud/components.ts';
import { type Content, isRemainder } from '../../files/content.ts';
import { holds, isSentAs, readingOfContent } from '../../library/unit-content.ts';
import type { UnitState } from './unit-decision.ts';

/** As an import or a stylesheet names one that lies near it. */
const PICTURE = /['"(](\.{1,2}\/[^'"()?#]+\.(?:png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm))\b/gi;

/** What no version has had whole. A look costs many requests. */
const lost = new Set<string>();

/** The files of which only a remainder is here. */
export const damagedFiles = ({ found }: UnitState): string[] =>
  [...found].flatMap(([key, { isDamaged }]) => (isDamaged ? [key] : []));

/** The files that a unit's texts name and that aren't here, unless somebody has deleted them who sends pictures. */
export function missingPictures({ found, head }: UnitState, contents: Readonly<Record<string, Content>>): string[] {
  if (Object.keys(head?.manifest ?? {}).some((key) => found.get(key)?.isText === false)) return [];
  const named = Object.entries(contents).flatMap(([key, text]) =>
    typeof text === 'string'
      ? [...text.matchAll(PICTURE)].map(([, path = '']) => posix.join(posix.dirname(key), path))
      : [],
  );
  return [...new Set(named)].filter((key) => !key.startsWith('../') && !found.has(key));
}

/** Of these files, what the newest version holds that has them whole. */
export async function findWhole(
  { name, head, base, found }: UnitState,
  files: readonly string[],
  { detail, version, download }: ComponentTransport,
): Promise<Record<string, Content>> {
  const placeOf = (key: string) => JSON.stringify([name, head, key, found.get(key)?.sha]);
  const wanted = new Set(files.filter((key) => !lost.has(placeOf(key))));
  const whole: Record<string, Content> = {};
  for await (const manifest of manifests()) {
    for (const key of wanted) {
      const sha = manifest[key];
      const here = found.get(key);
      if (sha === undefined || holds(here, sha)) continue;
      const content = await download(sha);
      if (typeof content === 'string' || isRemainder(content)) continue;
      if (here && !isSentAs(readingOfContent(content), here.sha)) continue;
      whole[key] = content;
      wanted.delete(key);
    }
    if (wanted.size === 0) break;
  }
  for (const key of wanted) lost.add(placeOf(key));
  return whole;

  async function* manifests() {
    if (wanted.size === 0 || !head) return;
    yield head.manifest;
    if (base) yield base.files;
    const { history } = await detail(name);
    for (const older of history.toSorted((one, other) => other.version - one.version)) {
      if (older.version !== head.version) yield (await version(name, older.version)).manifest;
    }
  }
}
