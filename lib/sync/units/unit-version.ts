/** A unit's files as the version that is sent of them. */
import type { Manifest, PushOutcome } from '../../../common/sync/components.ts';
import { SPEC_PREFIX } from '../../../common/sync/unit-names.ts';
import { formatYamlProblems, validateYaml } from '../../../common/text/yaml-validation.ts';
import type { ComponentTransport, VersionPush } from '../../cloud/components.ts';
import { blobSha, type Content } from '../../files/content.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { isSpecOpen, type UnitState } from './unit-decision.ts';

export interface OutgoingVersion {
  manifest: Manifest;
  specSha: string | null;
  yaml: string | null;
  /** By their SHAs, each once. */
  contents: Map<string, Buffer>;
}

/** `stays` are files that the version carries on though their contents aren't here. */
export function toVersion(
  files: Readonly<Record<string, Content>>,
  yaml: string | null,
  stays: Manifest = {},
): OutgoingVersion {
  const contents = new Map<string, Buffer>();
  const keep = (content: Content) => {
    const sha = blobSha(content);
    contents.set(sha, typeof content === 'string' ? Buffer.from(content) : content);
    return sha;
  };
  const own = Object.entries(files).map(([key, content]) => [key, keep(content)] as const);
  const manifest = { ...Object.fromEntries(own), ...stays };
  return { manifest, specSha: yaml === null ? null : keep(yaml), yaml, contents };
}

/** Uploads what the cloud lacks, and then names it all. */
export async function sendVersion(
  transport: ComponentTransport,
  name: string,
  { manifest, specSha, contents }: OutgoingVersion,
  push: Pick<VersionPush, 'parentVersion' | 'summary' | 'lineageParent'>,
): Promise<PushOutcome> {
  const blobs = [...contents].map(([sha, bytes]) => ({ sha, size: bytes.length }));
  for (const sha of new Set(Object.values(manifest))) {
    if (!contents.has(sha)) blobs.push({ sha, size: Buffer.from(await transport.download(sha)).length });
  }
  for (const { sha, url } of await transport.prepare(blobs)) {
    const bytes = contents.get(sha);
    if (bytes) await transport.upload(url, bytes);
  }
  return transport.pushVersion(name, { ...push, specSha, manifest, blobs });
}

/** Why a spec can't be sent or taken over; null for a sound one. */
export function specProblem(name: string, yaml: string): string | null {
  const problems = validateYaml(yaml, { requireMapping: true });
  return problems.length > 0 ? formatYamlProblems(`The spec for ${name}`, problems) : null;
}

/** What is wrong with the spec that goes along with a version, or is one. */
export function unsoundSpec(
  name: string,
  yaml: string | null,
  files: Readonly<Record<string, Content>>,
): string | null {
  if (!name.startsWith(SPEC_PREFIX)) return yaml === null ? null : specProblem(name, yaml);
  return specProblem(name.slice(SPEC_PREFIX.length), Object.values(files).join(''));
}

export function requireSpec(name: string, yaml: string): void {
  const problem = specProblem(name, yaml);
  if (problem !== null) throw new LeftOutError(problem);
}

/** The spec that goes with a version. One that isn't settled yet stays as the cloud has it. */
export async function specToSend(
  unit: UnitState,
  { library, transport }: Pick<PlatformCopy, 'library' | 'transport'>,
): Promise<string | null> {
  if (!isSpecOpen(unit)) return library.specs.read(unit.name);
  const specSha = unit.head?.specSha ?? null;
  return specSha && String(await transport.download(specSha));
}
