import { basename } from 'node:path';
import { expect, test, vi } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { applyCloudProjectLink, forgetCloudProjectLookup, resolveCloudProject } from './project-link.ts';

const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e';
const access = { controlPlaneUrl: 'https://control.example', token: 'session' };

/** A control plane that lists one project. */
const listing = (project: object) => ({
  fetch: vi.fn(async () => Response.json({ projects: [{ slug: 'another', uuid: UUID }, project] })),
});

test('a linked folder needs no request', async () => {
  const { root } = await freshProject({ 'corvalen.yml': `cloud: { project: " ${UUID.toUpperCase()} " }` });
  const http = listing({});
  expect(await resolveCloudProject(root, access, http)).toEqual({ key: UUID, uuid: UUID, slug: null });
  expect(http.fetch).not.toHaveBeenCalled();
});

test('a folder is linked as soon as its project is found by its name', async () => {
  const project = await freshProject();
  const slug = basename(project.root).toLowerCase();
  const http = listing({ slug, uuid: UUID.toUpperCase() });
  expect(await resolveCloudProject(project.root, access, http)).toEqual({ key: UUID, uuid: UUID, slug });
  expect(await project.text('corvalen.yml')).toBe(`cloud:\n  project: ${UUID}\n`);
});

test.each<[what: string, config: string | null, http: { fetch: ReturnType<typeof vi.fn> }, listed: boolean]>([
  ['is not listed', null, listing({ slug: 'x' }), false],
  ['is listed without an id', 'tokens: {}', listing({ slug: null }), true],
  ['has a config that does not parse', 'a: [', { fetch: vi.fn(async () => Response.json('no')) }, false],
  ['can not be asked for', null, { fetch: vi.fn(() => Promise.reject(new Error('offline'))) }, false],
])(
  'a folder whose project %s goes by its name, and is not asked for again at once',
  async (_, config, http, listed) => {
    const project = await freshProject(config === null ? {} : { 'corvalen.yml': config });
    const slug = basename(project.root).toLowerCase();
    if (listed) http.fetch.mockImplementation(async () => Response.json({ projects: [{ slug }] }));
    let now = 0;
    const resolve = (to = access) => resolveCloudProject(project.root, to, http as never, () => now);
    expect(await resolve()).toEqual({ key: slug, uuid: null, slug: listed ? slug : null });
    now = 299_999;
    await resolve();
    expect(http.fetch).toHaveBeenCalledTimes(1);
    await resolve({ ...access, controlPlaneUrl: 'https://other.example' });
    now = 300_000;
    await resolve();
    expect(http.fetch).toHaveBeenCalledTimes(3);
    forgetCloudProjectLookup(project.root);
    await resolve();
    expect(http.fetch).toHaveBeenCalledTimes(4);
    expect(await project.files()).toEqual(config === null ? [] : ['corvalen.yml']);
  },
);

test.each([
  ['', `cloud:\n  project: ${UUID}\n`],
  ['tokens: {}', `tokens: {}\n\ncloud:\n  project: ${UUID}\n`],
  ['cloud:\n  # of the team\n  project: old # why\nx:  1\n', `cloud:\n  # of the team\n  project: ${UUID}\nx:  1\n`],
  ['cloud:\n    region: eu\n', `cloud:\n    project: ${UUID}\n    region: eu\n`],
  // Where the key stands further down, or the block on one line.
  ['cloud:\n\n# note\n  project: old\n', `cloud:\n\n# note\n  project: ${UUID}\n`],
  ['cloud: {region: eu} # ours\n', `cloud: {region: eu, project: ${UUID}} # ours\n`],
  [`cloud: { project: ${UUID.toUpperCase()} }`, `cloud: { project: ${UUID.toUpperCase()} }`],
])('the link is put into %j', (before, after) => {
  expect(applyCloudProjectLink(before, UUID)).toBe(after);
});
