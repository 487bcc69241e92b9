import {
  type BuiltinPlatformId,
  DEFAULT_PLATFORM_ID,
  isBuiltinPlatform,
} from '../../../common/platforms/platform-ids.ts';
import type { AgentPlatformProfile } from './platform-profile.ts';

const STORIES = (storybookPackage: string) =>
  `Stories use the types Meta and StoryObj of ${storybookPackage}, and their meta object carries tags: ["autodocs"].`;

const REACT = `Framework rules (React):
- Write every component with forwardRef, give it a displayName, and export it by name.
- Export a props interface {ComponentName}Props that extends HTMLAttributes, or the attributes of the element that it renders, and spread the remaining props onto the root element.
- ${STORIES('@storybook/react')}`;

const VUE = `Framework rules (Vue 3 SFC):
- Write a single-file component with a template and <script setup lang="ts">.
- Declare props with defineProps, and compute class names with computed.
- Import the stylesheet in the script block.
- ${STORIES('@storybook/vue3')}`;

const SVELTE = `Framework rules (Svelte 5 — runes mode):
- The script is <script lang="ts">.
- Read props by destructuring $props(), with defaults and a rest object.
- Export an interface {ComponentName}Props. Where it makes sense it extends HTMLAttributes<HTMLElement>; slotted content is children?: Snippet.
- Use $derived for computed values such as class names, $state for local mutable state, and $effect only for real side effects.
- Never write export let, $: statements or $$props.
- Render slotted content with {@render children?.()}, not with a slot element. Named slots are Snippet props.
- Events are plain callback props (onclick, oninput, onselect), not event directives and not an event dispatcher.
- Spread the rest attributes onto the root element.
- Import the stylesheet in the script block.
- ${STORIES('@storybook/svelte-vite')}`;

const LIT = `Framework rules (Lit):
- Write a LitElement, registered with @customElement. Its tag is "ds-" plus the component's name in kebab-case; where the platform conventions declare another componentPattern.customElementPrefix, that one takes the place of "ds".
- Import the stylesheet raw, as in ./{ComponentName}.css?raw, and apply it with unsafeCSS.
- Design tokens declared on :root do not reach a shadow root. So import the token stylesheet raw too (../../tokens/variables.css?raw), and list it before the component's own styles in static styles.
- Declare props with @property decorators.
- Stories render lit templates. ${STORIES('@storybook/web-components')}`;

const VANILLA = `Framework rules (HTML + CSS, no framework):
- The stylesheet and the markup are the component: a consumer copies the HTML and loads the CSS. Nothing may need script to look right.
- Every class carries the prefix that the platform conventions declare as componentPattern.classPrefix: ds-button, ds-button--primary, ds-button__icon.
- Express state with native attributes and ARIA (disabled, aria-expanded, aria-current, aria-invalid) and style it by those selectors, never by invented state classes.
- The canonical markup goes in the "template" field ({ComponentName}.html): one annotated example per variant, size and state, in semantic elements. It is the contract that consumers and coding agents read.
- The "tsx" field holds {ComponentName}.ts: the import of the stylesheet, an exported interface {ComponentName}Props, and an exported create{ComponentName}(props) that builds the element with DOM calls, never inserts user values as HTML, and yields exactly the template's markup.
- Add behaviour only where script is really needed (a disclosure toggle, roving focus), as an exported enhancer init{ComponentName} that takes the root element of existing markup.
- Stories render through the create function. ${STORIES('@storybook/html-vite')}
- No imports from React, Vue, Svelte or Lit.`;

const RULES: Record<BuiltinPlatformId, string> = { react: REACT, vue: VUE, svelte: SVELTE, lit: LIT, vanilla: VANILLA };

export function frameworkRules({ agentRules, framework = '' }: AgentPlatformProfile): string {
  if (agentRules) return agentRules;
  return RULES[isBuiltinPlatform(framework) ? framework : DEFAULT_PLATFORM_ID];
}
