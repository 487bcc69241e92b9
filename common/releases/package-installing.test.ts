/*
 * Pins the npm command for each kind of target, and the null where npm has nothing to install.
 */
import { expect, test } from 'vitest';
import { installCommand } from './package-installing.ts';

const NPM = { kind: 'npm', packageName: 'acme-ui', registryUrl: null } as const;
const OWN = 'https://npm.acme.test';

test.each([
  [NPM, 'npm install acme-ui@1.0.0'],
  [{ ...NPM, registryUrl: 'https://registry.npmjs.org/' }, 'npm install acme-ui@1.0.0'],
  [{ ...NPM, registryUrl: OWN }, `npm install acme-ui@1.0.0 --registry=${OWN}`],
  // All other packages still come from npm's own registry.
  [{ ...NPM, packageName: '@acme/ui', registryUrl: OWN }, `npm install @acme/ui@1.0.0 --@acme:registry=${OWN}`],
  [{ ...NPM, packageName: null }, null],
  [{ ...NPM, kind: 'artifact_only' as const }, null],
])('the package of %j is installed by %s', (target, command) => {
  expect(installCommand(target, '1.0.0')).toBe(command);
});
