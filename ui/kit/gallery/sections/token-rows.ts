/** A token of a large design system, as a table of them shows it. */
export interface TokenRow {
  name: string;
  colour: string;
  layer: string;
  uses: number;
  changed: string;
}

const HUES = ['rose', 'ember', 'amber', 'lime', 'green', 'teal', 'sky', 'blue', 'violet', 'plum'];
const ROLES = ['surface', 'text', 'border', 'icon', 'focus'];
const STATES = ['rest', 'hover', 'pressed', 'selected', 'disabled'];
const STEPS = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900];
const BRANDS = ['base', 'northwind'];
/**
 * Read by the index of the brand, so it needs one entry for each of BRANDS, in the same order.
 */
const LAYERS = ['Semantic', 'Brand'];

/**
 * Crosses the five lists into 2 × 10 × 5 × 5 × 10 = 5000 rows with unique names. The other fields
 * come from the indices alone, so the table is the same on each load: the first row is
 * base.rose.surface.rest.50 with oklch(0.97 0.03 0), 0 uses and 2026-01-01. The day stays within 1
 * to 28, so that it exists in February too.
 */
export const tokenRows: TokenRow[] = BRANDS.flatMap((brand, layer) =>
  HUES.flatMap((hue, hueIndex) =>
    ROLES.flatMap((role, roleIndex) =>
      STATES.flatMap((state, stateIndex) =>
        STEPS.map((step, stepIndex) => ({
          name: `${brand}.${hue}.${role}.${state}.${step}`,
          colour: `oklch(${0.97 - stepIndex * 0.075} ${0.03 + stepIndex * 0.012} ${hueIndex * 36 + layer * 12})`,
          layer: LAYERS[layer] as string,
          uses: (hueIndex * 37 + roleIndex * 101 + stateIndex * 53 + stepIndex * 17 + layer * 7) % 240,
          changed: new Date(Date.UTC(2026, (hueIndex + stepIndex) % 12, 1 + ((roleIndex * 5 + stateIndex * 3) % 28)))
            .toISOString()
            .slice(0, 10),
        })),
      ),
    ),
  ),
);
