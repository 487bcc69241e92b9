/** What a package's README shows first, copied out of it into an application that `showInApplication` has made. */
import { execFile } from 'node:child_process';
import { readdir, rm } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import type { Browser } from 'playwright-core';
import { type PreviewServer, preview } from 'vite';
import type { BuiltinPlatformId } from '../../common/platforms/platform-ids.ts';
import { applicationEnvironment } from './consumer-application.ts';
import type { Project } from './project.ts';

/**
 * Rejects when the command exits with a code other than 0, so awaiting it is enough to stop at a
 * failed build or check.
 */
const run = promisify(execFile);

/** A component that can't do without a text, a number, a switch and a choice. */
export const NEEDY_SPEC = `name: Chip
api:
  props:
    - { name: helperText, type: string, required: true }
    - { name: count, type: number, required: true }
    - { name: isOpen, type: boolean, required: true }
    - { name: tone, type: string, enum: [calm, loud], required: true }
`;
/**
 * What the component renders for "Helper text", 1, true and "calm". The lookup in the browser
 * finds it only if the README's example passes such values.
 */
const SHOWN = 'Helper text 1 calm';
/**
 * Spliced into the React, Vue and Svelte sources as their props type; Lit and vanilla declare
 * their own.
 */
const PROPS = "{ helperText: string; count: number; isOpen: boolean; tone: 'calm' | 'loud' }";
/**
 * Without a value for the variable, the computed background would be the transparent `rgba(0, 0,
 * 0, 0)`.
 */
const CSS = '.chip { background: var(--color-accent); }\n';

/**
 * Wrong props show in the result: `toFixed` throws on a count given as a string, a false `isOpen`
 * renders nothing, and Lit's defaults (0, false, "loud") differ from the expected text.
 */
export const NEEDY_COMPONENT: Record<BuiltinPlatformId, Record<string, string>> = {
  react: {
    'Chip.tsx': `import './Chip.css';
export const Chip = ({ helperText, count, isOpen, tone }: ${PROPS}) =>
  isOpen && <b className="chip">{\`\${helperText} \${count.toFixed()} \${tone}\`}</b>;
`,
  },
  vue: {
    'Chip.vue': `<script setup lang="ts">
import './Chip.css';
defineProps<${PROPS}>();
</script>
<template><b v-if="isOpen" class="chip">{{ helperText }} {{ count.toFixed() }} {{ tone }}</b></template>
`,
  },
  svelte: {
    'Chip.svelte': `<script lang="ts">
  import './Chip.css';
  let { helperText, count, isOpen, tone }: ${PROPS} = $props();
</script>
{#if isOpen}<b class="chip">{helperText} {count.toFixed()} {tone}</b>{/if}
`,
  },
  lit: {
    'Chip.ts': `import { html, LitElement, nothing, unsafeCSS } from 'lit';
import { customElement, property } from 'lit/decorators.js';
import styles from './Chip.css?inline';
@customElement('ds-chip')
export class Chip extends LitElement {
  static styles = unsafeCSS(styles);
  @property() helperText = '';
  @property({ type: Number }) count = 0;
  @property({ type: Boolean }) isOpen = false;
  @property() tone = 'loud';
  render() {
    const text = [this.helperText, this.count.toFixed(), this.tone].join(' ');
    return this.isOpen ? html\`<b class="chip">\${text}</b>\` : nothing;
  }
}
`,
  },
  vanilla: {
    'Chip.ts': `import './Chip.css';
export const createChip = ({ helperText }: { helperText: string }) =>
  Object.assign(document.createElement('b'), { className: 'chip', textContent: helperText });
`,
    'Chip.html': `<!-- Calm -->\n<b class="chip">${SHOWN}</b>\n<!-- Loud -->\n<b class="chip chip--loud">Loud</b>\n`,
  },
};
// Runs on import, so each platform has the stylesheet that its source imports.
for (const files of Object.values(NEEDY_COMPONENT)) files['Chip.css'] = CSS;

/** The file that the example becomes, and what the application does with it. */
const PAGES: Partial<Record<BuiltinPlatformId, { file: string; main: string }>> = {
  react: { file: 'App.tsx', main: "import { createRoot } from 'react-dom/client';\ncreateRoot(app).render(<App />);" },
  vue: { file: 'App.vue', main: "import { createApp } from 'vue';\ncreateApp(App).mount(app);" },
  svelte: { file: 'App.svelte', main: "import { mount } from 'svelte';\nmount(App, { target: app });" },
};

/** Fails where the application's own checks or the browser find a fault. Answers the component's background. */
export async function showReadmeExample(
  app: Project,
  id: BuiltinPlatformId,
  packageName: string,
  browser: Browser,
): Promise<string> {
  const readme = await app.text(`node_modules/${packageName}/README.md`);
  // Takes what follows the heading, later sections included. Without the heading it is empty, and
  // no blocks are found.
  const [, use = ''] = readme.split('\n## Use\n');
  // A block opens with a fence that names its language and ends at the next line that starts with
  // a fence. Its text keeps the last line feed, so joined blocks stay on separate lines.
  const blocks = [...use.matchAll(/^```(\w+)\n(.*?)^```/gms)].map(([, language, text = '']) => ({ language, text }));
  // Keeps the README's order, not that of the languages asked for.
  const textsIn = (...languages: string[]) =>
    blocks.flatMap(({ language = '', text }) => (languages.includes(language) ? [text] : []));

  // A fixed colour scheme keeps the answered colour from depending on a dark variant.
  const page = await browser.newPage({ colorScheme: 'light' });
  // Declared out here for `finally`; stays undefined for vanilla or when the build fails.
  let server: PreviewServer | undefined;
  try {
    // Vanilla needs no build or server: the first HTML block becomes the head, the second the
    // body, opened from disk.
    if (id === 'vanilla') {
      const [head, body] = textsIn('html');
      await app.lay({ 'plain.html': `<!doctype html><head>${head}</head><body>${body}</body>` });
      await page.goto(pathToFileURL(app.at('plain.html')).href);
    } else {
      // All script blocks are joined, but only the first markup block is the example.
      await buildWith(app, id, textsIn('js', 'ts').join(''), textsIn('tsx', 'vue', 'svelte', 'html')[0] ?? '');
      // Port 0 lets the system choose a free one, so the address is read from the server
      // afterwards.
      server = await preview({ root: app.root, configFile: false, preview: { port: 0 } });
      await page.goto(server.resolvedUrls?.local[0] ?? '');
    }
    // Waits for the text to appear, and fails if it never does or if several elements match.
    return await page.getByText(SHOWN).evaluate((element) => getComputedStyle(element).backgroundColor);
  } finally {
    await page.close();
    await server?.close();
  }
}

async function buildWith(app: Project, id: BuiltinPlatformId, imports: string, example: string): Promise<void> {
  // Sources left in `src` would otherwise be built or checked along with the example.
  for (const name of await readdir(app.at('src'))) await rm(app.at(`src/${name}`), { recursive: true });
  // Undefined for Lit, whose example is plain markup: it goes straight into `index.html`, and the
  // imports alone bring it to life.
  const mounted = PAGES[id];
  // React's mounting code contains JSX, which TypeScript accepts only in a `.tsx` file.
  const main = id === 'react' ? 'src/main.tsx' : 'src/main.ts';
  // TypeScript by default refuses an import that ends in `.tsx`, so `App.tsx` becomes `./App`,
  // while `App.vue` and `App.svelte` keep their endings.
  const mounting = `import App from './${mounted?.file.replace('.tsx', '')}';
const app = document.querySelector('#app')!;
${mounted?.main}
`;
  // The reference to Vite's client types lets the type check accept imports of stylesheets.
  // Spreading an undefined `mounted` adds no file.
  await app.lay({
    'index.html': `<div id="app">${mounted ? '' : example}</div><script type="module" src="/${main}"></script>`,
    [main]: imports + (mounted ? mounting : ''),
    'src/vite-env.d.ts': '/// <reference types="vite/client" />\n',
    ...(mounted && { [`src/${mounted.file}`]: example }),
  });
  const options = { cwd: app.root, env: applicationEnvironment() };
  await run('npm', ['run', 'build'], options);
  // An application without a `check` script passes here.
  await run('npm', ['run', 'check', '--if-present'], options);
}
