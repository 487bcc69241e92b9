import { expect, test, vi } from 'vitest';
import { runningServers, TOOL_SERVER } from '../../e2e/harness/plugins.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { startToolServer } from './tool-server.ts';

test.each([
  ['never answers', { args: [TOOL_SERVER, 'silent'] }, 'did not answer within 0.5 s'],
  ['is not installed', { command: 'no-such-program' }, 'needs "no-such-program", which is not on this machine'],
  ['runs in a folder that is gone', { cwd: '/no/such/folder' }, 'is missing: /no/such/folder'],
])('a server that %s is given up with a sentence that says so', async (_, changes, sentence) => {
  const folder = await freshProject();
  const env = { ...process.env, PIDS: folder.at('pids') };
  const program = {
    command: process.execPath,
    args: [],
    cwd: folder.root,
    env,
    secrets: [],
    log: () => {},
    ...changes,
  };
  await expect(startToolServer(program, new AbortController().signal, 500)).rejects.toThrow(sentence);
  await vi.waitFor(async () => expect(await runningServers(folder)).toEqual([]), { timeout: 30_000 });
});
