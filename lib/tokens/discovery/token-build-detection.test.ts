/*
 * Runs the detection on small projects, first without a selector, where names and existing files
 * must settle the matter, then with one whose model answers are canned. The second group also pins
 * the exact question that the model is asked.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { llmScriptSelector } from '../script-question.ts';
import { detectTokenBuild } from './token-build-detection.ts';

/**
 * `build.mjs` exists, so a script that names it has evidence.
 */
const LIBRARY = { 'packages/ui/tokens/a.tokens.json': {}, 'packages/ui/build.mjs': '' };

// In the first row both names match, but only `build:tokens` names an existing file, so it wins. A
// lone match such as `tokenize` needs no evidence. In the fourth row "tokens" stands only in the
// command, which isn't searched for it, and in the fifth a script that isn't text leaves the
// package without any.
it.each([
  [{ 'build:tokens': 'node "build.mjs"', 'lint:tokens': 'lint gone.js' }, 'build:tokens', null],
  [{ tokenize: 'make', build: 'vite build' }, 'tokenize', null],
  [{ 'a:tokens': 'make a', 'b:tokens': 'make b' }, null, '2 scripts could be the token build.'],
  [{ build: 'node build.mjs tokens' }, null, 'No script looks like a token build.'],
  [{ 'build:tokens': 1 }, null, 'No package.json declares any scripts here.'],
])('chooses among %j', async (scripts, chosen, reason) => {
  const { root } = await freshProject({ ...LIBRARY, 'packages/ui/package.json': { scripts } });
  const { build, ...found } = await detectTokenBuild(root, 'packages/ui/tokens');
  expect(build).toEqual(chosen && { command: 'npm', args: ['run', chosen], cwd: 'packages/ui' });
  expect(found).toMatchObject({ reason, source: chosen ? 'unique-match' : 'none' });
});

// A trailing slash and text after the first line do no harm. `toString` exists on every object by
// inheritance, and must still not pass as a script.
it.each([
  ['packages/ui/ css', { command: 'npm', args: ['run', 'css'], cwd: 'packages/ui' }, null],
  [' . theme\nbecause …', { command: 'npm', args: ['run', 'theme'] }, null],
  ['None', null, 'Could not identify a token build script.'],
  [null, null, 'Could not identify a token build script.'],
  ['. rm', null, 'Suggested ". rm", which is not a script in this project.'],
  ['. toString', null, 'Suggested ". toString", which is not a script in this project.'],
])('takes a model by its word only for a declared script: %j', async (answer, build, reason) => {
  // Neither script has "token" in its name, so there are no candidates and the selector is reached
  // in every row.
  const { root } = await freshProject({
    ...LIBRARY,
    'packages/ui/package.json': { scripts: { css: 'make css' } },
    'package.json': { scripts: { theme: 'make theme' } },
  });
  let asked = '';
  const selectScript = llmScriptSelector(async (_, question) => {
    asked = question;
    return answer;
  });
  const found = await detectTokenBuild(root, 'packages/ui/tokens', { builtCss: ['a.css', 'b.css'], selectScript });
  expect(found).toMatchObject({ build, reason });
  // The nearest package comes first, and the question is the same whatever the answer.
  expect(asked).toBe(`This project's design tokens are in "packages/ui/tokens". Its token build writes a.css and b.css.

Which script builds those tokens into CSS?

# packages/ui/package.json
css: make css

# ./package.json
theme: make theme`);
});
