/*
 * Runs pulls, switches and pushes on test repositories in which both sides have changed files that
 * the studio writes. Such files have to be joined without a question, while text by people has to
 * survive or stop the command. Most tests lay a base, a remote's version and an uncommitted local
 * one, then compare the joined text and `git status`. The status matters as much as the text: a
 * file it doesn't list has ended exactly as the commit has it.
 */
import { expect, test } from 'vitest';
import { behindRemote, commitAll, freshRepository, withRemote } from '../../e2e/harness/repository.ts';
import { managedGuidance } from '../guidance/managed-sections.ts';
import { switchGitBranch } from './branches.ts';
import { pull } from './exchange.ts';
import { push } from './push.ts';

const LIBRARY = 'platforms/react/ds-lib';
const INDEX = `${LIBRARY}/src/index.ts`;
const BUILT = `${LIBRARY}/src/tokens/variables.css`;

/**
 * One line for each component, as the joining of exports works on such lines.
 */
const exportsOf = (...names: string[]) => names.map((name) => `export * from './components/${name}';\n`).join('');

/** As a project has it with these components. */
const written = (...names: string[]) => ({
  [INDEX]: exportsOf(...names),
  [BUILT]: `:root { --count: ${names.length}; }\n`,
  'llms.txt': managedGuidance('', names.join('\n')),
});

const PROJECT = {
  'platforms/platforms.json': { active: 'react', platforms: ['react'] },
  'tokens/brands.json': { active: 'default', brands: ['default'] },
  'corvalen.yml': 'tokens:\n  modes:\n    contexts: [light, dark]\n',
};

const component = (name: string) => ({ [`${LIBRARY}/src/components/${name}/${name}.tsx`]: name });

test('a pull joins what the studio has written for a new component on either side', async () => {
  const here = await behindRemote(
    { ...PROJECT, ...written('Button') },
    { ...written('Button', 'Card'), ...component('Card') },
  );
  // Uncommitted on purpose: the pull has to carry these edits over the remote's commit.
  await here.project.lay({ ...written('Button', 'Dialog'), ...component('Dialog') });
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.project.text(INDEX)).toBe(exportsOf('Button', 'Card', 'Dialog'));
  // `llms.txt` isn't listed because its managed section is taken from the remote. Nor is the
  // stylesheet, as two components on either side give the same `--count: 2`.
  expect(await here.run('status', '--porcelain', '--branch')).toBe(
    `## main...origin/main\n M ${INDEX}\n?? ${LIBRARY}/src/components/Dialog/`,
  );
});

test('what the studio writes moves along to another branch unasked, new files too, and what people wrote is asked about', async () => {
  const here = await freshRepository({ ...PROJECT, ...written('Button'), 'CLAUDE.md': 'Ours\n' });
  const dark = { [`${LIBRARY}/src/tokens/variables.dark.css`]: 'dark' };
  await here.run('checkout', '-b', 'side');
  await here.project.lay({ ...written('Card'), ...dark, 'CLAUDE.md': managedGuidance('Theirs\n', 'Notes') });
  await commitAll(here, 'Side');
  await here.run('checkout', 'main');
  // Only `side` has committed the dark stylesheet, so here it is an untracked file, which git
  // alone would refuse to overwrite.
  await here.project.lay({ ...written('Button', 'Dialog'), [Object.keys(dark)[0] as string]: 'darker' });
  expect(await switchGitBranch(here.repository, 'side')).toEqual({ ok: true });
  // `side` has replaced Button by Card and the local edit has added Dialog; both changes hold, so
  // Button is gone.
  expect(await here.project.text(INDEX)).toBe(exportsOf('Card', 'Dialog'));
  // The stylesheet has `--count: 1` in both commits, so the switch has no change for it and the
  // local `--count: 2` stays. The first line lacks its leading space because the output is
  // trimmed.
  expect(await here.run('status', '--porcelain')).toBe(`M ${INDEX}\n M ${BUILT}`);

  // One edit stands outside the managed section, the other is a declaration instead of a line that
  // passes exports on.
  const ofPeople = { 'CLAUDE.md': managedGuidance('Theirs\n\nMine\n', 'Notes'), [INDEX]: 'export const mine = 1;\n' };
  for (const [path, text] of Object.entries(ofPeople)) {
    const former = await here.project.text(path);
    await here.project.lay({ [path]: text });
    const before = await here.run('status', '--porcelain');
    expect(await switchGitBranch(here.repository, 'main'), path).toMatchObject({ ok: false, dirty: true });
    // A refused switch must leave the work tree as it was.
    expect(await here.run('status', '--porcelain')).toBe(before);
    // Puts the file back, so that the next round is refused for its own file alone.
    await here.project.lay({ [path]: former });
  }
});

// Each row ends with the base, the remote's text and the local one. In the second, both sides add
// an export named B that means different things, so the two lists can't simply be united.
test.each([
  ['a stylesheet beside the built ones', `${LIBRARY}/src/tokens/variables.print.css`, ['a', 'theirs', 'mine']],
  [
    'a list of exports',
    INDEX,
    ['{ A }', '{ A, B }', '{ A, type C as B }'].map((names) => `import './a.css';\nexport ${names} from './a';\n`),
  ],
])('a pull leaves %s that both people have changed', async (_, path, [before = '', theirs = '', mine = '']) => {
  const here = await behindRemote({ ...PROJECT, [path]: before }, { [path]: theirs });
  await here.project.lay({ [path]: mine });
  expect(await pull(here.repository)).toMatchObject({ ok: false });
  expect(await here.project.text(path)).toBe(mine);
  await commitAll(here, 'Mine');
  // Once the local text is committed, the same conflict shows as two histories that have parted.
  expect(await pull(here.repository)).toMatchObject({ ok: false, hasParted: true });
});

test('a pull takes the record that Storybook has made on either machine from the remote', async () => {
  const record = `${LIBRARY}/.storybook/storybook.lock`;
  const here = await behindRemote(PROJECT, { [record]: '{ "at": "10:00" }' });
  await here.project.lay({ [record]: '{ "at": "11:00" }', 'new.json': '' });
  // The base has no such record, and in that case `join` settles on the remote's text.
  expect(await pull(here.repository)).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n?? new.json');
});

test('what both ignore stays in its order, in which the last line counts', async () => {
  const here = await behindRemote({ '.gitignore': '!keep.log\n' }, { '.gitignore': '!keep.log\ndist/\n' });
  await here.project.lay({ '.gitignore': '*.log\n!keep.log\nout/\n' });
  expect(await pull(here.repository)).toEqual({ ok: true });
  // If `*.log` came after `!keep.log`, it would ignore `keep.log` again. Where both sides add at
  // the same place, the remote's `dist/` comes before the local `out/`.
  expect(await here.project.text('.gitignore')).toBe('*.log\n!keep.log\ndist/\nout/\n');
});

test('a branch takes its base in before a push where only what the studio writes is in conflict', async () => {
  const here = await freshRepository({ ...PROJECT, ...written('Button'), 'notes.md': 'ours' });
  await withRemote(here);
  // Starts each branch at what this clone believes the remote's `main` to be, without an upstream.
  const add = async (branch: string, name: string, more = {}) => {
    await here.run('checkout', '-B', branch, 'origin/main', '--no-track');
    await here.project.lay({ ...written('Button', name), ...component(name), ...more });
    await commitAll(here, name);
  };
  await add('main', 'Card', { 'notes.md': 'theirs' });
  await here.run('push', 'origin', 'main');
  // Winds the remembered `main` back by one commit, as if someone else had pushed Card. The next
  // branch then starts without it.
  await here.run('update-ref', 'refs/remotes/origin/main', 'main~1');
  await add('component/dialog', 'Dialog');
  expect(await push(here.repository)).toEqual({ ok: true, tookIn: 'main' });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## component/dialog...origin/component/dialog');
  expect(await here.project.text(INDEX)).toBe(exportsOf('Button', 'Card', 'Dialog'));
  // Git answers this by its exit code alone, so there is no output to compare.
  await here.run('merge-base', '--is-ancestor', 'origin/main', 'HEAD');

  await here.run('update-ref', 'refs/remotes/origin/main', 'main~1');
  // `notes.md` now differs on both sides, so the base isn't taken in: the push succeeds, but
  // without `tookIn`.
  await add('component/badge', 'Badge', { 'notes.md': 'mine' });
  expect(await push(here.repository), 'people have to settle the rest').toEqual({ ok: true });
});
