/*
 * Feeds sets of canvas problems to `canvasIssues` and checks the issues that come out: their
 * order, severity, titles and full fix prompts, when missing stories are reported, and how files
 * with common names are told apart. Each case starts from a state without problems and overrides
 * only what it is about.
 */
import { expect, test } from 'vitest';
import { standInStory } from '../frame/stand-in-story.ts';
import { type CanvasProblems, canvasIssues } from './canvas-issues.ts';

/**
 * A story is selected here because render and play errors are reported only together with one.
 */
const NONE: CanvasProblems = {
  componentName: 'Button',
  indexError: null,
  failures: [],
  selected: standInStory('Primary'),
  storyError: null,
  playError: null,
  missingStories: false,
};
/**
 * Without a frame the key is left out altogether, rather than set to undefined.
 */
const failureOf = (name: string, frame?: string) => ({
  importPath: `src/${name}/${name}.stories.tsx`,
  message: 'Unexpected token',
  ...(frame && { frame }),
});

/**
 * Each fix prompt below ends with this sentence. The prompts are compared whole, so a change of
 * wording in the requests has to be repeated here.
 */
const RULE =
  'Fix the cause rather than working around it, keep the change as small as possible, and do not touch unrelated files.';

test('each problem asks the agent for what it needs', () => {
  // All four kinds come at once, which also pins their order: index, files, render, play.
  const issues = canvasIssues({
    ...NONE,
    indexError: 'No addon',
    failures: [failureOf('Card', '1 | <')],
    storyError: 'Boom',
    playError: 'No button',
  });
  expect(issues.map(({ severity, title }) => `${severity}: ${title}`)).toEqual([
    'error: Stories couldn’t load',
    'warning: Card.stories.tsx failed to load',
    'error: “Primary” failed to render',
    'warning: “Primary” play function failed',
  ]);
  expect(issues.map(({ fixPrompt }) => fixPrompt)).toEqual([
    `The preview canvas can't load any stories because the project's Storybook preview file (.storybook/preview) fails:
\`\`\`
No addon
\`\`\`
Fix it so the stories load again. ${RULE}`,
    `The story file src/Card/Card.stories.tsx fails to load in the preview canvas:
\`\`\`
Unexpected token
\`\`\`
\`\`\`
1 | <
\`\`\`
Fix it so the file loads and its stories render. ${RULE}`,
    `The "Primary" story (export Primary in src/components/Button/Button.stories.tsx) throws when it renders:
\`\`\`
Boom
\`\`\`
Work out whether the story or the component is wrong, and fix that. ${RULE}`,
    `The play function of the "Primary" story (export Primary in src/components/Button/Button.stories.tsx) fails:
\`\`\`
No button
\`\`\`
Work out whether the interaction it tests or the component is wrong, and fix that. ${RULE}`,
  ]);
});

// Each row overrides some problems and lists the ids expected. Only the first reports missing
// stories. An empty name, a failed file of the same component or a failed index holds that back,
// and the latter two are reported in its place.
test.each([
  ['has none', {}, ['missing:Button']],
  ['has no name yet', { componentName: '' }, []],
  ['has a file that fails', { failures: [failureOf('Button')] }, ['module:src/Button/Button.stories.tsx']],
  ['can’t be looked up', { indexError: 'x' }, ['index']],
])('stories are missed only where the component %s', (_, problems, ids) => {
  expect(canvasIssues({ ...NONE, missingStories: true, ...problems }).map(({ id }) => id)).toEqual(ids);
});

// `index` says nothing by itself, so the nearest folder is put in front. A folder called `stories`
// is passed over, which gives `list` in the second row.
test.each([
  ['src/button/index.stories.tsx', 'button/index.stories.tsx failed to load'],
  ['src/list/stories/index.stories.jsx', 'list/index.stories.jsx failed to load'],
])('%s is told from its namesakes', (importPath, title) => {
  const [issue] = canvasIssues({ ...NONE, failures: [{ importPath, message: 'Unexpected token' }] });
  expect(issue?.title).toBe(title);
});

test('whether a component has stories is not told while nobody knows where they are', () => {
  // The failure belongs to no component, but as Storybook's main file it holds back the notice
  // about missing stories for all of them.
  const failures = [{ importPath: '../../apps/docs/.storybook/main.ts', message: 'No addon' }];
  const issues = canvasIssues({ ...NONE, selected: null, failures, missingStories: true });
  expect(issues.map(({ title, message }) => `${title}: ${message}`)).toEqual([
    '.storybook/main.ts failed to load: No addon',
  ]);
});
