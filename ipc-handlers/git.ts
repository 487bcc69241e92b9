/*
 * Serves the git operations on the open project's repository. Each request runs through `withGit`
 * or `replacingFiles`, which open the repository, do the work, let `withLockHint` complete the
 * answer and turn a refusal into a record. The second also waits for the sync's turn, and a new
 * operation that may replace files in the folder belongs there. Commits and pulls first gather
 * what git can't know: the platform's excluded patterns, and the files that the cloud has moved
 * past.
 */
import { git } from '../common/contract/git.ts';
import { conventionValue } from '../common/platforms/platform-conventions.ts';
import type { GitRefusal } from '../common/project/git.ts';
import { filledText } from '../common/text/filled-text.ts';
import { controlPlaneAccess } from '../lib/account/control-plane.ts';
import { knownCloudProject } from '../lib/cloud/folder-project.ts';
import { setAuthor } from '../lib/git/author.ts';
import { createGitBranch, gitBranches, switchGitBranch } from '../lib/git/branches.ts';
import { commit, init, revert } from '../lib/git/commits.ts';
import { type CommittedTexts, fetch, pull } from '../lib/git/exchange.ts';
import { putFilesBack } from '../lib/git/folder-change.ts';
import { attempt, openRepository, type Repository } from '../lib/git/git-command.ts';
import { createPullRequest, finishMerged, githubStatus, publishToGitHub } from '../lib/git/github.ts';
import { diff, log } from '../lib/git/history.ts';
import { removeStaleLock, withLockHint } from '../lib/git/index-lock.ts';
import { projectMode, writeProjectMode } from '../lib/git/project-mode.ts';
import { prDraft } from '../lib/git/pull-request-draft.ts';
import { push } from '../lib/git/push.ts';
import { returnStashed } from '../lib/git/put-aside.ts';
import { status } from '../lib/git/status.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { findOvertaken } from '../lib/sync/overtaken-files.ts';
import { findStayingWork } from '../lib/sync/staying-work.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { buildSavedTokens } from '../lib/tokens/saved-tokens.ts';
import { inProject, serve } from './serve.ts';

export const registerGitHandlers = () =>
  serve(git, {
    gitStatus: () => withGit(status),
    gitInit: () => withGit(init),
    gitCommit: ({ message, secretFiles }) =>
      withGit(async (repository) => {
        // Else whoever opens the project next finds a change that nobody made.
        await buildSavedTokens(repository.folder);
        // The patterns are read anew for each commit, after the tokens are built, so a switch of
        // the active platform takes effect at once.
        return commit(repository, message, await excludedFromCommits(repository.folder), secretFiles);
      }),
    gitLog: () => withGit(log),
    gitDiff: ({ sha }) => withGit((repository) => diff(repository, sha)),
    gitBranches: () => withGit(gitBranches),
    gitCheckout: ({ branch, stash }) => replacingFiles((repository) => switchGitBranch(repository, branch, stash)),
    gitCreateBranch: ({ branch }) => withGit((repository) => createGitBranch(repository, branch)),
    // The staying work is handed over as a function, so the copy is opened only if and when
    // `revert` asks for it. It is opened without a connection to the cloud.
    gitRevert: () =>
      replacingFiles((repository) =>
        revert(repository, async () => findStayingWork(await openCopy(repository.folder))),
      ),
    gitFetch: () => withGit(fetch),
    gitPush: ({ join }) => replacingFiles((repository) => push(repository, join)),
    // Which files are overtaken depends on the texts that the remote brings, so `pull` calls back
    // with them once it has them.
    gitPull: ({ putAside }) =>
      replacingFiles((repository) =>
        pull(repository, (theirs) => findOvertakenFiles(repository.folder, theirs), putAside),
      ),
    gitGitHubStatus: () => withGit(githubStatus),
    gitPrDraft: () => withGit(prDraft),
    gitCreatePullRequest: (request) => replacingFiles((repository) => createPullRequest(repository, request)),
    gitFinishMerged: ({ branch, stash }) => replacingFiles((repository) => finishMerged(repository, branch, stash)),
    gitPublishToGitHub: (request) => withGit((repository) => publishToGitHub(repository, request.private)),
    // The mode may be null, and an answer has to be an object, so it is wrapped.
    gitProjectModeGet: () => withGit(async ({ folder }) => ({ mode: await projectMode(folder) })),
    gitProjectModeSet: ({ mode }) => withGit((repository) => writeProjectMode(repository, mode)),
    gitSetAuthor: (author) => withGit((repository) => setAuthor(repository, author)),
    gitReturnStashed: ({ id, apart }) => replacingFiles((repository) => returnStashed(repository, id, apart)),
    gitPutFilesBack: () => replacingFiles(putFilesBack),
    gitRemoveStaleLock: () => withGit(removeStaleLock),
  });

type GitWork<Answer> = (repository: Repository) => Promise<Answer>;

/** Every answer is a record, also without an open project. */
function withGit<Answer extends object>(work: GitWork<Answer>): Promise<Answer | GitRefusal> {
  // `attempt` stands outermost so that it also catches the failure of `inProject` when no project
  // is open.
  return attempt(inProject(answering(work)));
}

/** As `withGit`, for what puts other files onto the disk: a sync under way would take them for edits. */
function replacingFiles<Answer extends object>(work: GitWork<Answer>): Promise<Answer | GitRefusal> {
  // The turn is taken inside `inProject`, so a request without an open project is refused without
  // waiting for a sync. The repository is opened only once the turn has come.
  return attempt(inProject(inSyncTurn(answering(work))));
}

/**
 * Opens the repository for each request, so nothing is carried over from a project that was open
 * before.
 */
function answering<Answer extends object>(work: GitWork<Answer>): (projectRoot: string) => Promise<Answer> {
  return async (projectRoot) => {
    const repository = openRepository(projectRoot);
    return withLockHint(repository, await work(repository));
  };
}

/** None where the cloud can't be asked: git then decides alone. */
async function findOvertakenFiles(projectRoot: string, theirs: CommittedTexts): Promise<string[]> {
  try {
    const access = await controlPlaneAccess();
    // Without a token the lookup is skipped, and a folder that belongs to no known cloud project
    // has no key. Both lead to the empty list below.
    const projectKey = access.token && (await knownCloudProject(projectRoot, access))?.key;
    return projectKey ? await findOvertaken(await openCopy(projectRoot, { ...access, projectKey }), theirs) : [];
  } catch (error) {
    // A failing cloud must not stop a pull, so the error is only logged. The files then get no
    // protection beyond git's own rules.
    console.warn('[git] pulling without the cloud’s history:', error);
    return [];
  }
}

async function excludedFromCommits(projectRoot: string): Promise<string[]> {
  try {
    const { conventions } = await getActivePlatformContext(projectRoot);
    const declared = conventionValue(conventions, 'hooks', 'gitExclude');
    // The value comes from a hand-written file: anything but a list counts as none, and entries
    // that aren't filled text are dropped. `["", drafts/, 7]` leaves `drafts/`.
    return Array.isArray(declared) ? declared.filter((pattern) => filledText(pattern) !== null) : [];
  } catch {
    // A platform context that can't be read doesn't block the commit; it then leaves nothing out
    // on the platform's account.
    return [];
  }
}
