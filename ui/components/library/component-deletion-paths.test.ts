/*
 * Pins the paths listed for a component in a subfolder: with “.” as the library root they start at
 * the project, and “atoms” gets a barrel line of its own.
 */
import { expect, test } from 'vitest';
import { componentDeletionPaths } from './component-deletion-paths.ts';

test('names every file that a component leaves, in a library that is the project itself and sorts its components', () => {
  expect(componentDeletionPaths('react', 'Button', 'src/components', false, '.', 'atoms/Button')).toEqual([
    'src/components/atoms/Button/',
    'specs/button.spec.yaml',
    'src/components/atoms/index.ts (barrel export cleanup)',
    'src/components/index.ts (barrel export cleanup)',
    'src/index.ts (barrel export cleanup)',
  ]);
});
