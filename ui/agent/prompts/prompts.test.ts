/*
 * Checks the generation and iteration prompts as plain text: which numbered steps, headings and
 * tool names they hold for a given profile. Two small helpers pull a step or the headings out of a
 * prompt, and the tests compare them with what the profile should lead to. The tool names come
 * from the real catalogue and from toolsOfRun, so a prompt that names an unknown or switched-off
 * tool fails here. No model is called.
 */
import { expect, test } from 'vitest';
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { componentAgentTools } from '../tools/catalogue.ts';
import { toolsOfRun } from '../tools/run-tools.ts';
import { buildGenerationPrompt } from './generation.ts';
import { buildIterationPrompt } from './iteration.ts';
import type { AgentPlatformProfile } from './platform-profile.ts';

/**
 * With the m flag, ^ matches at each line start, so this finds the first line that opens with the
 * number and returns the rest of that line only. It gives undefined where no line has that number.
 */
const step = (prompt: string, number: number) => prompt.match(new RegExp(`^${number}\\. (.*)`, 'm'))?.[1];
/**
 * Skill titles are not picked up: "### Motion" has a third # where the pattern wants a space.
 */
const headings = (prompt: string) => prompt.match(/^(?:## .*|\*\*Decomp.*|Framework rules.*)/gm);

/**
 * An empty profile has all four checks on: the flags default to true, the framework to react,
 * which has composition rules, and an absent tool set counts as offering everything.
 */
const ALL_ON: AgentPlatformProfile = {};
const ALL_OFF: AgentPlatformProfile = {
  cssValidation: false,
  compositionValidation: false,
  accessibilityValidation: false,
  visualTesting: false,
};

// The two numbers are the step's place in the generation prompt and in the iteration prompt. They
// shift when a step is added before the checks.
test.each([
  ['validate_css', 10, 6],
  ['validate_composition', 11, 7],
  ['check_accessibility', 12, 8],
  ['screenshot_component', 13, 9],
])('%s is a step where it is on, and is skipped where it is off', (tool, inGeneration, inIteration) => {
  const skips = new RegExp(`^Skip ${tool}: `);
  for (const [build, number] of [
    [buildGenerationPrompt, inGeneration],
    [buildIterationPrompt, inIteration],
  ] as const) {
    expect(step(build(ALL_ON), number)).toContain(tool);
    // The "off" text names the tool as well, so the line above would pass on a skipped step. This
    // one tells the two apart.
    expect(step(build(ALL_ON), number)).not.toMatch(skips);
    expect(step(build(ALL_OFF), number)).toMatch(skips);
  }
});

// A declaration can switch the check off but not on: vue stays at "Skip" even with true, while lit
// follows the flag. The word "Check" opens the generation prompt's text; the iteration prompt's
// step begins with "Call", so this table does not carry over to it.
test.each([
  ['vue', undefined, 'Skip'],
  ['vue', true, 'Skip'],
  ['lit', undefined, 'Check'],
  ['lit', false, 'Skip'],
  ['solid', undefined, 'Skip'],
  ['react', undefined, 'Check'],
])(
  'on %s, with composition checks declared as %s, the agent is told to %s',
  (framework, compositionValidation, word) => {
    const prompt = buildGenerationPrompt({ framework, compositionValidation });
    expect(step(prompt, 11)?.split(' ')[0]).toBe(word);
  },
);

test('a new component is asked for with all that is known of the platform', () => {
  const prompt = buildGenerationPrompt({
    yaml: 'name: Acme\nframework: vue\n',
    framework: 'vue',
    name: 'Acme',
    compositionPattern: 'compound',
    skills: [
      { id: 'motion', name: 'Motion', description: 'How things move', content: '\nEase out.\n' },
      { id: 'blank', name: 'Blank', description: '', content: ' ' },
    ],
  });
  // The whole list is compared, so a heading that is added, dropped or moved fails the test.
  expect(headings(prompt)).toEqual([
    '## Parallel Tool Calls',
    '## Recipes vs Components',
    '## Atomic Decomposition',
    '## Reuse Before You Build',
    '**Decomposition pattern for this platform: CO-LOCATED COMPOUND (one folder, multiple named exports).**',
    '## Enabled Skills',
    '## Platform Conventions',
    '## Component Rules',
    '## Spec Reasoning — `intent` and `decisions` are REQUIRED',
    '## Spec Contract Fields — `specVersion`, `status`, `usage`, `accessibility`',
    'Framework rules (Vue 3 SFC):',
    '## Token CRUD Rules',
    '## External Dependencies',
    '## File System Access',
    '## Visual Design Reproduction',
    '## Figma Design Integration',
    '## Workflow',
  ]);
  // Covers the white space at the seams. The content of Motion loses its outer line breaks, Blank
  // has neither a description line nor any text after "Instructions:", and the YAML's final line
  // break goes, which leaves one blank line before the next heading.
  expect(prompt).toContain(
    `### Motion (motion)
Description: How things move
Instructions:
Ease out.

### Blank (blank)
Instructions:

## Platform Conventions

name: Acme
framework: vue

## Component Rules`,
  );
});

test('a change is asked for with the platform’s own rules, and without what only new components need', () => {
  // There is no yaml here, yet "Platform Conventions" is expected below, as that section keeps its
  // heading without a text. The empty skills list, by contrast, yields no section at all.
  const profile = { agentRules: 'Our rules: none.', framework: 'svelte', compositionPattern: 'siblings', skills: [] };
  const prompt = buildIterationPrompt(profile);
  expect(headings(prompt)).toEqual([
    '## Parallel Tool Calls',
    '## Recipes vs Components',
    '## Platform Conventions',
    '## Rules',
    '## CSS Debugging Discipline',
    '## Token CRUD Rules',
    '## External Dependencies',
    '## File System Access',
    '## Compositional Refactors',
    '**Decomposition pattern for this platform: SEPARATE SIBLINGS (one folder per component).**',
  ]);
  expect(prompt).toContain('\n\nOur rules: none.\n\n## Token CRUD Rules');
  // An empty agentRules counts as none, so the built-in Svelte rules come back. arrayContaining
  // asks for that heading alone and ignores the others.
  expect(headings(buildIterationPrompt({ ...profile, agentRules: '', visualTesting: false }))).toEqual(
    expect.arrayContaining(['Framework rules (Svelte 5 — runes mode):']),
  );
  expect(buildIterationPrompt({ visualTesting: false })).not.toContain('CSS Debugging');
});

test('a framework without rules of its own is written as its library is, with nothing of another one', () => {
  const yaml = 'name: Shop\nframework: angular\noutput: { filePattern: "{component-name}.component.ts" }\n';
  const packages = ['@angular/core', 'rxjs', '@storybook/angular'];
  const tools = new Set(componentAgentTools.map(({ definition }) => definition.name));
  for (const build of [buildGenerationPrompt, buildIterationPrompt]) {
    const prompt = build({ framework: 'angular', name: 'Shop', yaml, packages, tools });
    expect(prompt).toContain('Framework rules (angular):');
    expect(prompt).toContain('@angular/core, rxjs, @storybook/angular');
    expect(prompt).toContain('StoryObj of @storybook/angular,');
    // Case is ignored and the whole prompt is searched, so even a package name with "react" in it,
    // such as the icon package suggested to React libraries, would fail for Angular.
    expect(prompt).not.toMatch(/react|forwardRef|vue|svelte/i);
    expect(prompt).not.toContain('read_platform_conventions');
  }
});

const TAILWIND = 'framework: react\nstyling: { approach: tailwind }\n';
/**
 * forwardRef and displayName must be false in so many words, because a missing key counts as a
 * yes. The libraryRoot matters too: with it, an undeclared styling approach stays empty and does
 * not become css-variables.
 */
const PLAIN = `framework: react
componentPattern: { exportStyle: default, forwardRef: false, displayName: false }
paths: { libraryRoot: packages/ui, componentsDir: lib }
`;
const FEATURES = ['token-management', 'composition-validation', 'scaffold', 'git', 'visual-testing', 'scripts'];

test.each<[string, AgentPlatformProfile]>([
  ['a new project', { yaml: 'framework: react\n', tokenLayers: ['primitive', 'semantic', 'component'] }],
  ['a library of its own without tokens', { yaml: PLAIN, disabledFeatures: ['token-management', 'git'] }],
  ['Tailwind', { yaml: TAILWIND, packages: ['tailwindcss'] }],
  ['layers of its own', { yaml: '', tokenLayers: ['base', 'brand'] }],
  ['every feature switched off', { yaml: 'framework: vue\n', framework: 'vue', disabledFeatures: FEATURES }],
])('the model is sent to no tool that it lacks, with %s', (_, profile) => {
  const { disabledFeatures = [], yaml: platformYaml = '' } = profile;
  const { tools } = toolsOfRun({ disabledFeatures, platformYaml, figmaAccounts: false, pluginTools: [] });
  const offered = new Set(tools.map(({ name }) => name));
  const known = [...componentAgentTools.map(({ definition }) => definition.name), ACCESSIBILITY_AUDIT_ID];
  for (const build of [buildGenerationPrompt, buildIterationPrompt]) {
    // Steps that are off name the missing tool on purpose, so their lines are removed before the
    // search.
    const orders = build({ ...profile, tools: offered }).replace(/^\d+\. Skip .*/gm, '');
    // Picks up lower-case words joined by underscores, such as patch_component. The plan answer
    // approved_with_comment has the same shape, hence the exception below.
    const named = new Set(orders.match(/\b[a-z]+(?:_[a-z]+)+\b/g));
    // This catches names that no tool has, such as a misspelt one; the next line catches real
    // tools that this run does not offer.
    expect([...named].filter((name) => name !== 'approved_with_comment' && !known.includes(name))).toEqual([]);
    expect([...named].filter((name) => known.includes(name) && !offered.has(name))).toEqual([]);
  }
});

// Under Vite, ?raw hands over a file's text as it stands, which is enough for plain CSS. SCSS has
// to be compiled first, and ?inline gives the result as a string.
test.each([
  ['', '{ComponentName}.css?raw'],
  ['output: { stylePattern: "{ComponentName}.scss" }\n', '{ComponentName}.scss?inline'],
])('with %j, a component of Lit gets its styles as compiled text', (yaml, file) => {
  expect(buildGenerationPrompt({ framework: 'lit', yaml: `framework: lit\n${yaml}` })).toContain(`./${file},`);
});

test('the prompts follow what the library declares and has', () => {
  // The icon plugin stands before lucide-react on purpose. The first match wins, so it would be
  // taken as the icon package if names with "plugin" were not ruled out.
  const packages = ['@storybook/nextjs', 'vite-plugin-icons', 'lucide-react'];
  for (const build of [buildGenerationPrompt, buildIterationPrompt]) {
    const usual = build({});
    expect(usual).toContain('BEM');
    expect(usual).toContain('types Meta and StoryObj of @storybook/react-vite,');
    expect(usual).toContain('Write every component with forwardRef. Give it a displayName, and export it by name.');

    const tailwind = build({ yaml: TAILWIND, packages });
    expect(tailwind).toMatch(/utility classes.* No BEM/);
    expect(tailwind).toContain('types Meta and StoryObj of @storybook/nextjs,');
    expect(tailwind).toContain('Icons come from lucide-react,');
    // Storybook 8 has the types only there.
    expect(build({ packages: ['@storybook/react-vite', '@storybook/react'] })).toContain(
      'StoryObj of @storybook/react,',
    );

    const plain = build({ yaml: PLAIN });
    expect(plain).toContain('without forwardRef. Export it as the default of its file.');
    // Looks for "displayName, and", a piece of the usual sentence, and not for the bare word.
    expect(plain).not.toMatch(/displayName, and|BEM/);
    expect(plain).toContain('such as lib/Logo/logo.svg');
    expect(build({ tokenLayers: ['base', 'brand'] })).toContain('from the base up: base, brand.');
  }
});
