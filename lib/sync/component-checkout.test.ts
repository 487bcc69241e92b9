/*
 * Syncs a folder with "main", adds files that the cloud doesn't have, and puts the branch "draft"
 * in its place. Fetching and writing are two steps, with the gate closed only for the second. What
 * the branch lacks goes from the disk, what only lay here is set aside, and a last pass shows that
 * the folder now agrees with the branch.
 */
import { writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { newBranch, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { withGateClosed } from '../files/project-gate.ts';
import { fetchComponentCheckout } from './component-checkout.ts';
import { openCopy } from './copy.ts';
import { syncComponents } from './sync-pass.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';

test('a branch takes the place of another, and nothing that only lies here is lost', async () => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  project.branches.set('draft', newBranch('draft', 'main'));
  writeUnit(project, 'Button', { 'Button.tsx': 'draft' }, { branch: 'draft', spec: 'name: Button\n' });
  const copy = await freshCopy(cloud, project, {
    [`${COMPONENTS}/Button/Button.tsx`]: 'main',
    [`${COMPONENTS}/Card/Card.tsx`]: 'card',
    'specs/card.spec.yaml': 'name: Card\n',
    'platforms/react/ds-lib/package.json': '{}',
  });
  const { root } = copy.folder;
  await copy.sync();
  await writeFile(copy.folder.at(`${COMPONENTS}/Card/card.png`), Buffer.from([0x89, 0]));
  // Laid after the sync, like the picture before it, so the cloud has neither. Card.tsx was sent,
  // which is why it isn't among the files set aside below.
  await copy.folder.lay({ [`${COMPONENTS}/Card/Card.css`]: 'not sent yet' });

  const config = { ...copy.config, branch: 'draft' };
  const opened = await openCopy(root, config);
  const write = await fetchComponentCheckout(opened);
  // Counted between fetching and writing: an equal count afterwards proves that writing asks the
  // cloud for nothing.
  const asked = cloud.plane.received.length;
  const { react } = await withGateClosed(root, write);
  expect(react).toMatchObject({ written: ['Button'], removed: ['Card', 'library:package.json'], leftOut: [] });
  expect(cloud.plane.received.length).toBe(asked);
  expect(await copy.folder.files('platforms/react')).toEqual([
    'ds-lib/package.json',
    'ds-lib/src/components/Button/Button.tsx',
  ]);
  expect(await copy.folder.files('specs')).toEqual(['button.spec.yaml']);
  expect(await copy.folder.files(String(opened.replaced.folder))).toEqual([
    `${COMPONENTS}/Card/Card.css`,
    `${COMPONENTS}/Card/card.png`,
  ]);
  // The library's own files stay, and are still the other branch's.
  expect(await syncComponents(await openCopy(root, config))).toMatchObject({
    unchanged: ['Button', 'library:package.json'],
    pushed: [],
    conflicts: [],
  });
});
