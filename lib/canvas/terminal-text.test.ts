/*
 * Checks that terminal output read in two pieces comes to the same plain text wherever the cut
 * falls.
 */
import { expect, test } from 'vitest';
import { plainTextReader } from './terminal-text.ts';

test.each([
  ['\u001b[90m│\u001b[39m  \u001b[38;2;241;97;97mBroken\u001b[39m build\n', '│  Broken build\n'],
  // As Storybook 10 names its help, cut to the width of a terminal.
  [
    'See \u001b]8;;https://storybook.example/docs/faq\u0007https://storybook.ex...\u001b]8;;\u0007\nNext\n',
    'See https://storybook.example/docs/faq\nNext\n',
  ],
  [
    '\u001b]8;id=1;file:///a.ts\u001b\\\u001b[4ma.ts\u001b[24m\u001b]8;;\u001b\\: no such file\n',
    'a.ts: no such file\n',
  ],
])('%j is read without what is meant for a terminal, wherever it is cut', (output, text) => {
  for (let cut = 0; cut < output.length; cut++) {
    // A reader holds back a begun sequence for its next piece, so each cut needs a new reader with
    // nothing kept from before.
    const read = plainTextReader();
    expect(read(output.slice(0, cut)) + read(output.slice(cut))).toBe(text);
  }
});
