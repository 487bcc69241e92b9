/*
 * Merges an edit and a newer text that both come from one small spec, and compares the merged text
 * exactly, comments included. In the first table the two fit beside each other, so no clash may be
 * told. In the second both touched the same place: the edit wins, and one sentence tells what the
 * file has there.
 */
import { expect, test } from 'vitest';
import { mergeSpec } from './merge-spec.ts';

/**
 * Has one bare decision and one written as a mapping, since an edit must find and change either
 * form.
 */
const BASE = `name: Tabs # ours
description: Switches views.
decisions:
  - One row # agreed
  - { decision: Arrow keys, rationale: Fewer stops }
`;
/**
 * Applies the pairs in order, each to the first match in what the earlier ones made. A `before`
 * that isn't found changes nothing and raises no error.
 */
const to = (text: string, ...changes: [before: string, after: string][]) =>
  changes.reduce((changed, [before, after]) => changed.replace(before, after), text);

const DESCRIPTION: [string, string] = ['Switches views.', 'Shows one view of several.'];
const RATIONALE: [string, string] = ['Fewer stops', 'One stop'];
/**
 * Moves "Arrow keys" from position 1 to 2, so an edit of it has to find the entry by what it says.
 */
const INSERTED: [string, string] = ['  - One row', '  - Never nested\n  - One row'];

// For the bare decision, the edit renames "One row" while the newer text gives it a rationale.
// Both are compared as fields, so the new name and "Calm" survive together.
test.for<[what: string, edited: string, newer: string, merged: string]>([
  ['the same text', to(BASE, DESCRIPTION), BASE, to(BASE, DESCRIPTION)],
  ['another part', to(BASE, DESCRIPTION), to(BASE, RATIONALE), to(BASE, RATIONALE, DESCRIPTION)],
  ['a decision put before', to(BASE, RATIONALE), to(BASE, INSERTED), to(BASE, INSERTED, RATIONALE)],
  [
    'the other half of the decision',
    to(BASE, RATIONALE),
    to(BASE, ['Arrow keys', 'Arrows']),
    to(BASE, ['Arrow keys', 'Arrows'], RATIONALE),
  ],
  [
    'a reason for a bare decision',
    to(BASE, ['- One row', '- Two rows']),
    to(BASE, ['- One row # agreed', '- decision: One row\n    rationale: Calm']),
    to(BASE, ['- One row # agreed', '- decision: Two rows\n    rationale: Calm']),
  ],
  ['the same edit', to(BASE, DESCRIPTION), to(BASE, DESCRIPTION, RATIONALE), to(BASE, DESCRIPTION, RATIONALE)],
  ['everything but what was added', `${BASE}intent: New\n`, 'name: Tabs\n', 'name: Tabs\nintent: New\n'],
  [
    'what was dropped and more',
    to(BASE, ['description: Switches views.\n', '']),
    `${BASE}a: 1\n`,
    `${to(BASE, ['description: Switches views.\n', ''])}a: 1\n`,
  ],
  [
    'comments, and takes its own along',
    `${to(BASE, ['views.', 'views. # short'], ['# agreed', '# agreed twice\n  # for touch\n  - Tall'])}# asked for\nintent: Calm\n\n# All else is open.\n`,
    to(BASE, ['# ours', '# theirs'], ['  - {', '  # tried\n  - {']),
    `${to(
      BASE,
      ['views.', 'views. # short'],
      ['# ours', '# theirs'],
      ['# agreed', '# agreed twice\n  # for touch\n  - Tall'],
      ['  - {', '  # tried\n  - {'],
    )}# asked for\nintent: Calm\n\n# All else is open.\n`,
  ],
])('an edit stays beside others who wrote %s', ([, edited, newer, text]) => {
  expect(mergeSpec(BASE, edited, newer)).toEqual({ text, clashes: [] });
});

// In the last two rows neither the decision nor a rationale leads to an entry, so the edited one
// goes to the end of the list, or starts a list where the file has none.
test.for<[edited: string, newer: string, merged: string, clash: string]>([
  [
    to(BASE, DESCRIPTION),
    to(BASE, ['Switches', 'Swaps'], RATIONALE),
    to(BASE, DESCRIPTION, RATIONALE),
    'The description was changed in the file too. There it says: "Swaps views."',
  ],
  [
    to(BASE, DESCRIPTION),
    to(BASE, ['description: Switches views.\n', '']),
    `${to(BASE, ['description: Switches views.\n', ''])}description: Shows one view of several.\n`,
    'The description is gone from the file.',
  ],
  [
    to(BASE, ['One row', 'Two rows']),
    to(BASE, ['  - One row # agreed\n', '']),
    `${to(BASE, ['  - One row # agreed\n', ''])}  - Two rows # agreed\n`,
    'The file no longer has the decision "One row".',
  ],
  [
    to(BASE, RATIONALE),
    'name: Tabs\n',
    'name: Tabs\ndecisions:\n  - decision: Arrow keys\n    rationale: One stop\n',
    'The file no longer has the decision "Arrow keys".',
  ],
])('where both changed the same, the edit is kept and the other text told', ([edited, newer, text, clash]) => {
  expect(mergeSpec(BASE, edited, newer)).toEqual({ text, clashes: [clash] });
});
