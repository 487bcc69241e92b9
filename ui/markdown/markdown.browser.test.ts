/*
 * Holds the wordsOnly output of markdownToHtml against the ordinary one: plain Markdown must come
 * out alike, while whatever would load by itself must be gone.
 */
import { expect, test } from 'vitest';
import { markdownToHtml } from './markdown.tsx';

const NOTHING_HIDDEN = 'https://evil.test/?project=secret';

test('words only: what Markdown produces stays, and nothing loads or runs', () => {
  const kept = [
    '# Title\n\n- [x] **done** `now`\n\n3. *third* ~~old~~\n\n> said\n\n---',
    '| a |\n|-:|\n| [b](https://b.test "c") |',
    '```ts\nx\n```',
  ];
  for (const text of kept) {
    // The class of a code block is the one accepted difference, since wordsOnly doesn't allow
    // class attributes.
    const shape = (html: string) => html.replaceAll(' class="language-ts"', '');
    expect(markdownToHtml(text, { wordsOnly: true })).toBe(shape(markdownToHtml(text)));
  }
  const loading = [
    `<img src="${NOTHING_HIDDEN}" onerror="alert(1)">`,
    `<video poster="${NOTHING_HIDDEN}"><source src="${NOTHING_HIDDEN}"></video>`,
    `<svg><image href="${NOTHING_HIDDEN}"/></svg>`,
    `<table background="${NOTHING_HIDDEN}"><tr><td>cell</td></tr></table>`,
    `<p style="background: url(${NOTHING_HIDDEN})">text</p>`,
    `<input type="image" src="${NOTHING_HIDDEN}">`,
    `<script src="${NOTHING_HIDDEN}"></script><style>@import "${NOTHING_HIDDEN}"</style>`,
  ];
  // Each sample carries the same address, so one search for a part of it covers them together.
  expect(markdownToHtml(loading.join('\n\n'), { wordsOnly: true })).not.toContain('evil');
  // A picture becomes a link with its alt text as the words: the address is still there, but is
  // fetched only on a click.
  expect(markdownToHtml(`![Chart](${NOTHING_HIDDEN})`, { wordsOnly: true, isInline: true })).toBe(
    `<a href="${NOTHING_HIDDEN}" target="_blank" rel="noreferrer">Chart</a>`,
  );
  expect(markdownToHtml('![Chart](https://a.test/b.png)')).toContain('<img');
});
