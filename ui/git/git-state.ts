import {
  DEFAULT_GIT_STATE,
  type GitAnswer,
  type GitCommit,
  type GitCommitted,
  type GitHubStatus,
  type GitMode,
  type GitPulled,
  type GitPushed,
  type GitRefusal,
  type GitReverted,
  type GitStatus,
  type GitSwitched,
  type PullRequestOpened,
  type SecretFilesChoice,
} from '../../common/project/git.ts';
import {
  gitBranches,
  gitCheckout,
  gitCommit,
  gitCreateBranch,
  gitCreatePullRequest,
  gitDiff,
  gitFetch,
  gitFinishMerged,
  gitGitHubStatus,
  gitInit,
  gitLog,
  gitPrDraft,
  gitProjectModeGet,
  gitProjectModeSet,
  gitPublishToGitHub,
  gitPull,
  gitPush,
  gitPutFilesBack,
  gitRemoveStaleLock,
  gitReturnStashed,
  gitRevert,
  gitSetAuthor,
  gitStatus,
} from '../bridge/git.ts';
import { isWindowMinimized } from '../bridge/realtime.ts';
import { createStore, createTurns } from '../store/store.ts';
import { tellReplacedFiles } from '../workspace/library-files.ts';
import { project } from '../workspace/project.ts';

const REFRESH_MS = 30_000;

/** The open project's repository, and what the designer decided about it. */
export interface GitState extends GitStatus {
  branches: string[];
  /** Null while undecided. */
  mode: GitMode | null;
  /** The studio works with the repository. */
  active: boolean;
  /** How GitHub sees the current branch; null until it has been asked for. */
  github: GitHubStatus | null;
  panelOpen: boolean;
}

/** A status names them only while there are any. */
const NOTHING_OPEN = { stashed: undefined, interrupted: undefined };
const NO_PROJECT = { ...NOTHING_OPEN, ...DEFAULT_GIT_STATE, branches: [], mode: null, active: false };

export const gitState = createStore<GitState>({ ...NO_PROJECT, github: null, panelOpen: false });

const turn = createTurns();
const githubTurn = createTurns();

/** Keeps the state true while the studio is shown. Answers how to end that. */
export function followRepository(): () => void {
  void refresh();
  // A frame of the page, such as the preview, takes the focus without anybody leaving the window.
  let hasLeft = true;
  const leave = () => {
    hasLeft = !(document.activeElement instanceof HTMLIFrameElement);
  };
  const comeBack = () => {
    if (!hasLeft || !gitState.get().active) return;
    hasLeft = false;
    void refresh();
    if (gitState.get().panelOpen) refreshGitHub().catch(() => {});
  };
  const timer = setInterval(() => {
    if (!gitState.get().active) return;
    void isWindowMinimized().then((isMinimized) => (isMinimized ? undefined : refresh()), refresh);
  }, REFRESH_MS);
  window.addEventListener('blur', leave);
  window.addEventListener('focus', comeBack);
  return () => {
    clearInterval(timer);
    window.removeEventListener('blur', leave);
    window.removeEventListener('focus', comeBack);
  };
}

/** Reads the repository again. Never fails: one that can't be read counts as no git. */
export async function refresh(): Promise<void> {
  const isNewest = turn();
  const take = (read: Partial<GitState>) => {
    if (isNewest()) takeOver(read);
  };
  if (!project.get().root) return take(NO_PROJECT);
  try {
    const [status, { mode }] = await Promise.all([gitStatus(), gitProjectModeGet()]);
    take({ ...NOTHING_OPEN, ...status, mode });
    const { branches } = status.initialized ? await gitBranches() : { branches: [] };
    take({ branches });
  } catch {
    take({ ...NOTHING_OPEN, ...DEFAULT_GIT_STATE });
  }
}

/** Asks the remote and GitHub, which takes a while: for an open panel, or when somebody wants to know. */
export async function refreshGitHub(): Promise<void> {
  if (!project.get().root) return;
  const isNewest = githubTurn();
  const { active, remote, branch } = gitState.get();
  if (active && remote) await gitFetch().catch(() => {});
  const github = await gitGitHubStatus();
  if (isNewest() && gitState.get().branch === branch) gitState.set({ github });
  await refresh();
}

export async function setMode(mode: GitMode): Promise<void> {
  accepted(await gitProjectModeSet(mode), 'Could not update git settings');
  takeOver({ mode });
  await refresh();
}

/** Whoever asks for a repository wants to work with it. */
export async function initRepo(): Promise<void> {
  const reply = await gitInit();
  await refresh();
  // What failed may have come after the repository was there.
  if (gitState.get().initialized) await setMode('enabled');
  accepted(reply, 'Could not initialize git');
}

/** Without `secretFiles`, a new file that may hold a secret refuses the commit. */
export async function commitChanges(
  message: string,
  secretFiles?: SecretFilesChoice,
): Promise<GitCommitted & { ok: true }> {
  const reply = accepted(await gitCommit(message, secretFiles), 'Could not commit changes');
  await refresh();
  return reply;
}

export const revertLast = (): Promise<GitReverted> => thenReadFiles(gitRevert());
export const fetchRemote = (): Promise<GitAnswer> => thenRefresh(gitFetch());
/** `join`: with a remote that is new and has a history of its own. */
export const pushRemote = (join?: boolean): Promise<GitPushed> => thenReadNews(gitPush(join));
/** `putAside`: commits that only this copy has move to a branch of their own where they are in the way. */
export const pullRemote = (putAside?: boolean): Promise<GitPulled> => thenReadFiles(gitPull(putAside));
export const createGitBranch = (name: string): Promise<GitAnswer> => thenRefresh(gitCreateBranch(name));
export const switchGitBranch = (branch: string, options?: { stash?: boolean }): Promise<GitSwitched> =>
  thenReadFiles(gitCheckout(branch, options));
/** Back to the default branch. The merged one goes, unless it has commits that were never pushed. */
export const finishMergedGitBranch = (branch: string, options?: { stash?: boolean }): Promise<GitSwitched> =>
  thenReadFiles(gitFinishMerged(branch, options));
/** Changes that were put aside; `apart`, on a branch of their own. */
export const returnStashed = (id: string, apart?: boolean): Promise<GitAnswer> =>
  thenReadFiles(gitReturnStashed(id, apart));
export const putFilesBack = (): Promise<GitAnswer> => thenReadFiles(gitPutFilesBack());
export const removeStaleLock = gitRemoveStaleLock;
export const setAuthor = gitSetAuthor;
export const openPullRequest = (title: string, body: string, draft: boolean): Promise<PullRequestOpened> =>
  thenReadNews(gitCreatePullRequest({ title, body, draft }));

/** A proposal for the current branch. */
export const getPrDraft = gitPrDraft;

export async function publishGitHub(isPrivate: boolean): Promise<GitAnswer> {
  const reply = await gitPublishToGitHub(isPrivate);
  // It is published, whatever this has to say.
  await refreshGitHub().catch(() => {});
  return reply;
}

export async function fetchLog(): Promise<GitCommit[]> {
  return (await gitLog()).commits;
}

export async function fetchDiff(sha: string): Promise<string> {
  return (await gitDiff(sha)).diff;
}

export function setPanelOpen(panelOpen: boolean): void {
  gitState.set({ panelOpen });
}

function takeOver(read: Partial<GitState>): void {
  const before = gitState.get();
  const { available, initialized, mode, branch } = { ...before, ...read };
  const active = available && initialized && mode === 'enabled';
  // Another branch, whoever changed it, has another pull request.
  gitState.set({ ...read, active, ...(branch !== before.branch && { github: null }) });
}

/** For what changes files that the studio shows. */
async function thenReadFiles<Reply extends { ok: boolean }>(action: Promise<Reply>): Promise<Reply> {
  const { branch } = gitState.get();
  const reply = await thenRefresh(action);
  // A merged branch may have been left, and what came after that failed.
  if (reply.ok || gitState.get().branch !== branch) tellReplacedFiles();
  return reply;
}

/** For a push, which seldom brings anything. */
async function thenReadNews<Reply extends GitPushed>(action: Promise<Reply>): Promise<Reply> {
  const reply = await thenRefresh(action);
  if (reply.ok && reply.tookIn) tellReplacedFiles();
  return reply;
}

async function thenRefresh<Reply>(action: Promise<Reply>): Promise<Reply> {
  const reply = await action;
  await refresh();
  return reply;
}

/** With what the designer can do about it. */
export class GitRefused extends Error {
  readonly refusal: GitRefusal;

  constructor(refusal: GitRefusal, otherwise: string) {
    super(refusal.error || otherwise);
    this.refusal = refusal;
  }
}

function accepted<Reply extends GitAnswer>(reply: Reply, otherwise: string): Extract<Reply, { ok: true }> {
  if (!reply.ok) throw new GitRefused(reply, otherwise);
  return reply as Extract<Reply, { ok: true }>;
}
