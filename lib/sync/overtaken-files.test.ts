/*
 * Checks what a git pull does with files that the cloud has already brought in a later version.
 * Mira and Noor share a cloud project and a git remote, and the setup leaves both folders at
 * "first" in each of them. The tests then let git and the cloud run apart and pull in Mira's
 * folder, where `findOvertaken` is asked about the committed files. Commits that the cloud has
 * left behind go beneath her files, while others are refused and change nothing.
 */
import { cp } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { commitAll, openProject, putUnderGit, type TestRepository, withRemote } from '../../e2e/harness/repository.ts';
import { formatJson } from '../files/json-file.ts';
import { pull } from '../git/exchange.ts';
import { openCopy } from './copy.ts';
import { findOvertaken } from './overtaken-files.ts';
import { syncTokens } from './token-sync.ts';

const BUTTON = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
const CARD = 'platforms/react/ds-lib/src/components/Card/Card.tsx';
const SPEC = 'specs/button.spec.yaml';
const TOKENS = 'tokens/default/primitive.tokens.json';
const STYLES = 'platforms/react/ds-lib/src/tokens/variables.css';
const spec = (summary: string) => `component: { id: button, name: Button }\nintent: ${summary}\n`;
const version = (text: string) => ({
  [BUTTON]: `${text}\n`,
  [SPEC]: spec(text),
  [TOKENS]: formatJson({ red: { $value: text }, blue: { $value: 'blue' } }),
  [STYLES]: `/* ${text} */\n`,
});

type Copy = Awaited<ReturnType<typeof freshCopy>>;
let mira: Copy;
let noor: Copy;
let here: TestRepository;
let there: TestRepository;

const pass = async (copy: Copy) => {
  // Tokens have a pass of their own, which goes first. The copy is opened anew each time, so it
  // starts from the state on disk.
  await syncTokens(await openCopy(copy.folder.root, copy.config));
  return copy.sync();
};
const pullHere = () =>
  pull(here.repository, async (committed) => findOvertaken(await openCopy(mira.folder.root, mira.config), committed));

beforeEach(async () => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  mira = await freshCopy(cloud, project, { '.gitignore': '.corvalen/\n', ...version('first') });
  await pass(mira);
  here = await putUnderGit(mira.folder);
  await withRemote(here);
  noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  // Needs the remote to be set up already, because Noor gets it with the copied repository. The
  // hard reset then lays out the committed files, so both start from the same commit.
  await cp(mira.folder.at('.git'), noor.folder.at('.git'), { recursive: true });
  there = openProject(noor.folder);
  await there.run('reset', '--quiet', '--hard');
  await pass(noor);
});

/** Noor commits and pushes what her folder holds. */
const publish = async () => {
  await commitAll(there, 'Second');
  await there.run('push', '--quiet', 'origin', 'main');
};

test('a commit whose files the cloud has brought in a later version is pulled beneath them', async () => {
  // Card is in no commit yet, so in Mira's folder it will be an untracked file, which git refuses
  // to overwrite just like a changed one.
  await noor.folder.lay({ ...version('second'), [CARD]: 'second\n' });
  await pass(noor);
  // Published between the two passes: git gets "second" while the cloud goes on to "third", which
  // is all that Mira's pass brings her.
  await publish();
  const later = { ...version('third'), [CARD]: 'third\n' };
  await noor.folder.lay(later);
  await pass(noor);
  await pass(mira);
  // As a build leaves them.
  await mira.folder.lay({ [STYLES]: later[STYLES] as string });

  expect(await pullHere()).toEqual({ ok: true });
  expect(await here.run('log', '-1', '--format=%s')).toBe('Second');
  for (const [path, text] of Object.entries(later)) expect(await mira.folder.text(path)).toBe(text);
  // The pulled commit holds "second" and the folder "third", so all five files show as changes
  // that aren't staged. Card is among them because it is tracked now.
  expect((await here.run('diff', '--name-only')).split('\n')).toEqual([BUTTON, CARD, STYLES, SPEC, TOKENS]);
  expect(await here.run('diff', '--cached', '--name-only')).toBe('');
  // The pull must not make the files look edited here, or the next pass would send them again.
  expect(await syncTokens(await openCopy(mira.folder.root, mira.config))).toMatchObject({ pushed: 0, written: [] });
  expect(await mira.sync()).toMatchObject({ pushed: [], pulled: [], conflicts: [] });
});

test.for([
  ['a component', BUTTON],
  ['a token', TOKENS],
] as const)('%s that was committed without the cloud is in the way as before', async ([, file]) => {
  // Changes just the one file under test, so that nothing else can be the reason for a refusal.
  const lay = (copy: Copy, text: string) =>
    copy.folder.lay({ [file]: new Map(Object.entries(version(text))).get(file) ?? '' });
  const isRefused = async () => {
    expect(await pullHere()).toMatchObject({ ok: false, error: expect.stringContaining('would be overwritten') });
    expect(await mira.folder.text(file)).toBe(version('third')[file]);
    expect(await here.run('diff', '--cached', '--name-only')).toBe('');
  };
  await lay(mira, 'second');
  await pass(mira);
  await commitAll(here, 'Later');
  await here.run('push', '--quiet');
  await there.run('fetch', '--quiet');
  // Noor gets "second" through git alone and makes no further pass, so the cloud hears nothing of
  // what she commits from here on.
  await there.run('reset', '--quiet', '--hard', 'origin/main');
  await lay(mira, 'third');
  await pass(mira);
  // Back to what the cloud had once.
  await lay(noor, 'first');
  // The cloud did have "first", but before the "second" that this commit replaces. Having had a
  // text once is therefore not enough: pulling it beneath "third" would hide that Noor went back.
  await publish();
  await isRefused();
  // This time it is a text that the cloud has never had.
  await lay(noor, 'by git alone');
  await publish();
  await isRefused();
});
