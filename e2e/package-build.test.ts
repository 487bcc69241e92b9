import { cp, lstat, readdir, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { chromium } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { browserOrExplain } from '../desktop/find-browser.ts';
import type { TransportConfig } from '../lib/cloud/project-requests.ts';
import { cutRelease } from '../lib/cloud/releases.ts';
import { closeEverything } from '../lib/process/quitting.ts';
import { distributeRelease } from '../lib/releases/desktop-distribution.ts';
import { branchOf, type CloudProject, writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../stand-ins/cloud/cloud-server.ts';
import { freshCloud } from './harness/cloud.ts';
import { showInApplication } from './harness/consumer-application.ts';
import { freshHome, freshProject, Project } from './harness/project.ts';
import { NEEDY_COMPONENT, NEEDY_SPEC, showReadmeExample } from './harness/readme-example.ts';
import { SAMPLE_COMPONENTS } from './harness/sample-component.ts';
import { sharedProject } from './harness/shared-project.ts';

const color = ($value: string) => ({ $type: 'color', $value });
const RELEASED = {
  primitive: { 'color.rust': color('#b7410e'), 'color.sand': color('#c2b280'), 'color.white': color('#ffffff') },
  semantic: { 'color.accent': color('{color.rust}'), 'color.onAccent': color('{color.white}') },
  'semantic@dark': { 'color.accent': color('{color.sand}') },
};

const LIBRARY = 'platforms/react/ds-lib';
/** Refuses at once. */
const FONT_SERVICE = 'http://127.0.0.1:1/fonts.css';

let library: Project;
let cloud: CloudServer;
let cloudProject: CloudProject;
let config: TransportConfig;

beforeEach(async () => {
  await freshHome();
  // Other tests work in the shared library meanwhile, whose packages this one borrows.
  const { project: shared } = await sharedProject();
  library = await freshProject();
  const isOwn = (path: string) => !/\/(node_modules|guests)$/.test(path);
  await cp(shared.root, library.root, { recursive: true, filter: isOwn });
  vi.stubEnv('TMPDIR', (await freshProject()).root);
  await symlink(shared.at(`${LIBRARY}/node_modules`), library.at(`${LIBRARY}/node_modules`));
  cloud = await freshCloud();
  cloudProject = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const target = { id: 7, kind: 'npm' as const, package_name: '@northwind/ui', registry_url: null, platform: 'react' };
  cloudProject.targets = [target];
  config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira Okafor'), projectKey: 'northwind-ui' };
  const tokens = Object.entries(RELEASED).flatMap(([layer, own]) =>
    Object.entries(own).map(([path, value]) => ({
      brand: 'default',
      layer,
      path,
      op: 'set' as const,
      value,
      hlc: '1',
    })),
  );
  branchOf(cloudProject, 'main').tokenOps = tokens.map((op, number) => ({ number, op }));
});

/**
 * The project's files with the times of their last changes, and what Corvalen has laid aside for a while. Of the packages,
 * which are borrowed, only the link to them counts.
 */
async function traces() {
  const files = await library.files();
  const changed = await Promise.all(files.map(async (path) => `${path} ${(await lstat(library.at(path))).mtimeMs}`));
  return [...changed, ...(await readdir(tmpdir())).filter((name) => name.startsWith('corvalen-'))];
}

const reports = () => cloud.plane.received.map(({ path }) => path).filter((path) => /\/(fail|complete)$/.test(path));

test('a released package works in an application that has never heard of Corvalen', async () => {
  writeUnit(cloudProject, 'Sample', SAMPLE_COMPONENTS.react);
  writeUnit(cloudProject, 'Chip', NEEDY_COMPONENT.react);
  writeUnit(cloudProject, 'atoms', { 'Tag/Tag.tsx': 'export const Tag = () => <b>New</b>;\n' });
  await cutRelease(config, { version: '2.1.0' });
  // Came later, and doesn't compile yet.
  await library.lay({
    [`${LIBRARY}/src/components/Unfinished/index.ts`]: "export * from './Unfinished';\n",
    [`${LIBRARY}/src/components/atoms/Unfinished/index.ts`]: "export * from './Unfinished';\n",
    'specs/chip.spec.yaml': NEEDY_SPEC,
    'tokens/default/fonts.json': { imports: [{ url: FONT_SERVICE }] },
  });
  const before = await traces();
  const result = await distributeRelease(library.root, config, { version: '2.1.0', targetId: 7 });
  expect(result).toMatchObject({ ok: true, artifacts: expect.arrayContaining(['tokens/variables.css']) });
  expect(await traces()).toEqual(before);
  const [distribution] = cloudProject.distributions;
  expect(distribution).toMatchObject({ status: 'published', published_version: '2.1.0', platform: 'react' });
  expect(distribution?.published_package).toBe('@northwind/ui');

  const folder = await freshProject();
  const tarball = folder.at('package.tgz');
  await writeFile(tarball, cloudProject.blobs.get(distribution?.artifact_blobs['northwind-ui-2.1.0.tgz'] ?? '') ?? '');
  const browser = await chromium.launch({ executablePath: browserOrExplain() });
  onTestFinished(() => browser.close());
  expect(
    await showInApplication(
      folder.root,
      'react',
      { install: `npm install ${tarball}`, packageName: '@northwind/ui' },
      browser,
    ),
  ).toEqual({
    typeErrors: [],
    light: 'rgb(183, 65, 14)',
    dark: 'rgb(194, 178, 128)',
  });
  const installed = 'app/node_modules/@northwind/ui';
  // The library's own tools need a newer Node.js than whoever installs it may have.
  expect(await folder.json(`${installed}/package.json`)).not.toHaveProperty('engines');
  // Where React also runs on the server, nothing else could import the component. The list of exports stays without it,
  // or every page would load all of them.
  const [list, component] = ['index.js', 'components/Sample/Sample.js'].map((name) => `${installed}/dist/${name}`);
  expect(await folder.text(component ?? '')).toMatch(/^["']use client["'];/);
  expect(await folder.text(list ?? '')).not.toContain('use client');
  expect(await folder.text(list ?? '')).toMatch(/as Tag\b/);
  // Not every application's tools move it there, and after a rule it counts for nothing.
  const tokens = await folder.text(`${installed}/dist/tokens/tokens.css`);
  expect(tokens.startsWith(`@import url('${FONT_SERVICE}');`)).toBe(true);
  const readme = await folder.text(`${installed}/README.md`);
  expect(readme).toContain('npm install @northwind/ui\n');
  expect(readme).toContain('<html data-theme="dark">');
  const app = new Project(folder.at('app'));
  expect(await showReadmeExample(app, 'react', '@northwind/ui', browser)).toBe('rgb(183, 65, 14)');
});

test.each([
  ['can’t be built', "export * from './Missing';\n", /resolve.+\.\/Missing/],
  ['exports nothing', 'export {};\n', /comes without Broken/],
])('a release that %s is told of once, and leaves nothing behind', async (_, index, reason) => {
  const before = await traces();
  writeUnit(cloudProject, 'Broken', { 'index.ts': index, 'Broken.tsx': '' });
  await cutRelease(config, { version: '2.2.0' });
  const result = await distributeRelease(library.root, config, { version: '2.2.0', targetId: 7 });
  expect(result).toMatchObject({ ok: false, distributionId: 1, log: expect.stringMatching(reason) });
  expect(reports()).toEqual(['/api/projects/northwind-ui/distributions/1/fail']);
  expect(cloudProject.distributions[0]?.log?.length).toBeLessThanOrEqual(20_000);
  expect(await traces()).toEqual(before);
});

test('quitting ends a build that is under way, and tells the server', async () => {
  const before = await traces();
  writeUnit(cloudProject, 'Sample', SAMPLE_COMPONENTS.react);
  await cutRelease(config, { version: '2.3.0' });
  const build = distributeRelease(library.root, config, { version: '2.3.0', targetId: 7 });
  await vi.waitFor(async () => expect((await traces()).length).toBeGreaterThan(before.length));
  await closeEverything();
  expect(await build).toMatchObject({ ok: false, log: expect.stringMatching('Corvalen was closed') });
  expect(reports()).toEqual(['/api/projects/northwind-ui/distributions/1/fail']);
  expect(await traces()).toEqual(before);
});
