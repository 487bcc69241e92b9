/*
 * Checks how a CSS prefix is inferred by writing one stylesheet per case and matching its
 * properties against ten fixed token paths. The cases lie close to the thresholds for density,
 * number of matches and distance to the runner-up.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { detectCssPrefix } from './css-prefix-inference.ts';
import type { ReadTree } from './tree-documents.ts';

const NAMES = Array.from({ length: 10 }, (_, index) => `size.step${index}`);
/**
 * Holds just the fields that detectCssPrefix reads, hence the cast. With an empty dir no
 * stylesheet counts as near the tree, so all that look built are considered.
 */
const TREE = { candidate: { dir: '' }, documents: [{ paths: new Set(NAMES) }] } as unknown as ReadTree;

async function infer(definitions: string[]) {
  const { root } = await freshProject({
    'a.css': `:root { ${definitions.map((name) => `--${name}: 0;`).join(' ')} }`,
  });
  // gone.css isn't laid, so a listed stylesheet without a file has to be passed over.
  return detectCssPrefix(root, TREE, ['gone.css', 'a.css']);
}

/**
 * For 'ds-' and 2 this gives ds-size-step0 and ds-size-step1.
 */
const steps = (prefix: string, count: number) =>
  NAMES.slice(0, count).map((name) => `${prefix}${name.replace('.', '-')}`);

// The numbers decide: 4 of 5 properties match (0.8), but 3 of 6 (0.5) miss the density of 0.6. A
// runner-up with 4 against 10 loses clearly, as 8 < 10, while 5 doubles to 10 and leaves the
// prefix open. Three prefixes with one match each pass as a stylesheet, yet the winner has fewer
// than three.
it.each([
  ['one prefix beside other properties', [...steps('ds-', 4), 'app-gutter'], 'ds', 4, null],
  ['names without a prefix', steps('', 3), '', 3, null],
  ['a clear majority', [...steps('ds-', 10), ...steps('old-', 4)], 'ds', 10, null],
  [
    'a close second',
    [...steps('ds-', 10), ...steps('', 5)],
    null,
    10,
    'Two prefixes fit about equally well ("ds" and "none") — left unset rather than guessed.',
  ],
  [
    'a prefix for each',
    [...steps('a-', 1), ...steps('b-', 1), ...steps('c-', 1)],
    null,
    1,
    'Only 1 custom property matched — too few to infer a prefix.',
  ],
  [
    'a stylesheet of other things',
    [...steps('ds-', 3), 'x', 'y', 'z'],
    null,
    0,
    'No stylesheet in this project looks like the output of a token build.',
  ],
])('judges %s', async (_, definitions, prefix, matched, reason) => {
  expect(await infer(definitions)).toMatchObject({ prefix, matched, reason, tokenPaths: 10 });
});
