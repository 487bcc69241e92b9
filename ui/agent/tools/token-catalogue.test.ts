/*
 * Checks the text that an agent gets as its list of tokens. One test pins the wording, the order
 * of the parts and the cut in a long group; the other feeds in different sets of layers and reads
 * back which of them got a heading.
 */
import { expect, it } from 'vitest';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { tokenListForPrompt } from './token-catalogue.ts';

it('lists what components are meant to use, as custom properties by category', () => {
  const layers = tokenLayersOf({
    primitive: { blue: { $value: '#00f' } },
    semantic: {
      color: { text: { $value: '{blue}' }, page: { $value: '#fff' } },
      space: Object.fromEntries(Array.from({ length: 61 }, (_, step) => [`s${step}`, { $value: step }])),
    },
    component: {},
  });
  // Blank lines count too, so index 4 is the long `space` line. It is taken out here and matched
  // by pattern below.
  const lines = tokenListForPrompt(layers, { cssPrefix: 'ds' }).split('\n');
  expect(lines.toSpliced(4, 1)).toEqual([
    'Design tokens available (use as var(--token-name)):',
    '',
    'semantic tokens:',
    'color: --ds-color-text, --ds-color-page (#fff)',
    '',
    'Every custom property in this project is prefixed `--ds-`. Use the names exactly as written above.',
  ]);
  // The group holds s0 to s60, 61 tokens against a default maximum of 60, so s59 is the last one
  // named.
  expect(lines[4]).toMatch(/^space: --ds-space-s0 \(0\), .*, --ds-space-s59 \(59\) … and 1 more$/);
});

it.each([
  [{}, {}, []],
  [{ only: true }, {}, ['only']],
  [{ palette: true, roles: true }, {}, ['roles']],
  [{ primitive: true, semantic: false }, {}, []],
  [{ primitive: true, semantic: true }, { preferredLayers: ['primitive', 'gone'] }, ['primitive']],
])('of the layers %j with %j lists %j', (filled, options, listed) => {
  // A `false` stands for a layer that is declared but holds no tokens, which differs from a layer
  // that is absent.
  const layers = Object.entries(filled).map(([id, isFilled]) => [id, isFilled ? { a: { $value: 1 } } : {}] as const);
  const text = tokenListForPrompt(new Map(layers), options);
  expect([...text.matchAll(/^(\w+) tokens:$/gm)].map(([, id]) => id)).toEqual(listed);
  expect(text === 'This project defines no design tokens yet.').toBe(listed.length === 0);
});
