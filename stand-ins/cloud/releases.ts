/*
 * Freezes a branch's content as a release, compares releases, and tracks the distributions and
 * deployments made of them. `contentOf` turns a branch into plain content, which `manifestOf`
 * shapes for answers and `diffOf` compares, so a stored release and an unreleased branch go
 * through the same path. Releases are kept newest first, and finding the previous one depends on
 * that order. A distribution starts as `building` and is ended by either the complete or the fail
 * route.
 */
import { flag, listOf, mapOf, number, optional, text } from '../../common/contract/shapes.ts';
import { sha } from './blobs.ts';
import type { CloudBranch, CloudDeployment, CloudDistribution, CloudProject, CloudRelease } from './cloud-project.ts';
import { type CloudServer, exactly, refusal } from './cloud-server.ts';

/** Versions that never change, and the packages that studios build of them. */
export function serveReleases(cloud: CloudServer): void {
  const dated = () => new Date(cloud.now()).toISOString();
  const findRelease = ({ releases }: CloudProject, version = '') => {
    const release = releases.find((one) => one.version === version);
    if (!release) throw new Error(`There is no release ${version}.`);
    return release;
  };

  cloud.onProject('GET /releases', ({ project }) => ({
    body: { releases: project.releases.map((release) => listed(release)) },
  }));

  cloud.onProject('POST /releases', ({ project, branch, body, author }) => {
    const sent = exactly<{ version: string; name?: string | undefined; changelog?: string | undefined }>(body, {
      version: text,
      name: optional(text),
      changelog: optional(text),
    });
    const { version, name = null, changelog = null } = sent;
    if (!/^\d+\.\d+\.\d+/.test(version)) return refusal(422, 'invalid', `“${version}” is no version, such as 1.2.0.`);
    if (project.releases.some((release) => release.version === version)) {
      return refusal(409, 'version_taken', `Version ${version} exists already.`);
    }
    const about = { version, name, changelog, author, branch: branch.name, createdAt: dated() };
    // `contentOf` builds new maps and token layers, so heads and token operations that the branch
    // gains later don't reach the release.
    const release = { ...about, ...contentOf(branch) };
    // Newest goes first: the detail route takes the following entry as the previous release, and
    // the suggestion takes the first as the latest.
    project.releases.unshift(release);
    return { status: 201, body: { release: { ...listed(release), manifest: manifestOf(release) } } };
  });

  cloud.onProject('GET /releases/:version', ({ project, names: [version] }) => {
    const release = findRelease(project, version);
    // The oldest release has no entry after it, and `diffOf` then reports all its components as
    // added.
    const previous = project.releases[project.releases.indexOf(release) + 1];
    const diff = diffOf(release, previous);
    const full = { ...listed(release), manifest: manifestOf(release) };
    return { body: { release: full, diff, previous_version: previous?.version ?? null } };
  });

  // Behind the one that takes any version, since the latest route counts.
  cloud.onProject('GET /releases/suggestion', ({ project, branch }) => {
    // The latest release of the project is the measure, whichever branch it was made from.
    const [previous] = project.releases;
    const diff = diffOf(contentOf(branch), previous);
    const changed = diff.components.map(({ name, kind }) => `- ${name}: ${kind}`);
    const [major = 0, minor = 0, patch = 0] = previous?.version.split('.').map(Number) ?? [];
    const isRemoval = diff.components.some(({ kind }) => kind === 'removed');
    const isAddition = diff.components.some(({ kind }) => kind === 'added');
    // The gravest change decides, and lower parts start again at 0. From 1.4.2, a removal gives
    // 2.0.0 even beside additions, an addition gives 1.5.0, and anything else, such as changed
    // tokens alone, gives 1.4.3. Without a former release the result is passed over for 1.0.0.
    const next = isRemoval ? [major + 1, 0, 0] : isAddition ? [major, minor + 1, 0] : [major, minor, patch + 1];
    return {
      body: {
        suggested_version: previous ? next.join('.') : '1.0.0',
        suggested_changelog: [...changed, ...(diff.tokens.length > 0 ? ['- Tokens changed'] : [])].join('\n'),
        previous_version: previous?.version ?? null,
        diff,
      },
    };
  });

  cloud.onProject('GET /distribution-targets', ({ project }) => ({ body: { targets: project.targets } }));
  cloud.onProject('GET /distributions', ({ project }) => ({ body: { distributions: project.distributions } }));

  cloud.onProject('POST /releases/:version/distributions', ({ project, body, names: [version] }) => {
    const sent = exactly<{ target_id: number; platform?: string | undefined }>(body, {
      target_id: number,
      platform: optional(text),
    });
    const target = project.targets.find(({ id }) => id === sent.target_id);
    if (!target) return refusal(404, 'target_not_found', 'This project has no such target.');
    // The id is the length of the list plus one, which stays unique only as long as no
    // distribution is taken out of the list.
    const distribution: CloudDistribution = {
      id: project.distributions.length + 1,
      release: findRelease(project, version).version,
      target,
      platform: sent.platform ?? null,
      status: 'building',
      artifact_blobs: {},
      published_version: null,
      published_package: null,
      log: null,
      created_at: dated(),
    };
    project.distributions.unshift(distribution);
    return { status: 201, body: { distribution } };
  });

  /** A build has one end. */
  const findBuild = ({ distributions }: CloudProject, id = '') => {
    const distribution = distributions.find((one) => String(one.id) === id);
    // An unknown id and a build that has already been published or has failed both end here, so
    // the first outcome can't be overwritten.
    if (distribution?.status !== 'building') throw new Error(`No build ${id} is under way.`);
    return distribution;
  };
  interface Completed {
    artifact_blobs: Record<string, string>;
    published_version?: string | undefined;
    published_package?: string | undefined;
  }
  cloud.onProject('POST /distributions/:id/complete', ({ project, body, names: [id] }) => {
    const completed = exactly<Completed>(body, {
      artifact_blobs: mapOf(sha),
      published_version: optional(text),
      published_package: optional(text),
    });
    // Every artifact has to be among the project's blobs before the build is looked up, so a
    // missing one leaves the build under way and it can be completed later.
    const missing = Object.entries(completed.artifact_blobs).find(([, digest]) => !project.blobs.has(digest));
    if (missing) throw new Error(`${missing[0]} was never sent.`);
    // `Object.assign` changes the stored distribution itself, which is how the list route comes to
    // show the outcome. `findBuild` runs as its first argument, so a refused build is left
    // untouched.
    return { body: { distribution: Object.assign(findBuild(project, id), completed, { status: 'published' }) } };
  });
  cloud.onProject('POST /distributions/:id/fail', ({ project, body, names: [id] }) => {
    const { log } = exactly<{ log: string }>(body, { log: text });
    return { body: { distribution: Object.assign(findBuild(project, id), { log, status: 'failed' }) } };
  });

  cloud.onProject('GET /deployments', ({ project }) => ({ body: { deployments: project.deployments } }));
  cloud.onProject('POST /releases/:version/deployments', ({ project, body, names: [version] }) => {
    const { target_ids, storybook } = exactly<{ target_ids: number[]; storybook: boolean }>(body, {
      target_ids: listOf(number),
      storybook: flag,
    });
    // Each target id becomes a build of its own, with neither log nor failure yet.
    const deployment: CloudDeployment = {
      id: project.deployments.length + 1,
      release: findRelease(project, version).version,
      status: 'queued',
      storybook,
      builds: target_ids.map((target_id) => ({ target_id, log: null, failure_reason: null })),
    };
    project.deployments.unshift(deployment);
    return { status: 201, body: { deployment } };
  });
}

type Content = Pick<CloudRelease, 'units' | 'tokens'>;

/**
 * Gathers the current heads by platform, skipping units whose head is null, and replays the token
 * operations into a tree of brand, layer and path.
 */
function contentOf({ units, tokenOps }: CloudBranch): Content {
  const heads = [...units].map(([platform, own]) => {
    const present = [...own].flatMap(([name, { head }]) => (head ? [[name, head] as const] : []));
    return [platform, new Map(present)] as const;
  });
  const tokens: Content['tokens'] = {};
  // Clocks of fixed width sort as text.
  for (const { op } of tokenOps.toSorted((one, other) => (one.op.hlc < other.op.hlc ? -1 : 1))) {
    // Brands and layers are made at their first operation and stay, even empty, once their last
    // token is deleted.
    tokens[op.brand] ??= {};
    const layers = tokens[op.brand] as Record<string, Record<string, unknown>>;
    layers[op.layer] ??= {};
    const layer = layers[op.layer] as Record<string, unknown>;
    // The latest clock wins, whatever the order of arrival: a token set at one clock and deleted
    // at a later one is absent, and one set again after that is back.
    if (op.value === null) delete layer[op.path];
    else layer[op.path] = op.value;
  }
  return { units: new Map(heads), tokens };
}

/**
 * Only the manifest of each version is passed on, at `renderings`, then platform, then unit name;
 * its author and other details are left behind.
 */
export function manifestOf({ units, tokens }: Content) {
  const renderings = [...units].map(([platform, own]) => {
    const pinned = [...own].map(([name, { manifest }]) => [name, { manifest }]);
    return [platform, Object.fromEntries(pinned)];
  });
  return { tokens, components: {}, renderings: Object.fromEntries(renderings), blobs: [], cursor: 0 };
}

/**
 * Units with these prefixes are part of a release's content and manifest, but neither the
 * component count nor the component diff includes them.
 */
const isComponent = (name: string) => !/^(?:recipe|library|project):/.test(name);

function listed({ version, name, branch, changelog, author, createdAt, units }: CloudRelease) {
  // The names of all platforms are pooled and the set below merges them, so `Button` on two
  // platforms counts as one component.
  const names = [...units.values()].flatMap((own) => [...own.keys()]).filter(isComponent);
  return { version, name, branch, changelog, author, created_at: createdAt, components: new Set(names).size };
}

/**
 * Flattens both sides into maps from a composed key to a comparable value, then walks the union of
 * the keys, so that what only one side has is found too. An undefined `before` acts as empty
 * content.
 */
function diffOf(now: Content, before: Content | undefined) {
  const versions = (content: Content | undefined) =>
    new Map(
      [...(content?.units ?? [])].flatMap(([platform, own]) =>
        [...own].flatMap(([name, { version }]) =>
          isComponent(name) ? [[`${platform}/${name}`, version] as const] : [],
        ),
      ),
    );
  const [present, former] = [versions(now), versions(before)];
  const changes = [...new Set([...present.keys(), ...former.keys()])].flatMap((key) => {
    const [to, from] = [present.get(key), former.get(key)];
    // Versions stand for contents here: a unit counts as unchanged when both sides hold the same
    // version, without its manifest being compared.
    if (to === from) return [];
    const kind = from === undefined ? 'added' : to === undefined ? 'removed' : 'changed';
    // The key `web/Button` is cut at its first slash to give `Button`, so a name that has slashes
    // itself stays whole.
    return [{ name: key.slice(key.indexOf('/') + 1), kind, ...(from && { from }), ...(to && { to }) }];
  });
  // A component counts once, on however many platforms it has changed.
  const components = [...new Map(changes.map((change) => [change.name, change])).values()];
  // Tokens are objects, which `!==` would tell apart even when they are equal, so each is compared
  // by its JSON text.
  const flat = ({ tokens }: Partial<Content> = {}) =>
    new Map(
      Object.entries(tokens ?? {}).flatMap(([brand, layers]) =>
        Object.entries(layers).flatMap(([layer, own]) =>
          Object.entries(own).map(([path, token]) => [`${brand}/${layer}/${path}`, JSON.stringify(token)] as const),
        ),
      ),
    );
  const [tokens, formerTokens] = [flat(now), flat(before)];
  const paths = new Set([...tokens.keys(), ...formerTokens.keys()]);
  // A path that only one side has gives undefined on the other, so additions and deletions are
  // listed along with changed values.
  return { components, tokens: [...paths].filter((path) => tokens.get(path) !== formerTokens.get(path)) };
}
