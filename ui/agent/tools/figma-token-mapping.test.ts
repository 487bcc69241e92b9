/*
 * Runs the mapping once on a small design and compares the whole report, so that the order of
 * layers, the following of references and the wording are all held by one expectation.
 */
import { expect, it } from 'vitest';
import type { FigmaDesignContext } from '../../../common/extensions/figma.ts';
import { mapFigmaValuesToTokens } from './figma-token-mapping.ts';

const color = (hex: string) => ({ r: 0, g: 0, b: 0, a: 1, hex });

/**
 * Of each pair of colours and spacings, the first has a token and the second has none. The 8
 * occurs as a spacing and as a radius, which must lead to different tokens.
 */
const DESIGN: FigmaDesignContext = {
  url: '',
  name: 'Card',
  colors: [color('#2563EB'), color('#123456')],
  typography: [{ fontFamily: 'Inter', fontWeight: 600, fontSize: 16, lineHeight: 1.5, letterSpacing: 0 }],
  spacingValues: [8, 12],
  borderRadiusValues: [8],
  shadows: [{ type: 'drop', offsetX: 0, offsetY: 2, blur: 4, spread: 0, color: color('#000000') }],
  layoutTree: { id: 'root', name: 'Card', type: 'FRAME', children: [] },
  variables: [],
  rawContext: '',
};

it('finds the tokens that hold the values of a design', () => {
  // The loop refers to itself and must not hang the mapping. The action reaches its colour through
  // the component layer, and wins over the primitive blue because semantic tokens come first.
  const { report } = mapFigmaValuesToTokens(
    DESIGN,
    {
      primitive: {
        spacing: { half: { $value: '0.5rem' }, sm: { $value: 8 }, loop: { $value: '{spacing.loop}' } },
        borderRadius: { md: { $value: '8px' } },
        color: { blue: { $type: 'color', $value: '#2563eb' } },
      },
      semantic: { action: { $type: 'color', $value: '{button.blue}' } },
      component: { button: { blue: { $value: '#2563eb' } } },
    },
    'ds',
  );
  expect(report).toBe(`## Figma Design Token Mapping Report

### Matched Tokens (3)
- #2563eb → \`var(--ds-action)\` (semantic, exact)
- 8px → \`var(--ds-spacing-sm)\` (primitive, exact)
- 8px → \`var(--ds-border-radius-md)\` (primitive, exact)

### Unmatched Values (2) — consider creating tokens
- #123456 → suggested: \`color.figma-123456\` (primitive color)
- 12px → suggested: \`spacing.figma-12\` (primitive dimension)

### Typography
- Inter 600 16px / 1.5

### Shadows
- drop: 0px 2px 4px 0px #000000
`);
});
