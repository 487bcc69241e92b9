/*
 * Writes the prompt's rules on how a component is declared, exported, styled and given stories in
 * the library's framework. Each set of rules is a function of the library, so its sentences can
 * follow the library's conventions, packages and tools. frameworkRules picks one: the profile's
 * own text first, then the set for a built-in platform, and otherwise general advice to copy the
 * existing components.
 */
import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../../common/platforms/platform-ids.ts';
import { includesReact18 } from '../../../common/platforms/react-versions.ts';
import { asksFor, exportsDefault, type Library } from './library.ts';
import type { AgentPlatformProfile } from './platform-profile.ts';
import { hasStylesheets } from './styling-rules.ts';

type Rules = (library: Library) => string;

/**
 * Yields a whole sentence with its full stop, because the rule sets use it as a bullet or append
 * it to one. Without a known story package the model is sent to the existing stories.
 */
const stories = ({ storyPackage }: Library) =>
  `Stories ${
    storyPackage ? `use the types Meta and StoryObj of ${storyPackage}` : 'are written as the existing ones are'
  }, and their meta object carries tags: ["autodocs"].`;

const REACT: Rules = (library) => `Framework rules (React):
- ${reactForm(library)}
- Export a props interface {ComponentName}Props that extends HTMLAttributes, or the attributes of the element that it renders, and spread the remaining props onto the root element.${includesReact18(library.conventions) ? REACT_18 : ''}
- ${stories(library)}`;

/**
 * Begins with a line break, as REACT appends it directly to the end of a bullet. When React 18 is
 * not among the supported versions an empty string takes its place, and no blank bullet is left.
 */
const REACT_18 = `
- Applications on React 18 and on 19 install the library. Use nothing that only 19 has: no ref among the props, no context as an element without .Provider, no clean-up from a ref callback, no use() and no useActionState().`;

/**
 * The three conventions are independent of each other. With none of them the result is "Write
 * every component as a plain function, without forwardRef. Export it by name."; with all three it
 * is "Write every component with forwardRef. Give it a displayName, and export it as the default
 * of its file."
 */
function reactForm(library: Library): string {
  const form = asksFor(library, 'forwardRef') ? 'with forwardRef' : 'as a plain function, without forwardRef';
  const naming = asksFor(library, 'displayName') ? 'Give it a displayName, and export it' : 'Export it';
  return `Write every component ${form}. ${naming} ${exportsDefault(library) ? 'as the default of its file' : 'by name'}.`;
}

/**
 * Brings its own line break, so that a library without stylesheets gets neither the bullet nor an
 * empty line.
 */
const sheetImport = (library: Library) =>
  hasStylesheets(library) ? '\n- Import the stylesheet in the script block.' : '';

const VUE: Rules = (library) => `Framework rules (Vue 3 SFC):
- Write a single-file component with a template and <script setup lang="ts">.
- Declare props with defineProps, and compute class names with computed.${sheetImport(library)}
- ${stories(library)}`;

const SVELTE: Rules = (library) => `Framework rules (Svelte 5 — runes mode):
- The script is <script lang="ts">.
- Read props by destructuring $props(), with defaults and a rest object.
- Export an interface {ComponentName}Props. Where it makes sense it extends HTMLAttributes<HTMLElement>; slotted content is children?: Snippet.
- Use $derived for computed values such as class names, $state for local mutable state, and $effect only for real side effects.
- Never write export let, $: statements or $$props.
- Render slotted content with {@render children?.()}, not with a slot element. Named slots are Snippet props.
- Events are plain callback props (onclick, oninput, onselect), not event directives and not an event dispatcher.
- Spread the rest attributes onto the root element.${sheetImport(library)}
- ${stories(library)}`;

/** Only as "inline" a stylesheet of Sass or Less is compiled before it arrives as text. */
function sheetEnding({ conventions }: Library): string {
  // Takes the last extension of the style pattern: one that ends in ".module.scss" gives ".scss"
  // and so ".scss?inline", while ".module.css" gives ".css?raw". A missing pattern, or one without
  // an extension at its end, counts as ".css".
  const [ending = '.css'] = /\.\w+$/.exec(conventionText(conventions, 'output', 'stylePattern') ?? '') ?? [];
  return ending === '.css' ? '.css?raw' : `${ending}?inline`;
}

/**
 * Page styles don't reach into a shadow root, so the stylesheet has to come in as text. Custom
 * properties do get in, by inheritance; the advice to use tokens as var(--…) is given only where
 * the library offers read_tokens.
 */
const LIT: Rules = (library) => `Framework rules (Lit):
- Write a LitElement, registered with @customElement. Its tag is "ds-" plus the component's name in kebab-case; where the platform conventions declare another componentPattern.customElementPrefix, that one takes the place of "ds".
- Import the stylesheet as text, as in ./{ComponentName}${sheetEnding(library)}, and apply it with unsafeCSS.
- Custom properties are inherited into a shadow root${
  library.offers('read_tokens')
    ? ': use the design tokens as var(--…). Never import the token stylesheet into a component, where its :root matches nothing.'
    : '. Never import a stylesheet that defines them for :root into a component, where that matches nothing.'
}
- Declare props with @property decorators.
- Stories render lit templates. ${stories(library)}`;

/**
 * Doesn't ask whether the library has stylesheets, as the Vue and Svelte rules do: here the
 * stylesheet is half of the component.
 */
const VANILLA: Rules = (library) => `Framework rules (HTML + CSS, no framework):
- The stylesheet and the markup are the component: a consumer copies the HTML and loads the CSS. Nothing may need script to look right.
- Every class carries the prefix that the platform conventions declare as componentPattern.classPrefix: ds-button, ds-button--primary, ds-button__icon.
- Express state with native attributes and ARIA (disabled, aria-expanded, aria-current, aria-invalid) and style it by those selectors, never by invented state classes.
- The canonical markup goes in the "template" field ({ComponentName}.html): one annotated example per variant, size and state, in semantic elements. It is the contract that consumers and coding agents read.
- The "tsx" field holds {ComponentName}.ts: the import of the stylesheet, an exported interface {ComponentName}Props, and an exported create{ComponentName}(props) that builds the element with DOM calls, never inserts user values as HTML, and yields exactly the template's markup.
- Add behaviour only where script is really needed (a disclosure toggle, roving focus), as an exported enhancer init{ComponentName} that takes the root element of existing markup.
- Stories render through the create function. ${stories(library)}
- No imports from React, Vue, Svelte or Lit.`;

/** For a framework that the studio has no rules for: the library is the one that knows. */
const AS_THE_LIBRARY: Rules = (library) => `Framework rules (${library.framework}):
- Write every component as the existing ones are written: how it is declared and registered, how it takes its inputs and tells of events, how its template and its styles are joined to it. Before you write, read two or three of them with read_component, whatever is asked for.
- ${
  library.packages.length > 0
    ? `The library is built with ${library.packages.slice(0, MOST_PACKAGES).join(', ')}. Use these, in the versions that its package.json names.`
    : "Use the packages that the library's package.json lists, in the versions that it names."
}
- ${stories(library)}`;

/**
 * Keeps a long dependency list from swelling the prompt. The packages after the first 60 are left
 * out without a word to the model.
 */
const MOST_PACKAGES = 60;

/**
 * The Record type demands an entry for each built-in platform, so a new id without rules fails the
 * type check. The object reads the rule constants while the module loads and has to stay below
 * them.
 */
const RULES: Record<BuiltinPlatformId, Rules> = { react: REACT, vue: VUE, svelte: SVELTE, lit: LIT, vanilla: VANILLA };

export function frameworkRules({ agentRules }: AgentPlatformProfile, library: Library): string {
  // The profile's own rules replace the built-in ones entirely, with nothing merged in, not even
  // the sentence on stories. An empty string counts as no rules.
  if (agentRules) return agentRules;
  return (isBuiltinPlatform(library.framework) ? RULES[library.framework] : AS_THE_LIBRARY)(library);
}
