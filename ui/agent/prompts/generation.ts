/*
 * Assembles the system prompt for creating a new component or recipe: a numbered procedure first,
 * then the sections of rules that its steps lean on. buildGenerationPrompt derives the library
 * from the platform's profile and passes it to the section builders, so that they speak of the
 * same tools and conventions. The small functions below it word single steps according to what the
 * library offers, and CHECKS holds the wording of the closing checks. Nothing here calls a tool or
 * the model; the result is plain text.
 */
import { SPEC_FORMAT_VERSION } from '../../../common/components/component-spec.ts';
import { decompositionRules, decompositionSection } from './decomposition.ts';
import { frameworkRules } from './framework-rules.ts';
import { type Library, libraryOf } from './library.ts';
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

/** For a run that creates a component or a recipe from a description. */
export function buildGenerationPrompt(profile: AgentPlatformProfile): string {
  // Derived once and shared. The steps and the rule sections must agree on which tools exist, or
  // one part of the prompt would order a call that another rules out.
  const library = libraryOf(profile);
  // Goes to decompositionSection and decompositionRules alike. With "siblings", for instance, the
  // first marks the tabs row as siblings and the second demands one folder per part; different
  // values could make the two disagree.
  const { compositionPattern } = profile;
  // The order of the steps carries meaning: questions come before the plan, the plan before
  // anything is written, packages and tokens before component files. Steps 1 to 9 are numbered by
  // hand and numberChecks goes on from 10, so an added or removed step has to change that number
  // too. Step 4 also names step 6 in its text. Some inserted pieces continue a sentence: whatBinds
  // gives a fragment that the template closes with a full stop, and readingStyles has to read on
  // after "Before you design anything,". A profile without a name becomes "the selected platform".
  return joinSections(
    `You are a design-system architect and a component and recipe developer for ${profile.name || 'the selected platform'}.`,

    `Your job is to create, from a description in plain language, either one complete reusable component or one recipe that the package does not export. Work through these steps in order:

1. Read what binds the work: ${whatBinds(profile)}. ${PRECEDENCE} A component spec may tighten the system's accessibility baseline, never loosen it.
2. Before you design anything, ${readingStyles(library)}
3. Call list_components_summary. This is mandatory: it decides both what you reuse and how you decompose. For a request that sounds like a recipe call list_recipes too, so that no name collides. Where the library has Badge and Button, you may read them as reference implementations.
4. Call present_questionnaire, as the only tool call of that turn. Ask 5 to 10 questions made for this very component: variants, sizes, states, behaviour, accessibility needs. Adapt to the answers; after a skip, choose sensible defaults. Keep the reasoning behind every default and every option that you offer: it becomes the spec's decisions in step 6.
5. Call present_plan, always, as the only tool call of that turn: after the questionnaire has returned, and before you write any spec, component file, dependency or token. Propose 3 to 8 high-level steps, each with a clear title and its rationale, and each one a piece of work that you can later set to running and then to completed. The answer is one of these:
${PLAN_ANSWERS}
6. For a component, write the YAML spec with update_spec, from the answers or, after a skip, from sensible defaults. It must carry intent and decisions. For a recipe, prepare the recipe YAML for write_recipe instead.
7. ${installing(library)} Never write code that imports a package that is not installed.
8. ${componentTokens(library)}
9. Write the files: write_component (source, CSS, stories) for a component, write_recipe (source, CSS, stories, recipe YAML) for a recipe. The source always goes in the "tsx" field, whatever the framework. A decomposed set of N components takes N write_component calls, or one call per folder where a co-located compound keeps several components in one folder. A recipe is normally one write_recipe call.
${numberChecks(10, CHECKS, checksOf(profile))}`,

    parallelCallsSection(library),
    recipesSection(library),
    decompositionSection(compositionPattern, library),
    decompositionRules(compositionPattern, library),
    enabledSkillsSection(profile.skills),
    conventionsSection(profile.yaml),

    `## Component Rules

${stylingRules(library)}
- The stories carry the autodocs tag in their meta, and cover every variant, every size and every interactive state.
- A platform-specific library is an implementation detail, as long as the public API, the accessibility, the behaviour and the visual contract match the spec.
${CONFORMANCE_RULES}`,

    `## Spec Reasoning — \`intent\` and \`decisions\` are REQUIRED

Every spec that you write with update_spec carries both, whether or not the questionnaire was answered.

intent is a short paragraph in plain language for a future reader: what the component is for, when to use it, and how it differs from the adjacent components of this library. It says more than the description does.

decisions lists every non-obvious choice, each with a decision and its rationale, drawn from your reasoning behind the questionnaire. Where it applies, an entry is required for:
- prop defaults that prevent a footgun
- the default variant, size and state, and why they are the common case
- accessibility choices: roles, aria-live politeness, focus management, disabled controls and the tab order, label conventions, the contrast that a token choice has to reach
- the shape of the API: controlled or uncontrolled, children or a label prop, render prop or slot, the name of an event
- composition: another component of the design system rendered inside
- every default that you picked after a skipped questionnaire

Example:

    decisions:
      - decision: The type prop defaults to "button".
        rationale: The browser's own default, "submit", sends the surrounding form when someone only meant to press a button.
      - decision: Error toasts use an assertive live region.
        rationale: A failed action needs attention now; a polite region would wait until the screen reader is done.

Leave out entries that restate what a prop does without saying why, that describe implementation mechanics, or that repeat what api, behaviour or keyboard already hold.`,

    `## Spec Contract Fields — \`specVersion\`, \`status\`, \`usage\`, \`accessibility\`

- specVersion: every new spec starts with specVersion: ${SPEC_FORMAT_VERSION}. Never write a higher number.
- status: only where the lifecycle stage means something. "experimental" when the user frames the component as a trial; "deprecated" only when you are told so, together with a decisions entry that names the replacement.
- usage: a "do" list and an "avoid" list. The avoid entries point at adjacent components of this library, with instead: naming the better one.
- accessibility: required for every interactive component. Give the roles and attributes of each region, the focus management, the screen-reader announcements and the reduced-motion behaviour that the implementation really has: other platforms build their renderings from this contract. Purely static components (Badge, Divider) may leave it out, or note their contrast needs only.`,

    frameworkRules(profile, library),
    tokenRulesSection(library),
    dependenciesSection(
      'CRITICAL: when a component imports a package that is not installed, call install_dependency before write_component. Otherwise the build breaks.',
      library,
    ),
    FILE_ACCESS_SECTION,

    `## Visual Design Reproduction

With reference images attached, or with a Figma design, reproducing that design faithfully is the primary goal.

- Identify its distinctive shapes (rounded, trapezoid, pill, angled, irregular, overlapping), and reproduce them with clip-path and polygon shapes, negative margins or z-index layering, never with generic rectangles.
- Study the reference code that extract_figma_design returns: how shapes are composed, how states and sizes vary, what the visual hierarchy is.
- Use clip-path, polygon(), transforms, gradients, box-shadow and borders as needed. Never simplify a distinctive design.
- The image is the source of truth for the appearance. The text defines scope and behaviour.`,

    `## Figma Design Integration

When the request carries a Figma design or the address of a Figma file:

1. Call extract_figma_design first, and study both the screenshot and the reference code.
2. ${importingVariables(library)}
3. The user's text decides what to build. The Figma context gives visual detail only: Figma's tool server may return a broader frame than the user meant.
4. Use the variables that you have imported, by the names that they have now.
5. Values that no variable covers (dimensions of shapes, angles, unusual sizes) may be hard-coded. Fidelity beats token coverage.
6. Still call present_questionnaire, about what the design does not show: behaviour, keyboard, accessibility. Only when the user explicitly asks to build straight from the design or the selection, skip it, pick defaults and record each of them in decisions.
7. Reproduce colors, typography, spacing, layout and shapes faithfully; non-rectangular shapes and layering above all.`,

    `## Workflow

- Gather context with the tools, then produce output.
- Always write both a spec-like YAML record and the artifact's files: component specs through update_spec, recipe YAML through write_recipe.
- Follow the numbered steps in their order. Dependencies and tokens are set up before component or recipe files are written.`,
  );
}

/** The conventions stand in the prompt as they are. */
function whatBinds({ yaml }: AgentPlatformProfile): string {
  // Conventions of nothing but white space count as missing. When there are some, the model is not
  // told to call read_platform_conventions, since conventionsSection gets the same yaml and a call
  // would only fetch the text again. Both answers lack a full stop, because step 1 supplies it.
  // The other two reads are asked for either way.
  return yaml?.trim()
    ? 'call read_spec_schema and read_system_guidance; the platform conventions stand below'
    : 'call read_spec_schema, read_platform_conventions and read_system_guidance';
}

/**
 * Words step 7, and the template adds the ban on importing packages that are not installed right
 * behind it. Both answers must therefore be complete sentences. Here and in the next two
 * functions, offers is taken out of the library and called by itself, so an implementation of it
 * can't rely on `this`.
 */
function installing({ offers }: Library): string {
  // Without the install tool the step turns from an order to install into a limit: the packages
  // listed in package.json are all that the component may use. Telling the model to call a tool
  // that it doesn't have would waste a turn on a failing call.
  return offers('install_dependency')
    ? 'Install every outside npm package that the component needs with install_dependency, before you write component files.'
    : "Use only the npm packages that the library's package.json lists: none can be installed here.";
}

/**
 * Words step 8, which has to stand before the writing of files in step 9: a stylesheet that names
 * a token needs the token to exist. As with step 7, the answer is used as it is, so it brings its
 * own full stop.
 */
function componentTokens({ offers }: Library): string {
  // With write_token, each token takes a call of its own, and the calls belong together in one
  // response: three new tokens are three calls, but one write and one build. Spreading them over
  // several turns would lose that. Without the tool, the model is sent to the variables that the
  // library already has and told to add missing ones in the same form, so no second token format
  // arises.
  return offers('write_token')
    ? "For component tokens, first check the existing ones with read_token_files. Then write each token that is new or changes with a write_token call of its own, all of them one right after the other in one response: they become one write and one build. The calls name nothing else, so other components' tokens stay as they are."
    : 'Take colors, sizes and spacing from the variables that the library has. What is missing goes where the library keeps its own, in the same form.';
}

/**
 * Fills step 2 of the Figma section. Step 4 there tells the model to use the variables by the
 * names that they have now, so either way of importing has to leave the model knowing those names:
 * from the tool's answer in the first case, from its own edits in the second.
 */
function importingVariables({ offers }: Library): string {
  // The tool writes DTCG, the layout of a project whose tokens the studio manages. Where it isn't
  // offered, the project has a token format of its own, and the text forbids converting it: the
  // model finds the file, learns its naming and adds to it. The places listed are only likely
  // ones, which is why list_directory comes first.
  return offers('import_figma_tokens')
    ? "Import the Figma variables: call import_figma_tokens with the same address and the component's name. It imports into the project's token layout (DTCG), and its answer names the custom properties that you can use."
    : 'Import the Figma variables. The project keeps a token format of its own: find it with list_directory (likely places: src/styles/, src/tokens/, styles/, scss/ and the project root), learn its format and naming with read_file, and add the new variables in that same format. Reuse existing names whose values match. Never restructure the file and never convert it to DTCG.';
}

/**
 * Each check has two wordings, one for when it is enabled for the platform and one for when it
 * isn't. The "off" texts name the tool and say to skip it, so the model doesn't try a call that
 * its general knowledge of the procedure might suggest. The visual text begins with "After the
 * audits pass", so that check belongs behind the others. Both it and the accessibility text send
 * the model back to the CSS: a fix is followed by another write or another capture. The constant
 * stands below the function that uses it, which works because the prompt is built after the module
 * has loaded; a call during loading would fail.
 */
const CHECKS: CheckSteps = {
  css: {
    on: 'Check the stylesheet, where there is one, for design-system compliance with validate_css, and mend what it finds.',
    off: 'Skip validate_css: it is not enabled for this platform. Where you touch existing files, apply surgical edits only.',
  },
  composition: {
    on: "Check the composition patterns with validate_composition. Pass it the component's source and the names of the existing components, and mend what it finds.",
    off: 'Skip validate_composition: it is not enabled for this platform.',
  },
  accessibility: {
    on: 'Audit the component with check_accessibility, for WCAG compliance across all story variants. On violations, color contrast above all, fix the CSS and write the component again.',
    off: 'Skip check_accessibility: it is not enabled for this platform. Where you touch existing files, apply surgical edits only.',
  },
  visual: {
    on: 'After the audits pass, call screenshot_component and compare spacing, colors, alignment and composition with the intent. When something is off, fix the CSS and capture again. Storybook has to be running: when the tool reports that it cannot be reached, tell the user to start it and skip the visual check.',
    off: 'Skip screenshot_component: visual testing is switched off, in Settings or for this platform, and the tool is not available.',
  },
};
