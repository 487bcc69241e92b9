/*
 * Checks the rules of the wizard's draft as plain functions, without drawing a page. Drafts are
 * built up from `NEW_DRAFT` through the same `with…` functions that the wizard uses, and then read
 * for steps, permission to go on and scaffold options. The rules for project names and folder
 * paths are tested along with them.
 */
import { expect, test } from 'vitest';
import { pathIn, projectNameProblem } from './project-name.ts';
import {
  canLeave,
  isValidCssPrefix,
  lookSummary,
  NEW_DRAFT,
  scaffoldOptionsOf,
  stepsOf,
  withBrief,
  withComponentToggled,
  withName,
  withPlatform,
  withPrefix,
  withTokenStart,
} from './wizard-draft.ts';

test('the name suggests a prefix until the user has typed one, even after clearing it', () => {
  const named = withName(NEW_DRAFT, 'My Design System');
  expect(named.options.cssPrefix).toBe('mds');
  // Nothing in "2049" can begin a prefix, so the suggestion falls back to "ds".
  expect(withName(named, '2049').options.cssPrefix).toBe('ds');
  // Clearing counts as an edit as well: the empty prefix is the user's choice, and the next name
  // must not fill it in again.
  const cleared = withPrefix(withPrefix(named, 'ACME'), '');
  expect(withName(cleared, 'Harbour').options.cssPrefix).toBe('');
});

test.each([
  ['acme-ds', true],
  ['acme-', true],
  ['', true],
  ['9ds', false],
  ['ds_x', false],
])('the prefix "%s" is valid: %s', (prefix, isValid) => {
  expect(isValidCssPrefix(prefix)).toBe(isValid);
});

test('starter components go with what they need', () => {
  const chosen = withComponentToggled(withComponentToggled(NEW_DRAFT, 'card'), 'button');
  // The order is that of choosing, not that of the list on offer.
  expect(chosen.options.starterComponents).toEqual(['card', 'button']);
  for (const other of [withTokenStart(chosen, 'none'), withPlatform(chosen, 'vue')]) {
    expect(other.options.starterComponents).toEqual([]);
    expect(stepsOf(other)).toEqual(['name', 'inspiration', 'platform', 'styling', 'review']);
  }
  // Matching starts from the default tokens, so the components chosen before may stay.
  expect(withTokenStart(chosen, 'match').options).toMatchObject({
    starterTokens: 'default',
    starterComponents: ['card', 'button'],
  });
});

test('a look has to be described before it can be matched', () => {
  const matching = withTokenStart(withName(NEW_DRAFT, 'Harbour'), 'match');
  // One image is description enough, even with no word in the brief.
  expect([canLeave('inspiration', matching, 0), canLeave('inspiration', matching, 1)]).toEqual([false, true]);
  expect(scaffoldOptionsOf(matching, [])).not.toHaveProperty('inspiration');

  const described = withBrief(matching, { purposes: ['Dashboard'], moods: ['Minimal'], references: ' Northwind ' });
  expect(lookSummary(described.brief, 2)).toBe('Dashboard, Minimal, like Northwind, 2 images');
  const images = [{ name: 'a.png', dataUrl: 'data:image/png;base64,AA==' }];
  expect(scaffoldOptionsOf(described, images)).toMatchObject({
    starterTokens: 'default',
    inspiration: {
      designMd: expect.stringContaining('name: Harbour'),
      tokenRun: { prompt: expect.stringContaining('Northwind'), images: [{ media_type: 'image/png', data: 'AA==' }] },
    },
  });
  // An imported file goes along unchanged and takes the place of the one written from the brief.
  const brought = withBrief(described, { designMd: { fileName: 'DESIGN.md', text: '## Look' } });
  expect(scaffoldOptionsOf(brought, []).inspiration?.designMd).toBe('## Look');
  // The brief is still full here; it is the token start alone that leaves it out.
  expect(scaffoldOptionsOf(withTokenStart(brought, 'default'), images)).not.toHaveProperty('inspiration');
});

test.each([
  [' ', 'Please enter a project name.'],
  ['a:b', 'Project name contains invalid characters.'],
  ['..', 'Project name contains invalid characters.'],
  ['100% kit', 'Project name contains invalid characters.'],
  ['v1.2 (new)', null],
])('the name "%s"', (name, problem) => {
  expect(projectNameProblem(name)).toBe(problem);
});

test("a project's folder is named the way its system writes paths", () => {
  // The separator follows the parent folder's own style, whatever system the test runs on.
  expect([pathIn('/home/ana', 'kit'), pathIn('C:\\work', 'kit')]).toEqual(['/home/ana/kit', 'C:\\work\\kit']);
});
