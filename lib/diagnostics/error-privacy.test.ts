/*
 * Calls the scrubber directly with made-up events, without a client or a server. The table follows
 * one file name through a stack frame, and the last test compares a whole event with what may be
 * left of it.
 */
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { scrubErrorEvent } from './error-privacy.ts';

/**
 * The same folder that the scrubber takes for the application's root, so paths joined to it count
 * as our own wherever the checkout lies.
 */
const root = resolve(import.meta.dirname, '../..');

// An "assets" folder counts when it is a whole folder name with the file directly inside, so
// "acme-assets/index.js" and "assets/acme/index.js" shrink to "index.js". Service folders count
// below the root only: a relative "lib/acme/index.js" loses its folders, and so does a package in
// node_modules.
test.each([
  ['C:\\Users\\user\\app\\assets\\index-abc?v=2', 'app:///assets/index-abc'],
  ['http://corvalen.localhost/assets/index-abc.js#x', 'app:///assets/index-abc.js'],
  ['/home/alice/assets/acme/app/assets/index.js', 'app:///assets/index.js'],
  ['/home/alice/assets/acme/index.js', 'index.js'],
  ['/home/alice/acme-assets/index.js', 'index.js'],
  ['lib/acme/index.js', 'index.js'],
  ['/home/alice/assets/an acme (1)/index.js', 'index.js'],
  [join(root, 'lib/tokens/build.ts'), 'app:///lib/tokens/build.ts'],
  [join(root, 'node_modules/ws/lib/sender.js'), 'sender.js'],
  ['/home/user/work/tool (1).dat', 'tool1.dat'],
  [undefined, undefined],
])('a frame in %s leaves as %s', (filename, expected) => {
  const stacktrace = { frames: [{ filename }] };
  const { exception } = scrubErrorEvent({ exception: { values: [{ stacktrace }] } });
  expect(exception?.values?.[0]?.stacktrace?.frames?.[0]?.filename).toBe(expected);
});

test('of an event only types, places and the release are left', () => {
  // Brackets and the accented letter go first, which leaves 18 characters and 200 times "f". The
  // cut at 120 then keeps 102 of these; cutting first would leave 25.
  const frame = { function: `Object.<anonymous>${'(é)f'.repeat(200)}`, lineno: 1, colno: 2, in_app: true };
  // "alice" stands in the places that must not get through, next to fields that are kept.
  const event = {
    event_id: 'e',
    type: undefined,
    level: 'error' as const,
    release: 'corvalen@1.0.0',
    message: 'alice',
    server_name: 'alice',
    user: { id: 'alice' },
    extra: { path: 'alice' },
    tags: { process: 'renderer', user: 'alice' },
    exception: {
      values: [
        {
          type: 'DOMException',
          value: 'alice',
          mechanism: { type: 'generic', handled: true, data: { name: 'alice' } },
          stacktrace: { frames: [{ ...frame, abs_path: 'alice', vars: { name: 'alice' }, context_line: 'alice' }] },
        },
        { type: 'TypeError', value: 'alice' },
      ],
    },
  };
  const value = 'Application error (message omitted for privacy)';
  // toEqual passes over keys that are undefined, such as the timestamp and the frame's file name,
  // which the scrubber still sets.
  expect(scrubErrorEvent(event)).toEqual({
    event_id: 'e',
    level: 'error',
    release: 'corvalen@1.0.0',
    tags: { process: 'renderer' },
    exception: {
      values: [
        {
          type: 'Error',
          value,
          mechanism: { type: 'generic', handled: true },
          stacktrace: { frames: [{ ...frame, function: `Object.<anonymous>${'f'.repeat(102)}` }] },
        },
        { type: 'TypeError', value },
      ],
    },
  });
});
