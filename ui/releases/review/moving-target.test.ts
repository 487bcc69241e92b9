/*
 * Plays through an add that can't succeed, because the shared copy gets a new edit each time a
 * merge is asked for. A cloud and a project folder are set up first, then a branch with its own
 * edit and a change request from it. The hindered merge route causes the conflicts, and the checks
 * look at the message shown, the requests the cloud received and the local file.
 */
import { expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../../e2e/harness/cloud.ts';
import { serveInPage } from '../../../e2e/harness/page-services.ts';
import { freshHome } from '../../../e2e/harness/project.ts';
import { writeSettings } from '../../../lib/settings/settings-store.ts';
import { writeUnit } from '../../../stand-ins/cloud/cloud-project.ts';
import { loadBranches, startBranch } from '../../branches/branches.ts';
import { createChangeRequest } from '../../bridge/change-requests.ts';
import { project as openProject } from '../../workspace/project.ts';
import { branchWork } from '../stage/undertaking.ts';
import { addForEveryone } from './change-requests.ts';

const INDEX = 'platforms/react/ds-lib/src/index.ts';

test('a shared copy that changes before each attempt is tried three times', async () => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const mira = await freshCopy(cloud, project, {
    'corvalen.yml': `cloud: { project: ${project.uuid} }\n`,
    [INDEX]: 'export const shared = 0;\n',
  });
  // Syncing before the branch starts puts the file into the shared copy, so that both sides later
  // change the same one.
  await mira.sync();
  await serveInPage(mira.folder.root);
  await writeSettings({ controlPlaneUrl: cloud.address, corvalenSessionToken: mira.token });
  openProject.set({ root: mira.folder.root });
  await loadBranches();
  expect(await startBranch('draft')).toMatchObject({ ok: true, name: 'draft' });
  await mira.folder.lay({ [INDEX]: 'export const own = 1;\n' });
  const opened = await createChangeRequest({ title: 'Own exports' });
  if (!opened.ok) throw new Error(opened.message);
  // Approval is written straight into the cloud's record, with no reviewer taking part.
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  let edits = 0;
  cloud.hinder('POST /change-requests/:id/merge', (answer) => {
    edits += 1;
    // The edit is made before answer() runs, so each merge meets a shared copy that has just moved
    // on. The counter makes every edit differ from the one before.
    writeUnit(project, 'library:src', { 'src/index.ts': `export const theirs = ${edits};\n` });
    return answer();
  });
  // Marks where the log stands, so that the requests made during setup aren't counted.
  const before = cloud.plane.received.length;

  // No confirmation was opened, so this runs with an empty list of choices.
  await addForEveryone(opened.changeRequest);
  expect(branchWork.get().review).toMatchObject({
    success: null,
    error: expect.stringMatching(
      /^The merge kept conflicting after rebasing — the target branch is moving; try again\./,
    ),
  });
  const sent = cloud.plane.received.slice(before).filter(({ method }) => method === 'POST');
  expect(sent.filter(({ path }) => path.endsWith('/merge'))).toHaveLength(3);
  // Bodies without a lineage_parent add nothing to the list. The parents rise by one with each
  // edit, which shows that every new upload builds on the latest shared version and not on the
  // first one.
  const parents = sent.flatMap(({ body }) => (body as { lineage_parent?: number })?.lineage_parent ?? []);
  expect(parents).toEqual([2, 3, 4]);
  // Giving up must leave the branch's own work in the folder as it was.
  expect(await mira.folder.text(INDEX)).toBe('export const own = 1;\n');
});
