/*
 * Tries to distribute a release from a library whose packages are incomplete, against a test
 * cloud. The refusal has to name the platform, and the cloud must not have recorded a
 * distribution.
 */
import { expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { distributeRelease } from './desktop-distribution.ts';

test.each([
  ['none of its packages', ['react']],
  ['one that a teammate has added', ['react', 'vite']],
])('a library that lacks %s gets them before anything is recorded', async (_, installed) => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  project.targets = [{ id: 7, kind: 'npm', package_name: '@northwind/ui', registry_url: null, platform: 'react' }];
  const library = 'platforms/react/ds-lib';
  // A `package.json` in `node_modules` is enough to count as installed. In the second case `react`
  // and `vite` are there, so only `some-icons` from the manifest is missing.
  const packages = installed.map((name) => [`${library}/node_modules/${name}/package.json`, { name }]);
  const { root } = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    [`${library}/package.json`]: { dependencies: { react: '^19.0.0', 'some-icons': '^1.0.0' } },
    ...Object.fromEntries(packages),
  });
  const config = { controlPlaneUrl: cloud.address, token: cloud.openStudio('Mira Okafor'), projectKey: 'northwind-ui' };
  const result = await distributeRelease(root, config, { version: '1.0.0', targetId: 7 });
  // `react` is the platform's id here, not the missing package: the second case has that package
  // installed.
  expect(result).toMatchObject({ ok: false, lacksPackages: 'react' });
  expect(project.distributions).toEqual([]);
});
