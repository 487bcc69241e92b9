import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { projectSlug } from '../../common/project/cloud-projects.ts';
import type { HostedStorybookStatus, StorybookPublishResult } from '../../common/project/hosted-storybook.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { isRecord, recordsOf } from '../../common/values/records.ts';
import {
  accountAccess,
  type ControlPlaneAccess,
  type ControlPlaneReply,
  requestControlPlane,
  TransportError,
} from '../account/control-plane.ts';
import { joinCloudProject, knownCloudProject, resolveCloudProject } from '../cloud/folder-project.ts';
import { rm } from '../files/held-files.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { declareColorModes } from '../layout/declare-modes.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { type BundleFile, buildStorybookBundle } from './storybook-bundle.ts';

const UPLOADS_AT_ONCE = 6;
/** The time that the upload of one file may take. */
const UPLOAD_MS = 600_000;
/** The control plane looks through all files before it answers. */
const PUBLICATION_MS = 120_000;
const LONGEST_REASON = 500;

const NOT_PUBLISHED: HostedStorybookStatus = {
  published: false,
  publishedAt: null,
  author: null,
  storybookPublic: false,
  viewUrl: null,
};

/** By the project's folder. */
const underWay = new Map<string, Promise<StorybookPublishResult>>();

export async function getHostedStorybookStatus(projectRoot: string): Promise<HostedStorybookStatus> {
  const access = await accountAccess('Sign in to Corvalen to check the hosted Storybook.');
  const key = (await knownCloudProject(projectRoot, access))?.key;
  // A project of the team may go by the folder's name. Until the user says that it is the same one, its site isn't
  // shown.
  if (!key) return NOT_PUBLISHED;
  const reply = await requestControlPlane(access, `/api/projects/${encodeURIComponent(key)}/publications/latest`);
  const { published, published_at, author, storybook_public, view_url } = reply.fields;
  if (!reply.ok || typeof published !== 'boolean') {
    throw new TransportError(`Loading the preview-site status failed (${reply.status})`, reply);
  }
  return {
    published,
    publishedAt: filledText(published_at),
    author: filledText(author),
    storybookPublic: storybook_public === true,
    viewUrl: filledText(view_url),
  };
}

/** Builds the active platform's Storybook and puts it online. Who asks meanwhile gets the same answer. */
export function publishStorybook(projectRoot: string, projectName?: string): Promise<StorybookPublishResult> {
  const publication =
    underWay.get(projectRoot) ?? buildAndPublish(projectRoot, projectName).finally(() => underWay.delete(projectRoot));
  underWay.set(projectRoot, publication);
  return publication;
}

async function buildAndPublish(projectRoot: string, projectName?: string): Promise<StorybookPublishResult> {
  const access = await accountAccess('Sign in to Corvalen to publish hosted Storybook.');
  // Before the build, which takes long: the user may be asked something.
  const { key, uuid, slug } = await resolveCloudProject(projectRoot, access, { asksAgain: true });
  // The broken file may name the project, and a second one would be made.
  if (key === null) requireReadableConfig(projectRoot);
  if (key === null && slug !== null) {
    throw new Error(
      `Your team has a project "${slug}" already. Rename this folder to publish it as a project of its own.`,
    );
  }
  const address = key ?? projectSlug(basename(resolve(projectRoot)));
  const platform = await getActivePlatformContext(projectRoot);
  const site = await mkdtemp(join(tmpdir(), 'corvalen-site-'));
  const result = await buildStorybookBundle(platform, site)
    .then((bundle) => publishBundle(access, address, { ...bundle, projectName, platformId: platform.id }))
    .finally(() => rm(site, { recursive: true, force: true }));
  if (key === null) await declareColorModes(projectRoot);
  if (uuid === null) await joinCloudProject(projectRoot, access, filledText(result.project?.uuid) ?? address);
  return result;
}

interface Publication {
  /** For a project that the control plane doesn't know yet. */
  projectName?: string | undefined;
  brand: string;
  platformId: string;
  files: readonly BundleFile[];
}

/** The files go to their storage directly, and only those that the control plane asks for. */
async function publishBundle(
  access: ControlPlaneAccess,
  projectKey: string,
  { projectName, brand, platformId, files }: Publication,
): Promise<StorybookPublishResult> {
  const quitting = new AbortController();
  const isDone = closeAtQuit(() => quitting.abort());
  /**
   * Answers the reply and the member that matters most. Without that member, something on the way has answered, such as
   * a proxy.
   */
  const post = async (path: string, member: string, failure: string, body?: unknown) => {
    const request = { method: 'POST' as const, body, timeLimit: PUBLICATION_MS, cancel: quitting.signal };
    const reply = await requestControlPlane(access, path, request);
    const value = String(reply.fields[member] ?? '');
    if (!reply.ok || !value) throw refusal(failure, reply);
    return { value, fields: reply.fields };
  };
  try {
    const { value: publicationId, fields: opened } = await post(
      `/api/projects/${encodeURIComponent(projectKey)}/publications`,
      'publication_id',
      'Could not start publishing',
      {
        ...(projectName && { project_name: projectName }),
        brand,
        platform: platformId,
        files: files.map(({ path, sha256, size }) => ({ path, sha256, size })),
      },
    );
    const uploads = recordsOf(opened.uploads);
    const known = new Map(files.map((file) => [file.path, file]));
    await inParallel(UPLOADS_AT_ONCE, uploads, ({ path, url }) =>
      upload(String(path), String(url), known.get(String(path)), quitting.signal),
    );
    const { value: viewUrl } = await post(
      `/api/publications/${encodeURIComponent(publicationId)}/finalize`,
      'view_url',
      'Could not finalise publishing',
    );
    return {
      publicationId,
      viewUrl,
      ...(isRecord(opened.project) && { project: opened.project }),
    };
  } finally {
    // What is still being sent when another file has failed is of no use.
    quitting.abort();
    isDone();
  }
}

async function upload(path: string, url: string, file: BundleFile | undefined, cancel: AbortSignal): Promise<void> {
  if (!file) throw new Error(`Server asked for an upload with no matching local file: ${path}`);
  const body = await readFile(file.absPath);
  const signal = AbortSignal.any([cancel, AbortSignal.timeout(UPLOAD_MS)]);
  const response = await fetch(url, { method: 'PUT', body, signal }).catch((cause) => {
    throw new Error(`Upload failed for ${path}: its storage could not be reached. Check your internet connection.`, {
      cause,
    });
  });
  await response.body?.cancel();
  if (!response.ok) throw new Error(`Upload failed for ${path} (${response.status})`);
}

function refusal(failure: string, reply: ControlPlaneReply): TransportError {
  return new TransportError(`${failure} (${reply.status}): ${reply.text.slice(0, LONGEST_REASON)}`, reply);
}
