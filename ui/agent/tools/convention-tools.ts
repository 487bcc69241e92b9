/** What the project asks of a component, and whether one keeps to it. */

import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { definedCustomProperties } from '../../../common/tokens/token-names.ts';
import { designMdPromptBlock } from '../../inspiration/design-md-prompts.ts';
import { validateComposition as checkComposition } from '../generated-code/composition.ts';
import { validateCustomElements } from '../generated-code/custom-elements.ts';
import { validateCss as checkStylesheet } from '../generated-code/stylesheet.ts';
import { COMPOSITION_FRAMEWORKS } from '../prompts/platform-profile.ts';
import { readConventions } from './component-files.ts';
import { COMPONENT_SPEC_SCHEMA } from './component-spec-schema.ts';
import { DEFAULT_PLATFORM_CONVENTIONS } from './default-conventions.ts';
import type { ToolServices } from './services.ts';
import { tool } from './tool.ts';
import { listOf, optional, text } from './tool-input.ts';

/**
 * Tells the model what the project expects and checks generated code against it, without writing
 * anything. The reading tools answer with the project's own text, or with a fixed one where there
 * is none. The two checks first gather what they compare with, such as known variables,
 * conventions or component names, and then return the verdict of the checkers in `generated-code`
 * as it is. No state is kept between calls, so the tools can run in any order.
 */
export const readSpecSchema = tool({
  name: 'read_spec_schema',
  doing: 'Looking up how specs are written…',
  description: 'Read the schema of the YAML component spec. Read it before you write a spec.',
  input: {},
  runsBesideOthers: true,
  explores: true,
  run: () => COMPONENT_SPEC_SCHEMA,
});

export const readPlatformConventions = tool({
  name: 'read_platform_conventions',
  doing: 'Reading the platform’s conventions…',
  description: "Read the active platform's conventions: framework, styling approach and file patterns.",
  input: {},
  runsBesideOthers: true,
  explores: true,
  run: async (_, { services }) => {
    const { yaml } = await services.getPlatformConventions().catch(() => ({ yaml: '' }));
    // An empty text falls back just as a failed read does, so the model gets some conventions
    // either way.
    return yaml || DEFAULT_PLATFORM_CONVENTIONS;
  },
});

export const readSystemGuidance = tool({
  name: 'read_system_guidance',
  doing: 'Reading the design guidance…',
  description:
    "Read the design system's own guidance: principles, API conventions (size scale, event naming, the controlled pattern), the accessibility baseline and system-level decisions. People write it; for you it is read-only. It outranks the platform conventions, and an explicit request of the user outranks it.",
  input: {},
  failure: 'Error reading system guidance: ',
  run: async (_, { services }) => {
    // The two sources fail differently. An unreadable DESIGN.md counts as absent, whereas an error
    // from `readSystemGuidance` ends the run and is reported with the `failure` text.
    const [{ summary }, designMd] = await Promise.all([
      services.readSystemGuidance(),
      services.readDesignMd().catch(() => null),
    ]);
    // A DESIGN.md of blanks alone counts as none. With the summary "Be calm." and no DESIGN.md the
    // result is just "Be calm."; with neither it is empty, and the sentence below takes its place.
    const guidance = [summary, designMd?.trim() && designMdPromptBlock(designMd)].filter(Boolean).join('\n\n');
    return (
      guidance ||
      'This project has no system guidance document. Infer conventions from the reference components and platform conventions.'
    );
  },
});

export const validateCss = tool({
  name: 'validate_css',
  doing: 'Checking the styles against the tokens…',
  description:
    'Check a stylesheet for hard-coded colours, sizes or spacing that should use design tokens. Returns a list of violations, or "valid" when there are none.',
  input: { css: text('The CSS to check.') },
  runsBesideOthers: true,
  run: async ({ css }, { services }) => checkStylesheet(css, await knownCssVariables(services)),
});

/** Nothing before the first token build: then no name can be told from a wrong one. */
async function knownCssVariables({ readTokenFiles, readFile }: ToolServices): Promise<Set<string> | undefined> {
  // A failed read gives an empty list, the same as a project without built tokens, and so leads on
  // to the stylesheets.
  const built = await readTokenFiles().then(
    ({ cssVariables }) => cssVariables,
    () => [],
  );
  if (built.length > 0) return new Set(built);
  // Each file has its own fallback, so if one is missing, the names defined in the other still
  // count.
  const stylesheets = await Promise.all(
    ['src/tokens/variables.css', 'src/tokens/fonts.css'].map((path) =>
      readFile(path).then(
        ({ content }) => content,
        () => '',
      ),
    ),
  );
  // An empty set would mean that no variable exists, and each one used would look wrong. Undefined
  // says instead that the names aren't known.
  const defined = new Set(stylesheets.flatMap(definedCustomProperties));
  return defined.size > 0 ? defined : undefined;
}

export const validateComposition = tool({
  name: 'validate_composition',
  doing: 'Checking how the component is put together…',
  description:
    "Check a component against the design system's composition patterns. Returns a list of violations, or \"valid\". On React platforms it checks, as far as the platform's conventions ask for them, the use of forwardRef, a displayName and named exports, and always props that extend the HTML attributes, spreading of the remaining props, and raw HTML elements where a design-system component exists. On Lit and wherever the platform declares a custom-element prefix it checks instead that the registered tag is valid, carries the platform's prefix and is not registered twice.",
  input: {
    tsx: text('The source to check.'),
    existingComponents: optional(
      listOf(
        text(),
        'The names of existing components. Left out, the list is read from disk, so that raw HTML elements are still checked.',
      ),
    ),
  },
  feature: 'composition-validation',
  frameworks: COMPOSITION_FRAMEWORKS,
  runsBesideOthers: true,
  run: async ({ tsx, existingComponents }, { services }) => {
    const conventions = await readConventions(services);
    const prefix = conventionText(conventions, 'componentPattern', 'customElementPrefix');
    // Either condition is enough: a React platform that declares a prefix gets the custom-element
    // check, and so does Lit without one. That check replaces the composition check below and
    // needs no list of components.
    if (prefix || conventionText(conventions, 'framework') === 'lit') {
      return validateCustomElements(tsx, prefix ?? undefined);
    }
    // An empty array from the model counts as a list, so the disk is read only when the argument
    // is missing or no array. Entries are made strings, because the input comes from the model.
    return checkComposition(
      tsx,
      Array.isArray(existingComponents) ? existingComponents.map(String) : await services.listComponents(),
      conventions,
    );
  },
});
