/*
 * Checks which audits a platform ends up with, in which order, and which story files the added
 * accessibility audit covers, given conventions that may be malformed.
 */
import { expect, it } from 'vitest';
import { effectiveAudits } from './platform-audits.ts';

const contrast = { id: 'contrast' };
const ownAccessibility = { id: 'check_accessibility', description: 'Ours' };

// Switching accessibility off also removes a declared audit of that id, leaving `contrast`. A
// `libraryRoot` of "." stops the automatic one from being added; a blank root counts as unset.
it.each([
  ['nothing declared', {}, ['check_accessibility']],
  ['another audit declared', { audits: [contrast] }, ['contrast', 'check_accessibility']],
  ['its own accessibility audit', { audits: [ownAccessibility] }, ['check_accessibility']],
  [
    'accessibility switched off',
    { audits: [ownAccessibility, contrast], validation: { accessibility: false } },
    ['contrast'],
  ],
  ['a library where it already lives', { paths: { libraryRoot: '.' } }, []],
  ['a blank library root', { paths: { libraryRoot: ' ' } }, ['check_accessibility']],
  ['audits that are no list', { audits: 'contrast' }, ['check_accessibility']],
  ['entries without a name', { audits: [null, {}, contrast] }, ['contrast', 'check_accessibility']],
])('a platform with %s', (_, conventions, ids) => {
  expect(effectiveAudits(conventions).map(({ id }) => id)).toEqual(ids);
});

it.each([
  [{ output: { storyPattern: '{component-name}.stories.ts' }, framework: 'react' }, '{component-name}.stories.ts'],
  [{ framework: 'react' }, '{ComponentName}.stories.tsx'],
  [{}, '{ComponentName}.stories.ts'],
])('%o keeps its stories in %s', (conventions, filter) => {
  // The one-element array also demands that exactly one audit comes back, while its unlisted keys,
  // such as the description, are ignored.
  expect(effectiveAudits(conventions)).toMatchObject([{ runner: { type: 'vitest-storybook', filter } }]);
});
