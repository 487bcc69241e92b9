/*
 * Exercises the path functions on plain objects, first for ordinary edits and then for keys that
 * every object inherits.
 */
import { expect, it } from 'vitest';
import { deleteByDotPath, flattenTokens, getByDotPath, setByDotPath } from './token-tree.ts';

it('reads, changes and removes tokens by their path', () => {
  const tree = { $type: 'color', color: { $description: 'x', red: { $value: '#f00' } }, size: 4 };
  // The number 4 is no group, so it gives way to a new one that holds "md".
  setByDotPath(tree, 'size.md', { $value: '1px' });
  expect(flattenTokens(tree).map(({ path }) => path)).toEqual(['color.red', 'size.md']);
  expect(deleteByDotPath(tree, 'color.red')).toBe(true);
  // The token went in the line before, so there is no group to delete from.
  expect(deleteByDotPath(tree, 'color.red.x')).toBe(false);
  expect(getByDotPath(tree, 'color')).toEqual({ $description: 'x' });
});

it('stays inside the tree', () => {
  const tree = {};
  expect(getByDotPath(tree, 'constructor.prototype')).toBeUndefined();
  for (const path of ['__proto__.polluted', 'a.__proto__']) {
    expect(() => setByDotPath(tree, path, true)).toThrow('cannot be the path of a token');
  }
  expect(deleteByDotPath(tree, '__proto__.toString')).toBe(false);
  // Inherited names are free to use, because lookups count own keys alone.
  setByDotPath(tree, 'toString.x', 1);
  setByDotPath(tree, 'constructor.prototype.polluted', 1);
  expect(tree).toEqual({ toString: { x: 1 }, constructor: { prototype: { polluted: 1 } } });
  expect(Object.prototype).not.toHaveProperty('polluted');
});
