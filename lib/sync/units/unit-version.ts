/** A unit's texts as the version that is sent of them. */
import type { Manifest, PushOutcome } from '../../../common/sync/components.ts';
import { formatYamlProblems, validateYaml } from '../../../common/text/yaml-validation.ts';
import { blobSha } from '../../cloud/blobs.ts';
import type { ComponentTransport, VersionPush } from '../../cloud/components.ts';
import { LeftOutError } from './unit-place.ts';

export interface OutgoingVersion {
  manifest: Manifest;
  specSha: string | null;
  yaml: string | null;
  /** By their SHAs, each once. */
  contents: Map<string, Buffer>;
}

export function toVersion(texts: Readonly<Record<string, string>>, yaml: string | null): OutgoingVersion {
  const contents = new Map<string, Buffer>();
  const keep = (text: string) => {
    const sha = blobSha(text);
    contents.set(sha, Buffer.from(text));
    return sha;
  };
  const manifest = Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, keep(text)]));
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

export function requireSpec(name: string, yaml: string): void {
  const problem = specProblem(name, yaml);
  if (problem !== null) throw new LeftOutError(problem);
}
