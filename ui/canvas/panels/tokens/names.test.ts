/*
 * Pins down how elements are named from their class paths and in which order groups of
 * declarations appear. Both tests compare plain lists, so a changed word or a changed rank shows
 * up directly.
 */
import { expect, test } from 'vitest';
import type { CanvasInspectedDeclaration } from '../../../../common/canvas/protocol.ts';
import { groupDeclarationsByState } from './declaration-groups.ts';
import { elementLabel } from './selector-labels.ts';

test.each([
  ['div.accordion > div.accordion__item.accordion__item--open', ['Item', 'div', 'Open']],
  ['div.card > span', ['Card', 'div']],
  ['button.btn--primary.iconButton.btn--full-width', ['Icon button', 'button', 'Primary', 'Full width']],
  ['span._close-button_1omkl_3._big_5_1omkl_12', ['Close button', 'span']],
  ['div > span.is--open', ['<span>', 'span']],
  ['div.card > span.relative.h-3.5', ['Card', 'div']],
])('%s is %j', (path, expected) => {
  // The tag "span" only comes into play when no segment has a name, as in the row that expects
  // "<span>"; that row also loses its modifier.
  const { label, tag, modifiers } = elementLabel(path, 'span');
  expect([label, tag, ...modifiers]).toEqual(expected);
});

test('declarations stand in groups, by what the user has to do', () => {
  const all = [
    [':focus-visible', null],
    [':disabled', null],
    [':hover', null],
    [null, '::before'],
    [':focus', null],
    [null, null],
    [':hover:focus-visible', '::after'],
    [null, null],
  ].map(([state, pseudo]) => ({ state, pseudo }) as CanvasInspectedDeclaration);
  // Both hover groups have rank 2, so their keys decide between them; ":disabled" has no words and
  // comes last.
  expect(groupDeclarationsByState(all).map(({ label, declarations }) => [label, declarations.length])).toEqual([
    ['At rest', 2],
    ['At rest · before', 1],
    ['On hover, On keyboard focus · after', 1],
    ['On hover', 1],
    ['On focus', 1],
    ['On keyboard focus', 1],
    [':disabled', 1],
  ]);
});
