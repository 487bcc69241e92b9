/** Puts what a release holds in the place of what a project holds by now: in a checkout, or in a build's own copy. */
import type { ReleasedUnits, ReleaseManifest } from '../../common/releases/releases.ts';
import { type Manifest, UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import { DELETED_GROUP_TOKEN } from '../../common/sync/token-operations.ts';
import { componentLocation, isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import { DEFAULT_FILE_PATTERN, type TokenLayout, titleCase } from '../../common/tokens/token-layout.ts';
import { deleteByDotPath, flattenTokens, setByDotPath, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { fieldsOf, isSameValue, ownMember } from '../../common/values/records.ts';
import { fetchComponentFiles } from '../cloud/components.ts';
import { type Content, isBlobSha } from '../files/content.ts';
import { rm } from '../files/held-files.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import type { PlatformContext } from '../layout/platform-context.ts';
import { overlayLayers, parseSyncLayerId, syncDocumentPath } from '../layout/sync-documents.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { brandDirPath, findLayer } from '../layout/token-paths.ts';
import { overwriteUnits } from '../library/library.ts';
import { readTokenDocumentLeniently } from '../tokens/read-document.ts';
import { writeDocument } from '../tokens/write-document.ts';

/** Answers a content of the cloud. */
export type Download = (sha: string) => Promise<Content>;

/** Where the document of a layer lies, as the release names it. */
export interface ReleasedDocument {
  brand: string;
  layer: string;
  path: string;
}

const DOWNLOADS_AT_ONCE = 6;

/** Units and tokens that the release doesn't hold stay as they are. */
export async function applyReleaseOverlay(
  projectRoot: string,
  platform: PlatformContext,
  manifest: ReleaseManifest,
  version: string,
  download: Download,
): Promise<void> {
  await writeReleasedUnits(projectRoot, platform, renderingForPlatform(manifest, platform.id, version), download);
  await writeReleasedTokens(resolveTokenLayout(projectRoot), manifest.tokens);
}

/** The units that a build of one platform's library takes. Another platform's files don't compile there. */
export function renderingForPlatform(manifest: ReleaseManifest, platform: string, version: string): ReleasedUnits {
  const { renderings, components } = manifest;
  if (!renderings) return components;
  const own = ownMember(renderings, platform);
  if (own) return own;
  const named = Object.keys(renderings).filter((key) => key !== UNQUALIFIED_PLATFORM);
  if (named.length === 0) return renderings[UNQUALIFIED_PLATFORM] ?? {};
  throw new Error(
    `Release ${version} has no ${platform} rendering; it was cut with ${named.join(', ')}. Sync the ${platform} library to the cloud and cut a new release to distribute it.`,
  );
}

/** Makes each component and recipe the mirror of its released version, but for files that no version can hold. */
export async function writeReleasedUnits(
  projectRoot: string,
  platform: PlatformContext,
  units: ReleasedUnits,
  download: Download,
): Promise<void> {
  const released = Object.entries(units)
    .filter(([name]) => !isInfrastructureSyncName(name))
    .map(([name, pinned]) => ({ name, manifest: fieldsOf(fieldsOf(pinned).manifest) }));
  for (const { name, manifest } of released) {
    const { dirName, isRecipe } = componentLocation(name);
    const base = isRecipe ? platform.recipesDir : platform.componentsDir;
    if ([null, resolveAndValidatePath('', base)].includes(resolveAndValidatePath(dirName, base))) {
      throw new Error(`Refusing component name outside its directory: ${name}`);
    }
    const broken = Object.keys(manifest).find((key) => !isBlobSha(manifest[key]));
    if (broken !== undefined) throw new Error(`Refusing component file without a valid digest: ${name}/${broken}`);
  }
  const versions = await inParallel(DOWNLOADS_AT_ONCE, released, async ({ name, manifest }) => ({
    name,
    files: await fetchComponentFiles(manifest as Manifest, { download }),
  }));
  await overwriteUnits(projectRoot, platform.id, versions);
}

/** Answers the documents of the release, those that it shares with another one included. */
export async function writeReleasedTokens(
  declared: TokenLayout,
  tokens: ReleaseManifest['tokens'],
): Promise<ReleasedDocument[]> {
  const layout = layoutOfRelease(declared, tokens);
  const documents: ReleasedDocument[] = [];
  for (const [brand, layers] of Object.entries(tokens)) {
    for (const [id, released] of Object.entries({ ...withoutOverlays(layout, layers), ...fieldsOf(layers) })) {
      const path = placeOf(layout, brand, id);
      // A mode that the project has given up by now.
      if (path === null) continue;
      const isReleased = Object.hasOwn(layers, id);
      const { layer, mode } = parseSyncLayerId(id);
      // Releases from before a layer was shared hold a copy of it for each brand.
      const owner = findLayer(layout, layer)?.shared && mode === null ? layout.defaultBrand : brand;
      if (owner === brand || !ownMember(tokens[owner], id)) {
        const stored = await readTokenDocumentLeniently(path);
        if (stored === null) await rm(path, { force: true });
        if (stored === null && !isReleased) continue;
        const next = () => withTokens(stored ?? {}, fieldsOf(released));
        await writeDocument(layout, owner, { layer, ...(mode !== null && { mode }) }, next, { isMadeHere: false });
      }
      if (isReleased) documents.push({ brand, layer: id, path });
    }
  }
  return documents;
}

/** The project's layout, with the layers that it has given up since the release: components still refer to their tokens. */
export function layoutOfRelease(layout: TokenLayout, tokens: ReleaseManifest['tokens']): TokenLayout {
  const ids = Object.values(tokens).flatMap((layers) => Object.keys(fieldsOf(layers)));
  const missing = [...new Set(ids)].filter((id) => parseSyncLayerId(id).mode === null && !findLayer(layout, id));
  const added = missing.map((id) => {
    return { id, label: titleCase(id), file: DEFAULT_FILE_PATTERN, shared: false, shareKeys: false };
  });
  return { ...layout, layers: [...layout.layers, ...added] };
}

/** A mode had no values of its own yet where a release has a layer and not its overlay. */
function withoutOverlays(layout: TokenLayout, layers: Record<string, unknown>): Record<string, unknown> {
  const later = overlayLayers(layout).filter(
    ({ id, layer }) => Object.hasOwn(layers, layer) && !Object.hasOwn(layers, id),
  );
  return Object.fromEntries(later.map(({ id }) => [id, {}]));
}

function placeOf(layout: TokenLayout, brand: string, id: string): string | null {
  const refusal = new Error(`Refusing token layer outside the tokens directory: ${brand}/${id}`);
  try {
    // The project may declare documents anywhere, a release only names them.
    if (resolveAndValidatePath(id, brandDirPath(layout, brand)) === null) throw refusal;
    return syncDocumentPath(layout, brand, id);
  } catch (cause) {
    throw new Error(refusal.message, { cause });
  }
}

/** With what the document says of its groups, such as the type that all tokens of one have. */
function withTokens(stored: TokenDocument, released: Record<string, unknown>): TokenDocument {
  const document = structuredClone(stored);
  const isGone = (path: string) => isSameValue(ownMember(released, path) ?? DELETED_GROUP_TOKEN, DELETED_GROUP_TOKEN);
  for (const { path } of flattenTokens(stored)) if (isGone(path)) deleteByDotPath(document, path);
  for (const [path, token] of Object.entries(released)) if (!isGone(path)) setByDotPath(document, path, token);
  return document;
}
