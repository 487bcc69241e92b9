import { expect, test } from 'vitest';
import { npmTrouble } from './npm-trouble.ts';

const OFFLINE = "The package registry can't be reached. Check this computer's internet connection, then try again.";
const FULL = 'There is no room left on the disk for /home/ana/kit/node_modules/vite. Free some and try again.';

test.each([
  ['no network', 'npm error code ENOTFOUND\nnpm error syscall getaddrinfo', OFFLINE],
  [
    'a full disk',
    'npm error code ENOSPC\nnpm error syscall write\nnpm error path /home/ana/kit/node_modules/vite',
    FULL,
  ],
  ['a fault of a package', 'npm error code ERESOLVE\nnpm error ERESOLVE unable to resolve dependency tree', null],
  ['no word from npm', 'Killed', null],
])('%s', (_, message, sentence) => {
  const output = { type: 'log', stream: 'stderr', message, ts: 1 } as const;
  expect(npmTrouble([{ type: 'step', step: 'npm_install', ts: 0 }, output])).toBe(sentence);
  // A later step that failed for another reason.
  expect(npmTrouble([output, { type: 'step', step: 'build_tokens', ts: 2 }])).toBeNull();
});
