/** What the prompts of both kinds of run say alike. */
import { SPEC_FORMAT_VERSION } from '../../../common/components/component-spec.ts';
import type { EnabledSkill } from '../../../common/extensions/skills.ts';
import { conventionText, DEFAULT_COMPONENTS_DIR } from '../../../common/platforms/platform-conventions.ts';
import { DEFAULT_LAYER_IDS } from '../tools/token-tools.ts';
import { type Library, offeredOf } from './library.ts';

/**
 * Has no line break, because the iteration prompt appends it to the text of its first numbered
 * step.
 */
export const PRECEDENCE =
  'Where they disagree, an explicit request of the user beats the system guidance, and the system guidance beats the platform conventions.';

/** Continues a numbered step. */
export const PLAN_ANSWERS = `   - "approved": do exactly what the plan says.
   - "approved_with_comment": adapt the work to the comment, then go ahead.
   - "cancelled": stop. Acknowledge it in a sentence and ask what to change before you propose again.

   An image that comes with an approval is visual reference. Once the plan is approved, report progress with update_plan_step: "running" when a step starts, "completed" or "error" when it ends. Every step ends as completed or error before you finish.`;

/**
 * Each tool named here depends on what the run offers. An offered entry of ONE_AT_A_TIME brings
 * its own comma and space, so the sentence stays whole however many remain: with run_script alone
 * it reads "writes, scripts, audits, Figma calls", and with none "writes, audits, Figma calls".
 * The write_token exception goes as soon as that tool is missing.
 */
export const parallelCallsSection = (library: Library) => `## Parallel Tool Calls

Put independent read-only calls that gather context into one response, so that the application can run them at once: ${offeredOf(library, contextTools(library), 'and')}.

Never batch calls that depend on each other's output, writes, ${ONE_AT_A_TIME.flatMap(([tool, calls]) => (library.offers(tool) ? `${calls}, ` : '')).join('')}audits, Figma calls, present_questionnaire or present_plan.${
  library.offers('write_token')
    ? ' The one exception is write_token: its calls for one layer belong beside each other in one response.'
    : ''
}

update_plan_step is the one state change that may ride in the same response as the calls that start or finish its step.`;

/** Conventions that stand in the prompt needn't be read. */
const contextTools = ({ conventions }: Library) =>
  CONTEXT_TOOLS.filter((name) => name !== 'read_platform_conventions' || Object.keys(conventions).length === 0);

/**
 * The model is told to call these together, so a tool belongs here only if it changes nothing and
 * needs no result of another one. The order is the order in the sentence. Tools that the run lacks
 * are filtered out later, by offeredOf.
 */
const CONTEXT_TOOLS = [
  'read_spec_schema',
  'read_platform_conventions',
  'read_system_guidance',
  'read_tokens',
  'list_components_summary',
  'read_component',
  'read_file',
  'list_directory',
  'read_token_files',
  'validate_css',
  'validate_composition',
];
/**
 * The first entry of a pair is the name that is looked up among the offered tools, the second the
 * wording that the prompt uses for it.
 */
const ONE_AT_A_TIME = [
  ['install_dependency', 'dependency installs'],
  ['run_script', 'scripts'],
  ['git_command', 'git commands'],
  ['screenshot_component', 'screenshot_component'],
  ['query_dom', 'query_dom'],
] as const;

/**
 * The optional line about screenshots carries its own line break, so exactly one blank line
 * precedes the last paragraph whether it is there or not. If screenshot_component is offered and
 * query_dom is not, offeredOf names just the first. Without screenshot_component the line goes
 * altogether, even if query_dom is there.
 */
export const recipesSection = (library: Library) => `## Recipes vs Components

Build a recipe instead of a component when the user asks for a full page, a screen mockup, a flow, a composition example, a layout example, a dashboard, a checkout, a settings page, a marketing page, an onboarding screen, or anything else that shows existing components working together. Recipes are Storybook-only examples: the design-system package never exports them, and write_component never writes them.

For a recipe:
- Call list_components_summary and list_recipes before you write.
- Write it with write_recipe, not with update_spec and write_component.
- write_recipe puts its files under the recipes path. They get no barrel exports and no conformance record.
- The Storybook meta title is "Recipes/{RecipeName}", and the default story shows the complete composition.
- The source imports and composes existing components. It never re-implements Button, Card, Heading and the like.
- Its styles follow the rules for components, with class names local to the recipe. They may hold layout scaffolding and styles for sample content, but no reusable component API.
- The recipe YAML carries specVersion: ${SPEC_FORMAT_VERSION}, type: recipe, exported: false, intent, components, scenarios and decisions.
${
  library.offers('screenshot_component')
    ? `- ${offeredOf(library, ['screenshot_component', 'query_dom'], 'and')} work on recipes too: pass the recipe's name as componentName.\n`
    : ''
}
A reusable primitive, molecule or organism with an API and a package export is a component. A product-looking composition made from components is a recipe.`;

/**
 * List items without a heading, since the iteration prompt puts them at the end of its own Rules
 * list. An entry starts with approved: false because the decision is left to the user.
 */
export const CONFORMANCE_RULES = `- A legacy component that matches the public contract gets its conformance record (.corvalen.json) through record_component_conformance.
- A difference from the spec that consumers can see and that the framework makes necessary is a deviation. After write_component, read the component's .corvalen.json with read_file, and add an entry to its deviations with patch_file: type, section (the affected spec section), reason, impact and approved: false. Leave the rest of the record as it is, and tell the user of it: only they approve it, in the matrix. Something that is merely missing is no deviation: build it.`;

/** Empty where the studio doesn't keep the project's tokens. */
export function tokenRulesSection({ offers, tokenLayers }: Library): string {
  // The empty string makes joinSections leave out the heading as well.
  if (!offers('write_token')) return '';
  // The order counts, as the joined texts are compared: the default ids in another sequence are
  // treated as layers of the project's own. An empty list means that nothing was declared and gets
  // the usual text. With ['base', 'brand'] the prompt names those two, from the base up, and does
  // not speak of primitive, semantic and component tokens.
  const isUsual = tokenLayers.length === 0 || tokenLayers.join() === DEFAULT_LAYER_IDS.join();
  const layers = isUsual
    ? `- Primitive tokens hold raw values: hex colors, px dimensions, font stacks.
- Semantic tokens are aliases with a purpose. They reference primitives as {group.name}.
- Component tokens are a component's defaults. They reference semantic or primitive tokens.`
    : `- This project's token layers, from the base up: ${tokenLayers.join(', ')}. The first one holds raw values; tokens of the others reference tokens below them as {group.name}.`;
  return `## Token CRUD Rules

${layers}
- The token build (Style Dictionary) runs by itself after every token write.
- read_token_files shows the DTCG JSON as it is; read_tokens sums up the custom properties that you can use, by the names that the build gives them.
- Name only what you add or change. Several tokens of one layer are as many write_token calls, one right after the other in the same response: the application joins them into one write and one build. Never send a whole layer again for a few tokens.
- A token goes only when you delete it with delete_token.`;
}

/** The first rule differs: only a new component has its files still to be written. */
export function dependenciesSection(installRule: string, library: Library): string {
  // Used for the example paths only. With componentsDir: lib the prompt says lib/Logo/logo.svg, so
  // the model sees a path that fits this library.
  const folder = conventionText(library.conventions, 'paths', 'componentsDir') ?? DEFAULT_COMPONENTS_DIR;
  // Without install_dependency the caller's rule is replaced, not merely dropped, so that the
  // model does not import a package that nobody can add.
  const rules = [
    library.offers('install_dependency')
      ? installRule
      : "New npm packages can't be installed here. Import only what the library's package.json lists.",
    iconRule(library),
    `Never inline artwork that the user supplies (logos, illustrations) as large SVG markup in the source: one such call can pass the output limit and arrive truncated. Save it as an asset file of its own with write_file, such as ${folder}/Logo/logo.svg, and import or reference that.`,
    `When the user gives the address of an image, fetch_image downloads it into the component's folder, such as ${folder}/Logo/logo.jpg. Small images come back with a preview. Never guess what a remote image shows, and never hotlink it.`,
  ];
  // The bullets are added here, so a rule is one line of text without a dash of its own. None may
  // be empty, or a bare bullet would remain; iconRule therefore returns a sentence on each path.
  return `## External Dependencies\n\n${rules.map((rule) => `- ${rule}`).join('\n')}`;
}

function iconRule({ iconPackage, framework, offers }: Library): string {
  // Comes first because a package that is already there needs no installing, so it holds even
  // where install_dependency is not offered.
  if (iconPackage) return `Icons come from ${iconPackage}, which the library has. Never write raw SVG strings.`;
  // Has to come before the last sentence, which tells the model to install something.
  if (!offers('install_dependency')) return 'Draw icons the way in which the existing components do.';
  // The React package is named for React alone. Other frameworks get a general wording, which
  // keeps React out of their prompts, as the tests require for Angular.
  const choice = framework === 'react' ? '@tabler/icons-react' : 'a well-kept icon package for its framework';
  return `The library has no icon package yet. When a component needs icons, install ${choice} and import them from there. Never write raw SVG strings.`;
}

/**
 * The tools are named here without a look at what the run offers. A tool that some runs lack needs
 * a builder with a check, as in the sections above; otherwise the tests that switch features off
 * report it.
 */
export const FILE_ACCESS_SECTION = `## File System Access

- read_file, write_file and list_directory reach the component library. Paths are relative to the active platform's library root.
- Component files go through write_component and patch_component.
- To change any other file that you have read, prefer patch_file to write_file. write_file emits the whole file again, which is slow and prone to truncation on large JSON manifests, schema files and long SCSS.
- write_file is for new files and full rewrites.`;

/**
 * A missing list and an empty one both leave the section out.
 */
export function enabledSkillsSection(skills: readonly EnabledSkill[] = []): string {
  if (skills.length === 0) return '';
  // An empty description becomes an empty string and is filtered out with its label. A skill whose
  // content is blank still keeps its title and the "Instructions:" line. The id stands in the
  // title because the model needs it for the skill:<id>/ paths that the introduction describes.
  const blocks = skills.map(({ id, name, description, content }) =>
    [`### ${name} (${id})`, description && `Description: ${description}`, 'Instructions:', content.trim()]
      .filter(Boolean)
      .join('\n'),
  );
  return [
    '## Enabled Skills',
    "Apply a skill when it is relevant to the request. Its instructions supplement the platform's rules; where it conflicts with an explicit instruction of the user, the user wins. Where it names files of its own, read_file and list_directory reach them under skill:<id>/, for instance skill:tone-of-voice/examples.md.",
    ...blocks,
  ].join('\n\n');
}

/**
 * Takes off a single final line break, LF or CRLF, and leaves the rest of the text as it is on
 * disk. Without YAML the heading stands alone, and since the conventions are then empty,
 * contextTools keeps read_platform_conventions in its list, so the model can look them up where
 * that tool is offered.
 */
export function conventionsSection(yaml = ''): string {
  // The next section brings its own line break.
  return ['## Platform Conventions', yaml.replace(/\r?\n$/, '')].filter(Boolean).join('\n\n');
}
