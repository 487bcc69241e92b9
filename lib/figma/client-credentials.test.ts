/*
 * Checks the order in which the client's credentials are looked up and how long an answer is kept.
 * Each source has its own memory, a mocked fetch and a clock that moves when wait is called.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { freshHome } from '../../e2e/harness/project.ts';
import { credentialSource } from './client-credentials.ts';

const FILE = '.loom-desk/figma-mcp-client.json';
const MINUTES = 60_000;

function source(answer: () => Response) {
  const fetch = vi.fn(async (_address: string, _init: RequestInit) => answer());
  let time = 0;
  return { read: credentialSource({ http: { fetch }, now: () => time }), fetch, wait: (ms: number) => (time += ms) };
}

test('a client comes from the environment, else a file, else the control plane', async () => {
  const home = await freshHome({
    [FILE]: { clientId: '', clientSecret: 'x' },
    '.loom-desk/settings.json': { controlPlaneUrl: 'https://control.example/base/' },
  });
  const { read, fetch } = source(() => Response.json({ clientId: 'remote', clientSecret: '' }));
  // The file's empty clientId counts as no client, despite its secret, so the control plane is
  // asked. Its empty secret is left out.
  expect(await read()).toEqual({ clientId: 'remote' });
  // The path starts at the root of the host: /base/ from the settings is gone.
  expect(fetch.mock.calls[0]?.[0]).toBe('https://control.example/corvalen/desktop/figma-mcp-client');
  expect(fetch.mock.calls[0]?.[1].headers).not.toHaveProperty('authorization');

  const near = source(() => Response.error());
  await home.lay({ [FILE]: { clientId: 'file', clientSecret: 's' } });
  expect(await near.read()).toEqual({ clientId: 'file', clientSecret: 's' });
  vi.stubEnv('CORVALEN_FIGMA_MCP_CLIENT_ID', ' environment ');
  onTestFinished(() => void vi.unstubAllEnvs());
  // A new source is needed, since near already keeps the file's client. The spaces around the
  // variable's value are trimmed.
  expect(await source(() => Response.error()).read()).toEqual({ clientId: 'environment' });
  // Once found, it stays.
  expect(await near.read()).toMatchObject({ clientId: 'file' });
  expect(near.fetch).not.toHaveBeenCalled();
});

test('that there is none is remembered for five minutes, however often it is asked', async () => {
  const home = await freshHome();
  const { read, fetch, wait } = source(() => new Response('no such page', { status: 404 }));
  // Two reads at the same moment share one request, as the count below confirms.
  expect(await Promise.all([read(), read()])).toEqual([null, null]);
  await home.lay({ [FILE]: { clientId: 'later' } });
  // At 299,999 ms the new file still goes unnoticed; one millisecond later it is read.
  wait(5 * MINUTES - 1);
  expect(await read()).toBeNull();
  expect(fetch).toHaveBeenCalledTimes(1);
  wait(1);
  expect(await read()).toEqual({ clientId: 'later' });
});
