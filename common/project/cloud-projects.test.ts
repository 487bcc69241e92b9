/*
 * Pins both outcomes of `projectSlug`: a readable slug, and a hashed fallback that keeps different
 * names apart.
 */
import { expect, test } from 'vitest';
import { projectSlug } from './cloud-projects.ts';

test('folders whose names are in another script are different projects', () => {
  expect(projectSlug('  Northwind UI (2)!')).toBe('northwind-ui-2');
  expect(projectSlug('デザイン')).toMatch(/^design-system-[\da-f]{8}$/);
  expect(projectSlug('デザイン')).not.toBe(projectSlug('設計'));
});
