/*
 * Checks setting and removing one value in the text of a YAML configuration. Both functions take
 * text and return text, so no project is needed, and the exact comparison also covers comments,
 * quotes, line ends and empty lines.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { removeConfigValue, setConfigValue } from './config-edit.ts';

test.each<[before: string, key: string, value: string | string[], after: string]>([
  ['', 'default', 'vue', 'platforms:\n  default: vue\n'],
  ['a: 1', 'enabled', ['react', 'lit'], 'a: 1\n\nplatforms:\n  enabled: [react, lit]\n'],
  ['a: 1\n\n', 'default', 'vue', 'a: 1\n\nplatforms:\n  default: vue\n'],
  // A list over several lines becomes one line; notes between its items stay.
  [
    'platforms: # ours\n# why\n\n  enabled:\n    - react # first\n    # soon: lit\n    - vue\n  # end\ncloud: {}\n',
    'enabled',
    ['react', 'lit'],
    'platforms: # ours\n# why\n\n  enabled: [react, lit]\n    # soon: lit\n  # end\ncloud: {}\n',
  ],
  ['platforms:\n  "enabled": [a,\n   b]\nx: "1"', 'enabled', ['c'], 'platforms:\n  "enabled": [c]\nx: "1"'],
  // The new key takes the block's own indentation.
  ['platforms:\n    enabled: [a]\n', 'default', 'vue', 'platforms:\n    default: vue\n    enabled: [a]\n'],
  ['platforms:\n  # later\nx: 1\n', 'default', 'vue', 'platforms:\n  default: vue\n  # later\nx: 1\n'],
  ['platforms: {default: a} # b\nx:  1\n', 'enabled', ['a'], 'platforms: {default: a, enabled: [a]} # b\nx:  1\n'],
  ['platforms: ~\n', 'default', 'vue', 'platforms: {default: vue}\n'],
  ['{a: 1} # b\n', 'default', 'vue', '{ a: 1, platforms: { default: vue } } # b\n'],
])('%j with %s %j', (before, key, value, after) => {
  expect(setConfigValue(before, 'platforms', key, value)).toBe(after);
});

// The quotes in a case are those expected in the file. Without them 123, true, null, 1e3 and 0x1f
// would be read back as a number, a boolean or null.
test.each(['react', '---', '"123"', '"true"', '"null"', '"1e3"', '"0x1f"', '"-"'])('%s keeps being text', (written) => {
  const id = written.replaceAll('"', '');
  const text = setConfigValue('', 'platforms', 'default', id);
  expect(text).toBe(`platforms:\n  default: ${written}\n`);
  // Sets the same id inside a list as well, since quoting must also hold between brackets, and the
  // second edit must leave the first value intact.
  expect(parse(setConfigValue(text, 'platforms', 'enabled', [id]))).toEqual({
    platforms: { default: id, enabled: [id] },
  });
});

// A value over two lines goes together with its trailing comment, while the comment line above it
// stays. In `x: {key: b, y: 2}` cutting the line would take y along, so the document is written
// anew, which explains the added padding. A missing key leaves the text as it is.
test.each([
  [
    'a: 1 # ours\r\nx:\r\n  # why\r\n  key: [b,\r\n    c] # gone\r\n  y: "2"\r\n',
    'a: 1 # ours\r\nx:\r\n  # why\r\n  y: "2"\r\n',
  ],
  ['x:\n  key: b\nz: 3', 'z: 3'],
  ['x:\n  y: 2\n  key: ""', 'x:\n  y: 2\n'],
  ['x: {key: b, y: 2}\n', 'x: { y: 2 }\n'],
  ['x:\n  y: 2\n', 'x:\n  y: 2\n'],
])('%j loses one value, and a block that held nothing else', (before, after) => {
  expect(removeConfigValue(before, 'x', 'key')).toBe(after);
});
