import { colorSchemes, type TokenLayout } from '../../../common/tokens/token-layout.ts';
import { modeMediaGuard, modeMediaQuery, modeSelector } from '../../layout/token-paths.ts';

export interface ModeStylesheet {
  mode: string;
  css: string;
}

/**
 * The default mode's stylesheet with a block for every other mode, so that one import gives them all. Each mode says its own
 * `color-scheme`: the browser's fields, scrollbars and bare page would otherwise be those of the desktop, dark behind dark text.
 */
export function composeModeStylesheet(layout: TokenLayout, base: string, modes: ModeStylesheet[]): string {
  const guard = modeMediaGuard(layout);
  const schemes = colorSchemes(layout.modes);
  const schemeRule = (selector: string, scheme: string | undefined) =>
    scheme ? [`${selector} {`, `  color-scheme: ${scheme};`, '}', ''] : [];
  const built = modes.flatMap(({ mode, css }) => {
    const declarations = cssDeclarationsOf(css);
    return declarations === '' ? [] : [{ mode, declarations, query: guard && modeMediaQuery(layout, mode) }];
  });
  if (built.length === 0) return base;
  const blocks = built.flatMap(({ mode, declarations, query }) => {
    const scheme = schemes.get(mode);
    return [
      `/* Mode: ${mode.replaceAll('*/', '* /')} */`,
      `${modeSelector(layout, mode)} {`,
      ...(scheme ? [`  color-scheme: ${scheme};`] : []),
      declarations,
      '}',
      '',
      ...(query ? [`@media ${query} {`, `  ${guard} {`, declarations.replace(/^(?=.)/gm, '  '), '  }', '}', ''] : []),
    ];
  });
  const defaultScheme = schemes.get(layout.modes?.defaultContext ?? '');
  const followsSystem = built.some(({ mode, query }) => query && schemes.get(mode) !== defaultScheme);
  const unchanged = [...schemes.keys()].filter((context) => !built.some(({ mode }) => mode === context));
  return [
    base.trimEnd(),
    '',
    ...schemeRule(':root', followsSystem ? 'light dark' : defaultScheme),
    ...unchanged.flatMap((mode) => schemeRule(modeSelector(layout, mode), schemes.get(mode))),
    ...blocks,
  ].join('\n');
}

/** What stands inside a stylesheet's single rule, its indentation kept. */
export function cssDeclarationsOf(stylesheet: string): string {
  const text = stylesheet.replace(/^\s*\/\*[\s\S]*?\*\/\s*/, '');
  const body = /^[^{]*\{([\s\S]*)\}\s*$/.exec(text)?.[1] ?? text;
  return body.replace(/^[\r\n]+/, '').trimEnd();
}
