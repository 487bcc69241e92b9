/** A project's branches. Each is cut from "main" and holds all that the project has. */
import {
  type BranchRecord,
  type BranchUpdateResult,
  DEFAULT_BRANCH,
  type MergeConflict,
} from '../../common/sync/branches.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, recordsOf } from '../../common/values/records.ts';
import { LONG_ANSWER_MS, listIn, nameIn, toManifest, unreadable, wholeNumber } from './answers.ts';
import { askProject, projectPath, type TransportConfig } from './project-requests.ts';

export async function listBranches(config: TransportConfig): Promise<BranchRecord[]> {
  const failure = 'Listing branches failed';
  const path = projectPath(config, 'branches');
  const { branches } = await askProject(config, path, { failure, hidesReason: true });
  // A single entry that can't be read is left out, since `toBranch` answers null for it and the
  // empty list adds nothing. An answer that is no list at all fails instead, so it can't pass for
  // a project without branches.
  return listIn(branches, failure).flatMap((sent) => toBranch(sent) ?? []);
}

export async function createBranch(config: TransportConfig, name: string): Promise<BranchRecord> {
  const failure = 'Creating branch failed';
  const question = { body: { name, base: DEFAULT_BRANCH }, failure, timeLimit: LONG_ANSWER_MS };
  const { branch } = await askProject(config, projectPath(config, 'branches'), question);
  return answeredBranch(branch, failure);
}

/** Closes a branch: its history stays, and it takes no more changes. */
export async function closeBranch(config: TransportConfig, name: string): Promise<BranchRecord> {
  const failure = 'Closing branch failed';
  const path = projectPath(config, 'branches', name);
  const { branch } = await askProject(config, path, { method: 'DELETE', failure });
  return answeredBranch(branch, failure);
}

/** What an update would bring. */
export const getBranchUpdateStatus = (config: TransportConfig, name: string) => askForUpdate(config, name, 'GET');

/** Brings a branch what its base has since got, apart from the units that both have changed. */
export const updateBranchFromBase = (config: TransportConfig, name: string) => askForUpdate(config, name, 'POST');

/**
 * Asking and updating share one address and one form of answer; only the method decides whether
 * the branch is changed. The result lacks `texts`, as its type says, so whoever needs them has to
 * add them.
 */
async function askForUpdate(
  config: TransportConfig,
  name: string,
  method: 'GET' | 'POST',
): Promise<Omit<BranchUpdateResult, 'texts'>> {
  const failure = 'Updating the branch failed';
  const path = projectPath(config, 'branches', name, 'update');
  const fields = await askProject(config, path, { method, failure, timeLimit: LONG_ANSWER_MS });
  const { base, components, tokens, conflicts } = fields;
  // Strict where a mistake would mislead, lenient elsewhere: a missing base or an unreadable
  // conflict fails the request, while versions and the token count fall back to 0. A
  // `from_version` of null or "abc" gives 0, and "3" gives 3.
  return {
    base: nameIn(base, failure),
    components: recordsOf(components).map((sent) => ({
      name: String(sent.name),
      platform: filledText(sent.platform) ?? '',
      fromVersion: Number(sent.from_version) || 0,
      toVersion: Number(sent.to_version) || 0,
    })),
    tokens: Number(tokens) || 0,
    conflicts: toMergeConflicts(conflicts, failure),
  };
}

/** A conflict that can't be read must not be passed over: the merge would seem to go through without it. */
export function toMergeConflicts(sent: unknown, failure: string): MergeConflict[] {
  return recordsOf(sent).map((conflict) => {
    const { name, platform, source_version, target_version, target_manifest, target_spec_sha } = conflict;
    // A missing or null `source_version` counts as 0, but `target_version` must be there. Both
    // must be real whole numbers: the text "2" is refused, not converted. A missing manifest
    // becomes an empty one, whereas one with a value that is no blob SHA fails the request.
    // Answers to a merge of a change request are read here too.
    return {
      name: nameIn(name, failure),
      platform: filledText(platform) ?? '',
      sourceVersion: wholeNumber(source_version ?? 0, failure),
      targetVersion: wholeNumber(target_version, failure),
      targetManifest: toManifest(target_manifest, failure),
      targetSpecSha: filledText(target_spec_sha),
    };
  });
}

/**
 * For requests about one branch, where leaving out what can't be read, as the list does, would
 * leave nothing to return. The cloud may already have carried out the request by then, so this
 * error doesn't prove that nothing has changed.
 */
function answeredBranch(sent: unknown, failure: string): BranchRecord {
  const branch = toBranch(sent);
  if (!branch) throw unreadable(failure);
  return branch;
}

/**
 * Null only when there is no usable name, as nothing could be asked about such a branch. Every
 * other field has a fallback.
 */
function toBranch(sent: unknown): BranchRecord | null {
  const {
    name,
    status,
    protected: isProtected,
    requires_review,
    accepts_direct_pushes,
    base,
    created_at,
  } = fieldsOf(sent);
  if (filledText(name) === null) return null;
  // Servers that don't protect branches don't say.
  const acceptsDirectPushes = accepts_direct_pushes !== false;
  // Any status other than "merged" or "closed", even a missing one, counts as open. An explicit
  // `requires_review` wins; without it, a review is required exactly when direct pushes are
  // refused. So a server that sends only `accepts_direct_pushes: false` gives `requiresReview:
  // true`, and one that sends neither gives false, with direct pushes accepted.
  return {
    name: String(name),
    status: status === 'merged' || status === 'closed' ? status : 'open',
    protected: isProtected === true,
    requiresReview: typeof requires_review === 'boolean' ? requires_review : !acceptsDirectPushes,
    acceptsDirectPushes,
    base: filledText(base),
    createdAt: filledText(created_at) ?? '',
  };
}
