/*
 * Mounts the bar and checks what its track tells assistive technology, once with a known
 * percentage and once without.
 */
import { expect, test } from 'vitest';
import { mount } from '../foundation/mount.ts';
import { ProgressBar, type ProgressBarProps } from './progress-bar.tsx';

test.each<[ProgressBarProps, Record<string, string | null>]>([
  [
    { value: 40, tone: 'success' },
    { 'aria-label': 'Progress', 'aria-valuenow': '40', 'aria-valuetext': 'Success, 40%' },
  ],
  [
    { total: 0, completed: 0, tone: 'error', 'aria-labelledby': 'plan' },
    { 'aria-label': null, 'aria-labelledby': 'plan', 'aria-valuenow': null, 'aria-valuetext': 'Error' },
  ],
])('tells %o', (props, told) => {
  const { host } = mount(<ProgressBar {...props} />);
  const track = host.querySelector('[role=progressbar]') as HTMLElement;
  // Compares only the attributes a case names; null means the attribute must be absent, as
  // `getAttribute` returns null then.
  expect(Object.fromEntries(Object.keys(told).map((name) => [name, track.getAttribute(name)]))).toEqual(told);
});
