import { expect, test, vi } from 'vitest';
import type { MergeConflict } from '../../../common/sync/branches.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { versionQuestion } from '../../cloud/version-question.ts';
import { platforms } from '../../workspace/platforms.ts';
import { stepsOnBranch } from './cloud-merge.ts';

const conflict: MergeConflict = {
  name: 'Card',
  platform: 'react',
  sourceVersion: 3,
  targetVersion: 2,
  targetManifest: {},
  targetSpecSha: 'theirs',
};

test.each([
  ['only they', 'origin', { taken: 'theirs', specs: [undefined, undefined] }],
  ['both', 'own', { taken: null, specs: ['name: Card # theirs', 'name: Card # own'] }],
])('the spec that %s have changed since the branch was cut is not lost', async (_, own, { taken, specs }) => {
  const openBothVersions = vi.fn((_version: { specSha?: string | null }) => {
    return { files: [{ name: 'Card.tsx', theirs: '1', mine: '2', changedBy: 'both' }], replacedIn: null };
  });
  const spec = 'card.spec.yaml';
  standInDesktop({
    openBothVersions,
    readUnitFiles: () => ({ 'Card.tsx': '2', [spec]: `name: Card # ${own}` }),
    fetchComponentHistory: () => ({ history: [{ specSha: own }, { specSha: 'origin' }] }),
    fetchComponentFiles: ({ manifest }: { manifest: Record<string, string> }) => ({
      [spec]: `name: Card # ${manifest[spec]}`,
    }),
  });
  platforms.set({ active: 'react' });
  const { files } = await stepsOnBranch({ branch: 'draft', other: 'main' }, () => {}).openBoth(conflict);
  const both = files.find(({ name }) => name === spec);
  expect(openBothVersions.mock.lastCall?.[0].specSha).toBe(taken);
  expect([both?.theirs, both?.mine]).toEqual(specs);
});

test('the other copy’s version takes the place of the one here, whole and with its spec', async () => {
  const restoreUnitFiles = vi.fn((_unit: object) => ({ ok: true }));
  const fetchComponentFiles = ({ manifest }: { manifest: object }) => manifest;
  standInDesktop({ restoreUnitFiles, fetchComponentFiles });
  const steps = stepsOnBranch({ branch: 'button-hover', other: 'main' }, () => {});
  const settled = steps.settle?.({ ...conflict, targetManifest: { 'Card.tsx': 'sha' } }, 'The key is wrong.');
  expect(versionQuestion.state.get().asked).toMatchObject({
    why: 'The key is wrong.',
    copies: { theirs: 'the shared copy', mine: '“Button hover”' },
  });
  versionQuestion.answer('theirs');
  expect(await settled).toBe('theirs');
  const files = { 'Card.tsx': 'sha', 'card.spec.yaml': 'theirs' };
  expect(restoreUnitFiles).toHaveBeenCalledWith({ name: 'Card', platform: 'react', files });
});
