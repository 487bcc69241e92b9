import { expect, test } from 'vitest';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import { branchOf, cutBranch, writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import { registerBranchHandlers } from './branches.ts';
import type { Desktop } from './serve.ts';
import { registerComponentSyncHandlers } from './sync.ts';

/**
 * Switching reports its progress to the window, so `send` has to exist, though nobody listens.
 */
const families = [
  registerBranchHandlers({ window: { send: () => {} } } as unknown as Desktop),
  registerComponentSyncHandlers(),
].flat();
const services = new Map(families.map(({ operation, handler }) => [operation.name, handler]));
const ask = async (name: string, argument?: unknown) => services.get(name)?.(argument);

test('a pass that is asked for during a switch comes after it, and is about the new branch', async () => {
  const { cloud, project } = await openCloudProject();
  cutBranch(project, 'draft');
  await ask('syncTokens');
  // Holds back the list of branches, so that the switch is still under way when the pass is asked
  // for.
  const { promise: held, resolve: release } = Promise.withResolvers<void>();
  cloud.hinder('GET /branches', async (answer) => {
    await held;
    return answer();
  });
  const move = ask('switchBranch', { name: 'draft' });
  // Not awaited yet: it has to wait behind the switch, which can't go on until the timer releases
  // it.
  const pass = ask('syncTokens');
  setTimeout(release, 50);
  expect(await move).toMatchObject({ ok: true });
  const before = cloud.plane.received.length;
  await pass;
  const paths = cloud.plane.received.slice(before).map(({ path }) => path);
  // The filter must drop nothing, so each request was about the draft. The next line rules out an
  // empty list, which would pass as well.
  expect(paths.filter((path) => path.includes('/branches/draft/'))).toEqual(paths);
  expect(paths).not.toEqual([]);
});

test('a pass on a branch that was merged brings what comes there, and sends it nothing more', async () => {
  const { cloud, project, folder } = await openCloudProject({
    'tokens/default/primitive.tokens.json': { red: { $value: 'red' } },
  });
  cutBranch(project, 'draft');
  await ask('syncTokens');
  await ask('switchBranch', { name: 'draft' });
  // Merged on the server after the switch, so the copy learns of it in its next pass.
  branchOf(project, 'draft').status = 'merged';
  const button = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  await folder.lay({ [button]: 'late', 'tokens/default/primitive.tokens.json': { red: { $value: 'crimson' } } });
  const passes = async () => [await ask('syncTokens'), await ask('syncComponents')];
  // In the order of `passes`: first the answer about tokens, then the one about components.
  const held = [{ reasons: [{ kind: 'held-back' }] }, { heldBack: [{ name: 'Button', platform: 'react' }] }];
  expect(await passes()).toMatchObject(held);
  const before = cloud.plane.received.length;
  // A teammate's component arrives on the merged branch: it is pulled, while the local Button
  // stays held back.
  writeUnit(project, 'Card', { 'Card.tsx': 'card' }, { branch: 'draft' });
  expect(await passes()).toMatchObject([held[0], { ...held[1], pulled: [{ name: 'Card' }] }]);
  const changes = cloud.plane.received.slice(before).filter(({ method }) => method !== 'GET');
  expect(changes.filter(({ path }) => path.includes('/branches/'))).toEqual([]);
});
