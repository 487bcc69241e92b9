/*
 * Ties the repository to GitHub through the `gh` command line tool: it reads the sign-in and the
 * open pull request, opens a new one, goes back to the default branch after a merge, and publishes
 * a local folder. What changes something runs inside `attempt` and stops at the first step whose
 * answer isn't `ok`, handing that answer on. Opening a pull request asks for the same status that
 * is reported, and falls back to a browser page without a sign-in. The order of steps matters
 * throughout: a push comes before the request, and a switch before a branch is deleted.
 */
import { basename, resolve } from 'node:path';
import type { PullRequestRequest } from '../../common/contract/git.ts';
import type {
  GitAnswer,
  GitHubStatus,
  GitRemote,
  GitSwitched,
  PullRequest,
  PullRequestOpened,
} from '../../common/project/git.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { refusedName } from './branches.ts';
import { catchUp, fetchUpstream } from './exchange.ts';
import { replacingFiles } from './folder-change.ts';
import {
  attempt,
  gh,
  git,
  NETWORK_TIMEOUT,
  otherwise,
  type Repository,
  refused,
  succeeds,
  tipOf,
} from './git-command.ts';
import { buildCompareUrl } from './pull-request-draft.ts';
import { push } from './push.ts';
import { leaveGitBranch, returnWaitingChanges, switchTo } from './replacing/branch-change.ts';
import { changesWaitingFor } from './replacing/stash.ts';
import { mainRemote } from './repository/remotes.ts';
import { currentGitBranch } from './repository/work-tree.ts';
import { defaultGitBranch } from './status.ts';

/**
 * The later answers are spread over this one, so whatever hasn't been found out yet stays false or
 * null.
 */
const WITHOUT_GH: GitHubStatus = { ghInstalled: false, ghVersion: null, ghAuthed: false, ghUser: null, pr: null };

export async function githubStatus(repository: Repository): Promise<GitHubStatus> {
  const ghVersion = await gh(repository, ['--version']).catch(otherwise(null));
  if (ghVersion === null) return WITHOUT_GH;
  const installed = { ...WITHOUT_GH, ghInstalled: true, ghVersion };
  // `gh` keeps a sign-in for each host, so the one of the main remote is asked about. With `||`,
  // an empty host falls back as well.
  const host = (await mainRemote(repository))?.host || 'github.com';
  if (!(await succeeds(gh(repository, ['auth', 'status', '--hostname', host])))) return installed;
  // A failed lookup of the name leaves it null, while the sign-in still counts.
  const ghUser = await gh(repository, ['api', 'user', '--jq', '.login']).catch(otherwise(null));
  return { ...installed, ghAuthed: true, ghUser, pr: await pullRequestHere(repository) };
}

/** Pushes the branch, then opens the pull request: by `gh`, or on the page that the answer names. */
export function createPullRequest(repository: Repository, request: PullRequestRequest): Promise<PullRequestOpened> {
  return attempt(async () => {
    const { title, body, draft } = request;
    const [remote, base, branch] = await Promise.all([
      mainRemote(repository),
      defaultGitBranch(repository),
      currentGitBranch(repository),
    ]);
    // Both refusals come before the push, so nothing reaches the remote for a request that can't
    // be made.
    if (!remote?.isGitHub || !base) return refused('A GitHub remote and default branch are required.');
    if (branch === base) return refused('Start a branch before opening a pull request.');
    // `gh pr create` with `--head` pushes nothing itself, and GitHub can only compare a branch
    // that it has.
    const pushed = await push(repository);
    if (!pushed.ok) return pushed;
    // What the push reports besides `ok`, such as the base it `tookIn`, goes along in either
    // answer below.
    const { ok, ...news } = pushed;

    if (!(await githubStatus(repository)).ghAuthed) {
      const url = buildCompareUrl(remote, base, branch, title, body);
      return url ? { ok, ...news, viaBrowser: true, url } : refused('Could not build a GitHub compare URL.');
    }
    const create = ['pr', 'create', '--title', title, '--body', body, '--base', base, '--head', branch];
    // On success `gh` prints the address of the new pull request, which becomes `url`.
    return { ok, ...news, url: await gh(repository, [...create, ...(draft ? ['--draft'] : [])], NETWORK_TIMEOUT) };
  });
}

/**
 * Back to the default branch, with what was merged; with `stash`, uncommitted changes move along. The branch goes, unless
 * it has commits that were never pushed or changes that didn't fit.
 */
export function finishMerged(repository: Repository, branch: string, stash = false): Promise<GitSwitched> {
  return attempt(async () => {
    const [base, remote] = await Promise.all([defaultGitBranch(repository), mainRemote(repository)]);
    const obstacle = refusedName(branch);
    if (obstacle) return refused(obstacle);
    if (!base) return refused('Could not determine the default branch.');
    const upstream = `${base}@{upstream}`;
    // A failed fetch is kept as a value here: the switch to the base still takes place, and only
    // then is the failure returned.
    const fetched = await attempt(() => fetchUpstream(repository, base));
    return replacingFiles(repository, async () => {
      const change = { target: base, commits: [base, ...(fetched.ok ? [upstream] : [])], stash };
      const left = await leaveGitBranch(repository, change, async () => {
        const switched = await switchTo(repository, base);
        if (!switched.ok) return switched;
        if (!fetched.ok) return fetched;
        // Counts commits of the base, now checked out, that neither the merged branch nor a
        // remote-tracking branch has. Two unpushed commits on the base that the branch holds too
        // still give 0.
        const onlyHere = await git(repository, ['rev-list', '--count', 'HEAD', '--not', branch, '--remotes']);
        const caughtUp = await catchUp(repository, [], onlyHere === '0');
        return !caughtUp.ok && caughtUp.hasParted ? refused(partedAt(base)) : caughtUp;
      });
      if (!left.ok) return left;
      // Git refuses to delete the branch that is checked out, so this has to follow the switch. A
      // branch for which changes are still waiting stays.
      if ((await changesWaitingFor(repository, branch)) === null) await deleteMerged(repository, branch, remote);
      return left.stashKept ? left : returnWaitingChanges(repository, base);
    });
  });
}

const partedAt = (branch: string) =>
  `You and the remote each have new commits on ${branch}. Switch to ${branch}, and “Pull” offers to keep yours on a branch of their own.`;

/** Makes a new GitHub repository of one that only lives on this machine. */
export function publishToGitHub(repository: Repository, isPrivate: boolean): Promise<GitAnswer> {
  return attempt(async () => {
    // `resolve` comes first because the `basename` of a relative folder such as `.` would be just
    // `.`.
    const name = basename(resolve(repository.folder));
    const visibility = isPrivate ? '--private' : '--public';
    const create = ['repo', 'create', name, visibility, '--source', '.', '--remote', 'origin', '--push'];
    await gh(repository, create, NETWORK_TIMEOUT);
    return { ok: true };
  });
}

/** The default branch is never the head of one. */
async function pullRequestHere(repository: Repository): Promise<PullRequest | null> {
  const [branch, base] = await Promise.all([currentGitBranch(repository), defaultGitBranch(repository)]);
  if (branch === '' || branch === base) return null;
  const fields = 'number,url,title,state,isDraft';
  // `gh` exits with an error where the branch has no pull request. That is an ordinary case, so it
  // mustn't fail the whole status.
  const found = await gh(repository, ['pr', 'view', '--json', fields]).catch(otherwise(''));
  return jsonRecord(found) as PullRequest | null;
}

async function deleteMerged(repository: Repository, branch: string, remote: GitRemote | null): Promise<void> {
  const [local, shared] = await Promise.all([
    tipOf(repository, `refs/heads/${branch}`),
    remote && tipOf(repository, `refs/remotes/${remote.name}/${branch}`),
  ]);
  // GitHub may have merged it as one new commit, in which git doesn't recognise the branch.
  const isShared = local !== '' && local === shared;
  // `-d` refuses a branch that git doesn't see as merged; `-D` asks nothing, so it is kept for a
  // tip that equals the remote's, where no commit exists only here. Two empty tips would be equal
  // too, hence the check above. If git refuses, the branch simply stays.
  await git(repository, ['branch', isShared ? '-D' : '-d', branch]).catch(otherwise(''));
}
