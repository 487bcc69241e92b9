import type {
  GitAnswer,
  GitCommit,
  GitCommitted,
  GitHubStatus,
  GitMode,
  GitPulled,
  GitPushed,
  GitReply,
  GitReverted,
  GitStatus,
  GitSwitched,
  PullRequestDraft,
  PullRequestOpened,
} from '../project/git.ts';
import { family, type Outside, operation, outside } from './operation.ts';
import { anyRecord, flag, oneOf, optional, record, type Shaped, text } from './shapes.ts';

const nothing = anyRecord<Record<string, never>>();
const pullRequest = record({ title: text, body: text, draft: flag });
export type PullRequestRequest = Shaped<typeof pullRequest>;

const post = (route: string) => outside.post(`/api/git/${route}`, 'readable', 'Git operation failed');
const get = (route: string) => outside.get(`/api/git/${route}`, 'readable', 'Git operation failed');

/** A failed request is a refusal here. */
const postAnswered = (route: string, error: string): Outside =>
  outside.post(`/api/git/${route}`, 'fixed', error, { otherwise: () => ({ answer: { ok: false, error } }) });

export const git = family({
  gitStatus: operation<GitReply<GitStatus>>(outside.get('/api/git/status', 'fixed', 'Failed to get git status')),
  gitInit: operation<GitAnswer>(outside.post('/api/git/init', 'fixed', 'Failed to initialize git')),
  /** Without `secretFiles`, a new file that may hold a secret refuses the commit and is named. */
  gitCommit: operation<GitCommitted>(outside.post('/api/git/commit', 'fixed', 'Failed to commit')).taking(
    record({ message: text, secretFiles: optional(oneOf('commit', 'leave out')) }),
  ),
  gitLog: operation<GitReply<{ commits: GitCommit[] }>>(outside.get('/api/git/log', 'fixed', 'Failed to get git log')),
  gitDiff: operation<GitReply<{ diff: string }>>(
    outside.get(
      ({ sha }: { sha: string }) => `/api/git/diff?sha=${encodeURIComponent(sha)}`,
      'fixed',
      'Failed to get diff',
    ),
  ).taking(record({ sha: text })),
  gitBranches: operation<GitReply<{ branches: string[]; current: string }>>(
    outside.get('/api/git/branches', 'fixed', 'Failed to list branches'),
  ),
  gitCheckout: operation<GitSwitched>(postAnswered('checkout', 'Failed to switch branch')).taking(
    record({ branch: text, stash: optional(flag) }),
  ),
  gitCreateBranch: operation<GitAnswer>(postAnswered('create-branch', 'Failed to create branch')).taking(
    record({ branch: text }),
  ),
  gitRevert: operation<GitReverted>(outside.post('/api/git/revert', 'fixed', 'Failed to revert')),
  gitFetch: operation<GitAnswer>(post('fetch')).taking(nothing),
  /** `join`: with a remote that is new and has a history of its own. */
  gitPush: operation<GitPushed>(post('push')).taking(record({ join: optional(flag) })),
  /** `putAside`: commits that nobody else has move to a branch of their own where they are in the way. */
  gitPull: operation<GitPulled>(post('pull')).taking(record({ putAside: optional(flag) })),
  gitGitHubStatus: operation<GitReply<GitHubStatus>>(get('github-status')),
  gitPrDraft: operation<GitReply<PullRequestDraft>>(get('pr-draft')),
  gitCreatePullRequest: operation<PullRequestOpened>(post('pr-create')).taking(pullRequest),
  gitFinishMerged: operation<GitSwitched>(post('finish-merged')).taking(
    record({ branch: text, stash: optional(flag) }),
  ),
  gitPublishToGitHub: operation<GitAnswer>(post('publish-github')).taking(record({ private: flag })),
  gitProjectModeGet: operation<GitReply<{ mode: GitMode | null }>>(get('project-mode-get')),
  gitProjectModeSet: operation<GitAnswer>(post('project-mode-set')).taking(
    record({ mode: oneOf('enabled', 'disabled') }),
  ),
  gitSetAuthor: operation<GitAnswer>(post('set-author')).taking(record({ name: text, email: text })),
  /** Changes that the studio has put aside; `apart`, on a branch of their own. */
  gitReturnStashed: operation<GitAnswer>(post('return-stashed')).taking(record({ id: text, apart: optional(flag) })),
  /** After an interrupted switch. What somebody has changed since waits in the stash. */
  gitPutFilesBack: operation<GitAnswer>(post('put-files-back')),
  gitRemoveStaleLock: operation<GitAnswer>(post('remove-stale-lock')),
});
