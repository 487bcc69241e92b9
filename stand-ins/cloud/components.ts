/*
 * Serves the versions of a branch's units: their heads, their history, and new versions on top.
 * Nothing stored is rewritten; restoring an old version adds a copy of it as the newest. Both
 * writing routes ask whether the branch takes changes, then compare the head with the version that
 * the sender believes to be the newest, and only then call `addVersion`. The sender of an outdated
 * version gets the head in return, to work on from there.
 */
import { listOf, mapOf, nullable, number, optional, text } from '../../common/contract/shapes.ts';
import type { Answer } from '../stand-in-server.ts';
import { blob, type SentBlob, sha } from './blobs.ts';
import { addVersion, type CloudUnit, type UnitVersion, unitOf } from './cloud-project.ts';
import { type CloudRequest, type CloudServer, exactly, pushRefusal, refusal } from './cloud-server.ts';
import { renderingOf } from './platforms.ts';

interface SentVersion {
  parent_version: number;
  spec_sha: string | null;
  manifest: Record<string, string>;
  blobs: SentBlob[];
  summary?: string | undefined;
  /**
   * Counted on the base branch, not on this one: the version there that the sender has merged in.
   */
  lineage_parent?: number | undefined;
}

/** Units in whole versions. One on top of another than the head is answered with the head. */
export function serveComponents(cloud: CloudServer): void {
  const takes = { query: ['platform'] };
  const dated = () => new Date(cloud.now()).toISOString();

  cloud.onBranch(
    'GET /components',
    (request) => {
      const { project, branch } = request;
      const units = [...(branch.units.get(platformOf(request)) ?? [])];
      return {
        body: {
          project_id: project.id,
          multi_platform: project.defaultPlatform !== null,
          components: units.flatMap(([name, { head }]) => {
            // A retired unit keeps its versions but has no head, and isn't listed.
            if (!head) return [];
            const { version, manifest, specSha, summary } = head;
            return [{ name, version, manifest, spec_sha: specSha, summary }];
          }),
        },
      };
    },
    takes,
  );

  // The versions are stored oldest first. `toReversed` makes a copy, so the newest comes first
  // here and the store keeps its order.
  cloud.onBranch(
    'GET /components/:name',
    (request) =>
      withUnit(request, (head, { versions }) => ({
        body: {
          name: request.names[0],
          version: head.version,
          manifest: head.manifest,
          spec_sha: head.specSha,
          history: versions.toReversed().map(historyEntry),
        },
      })),
    takes,
  );

  cloud.onBranch(
    'GET /components/:name/versions/:version',
    (request) =>
      withVersion(request, (version, head) => ({
        body: {
          name: request.names[0],
          ...historyEntry(version),
          manifest: version.manifest,
          head_version: head.version,
        },
      })),
    takes,
  );

  cloud.onBranch(
    'POST /components/:name/versions/:version/revert',
    (request) => {
      const { expected_head } = exactly<{ expected_head: number }>(request.body, { expected_head: number });
      return withVersion(request, ({ manifest, specSha, version }, head) => {
        const refused = pushRefusal(request.branch);
        if (refused) return refused;
        if (head.version !== expected_head) return stale(head);
        const { branch, author, names } = request;
        const content = { manifest, specSha, summary: `Restored v${version}`, author, createdAt: dated() };
        // Restoring v2 on top of head v5 gives v6 with v2's manifest and spec, and v5 as its
        // parent.
        const added = addVersion(branch, platformOf(request), names[0] ?? '', content);
        return { status: 201, body: { version: added.version, reverted_from: version } };
      });
    },
    takes,
  );

  cloud.onBranch(
    'POST /components/:name/versions',
    (request) => {
      const { project, branch, author, body } = request;
      const sent = exactly<SentVersion>(body, {
        parent_version: number,
        spec_sha: nullable(sha),
        manifest: mapOf(sha),
        blobs: listOf(blob),
        summary: optional(text),
        lineage_parent: optional(number),
      });
      const refused = pushRefusal(branch);
      if (refused) return refused;
      const { manifest, spec_sha: specSha, summary = null, lineage_parent: lineage } = sent;
      // Runs before the comparison with the head, so a push that lacks contents gets 422 even when
      // it is outdated as well.
      checkBlobs(sent, (name) => project.blobs.get(name)?.length);
      const [name = ''] = request.names;
      const platform = platformOf(request);
      const head = unitOf(branch, platform, name)?.head;
      // Where nothing is, nothing can be stale: after its platform was retired a unit begins anew.
      if (head && head.version !== sent.parent_version) return stale(head);
      // A branch without a base has no origins, so any `lineage_parent` fails there.
      const base = project.branches.get(branch.base ?? '');
      const origins = (base && unitOf(base, platform, name)?.versions) ?? [];
      const mergedFrom = origins.find(({ version }) => version === lineage);
      if (lineage !== undefined && !mergedFrom) throw new Error(`${branch.base} has no version ${lineage} of ${name}.`);
      // `mergedFrom` becomes a second parent. On head v4 with lineage 6, the new v5 has v4 and the
      // base's v6 as parents. `isMadeFrom` then finds the base's v6 behind it, which a later merge
      // needs.
      const content = { manifest, specSha, summary, author, createdAt: dated(), mergedFrom };
      const { version, bump } = addVersion(branch, platform, name, content);
      return { status: 201, body: { version, bump } };
    },
    takes,
  );
}

const platformOf = ({ project, query }: CloudRequest) => renderingOf(project, query.platform);

function withUnit(request: CloudRequest, answer: (head: UnitVersion, unit: CloudUnit) => Answer): Answer {
  // Unknown and retired units look the same to the sender: both give 404.
  const unit = unitOf(request.branch, platformOf(request), request.names[0] ?? '');
  return unit?.head ? answer(unit.head, unit) : refusal(404, 'component_not_found', 'There is no such component.');
}

function withVersion(request: CloudRequest, answer: (version: UnitVersion, head: UnitVersion) => Answer): Answer {
  return withUnit(request, (head, { versions }) => {
    const version = versions.find((candidate) => String(candidate.version) === request.names[1]);
    return version ? answer(version, head) : refusal(404, 'version_not_found', 'There is no such version.');
  });
}

function historyEntry({ version, parents, summary, specSha, bump, author, createdAt }: UnitVersion) {
  // A parent from another branch is listed after the head before, so the first one is taken. A
  // version made from nothing gives 0.
  const parent_version = parents[0]?.version ?? 0;
  return { version, parent_version, summary, spec_sha: specSha, bump, author, created_at: createdAt };
}

function stale({ version, manifest, specSha }: UnitVersion): Answer {
  return {
    status: 409,
    body: {
      error: 'stale_parent',
      message: `The cloud is at v${version} by now.`,
      current_version: version,
      current_manifest: manifest,
      current_spec_sha: specSha,
    },
  };
}

/** A version names each of its contents once, its spec's as well, and has sent them all before. */
function checkBlobs({ manifest, spec_sha, blobs }: SentVersion, storedSize: (sha: string) => number | undefined): void {
  const named = blobs.map((sent) => sent.sha).toSorted();
  // A digest counts once however many files share it. With two files of content x and a spec y,
  // `blobs` has to hold x and y in any order, and x, x, y is refused.
  const needed = [...new Set([...Object.values(manifest), ...(spec_sha === null ? [] : [spec_sha])])].toSorted();
  if (named.join() !== needed.join()) throw new Error('"blobs" has to name the content of the version, each once.');
  // A content that isn't stored has the size undefined, which no sent size equals, so one
  // comparison finds both cases.
  const missing = blobs.find((sent) => storedSize(sent.sha) !== sent.size);
  if (missing) throw new Error(`The content ${missing.sha} was not uploaded, or has another size.`);
}
