import { expect, test } from 'vitest';
import { npmTrouble } from './npm-trouble.ts';

test.each([
  ['code ENOTFOUND\nnpm error syscall getaddrinfo', /^The package registry can't be reached/],
  // When a package's own set-up fails, npm says only that.
  ['code 1\nnpm error [esbuild] Failed: ENOSPC: no space left', /^There is no room left on the disk for the packages/],
  ['code EACCES\nnpm error path /home/ana/.npm/_cacache', /^Corvalen may not use \/home\/ana\/.npm\/_cacache/],
  ['code ERESOLVE\nnpm error ERESOLVE unable to resolve dependency tree', /^$/],
])('npm error %s', (text, sentence) => {
  const output = { type: 'log', stream: 'stderr', message: `npm error ${text}`, ts: 1 } as const;
  expect(npmTrouble([{ type: 'step', step: 'npm_install', ts: 0 }, output]) ?? '').toMatch(sentence);
  // A later step that failed for another reason.
  expect(npmTrouble([output, { type: 'step', step: 'build_tokens', ts: 2 }])).toBeNull();
});
