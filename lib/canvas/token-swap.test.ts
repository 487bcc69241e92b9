/*
 * Exercises swapping one CSS variable in a project's stylesheets and taking the swap back, on real
 * files in fresh projects. The tests share one swap and one pair of texts, before and after it.
 * They look at the answer and, where it matters, at the file on disk, since a refusal must also
 * leave the file untouched. The cases go from a plain swap to paths, imports, encoding and a
 * malformed request.
 */
import { readFile, symlink, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { canvas } from '../../common/contract/canvas.ts';
import { checkArguments } from '../../common/contract/operation.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { applyTokenSwap, restoreStylesheet } from './token-swap.ts';

const SWAP = { property: 'color', selector: '.btn', from: '--a', to: '--b' };
/**
 * The byte order mark, the Windows line ends and the umlaut are there to be kept: decoding must
 * not drop the mark, and the swap must change nothing but the name of the variable.
 */
const BEFORE = '\uFEFF.btn {\r\n  color: var(--a); /* Größe */\r\n}';
const AFTER = BEFORE.replace('--a', '--b');
const TEXTS = { expected: AFTER, content: BEFORE };

test('changes one place of a file, and takes that back, whatever else has changed there since', async () => {
  const project = await freshProject({ 'src/btn.css': BEFORE });
  const file = project.at('src/btn.css');
  const restore = () => restoreStylesheet(project.root, file, TEXTS);

  // As Vite names it.
  const swapped = await applyTokenSwap(project.root, `${file}?direct`, SWAP);
  expect(swapped).toEqual({ status: 'ok', file, before: BEFORE, after: AFTER });
  expect(await project.text('src/btn.css')).toBe(AFTER);

  // A rule is added after the swap, so the file no longer equals the swapped text as a whole.
  // Restoring has to put back only the one declaration and keep the new rule.
  await project.lay({ 'src/btn.css': `${AFTER}\n.link {}` });
  expect(await restore()).toEqual({ status: 'ok' });
  expect(await project.text('src/btn.css')).toBe(`${BEFORE}\n.link {}`);
  // The second time there is no swap left to take back, so the answer is "changed" and the file
  // stays as it is.
  expect(await restore()).toEqual({ status: 'changed' });
  expect(await project.text('src/btn.css')).toBe(`${BEFORE}\n.link {}`);
});

test('says why it changes nothing', async () => {
  // The rule stands twice in the file, so the plain swap has two candidates and must choose
  // neither.
  const rule = '.btn { color: var(--a) } ';
  const project = await freshProject({ 'a.css': rule + rule });
  const reason = async (swap: object) => {
    const answer = await applyTokenSwap(project.root, project.at('a.css'), { ...SWAP, ...swap });
    return 'reason' in answer && answer.reason;
  };
  expect(await reason({})).toBe('2 declarations match .btn { color: var(--a) }, so none was changed.');
  expect(await reason({ from: '--c' })).toBe('No color declaration using var(--c) under .btn in this file.');
  expect(await reason({ from: null })).toBe(
    'No hard-coded color under .btn in this file matches what the canvas showed — it may have changed since.',
  );
  expect(await project.text('a.css')).toBe(rule + rule);
});

test('keeps to the stylesheets of the project, wherever links lead', async () => {
  const outside = await freshProject({ 'btn.css': BEFORE });
  // Each of these is refused for another reason than the rest: the names of a CSS module, a Vue
  // file, a package folder.
  const project = await freshProject({
    'lib/btn.css': BEFORE,
    'lib/btn.module.css': BEFORE,
    'lib/Btn.vue': BEFORE,
    'node_modules/kit/btn.css': BEFORE,
  });
  const links = await freshProject();
  // The path through this link looks as if it were inside the project, but its real path is not.
  await symlink(outside.root, project.at('away'));
  await symlink(project.root, links.at('ds'));
  const swap = async (root: string, file: string) => (await applyTokenSwap(root, file, SWAP)).status;

  for (const file of [
    'lib/btn.module.css',
    'lib/Btn.vue',
    'node_modules/kit/btn.css',
    'away/btn.css',
    'lib',
    '../x.css',
  ]) {
    expect([file, await swap(project.root, project.at(file))]).toEqual([file, 'refused']);
    expect(await restoreStylesheet(project.root, project.at(file), TEXTS)).toEqual({ status: 'refused' });
  }
  expect(await outside.text('btn.css')).toBe(BEFORE);
  // Opened through a link, while Vite names the real file.
  expect(await swap(links.at('ds'), project.at('lib/btn.css'))).toBe('ok');
});

test('finds what a stylesheet imports, which the browser calls by its name', async () => {
  const rule = '.btn { color: var(--a) }';
  // The two CSS files import each other, so following imports has to end by itself. The commented
  // import must not count.
  const project = await freshProject({
    'Card.css': `/* @import "x.css"; */ @import url("../Card.css"); @import url(btn/Btn.css) screen;`,
    'btn/Btn.css': `@import '../Card.css'; ${rule}`,
    'Card.scss': `@use "sass:math"; @use 'parts'; @use './tone' as *; @mixin m { color: var(--a) } .card { @include m }`,
    'parts/_index.scss': `@forward "btn"; @mixin n { width: var(--w) }`,
    'parts/_btn.scss': rule,
    'tone.scss': '',
  });
  const swap = (file: string, change = {}) => applyTokenSwap(project.root, project.at(file), { ...SWAP, ...change });
  expect(await swap('Card.css')).toMatchObject({ status: 'ok', file: project.at('btn/Btn.css') });
  // Two steps lead there: 'parts' is found as parts/_index.scss, whose "btn" is then sought beside
  // it and found as _btn.scss. "sass:math" matches no file and is passed over.
  expect(await swap('Card.scss')).toMatchObject({ status: 'ok', file: project.at('parts/_btn.scss') });
  // A mixin of its own it may change, one that others use as well it may not.
  expect(await swap('Card.scss', { selector: '.card' })).toMatchObject({ status: 'ok', file: project.at('Card.scss') });
  // The width is set in a mixin of parts/_index.scss. Imports are searched without their mixins,
  // and the last attempt with mixins looks at Card.scss alone, so nothing is found.
  expect(await swap('Card.scss', { property: 'width', from: '--w' })).toMatchObject({ status: 'not-found' });

  // Now two imported files hold the same rule, which makes 2 matches although each file has only
  // one.
  await project.lay({ 'parts/_btn.scss': rule, 'tone.scss': rule });
  expect(await swap('Card.scss')).toMatchObject({ status: 'ambiguous', reason: expect.stringMatching(/^2 decl/) });
});

test('leaves a file that is not in UTF-8 as it is', async () => {
  const project = await freshProject();
  // In Latin-1 the umlaut is a single byte that is not valid UTF-8, so strict decoding throws
  // before anything is written.
  const latin1 = Buffer.from('/* Größe */ .btn { color: var(--a) }', 'latin1');
  await writeFile(project.at('btn.css'), latin1);
  await expect(applyTokenSwap(project.root, project.at('btn.css'), SWAP)).rejects.toThrow(
    'btn.css isn’t saved as UTF-8',
  );
  expect(await readFile(project.at('btn.css'))).toEqual(latin1);
});

test('a request without the text to restore never empties a file', () => {
  // The call leaves out "content", which has to be caught while the arguments are checked.
  const call = [{ file: '/ds/btn.css', expected: AFTER }];
  expect(() => checkArguments(canvas.restoreStylesheet, call)).toThrow('"content" has to be text.');
});
