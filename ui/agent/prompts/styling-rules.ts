/** How the library's components are styled, by the approach that its `platform.yml` declares. */
import type { Library } from './library.ts';

/**
 * Shared by the two variable approaches; the other approaches rule BEM names out in their own
 * wording.
 */
const BEM = 'Class names follow BEM: the block, block--variant, block--size.';
const OWN_STYLESHEET = 'The component source imports its own stylesheet.';

/**
 * Keyed by the value of `styling`. A value without an entry here isn't an error: `stylingRules`
 * then tells the agent to go by the existing components.
 */
const APPROACHES: Readonly<Record<string, readonly string[]>> = {
  'css-variables': [BEM, OWN_STYLESHEET],
  'scss-variables': [BEM, `${OWN_STYLESHEET} It is written in SCSS.`],
  'css-modules': [
    'The stylesheet is a CSS module: the component source imports it as an object and takes its class names from there. They are short and local, without BEM.',
  ],
  tailwind: [
    "Style with Tailwind's utility classes in the markup, from the library's own theme, never with arbitrary values such as p-[13px]. No BEM class names, and no stylesheet unless utilities can't express it.",
  ],
  'styled-components': [
    'Styles stand in the component source, written with styled-components. There is no stylesheet, and there are no BEM class names.',
  ],
};

/** Utility classes and styles in the source need no file of their own. */
export const hasStylesheets = ({ styling }: Library) => styling !== 'tailwind' && styling !== 'styled-components';

/**
 * Joins up to three kinds of rule: the approach, where values come from, and who loads the tokens.
 * With `tailwind`, `read_tokens` on offer and a framework other than `lit`, that makes three
 * bullets; without `read_tokens` it makes two.
 */
export function stylingRules(library: Library): string {
  // `offers` is called apart from its library here, so it must work without `this`.
  const { styling, framework, offers } = library;
  const hasTokens = offers('read_tokens');
  const rules = [
    ...(APPROACHES[styling] ?? [
      `Style as the existing components do.${styling && ` The platform conventions call it "${styling}".`}`,
    ]),
    `${
      hasTokens
        ? 'Colors, sizes and spacing are custom properties'
        : 'Colors, sizes and spacing come from what the library defines'
    }, never hard-coded. The only exceptions are values of a Figma design that you reproduce and that no imported token covers.`,
    ...(hasTokens && framework !== 'lit'
      ? ['No component imports the global token stylesheet variables.css: Storybook loads it.']
      : []),
  ];
  // Each rule becomes one bullet, so a rule has to stay on a single line.
  return rules.map((rule) => `- ${rule}`).join('\n');
}

/** Goes on with a sentence. */
export function readingStyles({ offers }: Library): string {
  // The same test as in `stylingRules`, so that both texts agree on whether there are tokens to
  // read. Change them together.
  return offers('read_tokens')
    ? 'read the design tokens with read_tokens.'
    : 'learn where the library takes its colors, sizes and spacing from. The studio keeps no tokens for this project: look with list_directory and read_file, and at the styles of an existing component.';
}
