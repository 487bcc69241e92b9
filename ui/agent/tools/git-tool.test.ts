import { beforeEach, expect, it, vi } from 'vitest';
import { serveInPage } from '../../../e2e/harness/page-services.ts';
import { freshRepository, type TestRepository, withRemote } from '../../../e2e/harness/repository.ts';
import { executeTool } from './execute-tool.ts';
import { type ToolServices, toolServices } from './services.ts';

let repository: TestRepository;

beforeEach(async () => {
  repository = await freshRepository({ 'a.txt': '' });
  await serveInPage(repository.project.root);
});

/** The answer, what the designer was asked, and how often the screens heard of a change. */
async function git(input: object, permission?: 'allowed' | 'denied', services: Partial<ToolServices> = {}) {
  // The mock is new with each call, so the counts are per action and don't add up over a test.
  const onGitChanged = vi.fn();
  const asked: string[] = [];
  const asking = {
    onScriptPermissionRequested({ command, args, reason = '' }, answer) {
      // The model gives none here.
      asked.push([command, ...args].join(' ') + reason);
      answer({ status: permission as 'allowed' });
    },
  } satisfies Parameters<typeof executeTool>[2];
  // Without a permission there is no callback to ask with, which is a different case from a
  // denial.
  const callbacks = { onGitChanged, ...(permission && asking) };
  const { content, is_error } = await executeTool('git_command', { ...input }, callbacks, {
    ...toolServices,
    ...services,
  });
  // Errors are marked with "! " so that one string shows both the text and whether it was a
  // refusal.
  return [is_error ? `! ${content}` : content, asked.join(), onGitChanged.mock.calls.length];
}

it('works with the repository of the project', async () => {
  await repository.project.lay({ 'b.txt': '' });
  expect(await git({ action: 'status' })).toEqual(['Branch: main\nStatus: dirty\nChanged files:\n  b.txt', '', 0]);
  expect(await git({ action: 'commit', message: 'Add b' })).toEqual([
    expect.stringMatching(/^Committed: [0-9a-f]+ — Add b$/),
    '',
    1,
  ]);
  const clean = 'Nothing to commit — working tree is clean.';
  // Nothing was committed, yet one notice is expected: the commit action sends it whatever the
  // outcome.
  expect(await git({ action: 'commit', message: 'More' })).toEqual([clean, '', 1]);
  expect(await git({ action: 'create_branch', branch: 'card' })).toEqual([
    'Created and switched to branch: card',
    '',
    1,
  ]);
  expect(await git({ action: 'branches' })).toEqual(['* card (current)\n  main', '', 0]);
  expect((await git({ action: 'log' }))[0]).toMatch(/^[0-9a-f]{7} Add b \(.*\)\n[0-9a-f]{7} First \(.*\)$/);
  // A switch that fails sends no notice, unlike the commit above.
  expect(await git({ action: 'switch_branch', branch: 'none' })).toEqual([
    expect.stringMatching(/^! Failed to switch to none: ./),
    '',
    0,
  ]);
});

it('talks to a remote only when the designer allows it', async () => {
  await withRemote(repository);
  await repository.run('commit', '--quiet', '--allow-empty', '--message', 'Second');
  // Counts the commits on main that origin/main doesn't have, so it shows whether a push really
  // took place.
  const unpushed = () => repository.run('rev-list', '--count', 'origin/main..main');
  expect(await git({ action: 'push' })).toEqual(['! Error: no permission UI is available for git push.', '', 0]);
  expect(await git({ action: 'push' }, 'denied')).toEqual(['! The user declined', 'git push', 0]);
  // Still 1 after two refused pushes. The last attempt, once allowed, brings it to 0.
  expect((await unpushed()).trim()).toBe('1');
  expect(await git({ action: 'push' }, 'allowed')).toEqual(['Pushed the current branch to its remote.', 'git push', 1]);
  expect((await unpushed()).trim()).toBe('0');
  // Leaves out the answer and compares only the question and the notice.
  expect((await git({ action: 'pull' }, 'allowed')).slice(1)).toEqual(['git pull --ff-only', 1]);
});

// Permission would be granted here, but the empty list of questions shows that the input is
// checked before anybody is asked. The title of one space counts as none.
it.each([
  [{ action: 'commit' }, '! Error: message is required for commit'],
  [{ action: 'switch_branch' }, '! Error: branch name is required'],
  [{ action: 'open_pull_request', title: ' ' }, '! Error: title is required for open_pull_request.'],
  [{ action: 'rebase' }, '! Unknown git action: rebase'],
])('refuses %o without a question', async (input, refusal) => {
  expect(await git(input, 'allowed')).toEqual([refusal, '', 0]);
});

it('opens the page on which a pull request is finished', async () => {
  const openAddress = vi.fn();
  const url = 'https://example.com/compare';
  // The spaces around the title must be gone in the command shown to the designer.
  const request = { action: 'open_pull_request', title: ' Card ', body: 'New', draft: true };
  const gitCreatePullRequest = async () => ({ ok: true, viaBrowser: true, url }) as const;
  // The notice is expected although the pull request is yet to be finished in the browser.
  expect(await git(request, 'allowed', { gitCreatePullRequest, openAddress })).toEqual([
    'The compare page is open in the browser. Finish creating the pull request there.',
    'gh pr create --title Card --body New --draft',
    1,
  ]);
  expect(openAddress).toHaveBeenCalledWith(url);
});
