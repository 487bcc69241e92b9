/*
 * Drafts a pull request from the current branch: a title from its name, a body from its commit
 * subjects, and the address of GitHub's form with both filled in. Nothing is pushed or opened
 * here.
 */
import type { GitRemote, PullRequestDraft } from '../../common/project/git.ts';
import { gitLines, otherwise, type Repository } from './git-command.ts';
import { mainRemote } from './repository/remotes.ts';
import { currentGitBranch } from './repository/work-tree.ts';
import { defaultGitBranch } from './status.ts';

/**
 * Takes off several in a row: `feature/fix/dark-mode` leaves `dark-mode`, which then reads "Dark
 * mode".
 */
const KINDS = /^(?:(?:component|feature|feat|fix|bugfix|chore|git|task)\/)+/i;
const CLOSING_LINE = 'Opened from Corvalen.';

export async function prDraft(repository: Repository): Promise<PullRequestDraft> {
  const [base, head, remote] = await Promise.all([
    defaultGitBranch(repository),
    currentGitBranch(repository),
    mainRemote(repository),
  ]);
  // Without a base or a branch there is nothing to compare, and the body is the closing line
  // alone.
  const subjects = base && head ? await subjectsSince(repository, remote?.name ?? 'origin', base) : [];
  const title = humanizeBranchName(head);
  const body = buildPrBody(subjects);
  const compareUrl = remote && buildCompareUrl(remote, base ?? 'main', head, title, body);
  return { title, body, base, head, compareUrl };
}

/** "component/IconButton" reads "Icon Button". */
export function humanizeBranchName(name: string): string {
  const words = name
    .replace(KINDS, '')
    .replace(/[-_/]+/g, ' ')
    .replace(/([\p{Ll}\d])(?=\p{Lu})/gu, '$1 ')
    .trim();
  // Destructuring takes a whole character, even one of two UTF-16 units, so the slice by its
  // length doesn't split it.
  const [first = ''] = words;
  return words ? first.toUpperCase() + words.slice(first.length) : name;
}

export function buildPrBody(subjects: string[]): string {
  const lines = subjects.map((subject) => `- ${subject}\n`);
  // Each subject ends its own line, so this join leaves a blank line before the closing one.
  // Without subjects, `filter` drops the empty part.
  return [lines.join(''), CLOSING_LINE].filter(Boolean).join('\n');
}

/** GitHub's page that compares two branches, with the form for a pull request filled in. */
export function buildCompareUrl(
  { webUrl }: Pick<GitRemote, 'webUrl'>,
  base: string,
  head: string,
  title: string,
  body: string,
): string | null {
  const form = `expand=1&title=${encodeURIComponent(title)}&body=${encodeURIComponent(body)}`;
  return webUrl && `${webUrl}/compare/${encodeBranch(base)}...${encodeBranch(head)}?${form}`;
}

function encodeBranch(name: string): string {
  // Slashes stay as they are and the rest is encoded: `fix/a#b` becomes `fix/a%23b`.
  return name.split('/').map(encodeURIComponent).join('/');
}

/** What the branch adds, newest first: to the remote's base, or to the local one where that tells nothing. */
async function subjectsSince(repository: Repository, remote: string, base: string): Promise<string[]> {
  // A start that git doesn't know and one with no new commits both lead on to the next.
  for (const start of [`${remote}/${base}`, base]) {
    const list = ['log', '--format=%s', `${start}..HEAD`, '--'];
    const subjects = await gitLines(repository, list).catch(otherwise([]));
    if (subjects.length > 0) return subjects;
  }
  return [];
}
