import { expect, test, vi } from 'vitest';
import type { MergeConflict } from '../../../common/sync/branches.ts';
import { freshCloud, freshCopy } from '../../../e2e/harness/cloud.ts';
import { serveInPage } from '../../../e2e/harness/page-services.ts';
import { freshHome } from '../../../e2e/harness/project.ts';
import { createBranch, updateBranchFromBase } from '../../../lib/branches/branches.ts';
import { writeSettings } from '../../../lib/settings/settings-store.ts';
import { openCopy } from '../../../lib/sync/copy.ts';
import { branchOf, readUnit, writeUnit } from '../../../stand-ins/cloud/cloud-project.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { combineVersions } from '../../cloud/merge-request.ts';
import { versionQuestion } from '../../cloud/version-question.ts';
import { platforms } from '../../workspace/platforms.ts';
import { stepsOnBranch } from './cloud-merge.ts';

// Vitest lifts this above the imports, so `cloud-merge.ts` gets the mock too. The module's other
// exports stay real.
vi.mock(import('../../cloud/merge-request.ts'), async (original) => ({
  ...(await original()),
  combineVersions: vi.fn(),
}));

const conflict: MergeConflict = {
  name: 'Card',
  platform: 'react',
  sourceVersion: 3,
  targetVersion: 2,
  targetManifest: {},
  targetSpecSha: 'theirs',
};

// `own` is the spec of the newest version here, 'origin' that of the oldest. With own = 'origin'
// only the other side differs, so its sha is handed on as `specSha`. With own = 'own' all three
// differ: `specSha` is null, and the spec joins the files with both texts.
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
    // Newest first, as `whoChangedTheSpec` reads it: the first entry is the own version, the last
    // is where the branch began.
    fetchComponentHistory: () => ({ history: [{ specSha: own }, { specSha: 'origin' }] }),
    // Writes the requested sha into the text, which shows below whose spec was fetched.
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
  // Gives the manifest back as the files, so the shas stand in for contents in the last
  // expectation.
  const fetchComponentFiles = ({ manifest }: { manifest: object }) => manifest;
  standInDesktop({ restoreUnitFiles, fetchComponentFiles });
  const steps = stepsOnBranch({ branch: 'button-hover', other: 'main' }, () => {});
  // Not awaited yet: `settle` goes on only after the answer, which the test gives further down.
  const settled = steps.settle?.({ ...conflict, targetManifest: { 'Card.tsx': 'sha' } }, 'The key is wrong.');
  expect(versionQuestion.state.get().asked).toMatchObject({
    why: 'The key is wrong.',
    copies: { theirs: 'the shared copy', mine: '“Button hover”' },
  });
  versionQuestion.answer('theirs');
  expect(await settled).toBe('theirs');
  // The spec isn't part of `targetManifest`. `takeTheirs` adds it under its file name from
  // `targetSpecSha`, and without that the old spec would stay beside the new code.
  const files = { 'Card.tsx': 'sha', 'card.spec.yaml': 'theirs' };
  expect(restoreUnitFiles).toHaveBeenCalledWith({ name: 'Card', platform: 'react', files });
});

test.each([
  ['finished', 'both', []],
  ['failed', 'mine', ['Button/Button.css']],
] as const)(
  'what both copies have changed of a component in a folder is for the agent, which has %s',
  async (how, css, kept) => {
    await freshHome();
    const cloud = await freshCloud();
    const project = cloud.addProject({ slug: 'northwind-ui' });
    const atoms = (text: string) => ({
      'Button/Button.tsx': `export const Button = '${text}';`,
      'Button/Button.stories.tsx': 'export default {};',
      'Button/Button.css': text,
    });
    writeUnit(project, 'atoms', atoms('shared'));
    const copy = await freshCopy(cloud, project, { 'corvalen.yml': `cloud: { project: ${project.uuid} }\n` });
    await copy.sync();
    // Opens the copy anew for each use, as the first opening comes before 'trial' exists.
    const open = () => openCopy(copy.folder.root, copy.config);
    await createBranch(await open(), 'trial');
    const folder = 'platforms/react/ds-lib/src/components/atoms/Button';
    await copy.folder.lay({ [`${folder}/Button.css`]: 'mine' });
    Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
    // Now `Button.css` differs on both sides and `Button.tsx` only on this one; the stories keep
    // their text. So only the CSS is contested.
    writeUnit(project, 'atoms', atoms('theirs'));
    const update = await updateBranchFromBase(await open());
    const [conflict] = update.ok ? update.conflicts : [];
    await serveInPage(copy.folder.root);
    await writeSettings({ controlPlaneUrl: cloud.address, corvalenSessionToken: copy.token });
    platforms.set({ active: 'react' });
    vi.mocked(combineVersions).mockImplementation(async (unit, files) => {
      // `toMatchObject` also compares the length of arrays, so a `Button.tsx` among the contested
      // files would fail here.
      expect([unit.folder, files]).toMatchObject([
        'Button',
        [{ name: 'Button/Button.css', theirs: 'theirs', mine: 'mine' }],
      ]);
      if (how === 'failed') return { how, reason: 'The key is wrong.' };
      // Has to be on disk before the answer, because `push` sends the unit a second time after
      // 'finished'.
      await copy.folder.lay({ [`${folder}/Button.css`]: 'both' });
      return { how };
    });
    const steps = stepsOnBranch({ branch: 'trial', other: null }, () => {});
    expect((await steps.push(conflict as MergeConflict, 'Rebased onto target v2')).kept).toEqual(kept);
    // `Button.tsx` is theirs in both cases, since the first push has joined it already. The CSS is
    // 'both' only after the second push; when the agent fails, the first one stands, with 'mine'
    // and the file named in `kept`.
    expect(readUnit(project, 'atoms', { branch: 'trial' })).toMatchObject({
      'Button/Button.tsx': "export const Button = 'theirs';",
      'Button/Button.css': css,
    });
  },
);
