/*
 * Joins two edited versions of one YAML text and compares the result to the letter, comments
 * included. The table covers what can't be joined: the first text stays whole and the clash is
 * named.
 */
import { expect, test } from 'vitest';
import { joinTexts } from './join-texts.ts';

const BASE = `# Ours
intent: Calm
principles:
  - principle: Quiet. Always.
    guidance: No shadows # yet
conventions: { sizes: [sm, md] }
`;
const QUIET = '  - principle: Quiet. Always.\n    guidance: No shadows # yet\n';

test('what two designers have changed stands beside each other, comments included', () => {
  const first = BASE.replace('conv', '  - principle: Bold\n    guidance: Large type\nconv').replace(
    '[sm, md]',
    '[sm, md, lg]',
  );
  // Sizes are joined entry by entry: this text drops `md` and adds `xs`, the first adds `lg`,
  // which leaves `xs, sm, lg`.
  const second = BASE.replace('Calm', 'Calm and clear').replace('[sm, md]', '[xs, sm]').concat('decisions: []\n');
  expect(joinTexts(BASE, first, second)).toEqual({
    text: `# Ours
intent: Calm and clear
principles:
${QUIET}  - principle: Bold
    guidance: Large type
conventions: { sizes: [ xs, sm, lg ] }
decisions: []
`,
    clashes: [],
  });
});

test.each([
  ['the same place', BASE, 'intent', 'Loud', 'Soft'],
  ['an unknown origin', null, 'intent', 'Loud', 'Soft'],
  ['a text that can’t be read', BASE, '', BASE.replace('Calm', '[Loud'), BASE.replace('Calm', 'Soft')],
])('%s is named, and the first text counts there', (_, base, place, first, second) => {
  // An empty place marks the row that holds whole texts; elsewhere the two values replace `Calm`.
  const [own, other] = place ? [first, second].map((intent) => BASE.replace('Calm', intent)) : [first, second];
  const joined = joinTexts(base, String(own), String(other));
  expect(joined).toEqual({ text: own, clashes: [{ place, first, second }] });
});
