/*
 * Pins how a Storybook address becomes a port and a root for page paths, and which input falls
 * back to the defaults.
 */
import { expect, test } from 'vitest';
import { storybookPort, storybookRoot } from './storybook-address.ts';

// `URL` drops port 80 from an http address, so the protocol supplies it; 70000 makes the address
// unparsable.
test.each([
  [undefined, 6006],
  [' http://localhost:7007/book ', 7007],
  ['https://book.example.org', 443],
  ['http://localhost:80', 80],
  ['http://localhost:0', 6006],
  ['http://localhost:70000', 6006],
  ['localhost', 6006],
])('the address %j is served on port %i', (baseUrl, port) => {
  expect(storybookPort({ storybook: { baseUrl } })).toBe(port);
});

test.each([
  ['http://localhost:7007//', 'http://localhost:7007'],
  ['https://example.org/book/', 'https://example.org/book'],
  ['', 'http://localhost:6006'],
  ['javascript:alert(1)//', 'http://localhost:6006'],
])('pages of %j lie under %s', (baseUrl, root) => {
  expect(storybookRoot(baseUrl)).toBe(root);
});
