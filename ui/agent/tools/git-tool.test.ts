import { expect, it, vi } from 'vitest';
import { executeTool } from './execute-tool.ts';
import type { ToolServices } from './services.ts';
import { standInServices } from './stand-in-services.ts';

const done = async () => ({ ok: true });
const failed = async () => ({ ok: false, error: 'no remote' });

async function git(input: object, services: Partial<ToolServices>, permission?: 'allowed' | 'denied') {
  const onGitChanged = vi.fn();
  const asked: string[] = [];
  const { content, is_error } = await executeTool(
    'git_command',
    { ...input },
    {
      onGitChanged,
      ...(permission && {
        onScriptPermissionRequested({ command, args }, answer) {
          asked.push([command, ...args].join(' '));
          answer({ status: permission });
        },
      }),
    },
    standInServices(services),
  );
  return [is_error ? `! ${content}` : content, asked.join(), onGitChanged.mock.calls.length];
}

const status = { available: true, initialized: true, branch: 'main', dirty: true, changedFiles: ['a', 'b'] };
const commit = { ok: true, sha: 'abc1234', message: 'Add a card' };
const commits = [{ sha: 'abcdef123456', message: 'Add a card', date: '2026-01-02' }];

it.each<[object, Partial<ToolServices>, answer: string, changes: number]>([
  [{ action: 'status' }, { gitStatus: async () => status }, 'Branch: main\nStatus: dirty\nChanged files:\n  a\n  b', 0],
  [{ action: 'commit', message: 'm' }, { gitCommit: async () => commit }, 'Committed: abc1234 — Add a card', 1],
  [{ action: 'commit', message: 'm' }, { gitCommit: done }, 'Nothing to commit — working tree is clean.', 1],
  [{ action: 'commit', message: 'm' }, { gitCommit: failed }, '! Git commit failed: no remote', 1],
  [{ action: 'commit' }, {}, '! Error: message is required for commit', 0],
  [{ action: 'create_branch', branch: 'b' }, { gitCreateBranch: done }, 'Created and switched to branch: b', 1],
  [{ action: 'switch_branch', branch: 'b' }, { gitCheckout: failed }, '! Failed to switch to b: no remote', 0],
  [{ action: 'log' }, { gitLog: async () => ({ commits }) }, 'abcdef1 Add a card (2026-01-02)', 0],
  [
    { action: 'branches' },
    { gitBranches: async () => ({ branches: ['main', 'b'], current: 'b' }) },
    '  main\n* b (current)',
    0,
  ],
  [{ action: 'rebase' }, {}, '! Unknown git action: rebase', 0],
  [{ action: 'push' }, { gitPush: done }, '! Error: no permission UI is available for git push.', 0],
  [{ action: 'log' }, {}, "! Git error: gitLog isn't there", 0],
])('%o', async (input, services, answer, changes) => {
  expect(await git(input, services)).toEqual([answer, '', changes]);
});

it('talks to a remote only when the designer allows it', async () => {
  const gitPush = vi.fn(done);
  expect(await git({ action: 'push' }, { gitPush }, 'denied')).toEqual(['! The user declined', 'git push', 0]);
  expect(gitPush).not.toHaveBeenCalled();
  expect(await git({ action: 'pull' }, { gitPull: failed }, 'allowed')).toEqual([
    '! Git pull failed: no remote',
    'git pull --ff-only',
    0,
  ]);
});

it('opens a pull request, on the web where it has to be finished there', async () => {
  const openAddress = vi.fn();
  const gitCreatePullRequest = async () => ({ ok: true, viaBrowser: true, url: 'https://example.com/compare' });
  const request = { action: 'open_pull_request', title: ' Card ', body: 'New', draft: true };
  expect(await git({ ...request, title: ' ' }, {}, 'allowed')).toEqual([
    '! Error: title is required for open_pull_request.',
    '',
    0,
  ]);
  expect(await git(request, { gitCreatePullRequest, openAddress }, 'allowed')).toEqual([
    'The compare page is open in the browser. Finish creating the pull request there.',
    'gh pr create --title Card --body New --draft',
    1,
  ]);
  expect(openAddress).toHaveBeenCalledWith('https://example.com/compare');
});
