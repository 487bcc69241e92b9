/*
 * Checks that edits to the YAML text of a spec change what they are meant to and leave the rest
 * alone. Most tests hand `editSpec` a source and a callback that changes the parsed document. Some
 * compare the resulting text exactly, so that comments, quotes and spacing count; others parse it
 * again and compare values. The last test covers reading for display, where failures are returned,
 * not thrown.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type Document, parse } from 'yaml';
import { validateYaml } from '../text/yaml-validation.ts';
import { editSpec, parseSpecForDisplay, setDecisionField, setSpecText, setTopLevelText } from './spec-source.ts';

type Edit = (document: Document) => void;

/**
 * An edit elsewhere has to bring back even the number with more digits than a JavaScript number
 * holds, and `1.50` with its zero.
 */
const HAND_WRITTEN = `# Owned by the foundations team
status: 'stable'
name: "Tabs" # as people call it

# One sentence
description: Switches views. # keep it short
usage: { do: [ "peer views", 'two to seven' ] }
limits:
  id: 12345678901234567890
  mask: 0x1F
  ratio: 1.50
  factor: 1e3
  none:
decisions:
  # agreed in March
  - One row of tabs # never two
  - decision: "Arrow keys select"
    rationale: 'One key press less.'
intent: >-
  A long text that was folded by hand.
`;

/**
 * Replaces the first match only. If `before` isn't in the text, the case expects no change at all.
 */
const to = (before: string, after: string) => HAND_WRITTEN.replace(before, after);
/**
 * One character over the 80 that `textNode` leaves on one line: this becomes a block, while
 * `LONG.slice(1)` stays plain.
 */
const LONG = 'x'.repeat(81);

test.for<[string, Edit, string]>([
  ['nothing', () => {}, HAND_WRITTEN],
  [
    'a longer text',
    (document) => setTopLevelText(document, 'description', LONG),
    to('Switches views. # keep it short', `|- # keep it short\n  ${LONG}`),
  ],
  [
    'a text that fits',
    (document) => setTopLevelText(document, 'description', LONG.slice(1)),
    to('Switches views.', LONG.slice(1)),
  ],
  [
    'several lines',
    (document) => setTopLevelText(document, 'intent', 'One.\n\nTwo.\n'),
    to('>-\n  A long text that was folded by hand.', '|\n  One.\n\n  Two.'),
  ],
  ['a new key', (document) => setTopLevelText(document, 'note', 'New'), `${HAND_WRITTEN}note: New\n`],
  [
    'a field of a decision',
    (document) => setDecisionField(document, 1, 'rationale', 'Faster.'),
    to("'One key press less.'", 'Faster.'),
  ],
  [
    'a bare decision',
    (document) => setDecisionField(document, 0, 'decision', 'Two rows'),
    to('One row of tabs', 'Two rows'),
  ],
  [
    'the reason for a bare decision',
    (document) => setDecisionField(document, 0, 'rationale', 'People lose the tab they knew.'),
    to(
      '- One row of tabs # never two',
      '- decision: One row of tabs # never two\n    rationale: People lose the tab they knew.',
    ),
  ],
  ['no place', (document) => setSpecText(document, [], 'x'), HAND_WRITTEN],
])('an edit of %s leaves all else as it was written', ([, edit, expected]) => {
  expect(editSpec(HAND_WRITTEN, edit)).toBe(expected);
});

// Lines can be kept only where the writer breaks the text as the source does. The third source
// splits into four pieces, the writer's form of it into three, so all of it comes out in the
// writer's form.
test.each([
  [
    'name:  Tabs\napi: {kind: [a,  b]}   # kept\nintent: Old\n',
    'name:  Tabs\napi: {kind: [a,  b]}   # kept\nintent: New\n',
  ],
  ['states: [a, b]\r\nintent: Old\r\n', 'states: [a, b]\r\nintent: New\r\n'],
  // Two lines become one, so nothing is where it was.
  ['states: [a,\n  b]\nintent: Old\n', 'states: [ a, b ]\nintent: New\n'],
  ['states: [a,\r\n  b]\r\nintent: Old\r\n', 'states: [ a, b ]\r\nintent: New\r\n'],
])('in %j the other lines stay as they are, where that is possible', (source, expected) => {
  expect(editSpec(source, (document) => setTopLevelText(document, 'intent', 'New'))).toBe(expected);
});

test('what changes nothing leaves every byte', () => {
  // The writer would make `[ a, b ]` of this list. The source comes back even so, since `editSpec`
  // compares what the writer makes before and after the change.
  const source = 'states: [a,\n  b]\nintent: Old\n';
  expect(editSpec(source, (document) => setTopLevelText(document, 'intent', 'Old'))).toBe(source);
});

test('an edit reaches neither what aliases repeat nor, through one, what it stands for', () => {
  const source = `description: &text Tabs
intent: *text
decisions:
  - &first { decision: a, rationale: b }
  - *first
  - *first
`;
  const before = parse(source);
  const { decisions } = before;
  expect(parse(editSpec(source, (document) => setTopLevelText(document, 'description', 'new')))).toEqual({
    ...before,
    description: 'new',
  });
  const changed = { decision: 'a', rationale: 'new' };
  // Entry 0 bears the anchor, and entry 1 is an alias of it. Entry 2 has to keep `rationale: b` in
  // both rounds, though it refers to the same anchor.
  for (const position of [0, 1]) {
    expect(parse(editSpec(source, (document) => setDecisionField(document, position, 'rationale', 'new')))).toEqual({
      ...before,
      decisions: decisions.with(position, changed),
    });
  }
});

test('whatever a person types comes back as that text, from a spec that may be saved', async () => {
  const word = fc.constantFrom(
    '2024-01-31',
    '007',
    '1_000',
    'yes',
    '~',
    '# a',
    '- b',
    'c: d',
    '<<',
    '"',
    "'",
    ' ',
    '|',
  );
  // Lengths from 75 to 90 fall on both sides of the limit of 80.
  const line = fc.oneof(word, fc.string(), fc.string({ minLength: 75, maxLength: 90 }), fc.constant(' '.repeat(90)));
  const text = fc.array(line, { minLength: 1, maxLength: 4 }).map((lines) => lines.join('\n'));
  // A literal block can't stand inside braces, so the second source needs long texts written in
  // another way. The fixed seed repeats the same texts on every run.
  await fc.assert(
    fc.property(text, fc.constantFrom('intent: |\n  Old\nname: A\n', '{ intent: Old, name: A }\n'), (typed, source) => {
      const result = editSpec(source, (document) => setTopLevelText(document, 'intent', typed));
      expect(parse(result)).toEqual({ intent: typed, name: 'A' });
      expect(validateYaml(result, { requireMapping: true })).toEqual([]);
    }),
    { seed: 1 },
  );
});

test('only a mapping can be shown', () => {
  expect(parseSpecForDisplay('name: Tabs')).toEqual({ ok: true, spec: { name: 'Tabs' } });
  for (const text of ['- Tabs', 'Tabs', '']) {
    expect(parseSpecForDisplay(text)).toEqual({ ok: false, error: 'Spec is not a YAML object.' });
  }
  expect(parseSpecForDisplay('name: [Tabs')).toMatchObject({ ok: false, error: expect.stringContaining('line 1') });
});
