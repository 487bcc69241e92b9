/**
 * Puts what a failure means for the user before what git said about it. `inPlainWords` goes
 * through `MEANINGS` from the top and takes the first entry whose pattern fits, so the order is
 * part of the logic: where two entries fit the same text, the more telling one has to stand
 * higher. The patterns expect English messages. A text that fits no entry is shown without a
 * meaning, less the lines that only help in a terminal.
 */
interface Meaning {
  /**
   * Tested against the whole failure, which may have several lines. The entry for a failed undo
   * needs the `s` flag to reach from "Revert failed:" across line ends, and the one for git's own
   * files needs `m` so that "permission denied" may end any line. A `g` flag would do harm: `test`
   * would remember its last position, and the shared pattern could miss the next failure.
   */
  said: RegExp;
  /**
   * Has to make sense with git's words below it, unless `isAll` is set. The entry for dubious
   * ownership even points to "the command below", which stands in those words. The tests compare
   * the opening words of many of these texts.
   */
  means: string;
  /** Git's own words would add nothing. */
  isAll?: boolean;
}

/** What git says in the commonest cases, for somebody who never used it. */
const MEANINGS: Meaning[] = [
  {
    // Before all that a full disk leads to. Of a file of the project, git only says that it couldn't write it.
    said: /no space left on device|out of diskspace|quota exceeded|unable to write file|disk has no room/i,
    means: 'The disk is full. Make some room on it, then try again.',
  },
  {
    said: /read-only file system/i,
    means:
      'This project lies on a disk that can only be read right now. Make the disk writable, or copy the project to another one.',
  },
  {
    // Of a remote that lets nobody in, git speaks otherwise.
    said: /insufficient permission for adding|\.git\b.*: permission denied$|permission denied, \w+ .*\.git\b/im,
    means:
      'Some of git’s own files in this project belong to another user of this computer, as after one “sudo git …”. To get them back, run “sudo chown -R $(id -un) .git” in a terminal, in the folder that holds “.git”.',
  },
  {
    said: /tell me who you are|auto-detect email/i,
    means:
      'Git signs every commit with a name, and doesn’t know yours yet. Press “Commit” in the git panel: it asks for your name.',
    isAll: true,
  },
  {
    said: /\(fetch first\)|\(non-fast-forward\)/i,
    means: 'The remote has new commits on this branch. Pull them first, then push.',
    isAll: true,
  },
  {
    said: /^Revert failed:.*would be overwritten by merge/s,
    means: 'You have changed the same files since the last commit, so undoing it would lose that.',
    isAll: true,
  },
  {
    said: /would be overwritten by merge|local changes .* would be overwritten by checkout/,
    means:
      'The remote has changed the same files as you. Start a new branch and commit your changes there, then switch back here and pull.',
  },
  {
    said: /untracked working tree files would be overwritten by checkout/,
    means: 'That branch has other files of the same names, and git keeps no copy of yours. Move or rename them first.',
  },
  {
    said: /protected branch|through a pull request/i,
    means: 'This branch takes no commits directly. Start a new branch and open a pull request for it.',
    isAll: true,
  },
  {
    said: /is not a valid branch name/i,
    means: 'That can’t be the name of a branch. Use letters, digits, “-” and “/”, without blanks.',
    isAll: true,
  },
  {
    said: /cannot lock ref .* exists; cannot create/,
    means:
      'Another branch is in the way of that name: git can’t have both “card” and “card/small”. Choose another one.',
    isAll: true,
  },
  {
    said: /is already (checked out at|used by worktree)/,
    means: 'That branch is open in another folder of this repository. A branch can only be open in one at a time.',
  },
  {
    said: /could not read (username|password)|authentication failed|permission denied \(|terminal prompts disabled/i,
    means: 'The remote didn’t let you in: git has no valid sign-in for it on this computer.',
  },
  {
    said: /detected dubious ownership/i,
    means:
      'This folder belongs to another user of this computer, or lies on a disk that knows no users, so git doesn’t trust it. If you do, run the command below in a terminal once.',
  },
  {
    said: /host key verification failed/i,
    means:
      'Git doesn’t know yet whether it can trust the remote’s server. Run “git fetch” in a terminal once and answer its question, then try again.',
  },
  {
    said: /repository not found|does not appear to be a git repository/i,
    means: 'The remote has no such repository, or doesn’t show it to you. Ask its owner for access.',
  },
  {
    said: /could not resolve host|failed to connect|connect to host|connection timed out/i,
    means: 'The remote can’t be reached.',
  },
  {
    said: /gpg failed to sign|failed to write commit object/,
    means:
      'This repository signs its commits, and the program that does it can’t ask for its password here. Commit once in a terminal, then try again.',
  },
  {
    said: /git-lfs.*(not found|no such file)|configured for git lfs/i,
    means:
      'This project keeps its large files with Git LFS, which isn’t installed on this computer. Install it from git-lfs.com, then try again.',
  },
  {
    said: /smudge filter lfs failed/i,
    means:
      'Git LFS, which keeps this project’s large files, couldn’t download one of them. Check your connection, then try again. If it goes on, ask whoever looks after the remote.',
  },
  {
    said: /index\.lock.*file exists/i,
    means: 'Another program is using this repository right now. Try again in a moment.',
  },
];

/** A failure as the screens show it: its meaning first, where git's own words need one. */
export function inPlainWords(failure: string): string {
  // "Revert failed: … would be overwritten by merge" fits two entries. The one for undoing stands
  // above the one for pulling, so the user reads about the last commit and not about a remote.
  const known = MEANINGS.find(({ said }) => said.test(failure));
  // A push refused with "(fetch first)" ends here and shows nothing but the advice to pull.
  if (known?.isAll) return known.means;
  // Hints are for a terminal, and often tell to do what has just been undone. A commit would end every later pull.
  const words = failure.replace(/^(hint:.*|Please commit .* before you .*\.|Aborting$)\n?/gm, '').trim() || failure;
  // "fatal: Could not resolve host: x", followed by a line "hint: y", becomes "The remote can’t be
  // reached.", a blank line and the "fatal" line. If taking lines out leaves nothing, `words` is
  // the failure as it came, so a text made of hints alone isn't lost.
  return known ? `${known.means}\n\n${words}` : words;
}
