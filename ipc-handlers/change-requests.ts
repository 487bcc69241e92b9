/*
 * Serves the change requests contract. Creating, merging and pushing a merged unit wait for the
 * sync turn, so they don't run in the midst of a pass; listing and comparing don't wait. Closing
 * needs just the cloud's configuration and no copy, and the unshared files are found from the
 * project folder alone.
 */
import { changeRequests } from '../common/contract/change-requests.ts';
import {
  attemptMerge,
  createChangeRequest,
  getDifference,
  listChangeRequests,
  pushMergedUnit,
} from '../lib/branches/change-requests.ts';
import { unsharedFiles } from '../lib/branches/unshared-files.ts';
import { closeChangeRequest } from '../lib/cloud/change-requests.ts';
import { inCloudProject, withCopy, withCopyInTurn } from './in-cloud-project.ts';
import { inProject, ok, serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use change requests.';

export const registerChangeRequestHandlers = () =>
  serve(changeRequests, {
    listChangeRequests: withCopy(SIGNED_OUT, listChangeRequests),
    createChangeRequest: withCopyInTurn(SIGNED_OUT, createChangeRequest),
    getUnsharedLocalChanges: inProject(unsharedFiles),
    getChangeRequestDiff: withCopy(SIGNED_OUT, (copy, { id }) => getDifference(copy, id)),
    attemptCrMerge: withCopyInTurn(SIGNED_OUT, (copy, { id, choices }) => attemptMerge(copy, id, choices)),
    closeChangeRequest: inCloudProject(SIGNED_OUT, ({ config }, { id }) => ok(closeChangeRequest(config, id))),
    pushRebasedComponent: withCopyInTurn(SIGNED_OUT, pushMergedUnit),
  });
