import { changeRequests } from '../common/contract/change-requests.ts';
import {
  attemptMerge,
  createChangeRequest,
  listChangeRequests,
  pushMergedUnit,
} from '../lib/branches/change-requests.ts';
import { unsharedFiles } from '../lib/branches/unshared-files.ts';
import { closeChangeRequest, getChangeRequestDiff } from '../lib/cloud/change-requests.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { inCloudProject } from './in-cloud-project.ts';
import { inProject, ok, serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use change requests.';

export const registerChangeRequestHandlers = () =>
  serve(changeRequests, {
    listChangeRequests: inCloudProject(SIGNED_OUT, ({ projectRoot, config }) =>
      listChangeRequests(projectRoot, config),
    ),
    createChangeRequest: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(({ projectRoot, config }, request) => createChangeRequest(projectRoot, config, request)),
    ),
    getUnsharedLocalChanges: inProject(unsharedFiles),
    getChangeRequestDiff: inCloudProject(SIGNED_OUT, ({ config }, { id }) => getChangeRequestDiff(config, id)),
    attemptCrMerge: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(({ projectRoot, config }, { id }) => attemptMerge(projectRoot, config, id)),
    ),
    closeChangeRequest: inCloudProject(SIGNED_OUT, ({ config }, { id }) => ok(closeChangeRequest(config, id))),
    pushRebasedComponent: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(({ projectRoot, config }, unit) => pushMergedUnit(projectRoot, config, unit)),
    ),
  });
