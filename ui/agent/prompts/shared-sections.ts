/** What the prompts of both kinds of run say alike. */
import { SPEC_FORMAT_VERSION } from '../../../common/components/component-spec.ts';
import type { EnabledSkill } from '../../../common/extensions/skills.ts';

export const PRECEDENCE =
  'Where they disagree, an explicit request of the user beats the system guidance, and the system guidance beats the platform conventions.';

/** Continues a numbered step. */
export const PLAN_ANSWERS = `   - "approved": do exactly what the plan says.
   - "approved_with_comment": adapt the work to the comment, then go ahead.
   - "cancelled": stop. Acknowledge it in a sentence and ask what to change before you propose again.

   An image that comes with an approval is visual reference. Once the plan is approved, report progress with update_plan_step: "running" when a step starts, "completed" or "error" when it ends. Every step ends as completed or error before you finish.`;

export const PARALLEL_TOOL_CALLS_SECTION = `## Parallel Tool Calls

Put independent read-only calls that gather context into one response, so that the application can run them at once: read_spec_schema, read_platform_conventions, read_system_guidance, read_tokens, list_components_summary, read_component, read_file, list_directory, read_token_files, validate_css and validate_composition.

Never batch calls that depend on each other's output, writes, token mutations, dependency installs, scripts, git commands, audits, Figma calls, screenshot_component, query_dom, present_questionnaire or present_plan.

update_plan_step is the one state change that may ride in the same response as the calls that start or finish its step.`;

export const RECIPES_VS_COMPONENTS_SECTION = `## Recipes vs Components

Build a recipe instead of a component when the user asks for a full page, a screen mockup, a flow, a composition example, a layout example, a dashboard, a checkout, a settings page, a marketing page, an onboarding screen, or anything else that shows existing components working together. Recipes are Storybook-only examples: the design-system package never exports them, and write_component never writes them.

For a recipe:
- Call list_components_summary and list_recipes before you write.
- Write it with write_recipe, not with update_spec and write_component.
- Put its files under the recipes path, without barrel exports and without a conformance record.
- The Storybook meta title is "Recipes/{RecipeName}", and the default story shows the complete composition.
- The source imports and composes existing components. It never re-implements Button, Card, Heading and the like.
- The CSS uses design tokens and class names local to the recipe. It may hold layout scaffolding and styles for sample content, but no reusable component API.
- The recipe YAML carries specVersion: ${SPEC_FORMAT_VERSION}, type: recipe, exported: false, intent, components, scenarios and decisions.
- validate_css, screenshot_component and query_dom work on recipes too: pass the recipe's name as componentName.

A reusable primitive, molecule or organism with an API and a package export is a component. A product-looking composition made from components is a recipe.`;

export const CONFORMANCE_RULES = `- A legacy component that matches the public contract gets its conformance record (.corvalen.json) through record_component_conformance.
- A difference that consumers can see and that this platform has to keep is a deviation. Record it in the component's .corvalen.json with write_file, after write_component, naming the affected spec section, the reason, the impact and approved: true.`;

export const TOKEN_RULES_SECTION = `## Token CRUD Rules

- Primitive tokens hold raw values: hex colors, px dimensions, font stacks.
- Semantic tokens are aliases with a purpose. They reference primitives as {group.name}.
- Component tokens are a component's defaults. They reference semantic or primitive tokens.
- The token build (Style Dictionary) runs by itself after every token write.
- read_token_files shows the DTCG JSON as it is; read_tokens sums up the custom properties that you can use.
- Several additions or edits in one layer go into one write_token_layer call, never into repeated write_token calls.`;

/** The first rule differs: only a new component has its files still to be written. */
export const dependenciesSection = (installRule: string) => `## External Dependencies

- ${installRule}
- Icons in React libraries come from @tabler/icons-react. Never write raw SVG strings.
- Never inline artwork that the user supplies (logos, illustrations) as large SVG markup in the source: one such call can pass the output limit and arrive truncated. Save it as an asset file of its own with write_file, such as src/components/Logo/logo.svg, and import or reference that.
- When the user gives the address of an image, fetch_image downloads it into the component's folder, such as src/components/Logo/logo.jpg. Small images come back with a preview. Never guess what a remote image shows, and never hotlink it.`;

export const FILE_ACCESS_SECTION = `## File System Access

- read_file, write_file and list_directory reach the component library. Paths are relative to the active platform's library root.
- Component files go through write_component and patch_component.
- To change any other file that you have read, prefer patch_file to write_file. write_file emits the whole file again, which is slow and prone to truncation on large JSON manifests, schema files and long SCSS.
- write_file is for new files and full rewrites.`;

export function enabledSkillsSection(skills: readonly EnabledSkill[] = []): string {
  if (skills.length === 0) return '';
  const blocks = skills.map(({ id, name, description, content }) =>
    [`### ${name} (${id})`, description && `Description: ${description}`, 'Instructions:', content.trim()]
      .filter(Boolean)
      .join('\n'),
  );
  return [
    '## Enabled Skills',
    "Apply a skill when it is relevant to the request. Its instructions supplement the platform's rules; where it conflicts with an explicit instruction of the user, the user wins.",
    ...blocks,
  ].join('\n\n');
}

export function conventionsSection(yaml = ''): string {
  // The next section brings its own line break.
  return ['## Platform Conventions', yaml.replace(/\r?\n$/, '')].filter(Boolean).join('\n\n');
}
