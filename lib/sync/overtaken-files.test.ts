import { cp } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { commitAll, openProject, putUnderGit, type TestRepository, withRemote } from '../../e2e/harness/repository.ts';
import { pull } from '../git/exchange.ts';
import { findOvertaken } from './overtaken-files.ts';
import { syncTokens } from './token-sync.ts';

const BUTTON = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
const CARD = 'platforms/react/ds-lib/src/components/Card/Card.tsx';
const SPEC = 'specs/button.spec.yaml';
const spec = (summary: string) => `component: { id: button, name: Button }\nintent: ${summary}\n`;
const FILES = { '.gitignore': '.corvalen/\n', [BUTTON]: 'first\n', [SPEC]: spec('First') };

type Copy = Awaited<ReturnType<typeof freshCopy>>;
let mira: Copy;
let noor: Copy;
let here: TestRepository;
let there: TestRepository;

const pass = async (copy: Copy) => {
  await syncTokens(copy.folder.root, copy.config);
  return copy.sync();
};
const pullHere = () => pull(here.repository, (committed) => findOvertaken(mira.folder.root, mira.config, committed));

beforeEach(async () => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  mira = await freshCopy(cloud, project, FILES);
  await pass(mira);
  here = await putUnderGit(mira.folder);
  await withRemote(here);
  noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await cp(mira.folder.at('.git'), noor.folder.at('.git'), { recursive: true });
  there = openProject(noor.folder);
  await there.run('reset', '--quiet', '--hard');
  await pass(noor);
});

test('a commit whose files the cloud has brought in a later version is pulled beneath them', async () => {
  await noor.folder.lay({ [BUTTON]: 'second\n', [CARD]: 'second\n', [SPEC]: spec('Second') });
  await pass(noor);
  await commitAll(there, 'Second');
  await there.run('push', '--quiet', 'origin', 'main');
  const later = { [BUTTON]: 'third\n', [CARD]: 'third\n', [SPEC]: spec('Third') };
  await noor.folder.lay(later);
  await pass(noor);
  await pass(mira);

  expect(await pullHere()).toEqual({ ok: true });
  expect(await here.run('log', '-1', '--format=%s')).toBe('Second');
  for (const [path, text] of Object.entries(later)) expect(await mira.folder.text(path)).toBe(text);
  expect((await here.run('diff', '--name-only')).split('\n')).toEqual([BUTTON, CARD, SPEC]);
  expect(await here.run('diff', '--cached', '--name-only')).toBe('');
  expect(await pass(mira)).toMatchObject({ pushed: [], pulled: [], conflicts: [] });
});

test('a commit that the cloud has never had is in the way as before', async () => {
  await noor.folder.lay({ [BUTTON]: 'by git alone\n' });
  await commitAll(there, 'Second');
  await there.run('push', '--quiet', 'origin', 'main');
  await mira.folder.lay({ [BUTTON]: 'second\n' });
  await pass(mira);
  expect(await pullHere()).toMatchObject({ ok: false, error: expect.stringContaining('would be overwritten') });
  expect(await mira.folder.text(BUTTON)).toBe('second\n');
  expect(await here.run('diff', '--cached', '--name-only')).toBe('');
});
