/*
 * Checks the proxy settings from both ends: what a child started with the environment of
 * withNetwork sees, and which requests of this process reach a local server after followProxyOf.
 * That server is the proxy and an ordinary target at once, so its list of asked URLs shows which
 * way a request came.
 */
import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { followProxyOf, withNetwork } from './network.ts';

test.each([
  ['a proxy', { HTTPS_PROXY: 'http://proxy.test:80' }, 'http://proxy.test:80', '1'],
  ['a proxy as other programs take it', { HTTPS_PROXY: 'proxy.test:80' }, 'http://proxy.test:80', '1'],
  ['an address that is none', { HTTPS_PROXY: 'http://a b' }, 'http://a b', undefined],
  [
    'the user’s own choice',
    { HTTPS_PROXY: 'http://proxy.test:80', NODE_USE_ENV_PROXY: '0' },
    'http://proxy.test:80',
    '0',
  ],
])('every Node program starts with %s', (_, env, proxy, isUsed) => {
  const program = 'JSON.stringify([process.env.HTTPS_PROXY, process.env.NODE_USE_ENV_PROXY])';
  const answer = execFileSync(process.execPath, ['--print', program], { env: withNetwork(env), encoding: 'utf8' });
  // In an array JSON writes undefined as null, hence the same change on the expected side.
  expect(JSON.parse(answer)).toEqual([proxy, isUsed ?? null]);
});

test('requests go over the proxy, but for this machine’s own addresses and the user’s exceptions', async () => {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url as string);
    response.end();
  });
  // An https request reaches a proxy as CONNECT, not as an ordinary request. The refusal makes the
  // fetch fail, which the loop below ignores.
  server.on('connect', (request, socket) => {
    asked.push(request.url as string);
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // The proxy setting is global to the process, so it has to be undone before its server goes.
    followProxyOf({});
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const proxy = `127.0.0.1:${port}`;
  followProxyOf({ HTTPS_PROXY: proxy, HTTP_PROXY: proxy, no_proxy: 'inside.test' });
  for (const address of ['https://outside.test', 'https://inside.test', `http://127.0.0.1:${port}/own`]) {
    await fetch(address).catch(() => {});
  }
  // inside.test is missing as an exception. A bare "/own" shows a direct request, since one
  // through the proxy would name the host too.
  expect(asked).toEqual(['outside.test:443', '/own']);
});
