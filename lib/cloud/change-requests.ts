/** Requests to add a branch to another one. Teammates review them in the cloud. */
import type { NewChangeRequest } from '../../common/contract/change-requests.ts';
import type { MergeConflict } from '../../common/sync/branches.ts';
import type { ChangeRequest, ChangeRequestDiff } from '../../common/sync/change-requests.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, recordsOf } from '../../common/values/records.ts';
import { requestControlPlane } from '../account/control-plane.ts';
import { LONG_ANSWER_MS, listIn, unreadable } from './answers.ts';
import { toMergeConflicts } from './branches.ts';
import { askProject, projectPath, type TransportConfig, transportError } from './project-requests.ts';

/**
 * May be a number or a text: `toChangeRequest` lets both through as they were sent, and the paths
 * below are built from either.
 */
type Id = ChangeRequest['id'];

export async function listChangeRequests(config: TransportConfig): Promise<ChangeRequest[]> {
  const failure = 'Listing change requests failed';
  const path = projectPath(config, 'change-requests');
  const { change_requests: sent } = await askProject(config, path, { failure, hidesReason: true });
  // Requests without a usable id are dropped one by one; an answer that is no list fails as a
  // whole.
  return listIn(sent, failure).flatMap((request) => toChangeRequest(request) ?? []);
}

export async function getChangeRequestDiff(config: TransportConfig, id: Id): Promise<Omit<ChangeRequestDiff, 'texts'>> {
  const failure = 'Loading the change request failed';
  const path = projectPath(config, 'change-requests', id);
  const { diff } = await askProject(config, path, { failure, hidesReason: true });
  const { components, tokens } = fieldsOf(diff);
  // Read leniently: versions that are no numbers become 0, and missing texts become empty ones.
  // The changed tokens come as a list here, of which only the length is kept, while the update of
  // a branch is answered with a number. Anything but a list counts as 0 changes.
  return {
    components: recordsOf(components).map((unit) => ({
      name: String(unit.name),
      platform: filledText(unit.platform) ?? '',
      kind: filledText(unit.kind) ?? '',
      sourceVersion: Number(unit.source_version) || 0,
      targetVersion: Number(unit.target_version) || 0,
    })),
    tokenChanges: Array.isArray(tokens) ? tokens.length : 0,
  };
}

/**
 * A branch without changes is an expected outcome, returned as a value so that the caller can
 * offer `allowEmpty`. Every other refusal is thrown.
 */
export async function createChangeRequest(
  config: TransportConfig,
  { source, title, description, allowEmpty }: NewChangeRequest & Pick<ChangeRequest, 'source'>,
): Promise<{ ok: true; changeRequest: ChangeRequest } | { ok: false; error: 'no_changes'; message: string }> {
  const failure = 'Creating the change request failed';
  const body = { source, title, description, ...(allowEmpty && { allow_empty: true }) };
  const request = { body, timeLimit: LONG_ANSWER_MS };
  // The plain request hands back the reply even when it is a refusal, so that its status and error
  // can be looked at here.
  const reply = await requestControlPlane(config, projectPath(config, 'change-requests'), request);
  // Both must match: a 422 for another reason goes on to the general error below. This has to come
  // before the check of `reply.ok`, which would throw for this case as well.
  if (reply.status === 422 && reply.fields.error === 'no_changes') {
    const message = filledText(reply.fields.message) ?? 'This branch has no changes.';
    return { ok: false, error: 'no_changes', message };
  }
  if (!reply.ok) throw transportError(reply, failure);
  const changeRequest = toChangeRequest(reply.fields.change_request);
  if (!changeRequest) throw unreadable(failure);
  return { ok: true, changeRequest };
}

/**
 * Conflicts are returned, not thrown, for the caller to settle. On success the answer's content
 * isn't read, so whoever needs the merged request has to ask for it again.
 */
export async function mergeChangeRequest(
  config: TransportConfig,
  id: Id,
): Promise<{ ok: true } | { ok: false; conflicts: MergeConflict[] }> {
  const failure = 'Merging the change request failed';
  const path = projectPath(config, 'change-requests', id, 'merge');
  const reply = await requestControlPlane(config, path, { method: 'POST', timeLimit: LONG_ANSWER_MS });
  if (reply.ok) return { ok: true };
  // A 409 with any other error is thrown. If one of the conflicts can't be read,
  // `toMergeConflicts` throws too, so the caller never gets a list that is silently too short.
  if (reply.status === 409 && reply.fields.error === 'merge_conflicts') {
    return { ok: false, conflicts: toMergeConflicts(reply.fields.conflicts, failure) };
  }
  throw transportError(reply, failure);
}

/**
 * The answer is discarded: that this resolves is the only sign of success, and a failure arrives
 * as an error.
 */
export async function closeChangeRequest(config: TransportConfig, id: Id): Promise<void> {
  const path = projectPath(config, 'change-requests', id, 'close');
  await askProject(config, path, { method: 'POST', failure: 'Closing the change request failed' });
}

function toChangeRequest(sent: unknown): ChangeRequest | null {
  const { id, title, description, status, source, target, author, created_at, merged_at } = fieldsOf(sent);
  // Without an id a request could be neither opened, merged nor closed. Numbers pass as they are,
  // even 0, which a plain test for truth would refuse; a text must have content.
  if (typeof id !== 'number' && filledText(id) === null) return null;
  // Missing texts become empty ones, but `mergedAt` stays null, which keeps "not merged" apart
  // from a date. The status is passed on just as the cloud sent it.
  return {
    id: id as Id,
    title: filledText(title) ?? '',
    description: filledText(description) ?? '',
    status: status as ChangeRequest['status'],
    source: filledText(source) ?? '',
    target: filledText(target) ?? '',
    author: filledText(author) ?? '',
    createdAt: filledText(created_at) ?? '',
    mergedAt: filledText(merged_at),
  };
}
