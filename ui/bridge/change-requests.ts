/*
 * Offers the operations on change requests as client functions. Those about a single existing
 * request take its bare id, while creating, merging and pushing take a whole record.
 */
import {
  changeRequests,
  type MergeRequest,
  type NewChangeRequest,
  type RebasedUnit,
} from '../../common/contract/change-requests.ts';
import type { ChangeRequest } from '../../common/sync/change-requests.ts';
import { client, nothing } from './client.ts';

const identified = (id: ChangeRequest['id']) => ({ id });

export const listChangeRequests = client(changeRequests.listChangeRequests);
/**
 * Hands the record on as it is; the mapping only gives the parameter its name and type.
 */
export const createChangeRequest = client(changeRequests.createChangeRequest, (request: NewChangeRequest) => request);
export const getUnsharedLocalChanges = client(changeRequests.getUnsharedLocalChanges);
export const getChangeRequestDiff = client(changeRequests.getChangeRequestDiff, identified);
export const attemptCrMerge = client(changeRequests.attemptCrMerge, (request: MergeRequest) => request);
/**
 * The reply is dropped, so callers can only wait for the end or a failure.
 */
export const closeChangeRequest = client(changeRequests.closeChangeRequest, identified, nothing);
export const pushRebasedComponent = client(changeRequests.pushRebasedComponent, (unit: RebasedUnit) => unit);
