import { accountAccess } from '../lib/account/control-plane.ts';
import { resolveCloudProjectKey } from '../lib/cloud/folder-project.ts';
import type { TransportConfig } from '../lib/cloud/project-requests.ts';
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
