/*
 * Two copies of one project each add a different npm package to the same library, and both must
 * then install from the lock file that syncing has joined.
 */
import { expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { execNpm } from '../process/spawn-utils.ts';

const LIBRARY = 'platforms/react/ds-lib';

test('packages that two designers have added at the same time install from the joined lock file', async () => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const mira = await freshCopy(cloud, project, { [`${LIBRARY}/package.json`]: { name: 'ui', version: '1.0.0' } });
  const npm = (copy: typeof mira, ...args: string[]) => execNpm(args, { cwd: copy.folder.at(LIBRARY) });
  await npm(mira, 'install', '--package-lock-only');
  await mira.sync();
  const noor = await freshCopy(cloud, project);
  await noor.sync();
  await npm(mira, 'install', '--package-lock-only', 'is-number@7.0.0');
  // Noor hasn't synced since Mira's install, so both lock files grow from the same one and each
  // lacks the other's package.
  await npm(noor, 'install', '--package-lock-only', 'is-odd@3.0.1');
  await mira.sync();
  expect(await noor.sync()).toMatchObject({ conflicts: [] });
  // Two rounds, so that what one copy sends after joining reaches the other.
  for (const copy of [mira, noor, mira, noor]) await copy.sync();
  for (const copy of [mira, noor]) {
    // `npm ci` fails when package.json and the lock file disagree.
    await npm(copy, 'ci', '--ignore-scripts');
    expect(await copy.folder.files(`${LIBRARY}/node_modules`)).toEqual(
      expect.arrayContaining(['is-number/package.json', 'is-odd/package.json']),
    );
  }
});
