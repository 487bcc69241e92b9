import type {
  GitAnswer,
  GitAuthor,
  GitCommit,
  GitCommitted,
  GitHubStatus,
  GitMode,
  GitReply,
  GitStatus,
  GitSwitched,
  PullRequestDraft,
  PullRequestOpened,
  PullRequestRequest,
  SecretFilesChoice,
} from '../project/git.ts';
import { family, type Outside, operation, outside } from './operation.ts';
import { anyRecord, flag, oneOf, optional, record, text } from './shapes.ts';

type Nothing = Record<string, never>;

const post = (route: string) => outside.post(`/api/git/${route}`, 'readable', 'Git operation failed');
const get = (route: string) => outside.get(`/api/git/${route}`, 'readable', 'Git operation failed');

/** A failed request is a refusal here. */
const postAnswered = (route: string, error: string): Outside =>
  outside.post(`/api/git/${route}`, 'fixed', error, { otherwise: () => ({ answer: { ok: false, error } }) });

export const git = family({
  gitStatus: operation<void, GitReply<GitStatus>>(outside.get('/api/git/status', 'fixed', 'Failed to get git status')),
  gitInit: operation<void, GitAnswer>(outside.post('/api/git/init', 'fixed', 'Failed to initialize git')),
  /** Without `secretFiles`, a new file that may hold a secret refuses the commit and is named. */
  gitCommit: operation<{ message: string; secretFiles?: SecretFilesChoice }, GitCommitted>(
    outside.post('/api/git/commit', 'fixed', 'Failed to commit'),
    record({ message: text, secretFiles: optional(oneOf('commit', 'leave out')) }),
  ),
  gitLog: operation<void, GitReply<{ commits: GitCommit[] }>>(
    outside.get('/api/git/log', 'fixed', 'Failed to get git log'),
  ),
  gitDiff: operation<{ sha: string }, GitReply<{ diff: string }>>(
    outside.get(
      ({ sha }: { sha: string }) => `/api/git/diff?sha=${encodeURIComponent(sha)}`,
      'fixed',
      'Failed to get diff',
    ),
    record({ sha: text }),
  ),
  gitBranches: operation<void, GitReply<{ branches: string[]; current: string }>>(
    outside.get('/api/git/branches', 'fixed', 'Failed to list branches'),
  ),
  gitCheckout: operation<{ branch: string; stash?: boolean }, GitSwitched>(
    postAnswered('checkout', 'Failed to switch branch'),
    record({ branch: text, stash: optional(flag) }),
  ),
  gitCreateBranch: operation<{ branch: string }, GitAnswer>(
    postAnswered('create-branch', 'Failed to create branch'),
    record({ branch: text }),
  ),
  gitRevert: operation<void, GitAnswer>(outside.post('/api/git/revert', 'fixed', 'Failed to revert')),
  gitFetch: operation<Nothing, GitAnswer>(post('fetch'), anyRecord()),
  gitPush: operation<Nothing, GitAnswer>(post('push'), anyRecord()),
  gitPull: operation<Nothing, GitAnswer>(post('pull'), anyRecord()),
  gitGitHubStatus: operation<void, GitReply<GitHubStatus>>(get('github-status')),
  gitPrDraft: operation<void, GitReply<PullRequestDraft>>(get('pr-draft')),
  gitCreatePullRequest: operation<PullRequestRequest, PullRequestOpened>(
    post('pr-create'),
    record({ title: text, body: text, draft: flag }),
  ),
  gitFinishMerged: operation<{ branch: string; stash?: boolean }, GitSwitched>(
    post('finish-merged'),
    record({ branch: text, stash: optional(flag) }),
  ),
  gitPublishToGitHub: operation<{ private: boolean }, GitAnswer>(post('publish-github'), record({ private: flag })),
  gitProjectModeGet: operation<void, GitReply<{ mode: GitMode | null }>>(get('project-mode-get')),
  gitProjectModeSet: operation<{ mode: GitMode }, GitAnswer>(
    post('project-mode-set'),
    record({ mode: oneOf('enabled', 'disabled') }),
  ),
  gitSetAuthor: operation<GitAuthor, GitAnswer>(post('set-author'), record({ name: text, email: text })),
  /** Changes that the studio has put aside; `apart`, on a branch of their own. */
  gitReturnStashed: operation<{ id: string; apart?: boolean }, GitAnswer>(
    post('return-stashed'),
    record({ id: text, apart: optional(flag) }),
  ),
  /** After an interrupted switch. What somebody has changed since waits in the stash. */
  gitPutFilesBack: operation<void, GitAnswer>(post('put-files-back')),
  gitRemoveStaleLock: operation<void, GitAnswer>(post('remove-stale-lock')),
});
