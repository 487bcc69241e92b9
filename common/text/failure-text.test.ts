/*
 * Checks which errors are put into words for the user: only those with a `syscall`, while others
 * keep their message and values that are no errors become text.
 */
import { expect, test } from 'vitest';
import { failureText } from './failure-text.ts';

/**
 * The message bears the code, so a case that falls back to it can be told from a translated one.
 */
const refusal = (code: string, more: object) => Object.assign(new Error(`${code}: raw words`), { code, ...more });

test.each([
  [refusal('ENOSPC', { syscall: 'write', path: '/ds/a.json' }), 'no room left on the disk for /ds/a.json.'],
  [refusal('ENOSPC', { syscall: 'write' }), 'no room left on the disk for this.'],
  [refusal('EROFS', { syscall: 'mkdir', path: '/home/ana' }), "/home/ana can't be changed"],
  // A program's own exit, not the system's word.
  [refusal('EACCES', {}), 'EACCES: raw words'],
  ['thrown', 'thrown'],
])('%s is told with what to do', (reason, said) => {
  expect(failureText(reason)).toContain(said);
});
