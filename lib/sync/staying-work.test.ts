/*
 * Tests what is left when the last commit is undone in a folder that also syncs with a team. Two
 * copies of one cloud project exchange work through sync passes, and mira's folder is under git as
 * well, so her commits can hold noor's work beside her own. Undoing such a commit has to take back
 * mira's part and leave noor's. The setup before each test brings both copies to the same state
 * first, and the order of the passes decides whose work a commit holds.
 */
import { rm } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { commitAll, putUnderGit, type TestRepository } from '../../e2e/harness/repository.ts';
import { type CloudProject, readUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { commit, revert } from '../git/commits.ts';
import { openCopy } from './copy.ts';
import { findStayingWork } from './staying-work.ts';
import { syncTokens } from './token-sync.ts';

const LIBRARY = 'platforms/react/ds-lib';
const BARREL = `${LIBRARY}/src/index.ts`;
const PACKAGE = `${LIBRARY}/package.json`;
const TOKENS = 'tokens/default/primitive.tokens.json';
const place = (name: string, ending = 'tsx') => `${LIBRARY}/src/components/${name}/${name}.${ending}`;
const line = (name: string) => `export * from './components/${name}';\n`;
const tokens = (values: Record<string, string>) => ({
  [TOKENS]: Object.fromEntries(Object.entries(values).map(([name, $value]) => [name, { $value }])),
});

type Copy = Awaited<ReturnType<typeof freshCopy>>;

let shared: CloudProject;
let mira: Copy;
let noor: Copy;
let repository: TestRepository;

/**
 * Tokens go first and the units after them. The copy is opened anew for each pass, since the tests
 * edit the folder in between.
 */
const pass = async (copy: Copy) => {
  await syncTokens(await openCopy(copy.folder.root, copy.config));
  return copy.sync();
};
/**
 * The search for staying work is handed over as a function, so the copy is opened when the revert
 * asks for it.
 */
const undoLast = () => revert(repository.repository, async () => findStayingWork(await openCopy(mira.folder.root)));

beforeEach(async () => {
  await freshHome();
  const cloud = await freshCloud();
  shared = cloud.addProject({ slug: 'northwind-ui' });
  mira = await freshCopy(cloud, shared, {
    '.gitignore': '.corvalen/\n',
    [place('Button')]: 'Button',
    [place('Card')]: 'Card',
    [BARREL]: line('Button') + line('Card'),
    [PACKAGE]: {},
    ...tokens({ red: 'one', blue: 'one' }),
  });
  noor = await freshCopy(cloud, shared, {}, 'Noor Haddad');
  await pass(mira);
  await pass(noor);
  // Git comes in after both copies agree, so what the tests commit later is told apart from this
  // common start.
  repository = await putUnderGit(mira.folder);
  await pass(mira);
});

test('an undone commit takes back what was made here, and nothing that a teammate had sent', async () => {
  await noor.folder.lay({
    [place('Card')]: 'their Card',
    [place('Dialog')]: 'Dialog',
    [BARREL]: line('Button') + line('Card') + line('Dialog'),
    ...tokens({ red: 'theirs', blue: 'one', green: 'theirs' }),
  });
  await pass(noor);
  await pass(mira);
  // Card becomes mixed here: its source came from noor, its stylesheet is mira's. Select, grey,
  // the new blue and the notes are mira's alone, while red, green and Dialog only came through the
  // pass.
  await mira.folder.lay({
    [place('Button')]: 'my Button',
    [place('Card', 'css')]: 'mine',
    [place('Select')]: 'Select',
    [BARREL]: line('Button') + line('Card') + line('Dialog') + line('Select'),
    'notes.md': 'mine',
    ...tokens({ red: 'theirs', blue: 'mine', green: 'theirs', grey: 'mine' }),
  });
  await pass(mira);
  await commit(repository.repository, 'Work');
  await pass(mira);

  // Tokens are named before files. Card appears once though two of its files stay, and the barrel
  // is not named, because it gets a text of its own instead of staying as a file.
  expect(await undoLast()).toEqual({ ok: true, stays: ['red', 'green', 'Card', 'Dialog'] });
  const { folder } = mira;
  expect(await repository.run('status', '--porcelain')).toBe('');
  expect(await repository.run('log', '-1', '--format=%s')).toBe('Revert "Work"');
  expect(await folder.json(TOKENS)).toEqual(tokens({ red: 'theirs', blue: 'one', green: 'theirs' })[TOKENS]);
  expect(await folder.files(`${LIBRARY}/src/components`)).toEqual([
    'Button/Button.tsx',
    'Card/Card.css',
    'Card/Card.tsx',
    'Dialog/Dialog.tsx',
  ]);
  expect(await folder.text(place('Button'))).toBe('Button');
  expect(await folder.text(place('Card'))).toBe('their Card');
  // The barrel is neither kept nor reverted: the line for Select goes with its files, and the line
  // for Dialog stays with its own.
  expect(await folder.text(BARREL)).toBe(line('Button') + line('Card') + line('Dialog'));
  await pass(mira);
  await pass(noor);
  // The next passes must not send the older Card back to noor. Its stylesheet stays although mira
  // made it, since a component stays whole.
  expect(readUnit(shared, 'Card')).toEqual({ 'Card.tsx': 'their Card', 'Card.css': 'mine' });
  expect(await noor.folder.text(place('Button'))).toBe('Button');
  expect(await noor.folder.json(TOKENS)).toEqual(await folder.json(TOKENS));
});

test('a commit of a teammate’s work alone stays, and one without any goes as a whole', async () => {
  await noor.folder.lay({ [place('Card')]: 'their Card' });
  await pass(noor);
  await pass(mira);
  await commitAll(repository, 'Theirs');
  // Everything in this commit came from noor, so nothing would be left to undo, and the undoing is
  // refused.
  expect(await undoLast()).toEqual({ ok: false, error: expect.stringContaining('sent by your team') });
  await mira.folder.lay({ [place('Card')]: 'my Card' });
  await rm(mira.folder.at(place('Button')));
  await commitAll(repository, 'Mine');
  // Without `stays`, as the commit holds nothing of noor's. Card goes back to the text of the
  // commit before, which is noor's and not the first one.
  expect(await undoLast()).toEqual({ ok: true });
  expect(await mira.folder.text(place('Card'))).toBe('their Card');
  expect(await mira.folder.text(place('Button'))).toBe('Button');
});
