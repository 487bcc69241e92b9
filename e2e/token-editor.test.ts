/*
 * Plays two writers of one token file against each other: a colour is edited in the page while the
 * test rewrites the same file on disk, and the edit is saved afterwards. The file must then hold
 * both changes, and the page must show both.
 */
import { expect, test } from 'vitest';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';

test('a colour that is edited and saved stands in its file, beside all that others wrote there', async () => {
  const primitive = 'tokens/default/primitive.tokens.json';
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    [primitive]: { color: { $type: 'color', brand: { $value: '#2563eb', $description: 'Ours' } } },
  });
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  await page.getByRole('tab', { name: 'Tokens' }).click();
  await page.getByRole('button', { name: 'color.brand: #2563eb' }).click();
  await page.keyboard.type('#e0441f');
  // Meanwhile an editor outside of the studio saves the same file.
  const ink = { $value: '#111827' };
  // Comes between typing and saving on purpose: the page has loaded a file without ink, so a save
  // that wrote back its own copy would drop it.
  await project.lay({
    [primitive]: { color: { $type: 'color', brand: { $value: '#2563eb', $description: 'Ours' }, ink } },
  });
  await page.keyboard.press('Enter');
  await page.getByText('1 unsaved change').waitFor();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.getByText('1 unsaved change').waitFor({ state: 'detached' });
  expect(await project.json(primitive)).toEqual({
    color: { $type: 'color', brand: { $value: '#e0441f', $description: 'Ours' }, ink },
  });
  await page.getByRole('button', { name: 'color.ink: #111827' }).waitFor();
});
