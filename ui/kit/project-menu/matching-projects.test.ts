/*
 * Checks trimming, case and the search in both name and path.
 */
import { expect, test } from 'vitest';
import { matchingProjects } from './matching-projects.ts';

/**
 * "ki" is found in the path of the first and the name of the second.
 */
const PROJECTS = [
  { id: '1', name: 'Northwind', path: '~/code/kids' },
  { id: '2', name: 'Kids', path: '~/code/shop' },
  { id: '3', name: 'Atelier', path: '~/clients/oslo' },
];

test.each([
  ['', '123'],
  ['  KI ', '12'],
  ['oslo', '3'],
  ['xyz', ''],
])('"%s" finds %s', (query, ids) => {
  // Joined ids check the order too.
  expect(
    matchingProjects(PROJECTS, query)
      .map(({ id }) => id)
      .join(''),
  ).toBe(ids);
});
