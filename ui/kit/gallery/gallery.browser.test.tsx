/*
 * Checks that the gallery's sections load, and audits each loaded one for accessibility.
 */
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../foundation/accessibility-faults.ts';
import { mount } from '../foundation/mount.ts';
import { failures, Gallery, sections } from './gallery.tsx';

test('every section loads', () => {
  // A section that fails to load is missing from `sections`, so the audit below would pass over it
  // silently.
  expect(failures).toEqual([]);
});

test.for(sections)('$title has no accessibility fault on either surface', async ({ id }) => {
  const { host } = mount(<Gallery />);
  // The gallery shows every member twice, its landmarks too.
  const rules = { 'landmark-unique': { enabled: false } };
  expect(await accessibilityFaults(host.querySelector(`#${id}`) as HTMLElement, { rules })).toEqual([]);
});
