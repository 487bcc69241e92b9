/** The project's git repository and its place on GitHub, as the services tell them. */

export interface GitRemote {
  name: string;
  /** As configured; empty when the remote has none. */
  url: string;
  /** Without user and port; empty when the address can't be read. */
  host: string;
  owner: string | null;
  repo: string | null;
  isGitHub: boolean;
  /** The repository's page. */
  webUrl: string | null;
}

export interface GitStatus {
  /** There is a git to run. */
  available: boolean;
  version: string | null;
  /** The project lies in a work tree, its own or a larger one. */
  initialized: boolean;
  /** "HEAD" while no branch is checked out, unless one is being rebased; empty before the first commit. */
  branch: string;
  dirty: boolean;
  /** The project's, relative to the repository's top folder. A new folder is one entry that ends with "/". */
  changedFiles: string[];
  defaultBranch: string | null;
  upstream: string | null;
  /** Commits that the upstream lacks; without one, those that no remote holds. */
  ahead: number;
  behind: number;
  remote: GitRemote | null;
  /** Uncommitted changes that the studio has put aside and that still wait, if any do. */
  stashed?: StashedChanges[];
  /** Why the files are half those of another commit, if they are. Nothing is committed until they are put back. */
  interrupted?: string;
}

/** Uncommitted changes that the studio has put aside. */
export interface StashedChanges {
  id: string;
  /** Where they were made; empty without a branch. */
  branch: string;
  /** ISO 8601. */
  date: string;
  /** How many. */
  files: number;
}

export const DEFAULT_GIT_STATE: GitStatus = {
  available: false,
  version: null,
  initialized: false,
  branch: '',
  dirty: false,
  changedFiles: [],
  defaultBranch: null,
  upstream: null,
  ahead: 0,
  behind: 0,
  remote: null,
};

/** Whether the designer chose git for a project; null while undecided. */
export type GitMode = 'enabled' | 'disabled';

export interface GitCommit {
  sha: string;
  /** The subject line. */
  message: string;
  /** ISO 8601, by its author's clock. */
  date: string;
  filesChanged: string[];
}

export interface GitHubStatus {
  ghInstalled: boolean;
  ghVersion: string | null;
  /** At the host of the project's remote. */
  ghAuthed: boolean;
  ghUser: string | null;
  /** The pull request of the current branch. */
  pr: PullRequest | null;
}

export interface PullRequest {
  number: number;
  url: string;
  title: string;
  /** In upper case; "MERGED" once merged. */
  state: string;
  isDraft: boolean;
}

export interface PullRequestDraft {
  title: string;
  body: string;
  base: string | null;
  head: string;
  /** GitHub's page for opening it, filled in. */
  compareUrl: string | null;
}

/** One sentence for the user, often git's own. */
export interface GitRefusal {
  ok: false;
  error: string;
  /** Git doesn't know whom to name as the author. */
  needsAuthor?: true;
  /** A lock that no git on this machine holds any more is in the way. */
  hasStaleLock?: true;
  /** This branch and its upstream both have new commits. The own ones can be put aside. */
  hasParted?: true;
  /** The remote holds nothing but what its host has put there, in a history of its own. The two can be joined. */
  isNewRemote?: true;
}

export interface GitAuthor {
  name: string;
  email: string;
}

/** What an action is answered with. It never fails. */
export type GitAnswer<Details = unknown> = ({ ok: true } & Details) | GitRefusal;

/** `stays` names what the team had sent, and the last commit had recorded. */
export type GitReverted = GitAnswer<{ stays?: string[] }>;

/** What a question is answered with: refused only where there is no project to ask about. */
export type GitReply<Details> = (Details & { ok?: undefined }) | GitRefusal;

/** `putAside`: the branch that keeps the commits which only this copy had. */
export type GitPulled = GitAnswer<{ putAside?: string }>;

/** `tookIn`: the remote's branch whose new commits came into this one first, and into its files. */
export type GitPushed = GitAnswer<{ tookIn?: string }>;

export type GitCommitted =
  | {
      ok: true;
      /** Empty when there was nothing to commit. */
      sha: string;
      message: string;
    }
  /** `secrets`: new files that may hold passwords and keys. The designer decides about them. */
  | (GitRefusal & { secrets?: string[] });

/** What becomes of such files. */
export type SecretFilesChoice = 'commit' | 'leave out';

export type GitSwitched =
  | {
      ok: true;
      /**
       * The uncommitted changes don't fit onto this branch. They wait in the stash, and come back when the branch that
       * they were made on is checked out again.
       */
      stashKept?: boolean;
      /** Changes that waited for this branch came back. */
      stashReturned?: boolean;
    }
  /** `dirty`: uncommitted changes are in the way. */
  | (GitRefusal & { dirty?: boolean });

export type PullRequestOpened = GitAnswer<{
  url: string;
  /** The address is GitHub's page on which the user finishes it. */
  viaBrowser?: true;
  tookIn?: string;
}>;
