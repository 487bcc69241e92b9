/*
 * Plays two people who change the same tokens on two branches, and checks which changes are
 * reported as overruled when the branches are joined. `openTeam` builds the one history that both
 * tests start from: mira works on calm, noor on main. The first test then merges calm into main,
 * the second brings main into calm; both must end with the same five values.
 */
import { expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { branchOf } from '../../stand-ins/cloud/cloud-project.ts';
import { openCopy } from '../sync/copy.ts';
import { syncTokens } from '../sync/token-sync.ts';
import { createBranch, updateBranchFromBase } from './branches.ts';
import { attemptMerge, createChangeRequest, getDifference } from './change-requests.ts';

const TOKENS = 'tokens/default/primitive.tokens.json';

async function openTeam() {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  // Both people share this clock, and each reading moves it on by a second. A change made later in
  // the test thus has the later time, whoever makes it.
  let time = Date.UTC(2027, 0);
  const open = async (person: string) => {
    const { folder, config } = await freshCopy(cloud, project, {}, person);
    const copy = async () => ({ ...(await openCopy(folder.root, config)), now: () => (time += 1000) });
    const sync = async () => syncTokens(await copy());
    // Lays the new values over those in the file, so that the other tokens stay and the keys keep
    // their order. Before the first call there is no file, and it starts from nothing.
    const set = async (values: Record<string, string>) => {
      const before = await folder.json(TOKENS).catch(() => ({}));
      const own = Object.entries(values).map(([name, $value]) => [name, { $value }]);
      await folder.lay({ [TOKENS]: { ...before, ...Object.fromEntries(own) } });
      await sync();
    };
    const values = async () => Object.values<{ $value: string }>(await folder.json(TOKENS)).map(({ $value }) => $value);
    return { copy, sync, set, values };
  };
  const mira = await open('Mira Okafor');
  // Each name tells how its token fares below: changed by both with noor last, by both with mira
  // last, by both to one value, by noor alone, by mira alone.
  await mira.set({ later: 'old', earlier: 'old', same: 'old', theirs: 'old', mine: 'old' });
  const noor = await open('Noor Haddad');
  await noor.sync();
  // Mira goes on with a copy, Noor with what everybody has.
  expect(await createBranch(await mira.copy(), 'calm')).toMatchObject({ ok: true });
  Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
  // The order of these three steps decides the outcome: noor is first with `earlier`, and last
  // with `later`.
  await noor.set({ earlier: 'noor' });
  await mira.set({ later: 'mira', earlier: 'mira', same: 'both', mine: 'mira' });
  await noor.set({ later: 'noor', same: 'both', theirs: 'noor' });
  return { mira, noor };
}

test('a change that gives way to a later one is named before it is added, and after that', async () => {
  const { mira, noor } = await openTeam();
  const opened = await createChangeRequest(await mira.copy(), { title: 'Calm' });
  if (!opened.ok) throw new Error(opened.message);
  const { id } = opened.changeRequest;
  // For `earlier` mira's value is the later one, for `same` the values agree, and the other two
  // were changed on one side only, so that `later` alone remains.
  expect(await getDifference(await noor.copy(), id)).toMatchObject({ overruledTokens: ['later'] });
  expect(await attemptMerge(await mira.copy(), id)).toMatchObject({ ok: true, overruledTokens: ['later'] });
  await noor.sync();
  expect(await noor.values()).toEqual(['noor', 'mira', 'both', 'noor', 'mira']);
});

test('one’s own changes that the latest of the shared copy overrules are named once', async () => {
  const { mira } = await openTeam();
  const update = async () => updateBranchFromBase(await mira.copy());
  expect(await update()).toMatchObject({ ok: true, overruledTokens: ['later'] });
  expect(await mira.values()).toEqual(['noor', 'mira', 'both', 'noor', 'mira']);
  // This is now later than noor's value, so that nothing gives way in the second update.
  await mira.set({ later: 'mira' });
  expect(await update()).toMatchObject({ ok: true, overruledTokens: [] });
});
