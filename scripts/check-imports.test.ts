import { expect, test } from 'vitest';
import { findBreaches } from './check-imports.ts';

test.each([
  ['lib/tokens/token-build.ts', 'lib/layout/token-layout.ts', true],
  ['lib/layout/token-layout.ts', 'lib/tokens/token-build.ts', false],
  ['lib/tokens/token-build.ts', 'ipc-handlers/tokens.ts', false],
  ['common/contract/teams.ts', 'lib/account/teams.ts', false],
  ['main/start.ts', 'lib/account/teams.ts', true],
  ['ui/shell/app.tsx', 'ui/kit/kit.ts', true],
  ['ui/shell/app.tsx', 'ui/kit/button/button.tsx', false],
  ['ui/shell/app.tsx', 'lib/account/teams.ts', false],
  ['ui/kit/button/button.tsx', 'ui/shell/app.tsx', false],
  ['lib/layout/token-layout.test.ts', 'stand-ins/control-plane.ts', true],
])('%s importing %s: %s', (path, target, allowed) => {
  expect(findBreaches([{ path, imports: [target] }])).toEqual(allowed ? [] : [`${path} may not import ${target}`]);
});

test('names every file of an import cycle', () => {
  const sources = [
    { path: 'common/a.ts', imports: ['common/b.ts'] },
    { path: 'common/b.ts', imports: ['common/c.ts'] },
    { path: 'common/c.ts', imports: ['common/b.ts'] },
  ];
  expect(findBreaches(sources)).toEqual(['import cycle: common/b.ts -> common/c.ts -> common/b.ts']);
});
