/*
 * Checks `editJson` with fixed texts, whose blanks, number forms and line ends must survive an
 * edit, and with generated pairs of values. The fixed cases go through `edit`, which derives the
 * old and the new value from the text itself. The generated ones check that the result parses to
 * the wanted value.
 */
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { editJson, joinShortLists } from './json-edit.ts';
import { formatJson } from './json-file.ts';

/**
 * Parsed twice, so that a `change` that alters its argument leaves the value before it intact.
 */
const edit = (text: string, change: (value: Record<string, unknown>) => unknown) =>
  editJson(text, JSON.parse(text), change(JSON.parse(text)));

describe('editing a text of JSON', () => {
  it('changes nothing but what is new', () => {
    const text = `{
\t"white": { "$value": "#fff", "$type": "color" },

\t"500": { "$value": 1.0, "$type": "number" },
\t"100": { "$value": [0.40, 0, 1e0, 1] , "$type": "cubicBezier" },
\t"gone": {}
}`;
    // The parsed value lists "100" and "500" first, then `white` and `black`: so `black` goes in
    // behind `white`, not at the end of the text.
    const edited = edit(text, ({ gone, ...rest }) => ({
      ...rest,
      white: { $value: '#fefefe', $type: 'color', $description: 'Page' },
      black: { $value: '#000' },
    }));
    expect(edited).toBe(`{
\t"white": { "$value": "#fefefe", "$type": "color", "$description": "Page" },
\t"black": { "$value": "#000" },

\t"500": { "$value": 1.0, "$type": "number" },
\t"100": { "$value": [0.40, 0, 1e0, 1] , "$type": "cubicBezier" }
}
`);
  });

  it('keeps the line ends of Windows', () => {
    expect(edit('{\r\n  "a": {}\r\n}\r\n', () => ({ a: { b: 1 } }))).toBe(
      '{\r\n  "a": {\r\n    "b": 1\r\n  }\r\n}\r\n',
    );
  });

  it('writes lists as the others are, or as a formatter has them', () => {
    const add = (text: string) => edit(text, (value) => ({ ...value, b: [1, 2] }));
    expect(add('{\n  "a": 1\n}\n')).toBe('{\n  "a": 1,\n  "b": [1, 2]\n}\n');
    expect(add('{\n  "a": [\n    "x"\n  ]\n}\n')).toBe('{\n  "a": [\n    "x"\n  ],\n  "b": [\n    1,\n    2\n  ]\n}\n');
  });

  it('gives any value, in the usual form where the text has that', () => {
    // Whole numbers move to the front of an object, the quote and backslash need escapes, and
    // `Object.fromEntries` makes `__proto__` an ordinary member.
    const key = fc.constantFrom('a', 'b', 'c', '1', '20', '"\\', '__proto__');
    const { value } = fc.letrec((tie) => ({
      value: fc.oneof({ depthSize: 'small' }, fc.string(), fc.integer(), fc.constant(null), tie('list'), tie('record')),
      list: fc.array(tie('value'), { maxLength: 3 }),
      record: fc.array(fc.tuple(key, tie('value')), { maxLength: 5 }).map((entries) => Object.fromEntries(entries)),
    }));
    fc.assert(
      fc.property(value, value, (before, after) => {
        const usual = editJson(joinShortLists(formatJson(before)), before, after);
        expect(JSON.parse(usual)).toEqual(after);
        expect(usual).toBe(joinShortLists(formatJson(JSON.parse(usual))));
        const ordered = editJson(formatJson(before), before, after, true);
        // Compared as strings because `toEqual` ignores the order of members.
        expect(JSON.stringify(JSON.parse(ordered))).toBe(JSON.stringify(after));
        const dense = JSON.stringify(before);
        expect(JSON.parse(editJson(dense, before, after))).toEqual(after);
      }),
      { seed: 1, numRuns: 500 },
    );
  });
});
