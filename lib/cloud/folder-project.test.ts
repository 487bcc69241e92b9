import { basename } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { type CloudServer, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import type { ControlPlaneAccess } from '../account/control-plane.ts';
import {
  askAboutCloudProjectsWith,
  forgetCloudProjectLookup,
  joinCloudProject,
  knownCloudProject,
  type Lookup,
  resolveCloudProject,
  resolveCloudProjectKey,
} from './folder-project.ts';

const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e';
const user = vi.fn<() => Promise<boolean>>();

let cloud: CloudServer;
let project: Project;
let slug: string;
let access: ControlPlaneAccess;

beforeEach(async () => {
  cloud = await freshCloud();
  project = await freshProject();
  // Projects added with this slug match the folder by name. The one called `another` never does,
  // so the list isn't empty when nothing is found.
  slug = basename(project.root).toLowerCase();
  access = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira Okafor') };
  cloud.addProject({ slug: 'another' });
  user.mockReset();
  askAboutCloudProjectsWith(user);
});

const resolved = (lookup?: Lookup) => resolveCloudProject(project.root, access, lookup);

test('a linked folder needs neither a request nor a question', async () => {
  // Upper case and surrounding spaces are dropped: the key comes back as the plain lower-case id.
  await project.lay({ 'corvalen.yml': `cloud: { project: " ${UUID.toUpperCase()} " }` });
  expect(await resolved()).toEqual({ key: UUID, uuid: UUID, slug: null });
  expect(cloud.plane.received).toEqual([]);
});

test('a folder joins the project of its name once the user has said yes, and for good', async () => {
  const { uuid } = cloud.addProject({ slug });
  // A placeholder until the question is asked; from then on it settles the promise that both
  // lookups wait for.
  let answer = (_: boolean) => {};
  user.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  const both = Promise.all([resolved(), resolved()]);
  // Answering earlier would only call the placeholder, and both lookups would hang.
  await expect.poll(() => user.mock.calls.length).toBe(1);
  expect(await knownCloudProject(project.root, access)).toBeNull();
  answer(true);
  expect(await both).toEqual(Array(2).fill({ key: uuid, uuid, slug }));
  expect(await project.text('corvalen.yml')).toBe(`cloud:\n  project: ${uuid}\n`);
  // Each lookup lists the projects for itself; only the question is shared. Without a `sync.json`
  // no text is pulled either.
  expect(cloud.plane.received.map(({ path }) => path)).toEqual(['/api/projects', '/api/projects']);

  // As on an older commit.
  await project.lay({ 'corvalen.yml': '' });
  // With the link gone, the yes kept under `.corvalen` decides, without a second question.
  expect(await resolved()).toMatchObject({ key: uuid, uuid });
  expect(user).toHaveBeenCalledTimes(1);
});

test('a folder that has synced by its name goes on without a question', async () => {
  const { uuid, id } = cloud.addProject({ slug });
  // The cloud answers with `id`, the state names `id + 1`, so the user is asked. The failed
  // question stores nothing, and once the ids agree the folder joins unasked.
  await project.lay({ '.corvalen/sync.json': { projectId: String(id + 1) } });
  user.mockRejectedValueOnce(new Error('Another project.'));
  await expect(resolved()).rejects.toThrow('Another project.');
  await project.lay({ '.corvalen/sync.json': { projectId: String(id) } });
  expect(await resolved()).toEqual({ key: uuid, uuid, slug });
  expect(user).toHaveBeenCalledTimes(1);
});

test('a no holds until someone asks again', async () => {
  cloud.addProject({ slug });
  user.mockResolvedValue(false);
  const apart = { key: null, uuid: null, slug };
  expect(await resolved()).toEqual(apart);
  // Drops the miss in memory, so that the stored no has to hold by itself.
  forgetCloudProjectLookup();
  await expect(resolveCloudProjectKey(project.root, access)).rejects.toMatchObject({
    name: 'NotInCloudError',
    message: expect.stringContaining(`not linked to your team's project "${slug}"`),
  });
  expect(user).toHaveBeenCalledTimes(1);
  expect(await resolved({ asksAgain: true })).toEqual(apart);
  expect(user).toHaveBeenCalledTimes(2);
  user.mockResolvedValue(true);
  // The yes takes the place of the stored no for the same project.
  expect(await resolved({ asksAgain: true })).toMatchObject({ key: expect.any(String) });
});

// A failed question leaves neither an answer nor a miss, and is no longer pending, so the next
// lookup starts afresh.
test('a question that nobody answered is asked again', async () => {
  cloud.addProject({ slug });
  user.mockRejectedValueOnce(new Error('The window was closed.'));
  await expect(resolved()).rejects.toThrow('The window was closed.');
  user.mockResolvedValue(true);
  expect((await resolved()).key).not.toBeNull();
});

test('the projects of the team are looked through every five minutes', async () => {
  let time = 0;
  const now = () => time;
  const requests = () => cloud.plane.received.length;
  expect(await resolved({ now })).toEqual({ key: null, uuid: null, slug: null });
  // The miss was stored at 0 and holds while less than 300,000 ms have passed: 299,999 is served
  // from memory, 300,000 lists again.
  time = 299_999;
  await expect(resolveCloudProjectKey(project.root, access, { now })).rejects.toThrow('is not in the cloud yet');
  expect(requests()).toBe(1);
  time = 300_000;
  await resolved({ now });
  expect(requests()).toBe(2);
  // The clock stands still here, so only the forgetting can explain the third request.
  forgetCloudProjectLookup(project.root);
  await resolved({ now });
  expect(requests()).toBe(3);
});

test('a list that can not be had says nothing about the folder', async () => {
  // The failure is thrown before a miss is stored, so the second lookup asks the cloud again
  // instead of repeating it.
  cloud.hinder('GET /api/projects', refuse(503), { times: 1 });
  await expect(resolved()).rejects.toThrow('Listing cloud projects failed (503)');
  expect(await resolved()).toMatchObject({ key: null });
});

test('a project without an id is known by its name, at its own control plane', async () => {
  // Unreadable YAML can't take the link and is left as it was, so the folder relies on the stored
  // answer alone.
  await project.lay({ 'corvalen.yml': 'a: [' });
  cloud.addProject({ slug, uuid: null });
  user.mockResolvedValue(true);
  expect(await resolved()).toEqual({ key: slug, uuid: null, slug });
  expect(await resolved()).toEqual({ key: slug, uuid: null, slug: null });
  expect(await knownCloudProject(project.root, { ...access, controlPlaneUrl: 'https://other.example' })).toBeNull();
  // At one control plane the latest yes replaces an earlier one for another project, so the slug
  // gives way to this id.
  await joinCloudProject(project.root, access, UUID);
  expect(await resolved()).toMatchObject({ key: UUID });
  expect(await project.text('corvalen.yml')).toBe('a: [');
});
