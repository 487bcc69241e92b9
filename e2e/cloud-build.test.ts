import { execFile } from 'node:child_process';
import { cp } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { cutRelease } from '../lib/cloud/releases.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { publishFolder, readyForPublication } from '../lib/sync/project-snapshot.ts';
import { releaseBrand } from '../lib/sync/released-brand.ts';
import { type CloudBuildJob, openBuildJob } from '../stand-ins/cloud/build-jobs.ts';
import { branchOf, type CloudProject, writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../stand-ins/cloud/cloud-server.ts';
import { freshCloud } from './harness/cloud.ts';
import { connectProxy } from './harness/connect-proxy.ts';
import { freshHome, freshProject, type Project } from './harness/project.ts';
import { SAMPLE_COMPONENTS } from './harness/sample-component.ts';
import { sharedProject } from './harness/shared-project.ts';

const PROGRAM = join(import.meta.dirname, '..', 'headless', 'cloud-build.ts');
/**
 * Worked out when the module loads, before `freshHome` runs for the first test, and handed to the
 * program explicitly.
 */
const npm_config_cache = join(homedir(), '.npm');

let cloud: CloudServer;
let project: CloudProject;
let sandbox: Project;

/** A project whose files were published, with a release that has another blue and a component that came later. */
beforeEach(async () => {
  const { project: shared } = await sharedProject();
  await freshHome();
  sandbox = await freshProject();
  const source = await freshProject();
  // `cp` doesn't descend into a folder the filter refuses, so a path ending in `/node_modules` is
  // skipped with its whole content. The copy lets the brands be changed without touching the
  // shared project.
  const isOwn = (path: string) => !/\/(node_modules|guests)$/.test(path);
  await cp(shared.root, source.root, { recursive: true, filter: isOwn });
  await cp(source.at('tokens/default'), source.at('tokens/dusk'), { recursive: true });
  await source.lay({ 'tokens/brands.json': { active: 'default', brands: ['default', 'dusk'] } });
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const token = cloud.openStudio('Mira Okafor');
  const config = { controlPlaneUrl: cloud.address, token, projectKey: 'northwind-ui' };
  const copy = await openCopy(source.root, config);
  // The result either carries `published` and a reason, which stops the setup here, or is what
  // `publishFolder` needs.
  const ready = await readyForPublication(copy);
  if ('published' in ready) throw new Error(ready.reason);
  await publishFolder(copy, ready);
  writeUnit(project, 'Sample', SAMPLE_COMPONENTS.react);
  const colors = { blue: '#b7410e', sky: '#c2b280', white: '#ffffff', ink: '#111827' };
  // The index numbers the operations from 0 to 3, so blue becomes number 0 with the path
  // `color.blue`. They have to be in place before the release is cut, because the package test
  // looks for this blue in the built variables.
  branchOf(project, 'main').tokenOps = Object.entries(colors).map(([name, $value], number) => {
    const value = { $type: 'color', $value };
    const op = { brand: 'default', layer: 'primitive', path: `color.${name}`, op: 'set' as const, value, hlc: '1' };
    return { number, op };
  });
  const violet = { $type: 'color', $value: '#5b2a86' };
  const inDusk = { brand: 'dusk', layer: 'semantic', path: 'color.own', op: 'set' as const, value: violet, hlc: '1' };
  // This colour exists in dusk alone, while the published project has default as its active brand.
  // Finding it in a build shows which brand was used.
  branchOf(project, 'main').tokenOps.push({ number: 9, op: inDusk });
  await cutRelease(config, { version: '2.1.0' });
  await releaseBrand(source.root, config, 'dusk');
  // Empties the list in place, so the tests see just the requests made after the setup.
  cloud.plane.received.length = 0;
});

/** Runs the program as the control plane does. Answers its exit code. */
function build(job: CloudBuildJob | null, env: NodeJS.ProcessEnv = {}): Promise<number> {
  // `env` is spread last, so a test can replace a value set here, as the proxy test does with the
  // API address.
  const own = {
    ...process.env,
    npm_config_cache,
    CORVALEN_BUILD_API: job ? `${cloud.address}/` : '',
    CORVALEN_BUILD_TOKEN: job?.token ?? 'a token',
    CORVALEN_BUILD_WORKDIR: sandbox.root,
    DISPLAY: '',
    ...env,
  };
  // The callback ignores the error, so a failing program resolves with its exit code instead of
  // rejecting. A program ended by a signal has no exit code and gives -1.
  return new Promise((resolve) => {
    const program = execFile(process.execPath, [PROGRAM], { env: own }, () => resolve(program.exitCode ?? -1));
    program.stderr?.pipe(process.stderr);
  });
}

/**
 * Keeps the order in which the reports came in and cuts the common prefix:
 * `/api/build-job/storybook/start` becomes `storybook/start`. Reads and `/prepare` requests are
 * left out.
 */
const reports = () =>
  cloud.plane.received
    .filter(({ method, path }) => method === 'POST' && !path.endsWith('/prepare'))
    .map(({ path }) => path.replace('/api/build-job/', ''));

test('a released package is built by a program of its own, over the proxy of its sandbox', async () => {
  const target = { id: 7, kind: 'npm' as const, package_name: '@northwind/ui', registry_url: null, platform: '' };
  const job = openBuildJob(cloud, project, { release: '2.1.0', target, platform: 'react' });
  const proxy = await connectProxy({ 'cloud.test': '127.0.0.1' });
  const { host, port } = new URL(cloud.address);
  // The proxy maps the name `cloud.test` to this machine, so the program has to go through it to
  // reach the API.
  const env = { HTTPS_PROXY: proxy.address, CORVALEN_BUILD_API: `http://cloud.test:${port}` };
  const exitCode = await build(job, env);
  // The log isn't compared. It is in the object so that a failed assertion can print it.
  expect({ exitCode, reason: job.reason, log: job.log }).toMatchObject({ exitCode: 0, reason: null });
  expect(reports()).toEqual(['distribution/complete']);
  expect(job).toMatchObject({ status: 'built', publishedPackage: '@northwind/ui' });
  expect(Object.keys(job.files)).toContain('northwind-ui-2.1.0.tgz');
  const variables = String(project.blobs.get(job.files['tokens/variables.css'] ?? ''));
  expect(variables).toContain('#b7410e');
  // The brand that was named for the release. Whoever has published the files looks at another one.
  expect(variables).toContain('#5b2a86');
  expect(job.log).toMatch(/^\$ npm ci --include=dev --no-audit --no-fund\n/);
  // The storage's addresses are this machine's own.
  expect(proxy.tunnels).toEqual(expect.arrayContaining([`cloud.test:${port}`, host]));
});

test('a released Storybook is built and sent, file by file', async () => {
  const job = openBuildJob(cloud, project, { release: '2.1.0' });
  const exitCode = await build(job);
  expect({ exitCode, reason: job.reason, log: job.log }).toMatchObject({ exitCode: 0, reason: null });
  expect(reports()).toEqual(['storybook/start', 'storybook/finalize']);
  // Sample was added to the cloud's project after the folder was published, so finding it shows
  // that the release was built.
  expect(String(project.blobs.get(job.files['index.json'] ?? ''))).toContain('Sample');
});

test('what fails is told of once', async () => {
  const job = openBuildJob(cloud, project, { release: '2.1.0', platform: 'vue' });
  expect(await build(job)).toBe(1);
  expect(reports()).toEqual(['fail']);
  expect(job.reason).toMatch(/^Release 2\.1\.0 has no vue rendering/);
  // The list isn't emptied between the two runs. That it still holds a single `fail` shows that
  // the run with a wrong token added no report.
  expect(await build({ ...job, token: 'of another job' })).toBe(1);
  expect(reports()).toEqual(['fail']);
});

test('without a job there is nothing to do', async () => {
  expect(await build(null)).toBe(0);
  // Looks at the raw list instead of `reports()`, so that a read or a `/prepare` request would
  // fail the test too.
  expect(cloud.plane.received).toEqual([]);
});
