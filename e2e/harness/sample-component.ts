/** A small component with a story for each platform, written as its conventions ask. */
import type { BuiltinPlatformId } from '../../common/platforms/platform-ids.ts';

/**
 * Shared by all platforms. The font and both colours come from variables that the page has to
 * define; sizes and spacing are fixed here.
 */
const CSS = `.sample { padding: 12px 20px; border: 0; border-radius: 8px; font: 600 16px var(--font-family-sans);
  background: var(--color-accent); color: var(--color-on-accent); }
`;

/**
 * Builds the source of a story file. `head` holds the imports and ends in a line feed, which
 * leaves a blank line before `meta`. The `meta` argument is spliced in as the last property of the
 * object: for Lit, `component: 'ds-sample'` follows the title and the args. Vanilla passes a
 * `render` function instead, because its Sample is a plain function that returns markup. The label
 * in `args` is what each platform's button shows.
 */
const story = (framework: string, head: string, meta: string) => `import type { Meta, StoryObj } from '${framework}';
${head}
const meta: Meta = { title: 'Components/Sample', args: { label: 'Save changes' }, ${meta} };
export default meta;
export const Default: StoryObj = {};
`;

/** By file name in the component's folder. */
export const SAMPLE_COMPONENTS: Record<BuiltinPlatformId, Record<string, string>> = {
  react: {
    'Sample.tsx': `import './Sample.css';

export interface SampleProps {
  label: string;
}

export const Sample = ({ label }: SampleProps) => <button className="sample">{label}</button>;
`,
    'Sample.stories.tsx': story('@storybook/react-vite', "import { Sample } from './Sample';\n", 'component: Sample'),
    'index.ts': "export * from './Sample';\n",
  },
  lit: {
    'Sample.ts': `import { html, LitElement, unsafeCSS } from 'lit';
import { customElement, property } from 'lit/decorators.js';
import styles from './Sample.css?inline';

@customElement('ds-sample')
export class Sample extends LitElement {
  static styles = unsafeCSS(styles);

  @property() label = '';

  render() {
    return html\`<button class="sample">\${this.label}</button>\`;
  }
}
`,
    'Sample.stories.ts': story('@storybook/web-components-vite', "import './Sample';\n", "component: 'ds-sample'"),
    'index.ts': "export * from './Sample';\n",
  },
  vue: {
    'Sample.vue': `<script setup lang="ts">
import './Sample.css';

defineProps<{ label: string }>();
</script>

<template>
  <button class="sample">{{ label }}</button>
</template>
`,
    'Sample.stories.ts': story('@storybook/vue3-vite', "import Sample from './Sample.vue';\n", 'component: Sample'),
    'index.ts': "export { default as Sample } from './Sample.vue';\n",
  },
  svelte: {
    'Sample.svelte': `<script lang="ts">
  import './Sample.css';

  let { label }: { label: string } = $props();
</script>

<button class="sample">{label}</button>
`,
    'Sample.stories.ts': story(
      '@storybook/svelte-vite',
      "import Sample from './Sample.svelte';\n",
      'component: Sample',
    ),
    'index.ts': "export { default as Sample } from './Sample.svelte';\n",
  },
  vanilla: {
    'Sample.ts': `import './Sample.css';

export function Sample({ label }: { label: string }): string {
  return \`<button class="sample">\${label}</button>\`;
}
`,
    'Sample.stories.ts': story(
      '@storybook/html-vite',
      "import { Sample } from './Sample';\n",
      'render: (args) => Sample(args as { label: string })',
    ),
    'index.ts': "export * from './Sample';\n",
  },
};
// Adds the stylesheet next to the sources, all of which import it by this name; Lit does so with
// `?inline`, to get it as text for its shadow root. It runs once, on import, and changes the
// exported object itself, so whoever loops over a platform's files meets `Sample.css` as the last
// entry. A platform added to the record gets it too.
for (const files of Object.values(SAMPLE_COMPONENTS)) files['Sample.css'] = CSS;
