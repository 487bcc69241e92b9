import { changeRequests } from '../common/contract/change-requests.ts';
import {
  attemptMerge,
  createChangeRequest,
  listChangeRequests,
  pushMergedUnit,
} from '../lib/branches/change-requests.ts';
import { unsharedFiles } from '../lib/branches/unshared-files.ts';
import { closeChangeRequest, getChangeRequestDiff } from '../lib/cloud/change-requests.ts';
import { inCloudProject, withCopy, withCopyInTurn } from './in-cloud-project.ts';
import { inProject, ok, serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use change requests.';

export const registerChangeRequestHandlers = () =>
  serve(changeRequests, {
    listChangeRequests: withCopy(SIGNED_OUT, listChangeRequests),
    createChangeRequest: withCopyInTurn(SIGNED_OUT, createChangeRequest),
    getUnsharedLocalChanges: inProject(unsharedFiles),
    getChangeRequestDiff: inCloudProject(SIGNED_OUT, ({ config }, { id }) => getChangeRequestDiff(config, id)),
    attemptCrMerge: withCopyInTurn(SIGNED_OUT, (copy, { id }) => attemptMerge(copy, id)),
    closeChangeRequest: inCloudProject(SIGNED_OUT, ({ config }, { id }) => ok(closeChangeRequest(config, id))),
    pushRebasedComponent: withCopyInTurn(SIGNED_OUT, pushMergedUnit),
  });
