/*
 * Checks which YAML is refused, with the place and wording of each problem, and which similar text
 * passes. Much of it is valid YAML that would be read differently on the server or lose a value.
 * The helpers build the expected messages, and the last tests cover the optional mapping rule and
 * the joined message.
 */
import { expect, test } from 'vitest';
import { assertValidYaml, formatYamlProblems, validateYaml } from './yaml-validation.ts';

const date = (value: string) => `The unquoted value "${value}" reads as a date on the server; wrap it in quotes.`;
const number = (value: string) =>
  `The unquoted value "${value}" reads as a different number on the server; wrap it in quotes.`;
const tag = (name: string) => `The tag "${name}" is not supported; remove it or quote the value.`;
const complexKey = 'Complex keys ("? key") are not supported; write "key: value".';
const notMapping = 'The document must be a mapping of keys to values (e.g. "name: Button").';

// Places are line and column, both from 1: in "a: [0755, -012]" the numbers begin at columns 5 and
// 11. Some problems hide others. After a byte-order mark neither 0755 nor the second "a" is
// reported, and 0755 also goes untold beside a second document. A list entry that repeats both "b"
// and "c" is told once, at the first repeated key.
test.each([
  ['date: 2024-01-05', `1:7 ${date('2024-01-05')}`],
  [
    '2024-1-5 : 2024-01-05 10:30:00.5 +01:00',
    `1:1 ${date('2024-1-5')}`,
    `1:12 ${date('2024-01-05 10:30:00.5 +01:00')}`,
  ],
  ['a: [0755, -012]', `1:5 ${number('0755')}`, `1:11 ${number('-012')}`],
  ['a: 1_000\nb: 1_000.5', `1:4 ${number('1_000')}`, `2:4 ${number('1_000.5')}`],
  [
    'a: #3b82f6\nb:\n  - #FFF # white\n',
    ...['1:4 #3b82f6', '3:5 #FFF'].map((found) => {
      // Splits "1:4 #3b82f6" at its blank into the place and the color, which has none itself.
      const [place, color] = found.split(' ');
      return `${place} The unquoted value "${color}" reads as a comment and is lost; wrap it in quotes.`;
    }),
  ],
  ['a: {<<: {b: 1}}', '1:5 Merge keys ("<<") are not supported; write the keys out in full.'],
  ['? key\n: !!int 5\n', `1:1 ${complexKey}`, `2:3 ${tag('!!int')}`],
  ['a: !component x', `1:4 ${tag('!component')}`],
  ['a: *gone', '1:4 The alias "*gone" has no anchor before it.'],
  ['\uFEFFa: 0755\na: 1', '1:1 The file starts with a byte-order mark; save it as UTF-8 without a BOM.'],
  [
    'a: 0755\n---\nb: 1\nb: 2',
    '2:1 Only one YAML document is allowed per file; remove the extra "---" separator.',
    '4:1 The same key stands here twice.',
  ],
  // One mistake makes the parser stumble over all that follows.
  ['a: 1\nb: [x\nc: 1\nd:\n  - e: 1\n    f: 2', '2:4 A bracket is opened here and never closed.'],
  [
    'a: 1\n<<<<<<< ours\nb: 2\n=======\nb: 3\n>>>>>>> theirs\nc: 4',
    '2:1 Git has left two versions of these lines here. Keep one of them.',
  ],
  ['a:\n  - b: 1\n    c: 1\n    b: 2\n    c: 2', '4:5 The same key stands here twice.'],
  [
    'a: b: c\nd: 1\ne: f: g',
    ...['1:4', '3:4'].map(
      (place) =>
        `${place} A second key stands in the same line. Give it its own, or put the value with the colon in quotes.`,
    ),
  ],
  ['# nothing\n', 'The document is empty; expected a mapping of keys to values.'],
  ['- a', `1:1 ${notMapping}`],
])('%j is refused, each problem at its place', (text, ...expected) => {
  const found = validateYaml(text, { requireMapping: true });
  // An empty document has no place to point at, so its problem is compared by the message alone.
  expect(found.map(({ line, column, message }) => (line ? `${line}:${column} ${message}` : message))).toEqual(expected);
});

// Near misses of the cases above: quotes, "!!str" or "!" make a value text, and in a block after
// "|" tags and dates are mere words. "blue #00f" has a value before its comment, and "*x" comes
// after its anchor.
test.each([
  'a: [0, 0.5, 1.10, 12, yes, \'2024-01-05\', "0755", !!str 0755, ! 1_000, 2024-01-05-rc, _1]',
  'a: #face\n  b: 1\nc: #todo\nd: # fff\ne: blue #00f',
  'a: |\n  !!int ? <<\n  2024-01-05\nb: &x 1\nc: *x',
])('%j passes', (text) => expect(validateYaml(text, { requireMapping: true })).toEqual([]));

test('without a mapping asked for, nothing and a list pass', () => {
  expect([...validateYaml(''), ...validateYaml('- a')]).toEqual([]);
});

test('all problems make one message', () => {
  expect(formatYamlProblems('This spec', [{ message: 'one', line: 3, column: 7 }, { message: 'two' }])).toBe(
    'This spec is not valid YAML:\n- line 3, column 7: one\n- two',
  );
  // Given a text, `toThrow` looks for it within the message, so the problem's own words are left
  // open here.
  expect(() => assertValidYaml('This spec', 'a: 01')).toThrow(`This spec is not valid YAML:\n- line 1, column 4: `);
});
