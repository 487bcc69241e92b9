/*
 * Starts servers that can't come up, and checks that startToolServer rejects with a telling
 * sentence and that no process is left behind.
 */
import { expect, test, vi } from 'vitest';
import { runningServers, TOOL_SERVER } from '../../e2e/harness/plugins.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { startToolServer } from './tool-server.ts';

test.each<[string, object, sentence: string, limit?: number]>([
  ['never answers', { args: [TOOL_SERVER, 'silent'] }, 'did not answer within 0.5 s', 500],
  ['refuses its key', { args: [TOOL_SERVER, 'refusing'] }, 'The key ••• is not valid'],
  ['is not installed', { command: 'no-such-program' }, 'needs "no-such-program", which is not on this machine'],
  ['runs in a folder that is gone', { cwd: '/no/such/folder' }, 'is missing: /no/such/folder'],
])('a server that %s is given up with a sentence that says so', async (_, changes, sentence, limit = 30_000) => {
  const folder = await freshProject();
  // KEY has the value listed in secrets, so a refusal that repeats it must come back with ••• in
  // its place.
  const env = { ...process.env, PIDS: folder.at('pids'), KEY: 's3cret' };
  const program = {
    command: process.execPath,
    args: [],
    cwd: folder.root,
    env,
    secrets: ['s3cret'],
    log: () => {},
    ...changes,
  };
  // A string given to toThrow has to be only a part of the message, so the rows leave out the
  // rest.
  await expect(startToolServer(program, new AbortController().signal, limit)).rejects.toThrow(sentence);
  // Asked repeatedly, as a process may be listed a moment longer.
  await vi.waitFor(async () => expect(await runningServers(folder)).toEqual([]), { timeout: 30_000 });
});
