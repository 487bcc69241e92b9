/**
 * The cloud builds packages in the brand that the project's published files name. Every designer looks at another one, so
 * only whoever releases says which it is.
 */
import type { SnapshotEntry, SnapshotManifest } from '../../common/sync/snapshots.ts';
import { fieldsOf, isSameValue, ownMember } from '../../common/values/records.ts';
import { prepareBlobs, uploadBlob } from '../cloud/blobs.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { downloadSnapshotBlob, publishProjectSnapshot } from '../cloud/snapshots.ts';
import { blobSha } from '../files/content.ts';
import { formatJson, parseJson, readJsonLeniently } from '../files/json-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { readBrandsManifest, requireBrand } from '../layout/brands-manifest.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import type { Copy } from './copy.ts';
import { fetchPublishedList } from './snapshot/published-list.ts';
import { isExcluded } from './snapshot/snapshot-rules.ts';

const MAX_ATTEMPTS = 4;

/** Packages in this brand are only built here. */
export class UnsharedBrandError extends Error {}

/** Has the cloud build in this brand from now on. Fails where it would build in another one. */
export async function releaseBrand(projectRoot: string, config: TransportConfig, brand: string): Promise<void> {
  const layout = resolveTokenLayout(projectRoot);
  const own = await readBrandsManifest(layout);
  requireBrand(own, brand);
  const path = portableRelative(projectRoot, layout.brandsManifestPath);
  if (path.split('/').some((folder) => isExcluded(folder, true))) {
    const { preferredBrand } = layout;
    if (brand === preferredBrand) return;
    throw new UnsharedBrandError(
      `The cloud builds this project in the brand “${preferredBrand}”, since the choice of another one stays on this computer. Build “${brand}” on this machine.`,
    );
  }
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt += 1) {
    const list = await fetchPublishedList(config);
    // Without published files there is nothing to build from, which the cloud says itself.
    if (!list) return;
    const listed = ownMember(list, path);
    const { active, brands, ...others } = fieldsOf(listed ? await readListed(config, listed) : own);
    // Another copy may have published its list at the same moment, so it is looked at once more.
    if (listed && active === brand) return;
    const known = Array.isArray(brands) ? brands : own.brands;
    const all = known.includes(brand) ? known : [...known, brand];
    const entry = await send(config, { ...others, active: brand, brands: all });
    await publishProjectSnapshot(config, { ...list, [path]: entry });
  }
  throw new Error(`The cloud hasn't taken the brand “${brand}”: somebody else is publishing the project. Try again.`);
}

/**
 * The files of a folder as they are published: with the brand that was released last, whichever one is open there.
 * `before` is what the folder has published last.
 */
export async function withReleasedBrand(
  { projectRoot, config }: Pick<Copy, 'projectRoot' | 'config'>,
  { files, before, list }: Record<'files' | 'before' | 'list', SnapshotManifest>,
): Promise<SnapshotManifest> {
  const { brandsManifestPath } = resolveTokenLayout(projectRoot);
  const path = portableRelative(projectRoot, brandsManifestPath);
  const [here, listed] = [ownMember(files, path), ownMember(list, path)];
  if (!here || !listed || here.sha === listed.sha) return files;
  const { active } = fieldsOf(await readListed(config, listed));
  const own = await readJsonLeniently(brandsManifestPath);
  if (active === undefined || own === undefined) return files;
  const known = ownMember(before, path);
  const inReleased = (manifest: unknown) => ({ ...fieldsOf(manifest), active });
  const isAsBefore = known && isSameValue(inReleased(await readListed(config, known)), inReleased(own));
  return { ...files, [path]: isAsBefore ? listed : await send(config, inReleased(own)) };
}

/** Undefined for what holds no JSON. */
async function readListed(config: TransportConfig, { sha }: SnapshotEntry): Promise<unknown> {
  const text = String(await downloadSnapshotBlob(config, sha));
  try {
    return parseJson(text);
  } catch {
    return undefined;
  }
}

async function send(config: TransportConfig, manifest: object): Promise<SnapshotEntry> {
  const bytes = Buffer.from(formatJson(manifest));
  const blob = { sha: blobSha(bytes), size: bytes.length };
  for (const { url } of await prepareBlobs(config, [blob])) await uploadBlob(config, url, bytes);
  return { ...blob, executable: false };
}
