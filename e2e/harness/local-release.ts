import { join } from 'node:path';
import type { DistributionResult, DistributionTarget, ReleasedUnits } from '../../common/releases/releases.ts';
import { SOURCES_UNIT } from '../../common/sync/unit-names.ts';
import { blobSha } from '../../lib/files/content.ts';
import { runDistributionBuild } from '../../lib/releases/distribution-build.ts';
import { distributionSteps } from '../../lib/releases/distribution-steps.ts';
import { Project } from './project.ts';

/** Builds the package of a release that holds a library's components as they lie there, without any cloud. */
export async function buildLocalRelease(
  projectRoot: string,
  platform: string,
  packageName: string,
): Promise<{ result: DistributionResult; tarball: Uint8Array | undefined }> {
  const texts = new Map<string, string>();
  const components: ReleasedUnits = { [SOURCES_UNIT]: { manifest: {} } };
  const library = new Project(join(projectRoot, 'platforms', platform, 'ds-lib'));
  for (const path of await library.files('src')) {
    const [folder, name = '', ...deeper] = path.split('/');
    // Vite's own demo lies beside the components.
    if (folder === 'components' && deeper.length === 0) continue;
    // `components/Button/icons/add.ts` becomes the key `icons/add.ts` of the unit `Button`, while
    // `tokens/variables.css` becomes `src/tokens/variables.css` in the sources unit.
    const [unit, key] = folder === 'components' ? [name, deeper.join('/')] : [SOURCES_UNIT, `src/${path}`];
    const text = await library.text(`src/${path}`);
    const sha = blobSha(text);
    // Files with the same text share one entry, which does no harm because the manifests refer to
    // texts by hash alone.
    texts.set(sha, text);
    components[unit] ??= { manifest: {} };
    components[unit].manifest[key] = sha;
  }
  // Stays undefined if the build ends without an upload.
  let tarball: Uint8Array | undefined;
  const io = {
    start: async () => 1,
    releaseManifest: async () => ({ tokens: {}, components, blobs: [], cursor: 0 }),
    download: async (sha: string) => texts.get(sha) ?? '',
    // The package itself comes first.
    prepareUploads: async ([first]: readonly { sha: string }[]) => (first ? [{ sha: first.sha, url: '' }] : []),
    upload: async (_: string, bytes: Uint8Array) => {
      tarball = bytes;
    },
    complete: async () => {},
    fail: async () => {},
  };
  const target: DistributionTarget = { id: 1, kind: 'npm', packageName, registryUrl: null, platform };
  const result = await runDistributionBuild(await distributionSteps(projectRoot, io, '1.0.0', target));
  return { result, tarball };
}
