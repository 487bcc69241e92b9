/*
 * Writes the Markdown section that tells an application how to switch between the tokens' modes.
 * Each mode's selector is put as the html tag that matches it, and a closing sentence on the
 * reader's system appears only where the layout provides for that.
 */
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { modeMediaGuard, modeMediaQuery, modeSelector } from '../../layout/token-paths.ts';

/** How a page shows the tokens' other values, such as those of dark mode. Nothing for tokens with one value each. */
export function modeText(layout: TokenLayout): string[] {
  if (!layout.modes) return [];
  const { contexts, defaultContext } = layout.modes;
  // Needs the guard and a media query for some mode besides the default.
  const followsSystem =
    modeMediaGuard(layout) !== null &&
    contexts.some((mode) => mode !== defaultContext && modeMediaQuery(layout, mode) !== null);
  return [
    '## Modes',
    'The tokens have these modes. In each, the same custom properties have values of their own, so components and whatever else is styled with tokens follow without a change. The root element says which one a page is in:',
    contexts
      .map(
        (mode) => `- ${mode}${mode === defaultContext ? ' (the default)' : ''}: ${rootOf(modeSelector(layout, mode))}`,
      )
      .join('\n'),
    ...(followsSystem ? ['A page whose root element says nothing is light or dark as the reader’s system is.'] : []),
  ];
}

function rootOf(selector: string): string {
  // The selector ".dark" becomes an html tag with that class. One that fits neither pattern, such
  // as ":root", is quoted as it stands.
  const [, attribute, value] = /^\[\s*([\w-]+)\s*=\s*["']?([^"'\]]*)["']?\s*\]$/.exec(selector) ?? [];
  if (attribute) return `\`<html ${attribute}="${value}">\``;
  const [, name] = /^\.([\w-]+)$/.exec(selector) ?? [];
  return name ? `\`<html class="${name}">\`` : `one that matches \`${selector}\``;
}
