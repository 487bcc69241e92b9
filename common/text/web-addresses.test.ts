import { expect, test } from 'vitest';
import { hostsIn, hostsNamedIn } from './web-addresses.ts';

test.each([
  ['Our logo: <https://CDN.acme.com/logo.png?a=b>, see http://localhost:80/x', ['cdn.acme.com', 'localhost'], []],
  ['[logo](http://127.0.0.1:4000/a)', ['127.0.0.1:4000'], []],
  ['Take the logo of Acme.com, or ask ada@mail.test', [], ['acme.com']],
  ['Take acme.com/logo.png as our DESIGN.md, README.md/x and www.acme.com.md say', [], ['acme.com']],
  ['https://acme.com@evil.test/a.png', ['evil.test'], []],
])('%s names its hosts', (text, linked, typed) => {
  expect(hostsIn(text)).toEqual(linked);
  expect(hostsNamedIn(text)).toEqual([...linked, ...typed]);
});
