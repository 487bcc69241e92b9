import { beforeEach, expect, test } from 'vitest';
import { freshCloud } from '../e2e/harness/cloud.ts';
import { freshHome, freshProject } from '../e2e/harness/project.ts';
import { cutRelease } from '../lib/cloud/releases.ts';
import { type CloudBuildJob, openBuildJob } from '../stand-ins/cloud/build-jobs.ts';
import { type CloudProject, storeBlob } from '../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../stand-ins/cloud/cloud-server.ts';
import { buildJobClient } from './build-job.ts';
import { runCloudBuild } from './build-run.ts';

let cloud: CloudServer;
let project: CloudProject;

/**
 * Reads `project` when it is called, so it works only once `beforeEach` has set it. The length
 * equals the size in bytes because these texts are plain ASCII.
 */
const published = (text: string) => ({ sha: storeBlob(project, text), size: text.length, executable: false });
const clientOf = ({ token }: CloudBuildJob) => buildJobClient({ controlPlaneUrl: cloud.address, token });

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  // No package.json of a library is in it, so the first case fails without any arranging, and
  // before npm is started.
  project.snapshot = { 'platforms/platforms.json': published('{"active":"react","platforms":["react"]}') };
  const token = cloud.openStudio('Mira Okafor');
  await cutRelease({ controlPlaneUrl: cloud.address, token, projectKey: 'northwind-ui' }, { version: '1.0.0' });
});

/**
 * With an empty platform the build falls back on the job's own, and then on the active one.
 */
const target = { id: 7, kind: 'npm' as const, package_name: 'ui', registry_url: null, platform: '' };

test.each<[what: string, arrange: () => void, reason: string]>([
  [
    'a project without a library',
    () => {},
    'The project checkout on the server has no library at platforms/react/ds-lib. Open the project in Corvalen desktop on main so it publishes its source, then deploy again.',
  ],
  [
    'no target',
    () =>
      void cloud.hinder('GET /api/build-job/inputs', async (answer) => {
        // Takes the real answer and replaces the target alone, so the checkout before it still
        // succeeds.
        const { body } = await answer();
        return { body: { ...(body as object), target: null } };
      }),
    'This distribution build has no target.',
  ],
  [
    'a file that leads out of the project',
    () => {
      project.snapshot = { '../outside.ts': published('') };
    },
    'Cloud checkout contains an unsafe path: ../outside.ts',
  ],
])('%s ends the job with a reason', async (_, arrange, reason) => {
  arrange();
  const folder = await freshProject();
  const job = openBuildJob(cloud, project, { release: '1.0.0', target });
  expect(await runCloudBuild(clientOf(job), folder.root)).toBe(false);
  expect(job).toMatchObject({ status: 'failed', reason });
});

test('of a reason the beginning is told, and of a log the end', async () => {
  const job = openBuildJob(cloud, project, { release: '1.0.0' });
  // Both texts are one character over their limit: the reason loses its last 'a', the log its
  // first 'b'.
  await clientOf(job).fail(`A${'a'.repeat(2000)}`, `${'b'.repeat(200_000)}B`);
  expect(job.reason).toBe(`A${'a'.repeat(1999)}`);
  expect(job.log).toBe(`${'b'.repeat(199_999)}B`);
});
