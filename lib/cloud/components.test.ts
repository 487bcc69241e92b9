import { beforeEach, expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { type CloudProject, newBranch, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutAfter, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import { blobSha } from '../files/content.ts';
import { prepareBlobs, uploadBlob } from './blobs.ts';
import {
  fetchComponentDetail,
  fetchComponentVersion,
  listComponentsWithProject,
  makeComponentTransport,
  pushComponentVersion,
  revertComponentVersion,
} from './components.ts';
import { adoptPlatformAxis, describeRemotePlatforms, retireRemotePlatform } from './platforms.ts';
import type { TransportConfig } from './project-requests.ts';

let cloud: CloudServer;
let project: CloudProject;
let config: TransportConfig;

beforeEach(async () => {
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
  const token = cloud.openStudio('Mira Okafor');
  config = { controlPlaneUrl: `${cloud.address}/`, token, projectKey: String(project.uuid), branch: 'main' };
});

/**
 * Resolves to the outcome, a conflict included; any other refusal rejects. `options` is spread
 * last, so a test can add a summary or a lineage parent, or replace a default.
 */
async function push(name: string, text: string, parentVersion: number, options = {}, to = config) {
  const bytes = Buffer.from(text);
  const blobs = [{ sha: blobSha(bytes), size: bytes.length }];
  // The bytes go up before the version that names their sha, and only to the addresses that the
  // cloud hands out for them.
  for (const { url } of await prepareBlobs(to, blobs)) await uploadBlob(to, url, bytes);
  const version = { parentVersion, specSha: null, manifest: { 'Button.tsx': blobSha(bytes) }, blobs, ...options };
  return pushComponentVersion(to, name, version);
}

test('of two studios that write on top of one version, the second hears what the first one wrote', async () => {
  // Addresses the same project by its slug instead of its uuid, so both keys have to lead to one
  // history. The unit's name holds a colon, a space and a slash, and has to survive as a single
  // path segment.
  const other = { ...config, projectKey: 'northwind-ui', token: cloud.openStudio('Noor Haddad') };
  expect(await push('recipe:Sign in/up', 'one', 0)).toEqual({ ok: true, version: 1, bump: 'minor' });
  expect(await push('recipe:Sign in/up', 'two', 1, { summary: 'Rounder' }, other)).toMatchObject({
    ok: true,
    version: 2,
  });
  // Based on version 1 while the head is 2: the 409 comes back as a value with the other studio's
  // manifest, not as an error.
  expect(await push('recipe:Sign in/up', 'three', 1)).toEqual({
    ok: false,
    conflict: { currentVersion: 2, currentManifest: { 'Button.tsx': blobSha('two') }, currentSpecSha: null },
  });
  // The last argument is the head that the caller believes in. With 1 nothing is written; with 2,
  // the real head, the content of version 1 becomes version 3.
  expect(await revertComponentVersion(config, 'recipe:Sign in/up', 1, 1)).toMatchObject({
    conflict: { currentVersion: 2 },
  });
  expect(await revertComponentVersion(config, 'recipe:Sign in/up', 1, 2)).toEqual({
    ok: true,
    version: 3,
    revertedFrom: 1,
  });
  expect(await fetchComponentDetail(other, 'recipe:Sign in/up')).toMatchObject({
    version: 3,
    history: [
      { version: 3 },
      { version: 2, parentVersion: 1, summary: 'Rounder', author: 'Noor Haddad' },
      { version: 1 },
    ],
  });
  expect(await fetchComponentVersion(config, 'recipe:Sign in/up', 2)).toMatchObject({
    manifest: { 'Button.tsx': blobSha('two') },
    headVersion: 3,
  });
  expect(readUnit(project, 'recipe:Sign in/up')).toEqual({ 'Button.tsx': 'one' });
  await expect(fetchComponentDetail(config, 'Card')).rejects.toMatchObject({
    status: 404,
    code: 'component_not_found',
  });
});

test('a project that adopts a platform keeps its history under that name', async () => {
  writeUnit(project, 'Button', { 'Button.tsx': 'one' });
  const vue = { ...config, platform: 'vue' };
  expect(await describeRemotePlatforms(config)).toEqual({ platforms: [], multiPlatform: false, defaultPlatform: null });
  // Before any platform is adopted, a config that asks for vue still sees the unit that was stored
  // without one.
  expect(await listComponentsWithProject(vue)).toMatchObject({
    components: [{ name: 'Button', version: 1 }],
    projectId: String(project.id),
    multiPlatform: false,
  });
  await expect(retireRemotePlatform(config, 'vue')).rejects.toThrow('This project keeps a single library');
  const adopted = { multiPlatform: true, defaultPlatform: 'react' };
  expect(await adoptPlatformAxis(config, 'react')).toEqual(adopted);
  // The second adoption changes nothing: the old history stays with react, which is why vue lists
  // no units below while the config without a platform still lists one.
  expect(await adoptPlatformAxis(config, 'vue')).toEqual(adopted);
  expect((await listComponentsWithProject(vue)).components).toEqual([]);
  expect((await listComponentsWithProject(config)).components).toHaveLength(1);
  // The parent is 0 because Button has no version under vue yet, although it has one under react.
  await push('Button', 'vue', 0, {}, vue);
  expect(await describeRemotePlatforms(vue)).toEqual({ ...adopted, platforms: ['react', 'vue'] });
  expect(await retireRemotePlatform(config, 'vue')).toEqual({ removed: 1 });
  expect(await describeRemotePlatforms(config)).toMatchObject({ platforms: ['react'] });

  // A refused question about platforms counts as having none; it doesn't reject as the other
  // requests here do.
  cloud.hinder('GET /platforms', refuse(404));
  expect(await describeRemotePlatforms(config)).toEqual({ platforms: [], multiPlatform: false, defaultPlatform: null });
});

test('a merged version remembers where it came from, and a protected branch says what it is', async () => {
  const ours = writeUnit(project, 'Button', { 'Button.tsx': 'one' });
  const draft = newBranch('add/card', 'main');
  project.branches.set(draft.name, draft);
  const onDraft = { ...config, branch: 'add/card' };
  expect(await push('Button', 'both', 0, { lineageParent: ours.version }, onDraft)).toMatchObject({ ok: true });
  // Parent 0 adds no parent of its own, so the version on main that was merged is the only one.
  expect(draft.units.get('')?.get('Button')?.head?.parents).toEqual([ours]);
  expect(cloud.plane.received.at(-1)?.path).toContain('/branches/add%2Fcard/components/Button/versions');

  draft.isProtected = true;
  // Turns the rejection into a value, so that message and code can be checked on the same error.
  const refused = await push('Button', 'more', 1, {}, onDraft).catch((error) => error);
  const message = '“add/card” takes changes only through a change request.';
  expect(refused).toMatchObject({ message, code: 'branch_protected' });
});

/**
 * A complete answer about a stale parent. The cases below spoil one part of it, or send something
 * else entirely.
 */
const head = { error: 'stale_parent', current_version: 2, current_manifest: {} };

// Only 201 is a success and only a 409 with a readable head is a conflict; everything else has to
// reject. The server's sentence is used where it is text, otherwise the request's own with the
// status.
test.each<[what: string, status: number, body: unknown, message: string]>([
  ['a head that is a list', 409, { ...head, current_manifest: [], message: 'Too old' }, 'Too old'],
  ['a page', 409, '<html>', 'Pushing component version failed (409)'],
  ['a reason that is no text', 500, { message: 7 }, 'Pushing component version failed (500)'],
  ['another success than a new version', 200, { version: 2 }, 'Pushing component version failed (200)'],
])('a push that is answered with %s fails', async (_, status, body, message) => {
  cloud.hinder('POST /components/:name/versions', () => ({ status, body }));
  await expect(push('Button', 'one', 0)).rejects.toThrow(message);
});

// A revert takes a 409 for a conflict only when the error is `stale_parent`, even if the answer
// carries a full head. A push doesn't look at that name.
test('an older version is only refused as stale by that name', async () => {
  writeUnit(project, 'Button', { 'Button.tsx': 'one' });
  const body = { ...head, error: 'branch_frozen' };
  cloud.hinder('POST /components/:name/versions/:version/revert', () => ({ status: 409, body }));
  await expect(revertComponentVersion(config, 'Button', 1, 1)).rejects.toThrow(
    'Restoring component version failed (409)',
  );
});

test('a listing names the units whose head can not be read, and leaves them out', async () => {
  // A list in place of the manifest is read as an empty one in a listing, whereas a conflict's
  // head with a list is refused.
  const sound = { name: 'Card', version: 1, manifest: [], spec_sha: null };
  const components = [
    sound,
    { ...sound, name: 'Button', manifest: { 'Button.tsx': '../x' } },
    { ...sound, version: '1' },
  ];
  cloud.hinder('GET /components', () => ({ body: { components } }), { times: 1 });
  // Collects what `onProject` hears: one call for the listing, even though the answer names no
  // project.
  const projects: unknown[] = [];
  expect(await makeComponentTransport(config, (id) => projects.push(id)).list()).toEqual({
    components: [{ name: 'Card', version: 1, manifest: {}, specSha: null }],
    unreadable: ['Button', 'Card'],
    projectId: undefined,
    multiPlatform: false,
  });
  expect(projects).toEqual([undefined]);
  // The listing hides the server's reason, so the expected text is its own sentence with the
  // status.
  cloud.hinder('GET /components', refuse(503, 'busy', 'Later'), { times: 1 });
  await expect(listComponentsWithProject(config)).rejects.toThrow('Listing components failed (503)');
});

test('a push whose answer is lost has happened all the same', async () => {
  const other = { ...config, token: cloud.openStudio('Noor Haddad') };
  // Cuts off only the first studio, picked by its token. The second one can then build on version
  // 1, which proves that the push was stored.
  cloud.hinder('POST /components/:name/versions', cutAfter, { studio: String(config.token) });
  await expect(push('Button', 'one', 0)).rejects.toThrow('could not be reached');
  expect(await push('Button', 'two', 1, {}, other)).toMatchObject({ version: 2 });
});

// Resolving a URL removes a `..` segment together with the one before it, and escaping doesn't
// prevent that, so the request would reach another address.
test('a name that an address would drop is refused here', async () => {
  await expect(fetchComponentDetail(config, '..')).rejects.toThrow('Nothing in the cloud can be called ".."');
});
