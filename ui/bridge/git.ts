/*
 * Calls the project's git operations. The ones that look something up mostly pass their reply
 * through `told`, which turns a refusal into a thrown error. The others hand their reply back
 * whole, so their callers must look at `ok` themselves where the reply has one.
 */
import { git } from '../../common/contract/git.ts';
import type { GitMode, GitReply, SecretFilesChoice } from '../../common/project/git.ts';
import { client } from './client.ts';

/**
 * Gives undefined as the request, unlike `nothing` below, which gives an empty object and is used
 * by `gitFetch` alone.
 */
const none = () => undefined;
const nothing = () => ({});
/**
 * The options may be left out altogether: `switching('main')` gives `{ branch: 'main', stash:
 * undefined }`, which makes no choice about stashing.
 */
const switching = (branch: string, { stash }: { stash?: boolean } = {}) => ({ branch, stash });

/** A question that can't be asked, as without an open project, fails with the reason. */
function told<Details>(reply: GitReply<Details>): Details {
  // Only an explicit false throws, and the check narrows the type, so that what is returned below
  // counts as the details.
  if (reply.ok === false) throw new Error(reply.error);
  return reply;
}

export const gitStatus = client(git.gitStatus, none, told);
export const gitInit = client(git.gitInit);
/**
 * The reply doesn't go through `told`, so a refusal carried in it doesn't throw here.
 */
export const gitCommit = client(git.gitCommit, (message: string, secretFiles?: SecretFilesChoice) => ({
  message,
  secretFiles,
}));
export const gitLog = client(git.gitLog, none, told);
export const gitDiff = client(git.gitDiff, (sha: string) => ({ sha }), told);
export const gitBranches = client(git.gitBranches, none, told);
export const gitCheckout = client(git.gitCheckout, switching);
export const gitCreateBranch = client(git.gitCreateBranch, (branch: string) => ({ branch }));
export const gitRevert = client(git.gitRevert);
export const gitFetch = client(git.gitFetch, nothing);
export const gitPush = client(git.gitPush, (join?: boolean) => ({ join }));
export const gitPull = client(git.gitPull, (putAside?: boolean) => ({ putAside }));
export const gitGitHubStatus = client(git.gitGitHubStatus, none, told);
export const gitPrDraft = client(git.gitPrDraft, none, told);
export const gitCreatePullRequest = client(git.gitCreatePullRequest);
export const gitFinishMerged = client(git.gitFinishMerged, switching);
/**
 * The parameter has another name than the field because `private` is reserved in strict code and
 * can't name a parameter.
 */
export const gitPublishToGitHub = client(git.gitPublishToGitHub, (isPrivate: boolean) => ({ private: isPrivate }));
export const gitProjectModeGet = client(git.gitProjectModeGet, none, told);
export const gitProjectModeSet = client(git.gitProjectModeSet, (mode: GitMode) => ({ mode }));
export const gitSetAuthor = client(git.gitSetAuthor);
export const gitReturnStashed = client(git.gitReturnStashed, (id: string, apart?: boolean) => ({ id, apart }));
export const gitPutFilesBack = client(git.gitPutFilesBack);
export const gitRemoveStaleLock = client(git.gitRemoveStaleLock);
