/**
 * Text studios leave pictures out of the versions of what lies beside the components. Such a version means none to go:
 * whoever had them has them still, and others take those of the published list.
 */
import { DEFAULT_BRANCH } from '../../../common/sync/branches.ts';
import type { Manifest } from '../../../common/sync/components.ts';
import type { SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { isMissing } from '../../account/control-plane.ts';
import type { ComponentTransport } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { MAX_FILE_BYTES, type Reading } from '../../library/unit-content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import { fetchPublishedList } from '../snapshot/published-list.ts';
import type { ComponentBase } from '../state/sync-file.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { Head, UnitState } from './unit-decision.ts';

const PICTURE = /\.(?:png|jpe?g|gif|webp|avif|ico|bmp|woff2?|ttf|otf|eot|mp[34]|webm|pdf)$/i;

const isPicture = (key: string): boolean => PICTURE.test(key);

const isTextsOnly = ({ manifest }: Pick<Head, 'manifest'>) => !Object.keys(manifest).some(isPicture);

/** What a copy has to hold beside a version of texts alone that comes in place of another branch's. */
export async function fetchPicturesBeside(
  copy: PlatformCopy,
  name: string,
  head: Head,
  base: ComponentBase | undefined,
): Promise<Record<string, Content>> {
  if (!copy.library.files.isLoose(name) || !isTextsOnly(head)) return {};
  const left = base && Object.entries(base.here ?? base.files).filter(([key]) => isPicture(key));
  return fetchThere(left ? Object.fromEntries(left) : await publishedPictures(copy, name, head), copy.transport);
}

/** The units that have been asked about since the start. Whatever is published later is asked for then. */
const askedAbout = new Set<string>();

/** The pictures that were published from a unit's place, and that this copy has never had. */
export async function fetchNeverHad(
  copy: PlatformCopy,
  { name, head, base, found }: UnitState,
  { isNew }: { isNew: boolean },
): Promise<Record<string, Content>> {
  const place = JSON.stringify([copy.index.filePath, copy.config.branch, copy.platform, name]);
  if (!head || !base || !isTextsOnly(head) || (askedAbout.has(place) && !isNew)) return {};
  if (!copy.library.files.isLoose(name)) {
    // For that a folder has to be read.
    askedAbout.add(place);
    return {};
  }
  const known = [...Object.keys({ ...base.files, ...base.here }), ...(base.gone ?? [])];
  const published = Object.entries(await publishedPictures(copy, name, head));
  const lacking = published.filter(([key]) => !found.has(key) && !known.includes(key));
  const pictures = await fetchThere(Object.fromEntries(lacking), copy.transport);
  askedAbout.add(place);
  return pictures;
}

/** What was agreed on before tells which pictures were deleted here since: a version of texts alone can't say so. */
export function withGone(base: ComponentBase, before: ComponentBase | undefined, found: Reading): ComponentBase {
  const had = new Set([...(before?.gone ?? []), ...Object.keys(before?.here ?? before?.files ?? {}).filter(isPicture)]);
  const gone = [...had].filter((key) => !found.has(key) && !Object.hasOwn(base.files, key));
  return gone.length > 0 ? { ...base, gone } : base;
}

/** By what is one undertaking's alone. */
const lists = new WeakMap<object, Promise<SnapshotManifest | null>>();

/** Only the shared copy is ever published. */
async function publishedPictures(
  { projectRoot, config, replaced, library: { files } }: PlatformCopy,
  name: string,
  { manifest }: Head,
): Promise<Manifest> {
  const [key] = Object.keys(manifest);
  if (config.branch !== DEFAULT_BRANCH || key === undefined) return {};
  const path = pathIn(files, name, key);
  if (path === null) return {};
  const folder = portableRelative(projectRoot, path).slice(0, -key.length);
  const asked = lists.get(replaced) ?? fetchPublishedList(config);
  lists.set(replaced, asked);
  const published = Object.entries((await asked) ?? {}).flatMap(([file, { sha, size }]) => {
    const isMeant = isPicture(file) && size <= MAX_FILE_BYTES && file.startsWith(folder);
    const own = file.slice(folder.length);
    return isMeant && pathIn(files, name, own) !== null ? [[own, sha] as const] : [];
  });
  return Object.fromEntries(published);
}

/** Null for what is no file of the unit. */
function pathIn(files: UnitFiles, name: string, key: string): string | null {
  try {
    return files.pathOf(name, key);
  } catch (error) {
    if (error instanceof LeftOutError) return null;
    throw error;
  }
}

/** Without those that the cloud has no more. */
async function fetchThere(
  pictures: Manifest,
  { download }: Pick<ComponentTransport, 'download'>,
): Promise<Record<string, Content>> {
  const contents: Record<string, Content> = {};
  for (const [key, sha] of Object.entries(pictures)) {
    try {
      contents[key] = await download(sha);
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
  }
  return contents;
}
