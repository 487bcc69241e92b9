import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { TextStudio } from '../../e2e/harness/text-studio/text-studio.ts';
import { branchOf, type CloudProject, cutBranch } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { openCopy } from '../sync/copy.ts';
import { syncTokens } from '../sync/token-sync.ts';
import { createBranch, switchBranch } from './branches.ts';

const TOKENS = 'tokens/default/primitive.tokens.json';
const red = { $value: '#f00' };
const own = { $value: '#00f' };

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

async function openStudio(color: object) {
  const { folder, config } = await freshCopy(cloud, project, { [TOKENS]: { color } });
  const open = () => openCopy(folder.root, config);
  const sync = async () => syncTokens(await open());
  await sync();
  return {
    sync,
    edit: (next: object) => folder.lay({ [TOKENS]: { color: next } }),
    create: async (name: string) => expect(await createBranch(await open(), name)).toMatchObject({ ok: true }),
    // The file is read only after a further sync, so that the result also shows what the cloud
    // makes of the branch after the switch.
    async to(name: string) {
      expect(await switchBranch(await open(), name)).toMatchObject({ ok: true });
      await sync();
      return (await folder.json(TOKENS)).color;
    },
  };
}

/**
 * One path for each operation that the branch holds, so that comparing the whole list also rules
 * out a second operation on the same token.
 */
const sentTo = (branch: string) => branchOf(project, branch).tokenOps.map(({ op }) => op.path);

test.each([true, false])(
  'a group’s own token that was made on a copy goes and comes with it (protected: %s)',
  async (isProtected) => {
    const mira = await openStudio({ red });
    // Has to come before `$root` is made: draft then starts with color.red alone.
    cutBranch(project, 'draft');
    Object.assign(branchOf(project, 'main'), { isProtected });
    await mira.create('icons');
    await mira.edit({ $root: own, red });
    await mira.sync();
    // Each stop is left for icons again, so that the files must lose `$root` and regain it three
    // times, and main is also reached after draft.
    for (const other of ['main', 'draft', 'main']) {
      expect(await mira.to(other)).toEqual({ red });
      expect(sentTo(other)).toEqual(['color.red']);
      expect(await mira.to('icons')).toEqual({ $root: own, red });
    }
  },
);

test('one that the documents had before such tokens travelled stays, on whatever copy', async () => {
  const { root } = await freshProject({ [TOKENS]: { color: { $root: own, red } } });
  const token = cloud.openStudio('Noor Haddad');
  await new TextStudio(root, { controlPlaneUrl: cloud.address, token, projectKey: String(project.uuid) }).sync();
  // The file has `$root` but the cloud has no operation for it, which is the state that the rest
  // of the test starts from.
  expect(sentTo('main')).toEqual(['color.red']);
  cutBranch(project, 'draft');
  Object.assign(branchOf(project, 'main'), { isProtected: true });
  const mira = await openStudio({ $root: own, red });
  await mira.create('icons');
  for (const name of ['main', 'draft', 'icons', 'draft', 'main', 'icons'])
    expect(await mira.to(name)).toEqual({ $root: own, red });
  // No sync follows the edit, so that the switch to main has to keep it for icons by itself.
  await mira.edit({ $root: red, red });
  expect(await mira.to('main')).toEqual({ $root: own, red });
  expect(await mira.to('icons')).toEqual({ $root: red, red });
});
