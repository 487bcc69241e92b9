/*
 * Plays the server for a program that builds: a test opens a job, the program sends its requests
 * under the job's token, and the test reads the result off the job. The token alone tells which
 * job is meant, so all routes pass one wrapper that looks it up and turns errors into refusals.
 * Files go by digest: the program asks for upload addresses, sends the contents and reports
 * success, which is refused while a content is absent from the project's blobs. Once built or
 * failed, a job takes no more requests.
 */
import { randomUUID } from 'node:crypto';
import { listOf, mapOf, nullable, number, type Shape, text } from '../../common/contract/shapes.ts';
import type { Answer, ReceivedRequest } from '../stand-in-server.ts';
import { blob, openUploads, type SentBlob, sha } from './blobs.ts';
import type { CloudProject, CloudTarget } from './cloud-project.ts';
import { type CloudServer, exactly, refusal } from './cloud-server.ts';
import { manifestOf } from './releases.ts';

/** A build that the control plane gives to a program, with a token that is good for it alone. Tests read how it ended. */
export interface CloudBuildJob {
  token: string;
  project: CloudProject;
  release: string;
  /** Null for a Storybook. */
  target: CloudTarget | null;
  platform: string;
  status: 'running' | 'built' | 'failed';
  log: string;
  reason: string | null;
  /** The digest of each file that was built. */
  files: Record<string, string>;
  publishedPackage: string | null;
}

interface SentFile {
  path: string;
  sha256: string;
  size: number;
}

const file: Shape<SentFile> = (value) => void exactly<SentFile>(value, { path: text, sha256: sha, size: number });

/**
 * Keeps the jobs of each server apart, and lets them go together with the server. `serveBuildJobs`
 * makes the list, so it has to run before a job is opened.
 */
const jobs = new WeakMap<CloudServer, CloudBuildJob[]>();

export function openBuildJob(
  cloud: CloudServer,
  project: CloudProject,
  { release, target = null, platform = '' }: Pick<CloudBuildJob, 'release'> & Partial<CloudBuildJob>,
): CloudBuildJob {
  const end = { status: 'running' as const, log: '', reason: null, files: {}, publishedPackage: null };
  const job = { token: `job-${randomUUID()}`, project, release, target, platform, ...end };
  // The list holds the very object that the caller gets, so a test sees each later change of its
  // status and files.
  jobs.get(cloud)?.push(job);
  return job;
}

export function serveBuildJobs(cloud: CloudServer): void {
  jobs.set(cloud, []);
  const onJob = (route: string, answer: (job: CloudBuildJob, request: ReceivedRequest, name: string) => Answer) => {
    const [method, path] = route.split(' ');
    cloud.on(`${method} /api/build-job/${path}`, (request, [name = '']) => {
      // Without the header the token is undefined, which no job has, so the answer is 401.
      const token = request.headers.authorization?.replace(/^Bearer /, '');
      const job = jobs.get(cloud)?.find((one) => one.token === token);
      if (!job) return refusal(401, 'no_job', 'This token is good for no job.');
      // This also refuses a second report of the end, so the first outcome stands.
      if (job.status !== 'running') return refusal(409, 'job_over', 'This job is over.');
      try {
        return answer(job, request, name);
      } catch (error) {
        return refusal(422, 'invalid', (error as Error).message);
      }
    });
  };
  // Looks for the first file whose digest the project has no blob for, and fails with its path. An
  // empty record passes.
  const requireFiles = ({ project, files }: CloudBuildJob) => {
    const missing = Object.entries(files).find(([, digest]) => !project.blobs.has(digest));
    if (missing) throw new Error(`${missing[0]} was never sent.`);
  };

  onJob('GET inputs', ({ project, target, platform, release: version }) => {
    const release = project.releases.find((one) => one.version === version);
    if (!release) throw new Error(`There is no release ${version}.`);
    // Spreading a null target adds nothing, so the body for a Storybook has no `target` member at
    // all.
    return {
      body: {
        build: { id: 41, kind: target ? 'distribution' : 'storybook' },
        ...(target && { target }),
        platform,
        release: { version, manifest: manifestOf(release) },
        checkout: project.snapshot ?? {},
      },
    };
  });
  onJob('GET blobs/:sha', ({ project }, _, name) => {
    const bytes = project.blobs.get(name);
    return bytes ? { body: bytes } : { status: 404 };
  });
  onJob('POST blobs/prepare', ({ project, token }, { body }) => {
    const { blobs } = exactly<{ blobs: SentBlob[] }>(body, { blobs: listOf(blob) });
    const uploads = openUploads(cloud, { project, studio: token }, blobs);
    return { body: { uploads: uploads.map(({ sha, url }) => ({ sha, url })) } };
  });
  onJob('POST distribution/complete', (job, { body }) => {
    const sent = exactly<{ artifact_blobs: Record<string, string>; published_package: string | null; log: string }>(
      body,
      { artifact_blobs: mapOf(sha), published_package: nullable(text), log: text },
    );
    // Set before the check, which reads them off the job. When that throws, the job is still
    // running, so the program can send what is lacking and report again.
    job.files = sent.artifact_blobs;
    requireFiles(job);
    Object.assign(job, { status: 'built', publishedPackage: sent.published_package, log: sent.log });
    return {};
  });
  onJob('POST storybook/start', (job, { body }) => {
    const { files } = exactly<{ brand: string; files: SentFile[] }>(body, { brand: text, files: listOf(file) });
    // Notes the digests by path for `storybook/finalize` to check; of two entries with one path
    // the later counts.
    job.files = Object.fromEntries(files.map(({ path, sha256 }) => [path, sha256]));
    const contents = files.map(({ path, sha256, size }) => ({ path, sha: sha256, size }));
    const uploads = openUploads(cloud, { project: job.project, studio: job.token }, contents);
    return { body: { uploads: uploads.map(({ path, url }) => ({ path, url })) } };
  });
  onJob('POST storybook/finalize', (job, { body }) => {
    const { log } = exactly<{ log: string }>(body, { log: text });
    requireFiles(job);
    Object.assign(job, { status: 'built', log });
    return {};
  });
  onJob('POST fail', (job, { body }) => {
    const { reason, log } = exactly<{ reason: string; log: string }>(body, { reason: text, log: text });
    Object.assign(job, { status: 'failed', reason, log });
    return {};
  });
}
