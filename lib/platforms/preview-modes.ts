/** What the Storybook preview of the studio's own libraries says, and how it follows the project's token modes. */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import {
  colorSchemes,
  DEFAULT_MODE_SELECTOR,
  type TokenModeAxis,
  titleCase,
} from '../../common/tokens/token-layout.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { readConventions } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';

type Modes = Pick<TokenModeAxis, 'contexts' | 'defaultContext'> & { css: Pick<TokenModeAxis['css'], 'selector'> };

/**
 * All behind its imports. Without modes there is nothing to choose, but tokens can be looked at in one by the address. A library
 * may do without documentation pages.
 */
export function previewBody(modes: Modes | null, hasDocs = true): string {
  const body = `const preview: Preview = {
  parameters: {
    controls: { matchers: { color: /(background|color)$/i, date: /Date$/i } },
    // Accessibility violations fail a story's test.
    a11y: { test: 'error' },
${hasDocs ? docsTheme(modes) : ''}  },
  // The token mode: \`globals=theme:dark\` in a story's address.
  ${modes ? toolbar(modes) : "globalTypes: { theme: { description: 'Token mode' } },"}
  decorators: [
    (story, { globals }) => {
      const root = document.documentElement;
${switchOf(modes)}
      return story();
    },
  ],
};

export default preview;
`;
  return modes ? `// Follows the project's token modes until somebody changes it (${markOf(body)}).\n${body}` : body;
}

/** Storybook's own part of a documentation page is white otherwise, with the light texts of a dark mode on it. */
function docsTheme(modes: Modes | null): string {
  const dark = [...colorSchemes(modes)].flatMap(([mode, scheme]) => (scheme === 'dark' ? [`'${mode}'`] : []));
  if (dark.length === 0) return '';
  return `    docs: {
      // The frame of a documentation page is dark where the stories on it are.
      renderer: async () => {
        const { DocsRenderer } = await import('@storybook/addon-docs');
        const { themes } = await import('storybook/theming');
        const renderer = new DocsRenderer();
        const { render } = renderer;
        renderer.render = (context, parameters, element) => {
          const [{ globals }] = context.channel.last('globalsUpdated') ?? context.channel.last('setGlobals');
          const theme = [${dark.join(', ')}].includes(globals.theme) ? themes.dark : themes.light;
          return render(context, { theme, ...parameters }, element);
        };
        return renderer;
      },
    },
`;
}

function toolbar({ contexts, defaultContext }: Modes): string {
  const items = contexts.map((mode) => `          { value: '${mode}', title: '${titleCase(mode)}' },\n`).join('');
  return `globalTypes: {
    theme: {
      description: 'Token mode',
      toolbar: {
        title: 'Theme',
        icon: 'contrast',
        dynamicTitle: true,
        items: [
${items}        ],
      },
    },
  },
  initialGlobals: { theme: '${defaultContext}' },`;
}

const ATTRIBUTE = /\[([\w-]+)=(['"]?)\{mode\}\2\]/;
const CLASS = /\.([\w-]*)\{mode\}([\w-]*)/;

/** Lines that switch a mode on, as the stylesheet's selector asks for it. */
function switchOf(modes: Modes | null): string {
  const selector = modes?.css.selector ?? DEFAULT_MODE_SELECTOR;
  const named = CLASS.exec(selector);
  if (modes && named && !ATTRIBUTE.test(selector)) {
    const [, before, after] = named;
    const all = modes.contexts.map((mode) => `'${before}${mode}${after}'`).join(', ');
    return `      root.classList.remove(${all});
      if (globals.theme) root.classList.add(\`${before}\${globals.theme}${after}\`);`;
  }
  const name = ATTRIBUTE.exec(selector)?.[1] ?? 'data-theme';
  return `      if (globals.theme) root.setAttribute('${name}', globals.theme);
      else root.removeAttribute('${name}');`;
}

/** Lets the previews offer the modes that the project has now. One that somebody has changed stays as it is. */
export async function followTokenModes(projectRoot: string): Promise<void> {
  const { modes } = resolveTokenLayout(projectRoot);
  const { platforms } = await readPlatformsManifest(projectRoot);
  const following = platforms.map(async (platform) => {
    const conventions = await readConventions(projectRoot, platform);
    const folder = join(platformLibraryDir(projectRoot, platform, conventions), '.storybook');
    const file = join(folder, 'preview.ts');
    if (!existsSync(file)) return;
    // What isn't installed would fail the whole preview.
    const hasDocs = (await readTextFile(join(folder, 'main.ts')))?.includes('@storybook/addon-docs') ?? false;
    await updateFile(file, (text) => withModes(text ?? '', modes, hasDocs));
  });
  // A platform whose settings can't be read has said so elsewhere.
  await Promise.allSettled(following);
}

/** Null when there is nothing to change. */
export function withModes(text: string, modes: Modes | null, hasDocs = true): string | null {
  const plain = text.replaceAll('\r\n', '\n');
  const start = plain.search(OWN_PART);
  if (start < 0) return null;
  const body = plain.slice(start);
  const [, mark] = MARK.exec(body) ?? [];
  const isOwn = mark ? mark === markOf(body.replace(MARK, '')) : body === previewBody(null);
  const next = previewBody(modes, hasDocs);
  return isOwn && next !== body ? inLineEndsOf(text, plain.slice(0, start) + next) : null;
}

/** By it the studio knows its own words again. */
const markOf = (body: string) => createHash('sha256').update(body).digest('hex').slice(0, 8);
const MARK = /^\/\/ Follows the project's token modes until somebody changes it \((\w+)\)\.\n/;
const OWN_PART = /^(?=\/\/ Follows the project's|const preview: Preview)/m;
