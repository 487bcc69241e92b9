/*
 * Holds `isSecretFile` and git's matching of the same entries to one answer for each path.
 */
import ignore from 'ignore';
import { expect, test } from 'vitest';
import { isSecretFile, SECRET_FILES } from './secret-files.ts';

// `.envrc` isn't secret: `.env.*` asks for a dot after `.env`.
test.each([
  ['.env', true],
  ['packages/api/.env.production', true],
  ['packages\\api\\.npmrc', true],
  ['.dev.vars', true],
  ['apps/web/.ENV', true],
  ['.envrc', false],
  ['src/environment.env.ts', false],
  ['.npmrc.md', false],
  ['.dev.vars.example', false],
])('%s is secret: %s', (path, secret) => {
  expect(isSecretFile(path)).toBe(secret);
  // Git leaves out the same files.
  expect(ignore().add(SECRET_FILES).ignores(path.replaceAll('\\', '/'))).toBe(secret);
});
