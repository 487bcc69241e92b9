/** What git says in the commonest cases, and what that means to somebody who never used it. */
const MEANINGS: [said: RegExp, meaning: string][] = [
  [
    /tell me who you are|auto-detect email/i,
    'Git signs every commit with a name, and doesn’t know yours yet. Type the two commands below into a terminal once, with your own name and address, then try again.',
  ],
  [
    /\(fetch first\)|\(non-fast-forward\)/,
    'The remote has commits that you don’t have yet. Pull them first, then push again.',
  ],
  [
    /not possible to fast-forward|divergent branches/i,
    'You and the remote each have new commits on this branch. Somebody has to merge them with git itself.',
  ],
  [
    /could not read (username|password)|authentication failed|permission denied \(|terminal prompts disabled/i,
    'The remote didn’t let you in: git has no valid sign-in for it on this computer.',
  ],
  [
    /gpg failed to sign/,
    'This repository signs its commits, and the program that does it can’t ask for its password here. Commit once in a terminal, then try again.',
  ],
  [/could not resolve host|failed to connect|connection timed out/i, 'The remote can’t be reached. Are you online?'],
  [
    /is not a valid branch name/i,
    'That can’t be the name of a branch. Use letters, digits, “-” and “/”, without blanks.',
  ],
  [
    /is already (checked out at|used by worktree)/,
    'That branch is open in another folder of this repository. A branch can only be open in one at a time.',
  ],
  [/index\.lock/, 'Another program is using this repository right now. Try again in a moment.'],
];

/** A failure as the screens show it: its meaning first, where git's own words need one. */
export function inPlainWords(failure: string): string {
  const meaning = MEANINGS.find(([said]) => said.test(failure))?.[1];
  // Hints are for a terminal, and often tell to do what has just been undone.
  const words = failure.replace(/^hint:.*\n?/gm, '').trim();
  return meaning ? `${meaning}\n\n${words}` : words || failure;
}
