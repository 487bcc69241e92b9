import { git } from '../../common/contract/git.ts';
import type { GitMode } from '../../common/git.ts';
import { client } from './client.ts';

const nothing = () => ({});

export const gitStatus = client(git.gitStatus);
export const gitInit = client(git.gitInit);
export const gitCommit = client(git.gitCommit, (message: string) => ({ message }));
export const gitLog = client(git.gitLog);
export const gitDiff = client(git.gitDiff, (sha: string) => ({ sha }));
export const gitBranches = client(git.gitBranches);
export const gitCheckout = client(git.gitCheckout, (branch: string, { stash }: { stash?: boolean } = {}) => ({
  branch,
  stash,
}));
export const gitCreateBranch = client(git.gitCreateBranch, (branch: string) => ({ branch }));
export const gitRevert = client(git.gitRevert);
export const gitFetch = client(git.gitFetch, nothing);
export const gitPush = client(git.gitPush, nothing);
export const gitPull = client(git.gitPull, nothing);
export const gitGitHubStatus = client(git.gitGitHubStatus);
export const gitPrDraft = client(git.gitPrDraft);
export const gitCreatePullRequest = client(git.gitCreatePullRequest);
export const gitFinishMerged = client(git.gitFinishMerged, (branch: string) => ({ branch }));
export const gitPublishToGitHub = client(git.gitPublishToGitHub, (isPrivate: boolean) => ({ private: isPrivate }));
export const gitProjectModeGet = client(git.gitProjectModeGet);
export const gitProjectModeSet = client(git.gitProjectModeSet, (mode: GitMode) => ({ mode }));
