import { accountAccess, type HttpClient } from '../lib/account/control-plane.ts';
import { resolveCloudProjectKey } from '../lib/cloud/folder-project.ts';
import type { TransportConfig } from '../lib/cloud/project-requests.ts';
import { type Copy, openCopy } from '../lib/sync/copy.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { inProject } from './serve.ts';

export interface CloudContext {
  projectRoot: string;
  /** Without a branch and a platform. */
  config: TransportConfig;
}

/**
 * A handler that gets the open project and its place in the cloud ahead of the operation's arguments. Without a session
 * it fails with the sentence. The user may be asked whether the folder belongs to a project that was found, so what takes
 * the sync's turn takes it inside: `inCloudProject(sentence, inSyncTurn(handler))`.
 */
export function inCloudProject<Arguments extends unknown[], Reply>(
  signedOut: string,
  handler: (cloud: CloudContext, ...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return inProject(async (projectRoot, ...call: Arguments) => {
    const { controlPlaneUrl, token } = await accountAccess(signedOut);
    const access = { controlPlaneUrl, token };
    const projectKey = await resolveCloudProjectKey(projectRoot, access);
    return handler({ projectRoot, config: { ...access, projectKey } }, ...call);
  });
}

/** As `inCloudProject`, for what only looks at the project's copy. */
export function withCopy<Arguments extends unknown[], Reply>(
  signedOut: string,
  handler: (copy: Copy, ...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return inCloudProject(signedOut, opening(handler));
}

/** As `withCopy`, for what moves files between the copy and the cloud: it has the sync's turn. */
export function withCopyInTurn<Arguments extends unknown[], Reply>(
  signedOut: string,
  handler: (copy: Copy, ...call: Arguments) => Reply | Promise<Reply>,
  http?: HttpClient,
): (...call: Arguments) => Promise<Reply> {
  // Opened inside, since the turn before may have moved the files to another branch.
  return inCloudProject(signedOut, inSyncTurn(opening(handler, http)));
}

function opening<Arguments extends unknown[], Reply>(
  handler: (copy: Copy, ...call: Arguments) => Reply | Promise<Reply>,
  http?: HttpClient,
): (cloud: CloudContext, ...call: Arguments) => Promise<Reply> {
  return async ({ projectRoot, config }, ...call) => handler(await openCopy(projectRoot, { ...config, http }), ...call);
}
