/*
 * Hands findBreaches invented source lists and compares the exact messages it returns, so no file
 * is read and the paths need not exist. The table tries one import at a time. The two later tests
 * pass several files together, because a circle shows only across them.
 */
import { expect, test } from 'vitest';
import { findBreaches } from './check-imports.ts';

// Each row is importer, target and verdict. The third is refused although `tokens` stands before
// `platforms`: its target has four path segments, and a door has three.
test.each([
  ['lib/tokens/token-build.ts', 'lib/layout/token-layout.ts', true],
  ['lib/layout/token-layout.ts', 'lib/tokens/token-build.ts', false],
  ['lib/platforms/create-library.ts', 'lib/tokens/build/build-input.ts', false],
  ['ipc-handlers/tokens.ts', 'lib/tokens/build/build-input.ts', false],
  ['lib/tokens/token-build.ts', 'lib/tokens/build/build-input.ts', true],
  ['lib/tokens/token-build.ts', 'ipc-handlers/tokens.ts', false],
  ['common/contract/teams.ts', 'lib/account/teams.ts', false],
  ['main/start.ts', 'lib/account/teams.ts', true],
  ['ui/canvas/frame/story.tsx', 'ui/kit/kit.ts', true],
  ['ui/canvas/frame/story.tsx', 'ui/kit/button/button.tsx', false],
  ['ui/canvas/frame/story.tsx', 'ui/workspace/page.ts', true],
  ['ui/canvas/frame/story.tsx', 'ui/agent/run.ts', true],
  ['ui/canvas/frame/story.tsx', 'ui/agent/loop/turn.ts', false],
  ['ui/canvas/frame/story.tsx', 'ui/shell/app.tsx', false],
  ['ui/canvas/frame/story.tsx', 'lib/account/teams.ts', false],
  ['ui/workspace/page.ts', 'ui/bridge/settings.ts', true],
  ['ui/workspace/page.ts', 'ui/canvas/preview.tsx', false],
  ['ui/kit/button/button.tsx', 'ui/workspace/page.ts', false],
  ['ui/kit/button/button.tsx', 'ui/store/store.ts', false],
  ['ui/shell/app.tsx', 'ui/canvas/preview.tsx', true],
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
  // The walk reaches `common/b.ts` again with the trail a, b, c and cuts the trail at b, so a,
  // which only leads into the circle, is not named.
  expect(findBreaches(sources)).toEqual(['import cycle: common/b.ts -> common/c.ts -> common/b.ts']);
});

test('names the rooms of a circle, which no file closes, and leaves tests out of it', () => {
  const sources = [
    { path: 'ui/agent/run.ts', imports: ['ui/canvas/context.ts'] },
    { path: 'ui/canvas/preview.tsx', imports: ['ui/git/status.ts'] },
    { path: 'ui/git/status.ts', imports: [] },
    { path: 'ui/git/status.test.ts', imports: ['ui/agent/run.ts'] },
  ];
  expect(findBreaches(sources)).toEqual([]);
  // `ui/agent/state.ts` is no listed source, so no circle of files arises; the room graph needs
  // only the room in its path.
  sources[2]?.imports.push('ui/agent/state.ts');
  expect(findBreaches(sources)).toEqual(['circle of rooms: ui/agent -> ui/canvas -> ui/git -> ui/agent']);
});
