import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';

const tokens = (name: string) => ({ [name]: { $type: 'dimension', $value: '4px' } });
const recent = ({ root }: { root: string }, name: string) => ({
  path: root,
  name,
  lastOpenedAt: '2026-12-01T09:00:00Z',
});

test('the header leads to another project, and asks first where its tokens lie elsewhere', async () => {
  const configured = await freshProject({
    'corvalen.yml': 'tokens: { dir: design }',
    'design/default/primitive.tokens.json': tokens('gap'),
  });
  const elsewhere = await freshProject({ 'specs/.gitkeep': '', 'design/light/primitive.tokens.json': tokens('gap') });
  const { page, home } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    projectRoot: configured.root,
    recentProjects: [recent(configured, 'Configured'), recent(elsewhere, 'Elsewhere')],
  });
  const picker = page.getByRole('button', { name: /^Project: / });
  await picker.click();
  await page.getByRole('button', { name: /^Elsewhere/ }).click();
  await page.getByRole('button', { name: /^Open without/ }).click();

  await page.getByRole('button', { name: `Project: ${elsewhere.root.split('/').at(-1)}` }).click();
  await page.getByRole('button', { name: /^Configured/ }).click();
  await page.getByRole('button', { name: `Project: ${configured.root.split('/').at(-1)}` }).waitFor();
  const stored = JSON.parse(await readFile(join(home, '.loom-desk', 'settings.json'), 'utf8'));
  expect(stored.recentProjects.map(({ path }: { path: string }) => path)).toEqual([configured.root, elsewhere.root]);
});
