import { expect, test } from 'vitest';
import { commitAll, freshRepository, withRemote } from '../../e2e/harness/repository.ts';
import { pull } from './exchange.ts';

test('a pull brings a file that the studio has made here as well', async () => {
  const here = await freshRepository({ 'design/a.json': '' });
  await withRemote(here);
  const made = { 'platforms/platforms.json': '{}' };
  await here.project.lay(made);
  await commitAll(here, 'Theirs');
  await here.run('push');
  await here.run('reset', '--hard', 'HEAD^');
  await here.project.lay({ ...made, 'design/a.json': 'mine' });
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n M design/a.json');

  await here.run('reset', '--hard', 'HEAD^');
  await here.project.lay({ 'platforms/platforms.json': '{ "active": "lit" }' });
  expect(await pull(here.repository)).toEqual({ ok: false, error: expect.stringContaining('platforms.json') });
});
