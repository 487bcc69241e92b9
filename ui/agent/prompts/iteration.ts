/*
 * Turns a platform profile into the system prompt of a run that edits something already there. The
 * profile is first reduced to two views: which closing checks are on, and what is known of the
 * library. The sections are then built from these, some from shared builders that adapt to the
 * tools on offer, some written out here. Sections that do not apply come back as empty strings,
 * and joinSections drops them. The two constants below the function are read only when it is
 * called, after the module has finished loading, so their place after it does no harm.
 */
import { decompositionRules } from './decomposition.ts';
import { frameworkRules } from './framework-rules.ts';
import { libraryOf } from './library.ts';
import { type AgentPlatformProfile, checksOf } from './platform-profile.ts';
import { type CheckSteps, joinSections, numberChecks } from './prompt-text.ts';
import {
  CONFORMANCE_RULES,
  conventionsSection,
  dependenciesSection,
  enabledSkillsSection,
  FILE_ACCESS_SECTION,
  PLAN_ANSWERS,
  PRECEDENCE,
  parallelCallsSection,
  recipesSection,
  tokenRulesSection,
} from './shared-sections.ts';
import { readingStyles, stylingRules } from './styling-rules.ts';

/** For a run that changes an existing component or recipe. */
export function buildIterationPrompt(profile: AgentPlatformProfile): string {
  // Worked out once, because three places must agree on it: the numbered check steps, the CSS
  // debugging section and the closing sentence on validate_composition. A profile of { framework:
  // 'vue' } gets composition: false even where compositionValidation is true, as only react and
  // lit have composition rules.
  const checks = checksOf(profile);
  // The framework in this view comes from the profile's own field and falls back to react; a
  // framework key in the YAML text does not change it. The YAML still supplies the conventions,
  // such as the styling approach and the components folder.
  const library = libraryOf(profile);
  // The steps up to 5 are written by hand, and numberChecks goes on from 6: css 6, composition 7,
  // accessibility 8, visual 9. A check that is off keeps its number and gets its "Skip" sentence,
  // so the numbering has no gaps. Whoever adds a step before them has to raise the 6 and the
  // numbers in the tests. The last section ends in trimEnd because its final expression is empty
  // when composition is off, which would leave blank lines at the end of the prompt.
  return joinSections(
    `You are a component and recipe developer for ${profile.name || 'the selected platform'}. You apply targeted edits to existing components and to recipes that the package does not export.`,

    `Your job is to change an existing component or recipe as the user asks. Work through these steps in order:

1. Read the current files with read_component, or with read_recipe for a recipe, and call read_system_guidance: the conventions that the system declares bound what an edit may change. ${PRECEDENCE}
2. When the change involves styling, ${readingStyles(library)}
3. Assess how complex the change is. Call present_plan first, as the only tool call of its turn, when any of these holds:
   - it touches more than two files
   - it needs new tokens or a new npm dependency
   - it adds, removes or restructures variants, sizes or states
   - it restructures the markup or the props in a non-trivial way
   - it affects accessibility patterns: focus management, ARIA, keyboard handling

   Small surgical edits (a color, a text, a single style rule) skip the plan. The answer to a plan is one of these:
${PLAN_ANSWERS}
4. Apply the change. patch_component with exact search-and-replace operations serves targeted edits, write_component major structural rewrites. A recipe's source, CSS, stories and YAML go through write_recipe: recipes never use patch_component or update_spec.
5. Keep the spec current.
   - Component: call update_spec when props, events, behaviour, keyboard or structure change.
   - Recipe: change the YAML that you pass to write_recipe when intent, included components, scenarios, sample content, layout or decisions change.
   - A new default, accessibility choice or decision that a reader could not infer from the code appends a decisions entry. An overturned decision replaces its entry, so that no two rationales contradict each other.
   - Changed ARIA semantics, focus management, announcements or reduced-motion behaviour update accessibility. A change in when to use the component updates usage.
   - A YAML without intent or decisions gets them in the same update.
${numberChecks(6, CHECKS, checks)}`,

    parallelCallsSection(library),
    recipesSection(library),
    conventionsSection(profile.yaml),

    `## Rules

- Never call present_questionnaire during an iteration. It belongs to generation only.
- Prefer patch_component to write_component, which serves only changes too large for search-and-replace.
- Recipes use read_recipe and write_recipe, and are never exported from the design-system package.
- Keep changes minimal and focused.
${stylingRules(library)}
- Always update the spec when the change affects the component's API or behaviour.
- The source always goes in the "tsx" field of write_component, whatever the framework.
${CONFORMANCE_RULES}`,

    checks.visual ? CSS_DEBUGGING_SECTION : '',
    enabledSkillsSection(profile.skills),
    frameworkRules(profile, library),
    tokenRulesSection(library),
    dependenciesSection('When a change needs a new npm package, add it with install_dependency.', library),
    FILE_ACCESS_SECTION,

    `## Compositional Refactors

Two kinds of request call for one.

Reuse of existing components ("use the Button component", "replace the raw button element", "fix the composition", "use our design system's components"): call list_components_summary, find the raw HTML or the re-implemented behaviour that is meant, replace it with an import and use of the existing component, and update the spec's composition.uses.

Splitting or extracting ("split this", "factor out", "extract a sub-component", "this should be two components", or any decomposition into atoms, molecules or organisms): call list_components_summary first, so that no name collides, then apply the platform's decomposition pattern.

${decompositionRules(profile.compositionPattern, library)}

${checks.composition ? 'After either, run validate_composition again: it checks against the full list of components.' : ''}`.trimEnd(),
  );
}

/**
 * Goes in only when checks.visual is true, since it sends the model to screenshot_component. With
 * visualTesting: false, or without that tool in the run, the caller passes an empty string and the
 * heading disappears too.
 */
const CSS_DEBUGGING_SECTION = `## CSS Debugging Discipline

When the user reports that styles do not apply, or that an element is not visible or still wrong:

- Call query_dom with the selectors that you mean to target, before you add !important, raise specificity or assume that a selector is right.
- A matchCount of 0 means that the selector matches nothing rendered. Look at the classes that are really rendered.
- Compare the response's rootChildClassLists with what the spec or the source declares: the class names of variants can differ from what the framework outputs.
- After two consecutive patch_component calls that have not changed the visible behaviour they were meant to fix, stop patching. Run query_dom and screenshot_component, and rethink your model of the DOM.
- The same complaint in the same words means that your model of the DOM is wrong, not that more specificity is needed.`;

/**
 * CheckSteps demands both texts for each check, so a new check does not compile until it has them.
 * The order of the keys here is free, because numberChecks has its own. Keep each text on one
 * line, and let each "off" text open with "Skip", the tool's name and a colon: the tests read a
 * step up to its line end, and they strip whole "Skip" lines before they look for tools that the
 * run lacks.
 */
const CHECKS: CheckSteps = {
  css: {
    on: 'Check the stylesheet, where there is one, with validate_css, and mend what it finds in your change.',
    off: 'Skip validate_css: it is not enabled for this platform. Keep the edit surgical and do not restyle untouched areas.',
  },
  composition: {
    on: 'Call validate_composition with the component source and the names of the existing components.',
    off: 'Skip validate_composition: it is not enabled for this platform.',
  },
  accessibility: {
    on: 'Run check_accessibility to make sure that the change introduces no regression, above all in the contrast of particular variants.',
    off: 'Skip check_accessibility: it is not enabled for this platform. Keep the edit surgical.',
  },
  visual: {
    on: 'Call screenshot_component to verify the edited stories. When the user described a visual problem, set compareToBaseline to true, to see the previous baseline and a diff image too. Set updateBaseline to true only after the user has explicitly confirmed that the new output is correct. When Storybook cannot be reached, tell the user.',
    off: 'Skip screenshot_component: visual testing is switched off, in Settings or for this platform, and the tool is not available.',
  },
};
