/*
 * Checks which hosts are found in prose, as links or as bare names, and which addresses count as
 * near.
 */
import { expect, test } from 'vitest';
import { hostsIn, hostsNamedIn, isNearby } from './web-addresses.ts';

test.each([
  ['Our logo: <https://CDN.acme.com/logo.png?a=b>, see http://localhost:80/x', ['cdn.acme.com', 'localhost'], []],
  ['[logo](http://127.0.0.1:4000/a)', ['127.0.0.1:4000'], []],
  ['Take the logo of Acme.com, or ask ada@mail.test', [], ['acme.com']],
  ['Take acme.com/logo.png as our DESIGN.md, README.md/x and www.acme.com.md say', [], ['acme.com']],
  ['https://acme.com@evil.test/a.png', ['evil.test'], []],
])('%s names its hosts', (text, linked, typed) => {
  expect(hostsIn(text)).toEqual(linked);
  // Linked hosts come first, then the typed ones, wherever they stand in the text.
  expect(hostsNamedIn(text)).toEqual([...linked, ...typed]);
});

test('the own machine and network are told from the internet', () => {
  const near = [
    'localhost:11434',
    '127.0.0.1',
    '0.0.0.0:8000',
    '192.168.1.20:8000',
    '172.20.0.2',
    '100.101.1.1',
    '[::1]:1234',
    '[fd00::2]',
  ];
  // 172.32 and 100.128 lie just past the near ranges, which end at 172.31 and 100.127. The last
  // two only begin like near hosts.
  const far = [
    'api.openai.com',
    '172.32.0.1',
    '100.128.0.1',
    '8.8.8.8',
    '[2a00::1]',
    'localhost.acme.com',
    '10.acme.com',
  ];
  const found = [...near, 'gpu-box:8000', 'studio.local', ...far].filter((host) => isNearby(`http://${host}/v1`));
  expect(found).toEqual([...near, 'gpu-box:8000', 'studio.local']);
  // Empty text can't be parsed as an address, so there is no host to test.
  expect(isNearby('')).toBe(false);
});
