/*
 * Checks in a real DOM which roles, ARIA states and line widths the small parts of the kit put
 * out. The table cases mount one element each and compare its attributes; the spinner and skeleton
 * tests look at text and inline widths.
 */
import { Check } from 'lucide-react';
import type { ReactElement } from 'react';
import { expect, test } from 'vitest';
import { mount } from './foundation/mount.ts';
import { Icon, Skeleton, Spinner, TextInput, Toggle } from './kit.ts';

test.each<[string, () => ReactElement, string, Record<string, string | null>]>([
  [
    'an icon without a label is decoration',
    () => <Icon icon={Check} role="img" />,
    'svg',
    { 'aria-hidden': 'true', role: null },
  ],
  [
    'an icon with a label is an image',
    () => <Icon icon={Check} aria-label="Done" />,
    'svg',
    { 'aria-hidden': null, role: 'img' },
  ],
  [
    'a field is invalid by its ARIA state',
    () => <TextInput aria-invalid="true" />,
    '.text-input--invalid',
    { 'aria-invalid': 'true' },
  ],
  [
    'a valid field says nothing',
    () => <TextInput invalid={false} aria-invalid={false} />,
    'input',
    { 'aria-invalid': null },
  ],
  ['a toggle is a switch', () => <Toggle />, 'input', { role: 'switch', type: 'checkbox' }],
])('%s', (_, draw, selector, attributes) => {
  // Each case passes a function, so its element is created inside its own test.
  const found = mount(draw()).host.querySelector(selector);
  // An expected null means that the attribute is absent. A selector that finds nothing yields
  // undefined instead, so a missing element fails the case as well.
  expect(Object.keys(attributes).map((name) => found?.getAttribute(name))).toEqual(Object.values(attributes));
});

test('a silent spinner announces nothing', () => {
  const { host, render } = mount(<Spinner label="Building" />);
  expect(host.querySelector('[role=status]')?.textContent).toBe('Building');
  render(<Spinner label="Building" announce={false} />);
  expect(host.textContent).toBe('');
});

// Counts of 0 and 1.7 both come out as one line, which keeps its own width; with 2 lines the last
// one gets the 40 as 40px.
test.each([
  [0, ['']],
  [1.7, ['']],
  [2, ['', '40px']],
])('a skeleton of %o lines', (lines, widths) => {
  const { host } = mount(<Skeleton lines={lines} lastLineWidth={40} />);
  expect([...host.querySelectorAll<HTMLElement>('.skeleton__line')].map((line) => line.style.width)).toEqual(widths);
});
