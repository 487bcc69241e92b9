/*
 * Holds `fitsWindows` to two lists of paths, one accepted and one refused.
 */
import { expect, test } from 'vitest';
import { fitsWindows } from './file-names.ts';

test('a file from a Mac is known to fit onto Windows, or not', () => {
  // "com10" and "null.md" only begin like devices: a dot or the end must follow "com1" or "nul".
  const fitting = [
    ...['docs/What is a token.md', 'Größe & Maß (1).md', '.gitignore', 'a..b', 'src/console.ts', 'com10', 'null.md'],
    ...['com.md', 'Icon – 24 px.svg', "it's #1 [final]%20.png", 'Button/index.tsx'],
  ];
  const refused = [
    ...['docs/What is a token?.md', 'Button: primary.md', 'a*b', 'a<b', 'a>b', 'a|b', 'a\\b', 'say "hi".md', 'Icon\r'],
    ...[
      'notes.',
      'notes ',
      'notes /a.md',
      'etc./a.md',
      'aux',
      'src/Aux/index.ts',
      'con.ts',
      'NUL.tar.gz',
      'com1',
      'lpt³.md',
    ],
  ];
  // One comparison catches both mistakes: a fitting path that drops out and a refused one that
  // slips through.
  expect([...fitting, ...refused].filter(fitsWindows)).toEqual(fitting);
});
