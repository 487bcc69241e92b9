/** The real steps of a package's build. The project is only read: all is done in a copy that goes when the build ends. */

import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import type { DistributionTarget, ReleaseManifest } from '../../common/releases/releases.ts';
import type { BlobRef, BlobUpload } from '../cloud/blobs.ts';
import { blobSha } from '../files/content.ts';
import { passOver } from '../files/expected-failure.ts';
import { filesBelow } from '../files/folders.ts';
import { rm } from '../files/held-files.ts';
import { portableRelative } from '../files/portable-path.ts';
import { readBrandsManifest, requireBrand } from '../layout/brands-manifest.ts';
import { declaredLibraryRoot } from '../layout/library-root.ts';
import { getActivePlatformContext, getPlatformContext, type PlatformContext } from '../layout/platform-context.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { packagingProfileFor } from '../platforms/packaging-profile.ts';
import { buildPackage } from './distribution/build-package.ts';
import { releasedFiles } from './distribution/package-entry.ts';
import { copyProject } from './distribution/project-copy.ts';
import type { DistributionId, DistributionSteps } from './distribution-build.ts';
import {
  type Download,
  layoutOfRelease,
  type ReleasedDocument,
  renderingForPlatform,
  writeReleasedTokens,
  writeReleasedUnits,
} from './release-overlay.ts';

/** What a build needs of the server. */
export interface DistributionIo {
  /** Opens a build of the platform's library. */
  start(platform: string): Promise<DistributionId>;
  releaseManifest(): Promise<ReleaseManifest>;
  download: Download;
  /** Answers an address for each content that the server lacks. */
  prepareUploads(blobs: readonly BlobRef[]): Promise<BlobUpload[]>;
  upload(address: string, bytes: Uint8Array): Promise<void>;
  complete(
    id: DistributionId,
    result: {
      artifactBlobs: Record<string, string>;
      publishedVersion: string;
      publishedPackage: string | null;
      /** What the package's users would miss. */
      remark?: string | undefined;
    },
  ): Promise<unknown>;
  fail(id: DistributionId, log: string): Promise<unknown>;
}

/** Fails before the server hears of anything when the library can't be packaged. */
export async function distributionSteps(
  projectRoot: string,
  io: DistributionIo,
  version: string,
  target: DistributionTarget,
  chosenBrand?: string,
): Promise<DistributionSteps> {
  const platform = await distributionPlatform(projectRoot, target);
  const profile = packagingProfileFor(platform.id, platform.conventions);
  const tokenLayout = resolveTokenLayout(projectRoot);
  const allBrands = await readBrandsManifest(tokenLayout);
  // Only a missing choice falls back to the active brand. An empty string counts as a choice and
  // goes to `requireBrand` like any other name.
  const brand = chosenBrand ?? allBrands.active;
  requireBrand(allBrands, brand);
  const hasOtherBrands = allBrands.brands.length > 1;

  // One controller for the whole build. Aborting it rejects `ended`, and so whatever waits in
  // `asked`, and also reaches the commands in `buildPackage` through `signal`.
  const cancelled = new AbortController();
  const { signal } = cancelled;
  // Never resolves, so in a race it can only lose to the answer or end the wait with the reason
  // given to `abort`.
  const ended = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  // Without this handler, a cancel while nothing is being raced would be an unhandled rejection,
  // which ends a Node process by default. The races still see the rejection.
  ended.catch(() => {});
  /** What the server has still to answer holds up nobody who ends the build. */
  const asked = <Answer>(answer: Promise<Answer>): Promise<Answer> => Promise.race([answer, ended]);
  const download: Download = (sha) => asked(io.download(sha));
  // Uploads by content: the digests of all artifacts are offered first, and only what the server
  // answers with an address is sent. Two files with the same bytes are offered once but keep both
  // names: `a.css` and `b.css` with one digest make one blob and two entries in the answer.
  const upload = async (artifacts: readonly Artifact[]) => {
    const named = artifacts.map(({ name, bytes }) => ({ name, bytes, sha: blobSha(bytes) }));
    const contents = new Map(named.map(({ sha, bytes }) => [sha, bytes]));
    const blobs = [...contents].map(([sha, bytes]) => ({ sha, size: bytes.length }));
    for (const { sha, url } of await asked(io.prepareUploads(blobs))) {
      // An address for a digest that wasn't offered is passed over. The uploads go one after
      // another, so after a cancel no further one is begun.
      const bytes = contents.get(sha);
      if (bytes) await asked(io.upload(url, bytes));
    }
    // Holds every artifact, also those whose content the server had already.
    return Object.fromEntries(named.map(({ name, sha }) => [name, sha]));
  };

  return {
    start: () => io.start(platform.id),
    // `mkdtemp` adds random characters to the prefix, so builds at the same time don't share a
    // folder and each can remove its own as a whole.
    prepareWorkspace: () => mkdtemp(join(tmpdir(), 'corvalen-dist-')),
    // Turns a copy of the project into the release: the released units and tokens are written over
    // what was copied, then the package is built and uploaded. After `copyProject`, folders to
    // write to must come from `copy`, since those of `platform` and `tokenLayout` are the
    // project's own.
    async make(workspace) {
      const manifest = await asked(io.releaseManifest());
      const units = renderingForPlatform(manifest, platform.id, version);
      const layout = layoutOfRelease(tokenLayout, manifest.tokens);
      // The brand to package needn't be among those of the released tokens, so it is added. It may
      // then be in the list twice.
      const brands = [...Object.keys(manifest.tokens), brand];
      const copy = await copyProject({ workspace, platform, layout, brands });
      await writeReleasedUnits(workspace, copy.platform, units, download);
      // Has to come before `buildPackage`: it also writes the released `index.ts` into the copy as
      // a module of its own, from which the package's entry is made.
      const released = await releasedFiles(copy.platform, units, download);
      const documents = await writeReleasedTokens(copy.layout, manifest.tokens);
      const built = await buildPackage({ ...copy, released, brand, hasOtherBrands, profile, version, target, signal });
      // After a cancel its reason is thrown, even if a package was made in the meantime or the
      // outcome has a log of its own.
      signal.throwIfAborted();
      // The log becomes the error's message, which `runDistributionBuild` shortens and gives both
      // to `fail` and to its result.
      if (!built.ok) throw new Error(built.log);
      const artifactBlobs = await upload(await collectArtifacts(copy.platform, built.tarball, documents));
      // `packageName` and `remark` come along from `built`, for `complete` to report.
      return { ...built, artifactBlobs };
    },
    complete: (id, { artifactBlobs, packageName, remark }) =>
      io.complete(id, { artifactBlobs, publishedVersion: version, publishedPackage: packageName, remark }),
    fail: (id, log) => io.fail(id, log),
    cleanup: (workspace) => rm(workspace, { recursive: true, force: true }),
    // The reason ends up as the log of the failed build, as the waiting step throws this error.
    cancel: (reason) => cancelled.abort(new Error(reason)),
  };
}

/** A library that the team has built itself. */
class OwnLibraryError extends Error {}

/** The target's platform, else the project's active one. Fails for a library that isn't as Corvalen sets them up. */
export async function distributionPlatform(
  projectRoot: string,
  { platform: id }: Pick<DistributionTarget, 'platform'>,
): Promise<PlatformContext> {
  const platform = await (id ? getPlatformContext(projectRoot, id) : getActivePlatformContext(projectRoot));
  const { dsLibDir, componentsDir, conventions, conventionsProblem } = platform;
  // Stands first because the checks below rely on `conventions`.
  if (conventionsProblem !== null) throw new Error(`${conventionsProblem} Correct it, then build the package again.`);
  // Throws, so the first reason that holds is the one told. Only these refusals count in
  // `packagingProblem`: for the plain errors, about faulty conventions or a library that isn't set
  // up, it answers null.
  const refuse = (place: string) => {
    throw new OwnLibraryError(
      `Distributions can't package the ${platform.id} library yet: ${place}, and distributions only build libraries Corvalen scaffolded. Publish it with its own release process for now.`,
    );
  };
  const declared = declaredLibraryRoot(conventions);
  if (declared !== null) refuse(`it lives at ${declared} and builds with its own toolchain`);
  if (isFlatComponentLayout(conventions)) refuse('its components have no folders of their own');
  // With the library in `lib` and the components in `components` the way is `../components`, which
  // is refused; `lib/src/components` gives `src/components`, which is fine.
  if (portableRelative(dsLibDir, componentsDir).startsWith('..')) refuse('its components lie outside of it');
  // Read only to see whether it is there. An empty file is still a Buffer, which is truthy, and
  // passes here.
  const manifest = await readFile(join(dsLibDir, 'package.json')).catch(passOver('ENOENT', 'ENOTDIR'));
  if (!manifest) {
    throw new Error(
      `This target publishes the ${platform.id} library, which is not set up in this project. Add the ${platform.id} platform and sync it before distributing.`,
    );
  }
  return platform;
}

/** Why nobody can make a package for the target, here or in the cloud. What only this copy lacks is no reason. */
export const packagingProblem = (
  projectRoot: string,
  target: Pick<DistributionTarget, 'platform'>,
): Promise<string | null> =>
  distributionPlatform(projectRoot, target).then(
    () => null,
    (error) => (error instanceof OwnLibraryError ? error.message : null),
  );

interface Artifact {
  name: string;
  bytes: Uint8Array;
}

/**
 * Only the tarball has to exist; a token file that isn't there is left out silently. The font
 * files depend on `fonts.css`: without that stylesheet they aren't collected either.
 */
async function collectArtifacts(
  { dsLibDir }: PlatformContext,
  tarball: string,
  documents: readonly ReleasedDocument[],
): Promise<Artifact[]> {
  const tokens = join(dsLibDir, 'src', 'tokens');
  // Answers a list of one or none, so that callers can spread it without asking whether the file
  // was there.
  const read = async (name: string, path: string): Promise<Artifact[]> => {
    const bytes = await readFile(path).catch(passOver('ENOENT'));
    return bytes ? [{ name, bytes }] : [];
  };
  const artifacts = [
    { name: tarball, bytes: await readFile(join(dsLibDir, tarball)) },
    ...(await read('tokens/variables.css', join(tokens, 'variables.css'))),
  ];
  for (const { brand, layer, path } of documents) {
    artifacts.push(...(await read(`tokens/${brand}/${layer}.tokens.json`, path)));
  }
  const stylesheet = await read('tokens/fonts.css', join(tokens, 'fonts.css'));
  if (stylesheet.length === 0) return artifacts;
  // A stylesheet may come without a `fonts` folder, for instance when it names no local files.
  const fonts = (await filesBelow(join(tokens, 'fonts')).catch(passOver('ENOENT'))) ?? [];
  // Names keep the way below the tokens folder: `fonts/a.woff2` in there becomes
  // `tokens/fonts/a.woff2`.
  const found = await Promise.all(fonts.map((path) => read(`tokens/${portableRelative(tokens, path)}`, path)));
  return [...artifacts, ...stylesheet, ...found.flat()];
}
