import { COLOR_SCHEME_MODES, type TokenLayout } from '../../../common/tokens/token-layout.ts';
import { modeMediaGuard, modeMediaQuery, modeSelector } from '../../layout/token-paths.ts';

export interface ModeStylesheet {
  mode: string;
  css: string;
}

/** The default mode's stylesheet with a block for every other mode, so that one import gives them all. */
export function composeModeStylesheet(layout: TokenLayout, base: string, modes: ModeStylesheet[]): string {
  const contexts = layout.modes?.contexts ?? [];
  const guard = modeMediaGuard(layout);
  const blocks = modes.flatMap(({ mode, css }) => {
    const declarations = cssDeclarationsOf(css);
    if (declarations === '') return [];
    const query = modeMediaQuery(layout, mode);
    return [
      `/* Mode: ${mode.replaceAll('*/', '* /')} */`,
      `${modeSelector(layout, mode)} {`,
      declarations,
      '}',
      '',
      ...(query && guard
        ? [`@media ${query} {`, `  ${guard} {`, declarations.replace(/^(?=.)/gm, '  '), '  }', '}', '']
        : []),
    ];
  });
  if (blocks.length === 0) return base;
  const followsSystem = COLOR_SCHEME_MODES.every((mode) => contexts.includes(mode));
  return [
    base.trimEnd(),
    '',
    ...(followsSystem ? [':root {', '  color-scheme: light dark;', '}', ''] : []),
    ...blocks,
  ].join('\n');
}

/** What stands inside a stylesheet's single rule, its indentation kept. */
export function cssDeclarationsOf(stylesheet: string): string {
  const text = stylesheet.replace(/^\s*\/\*[\s\S]*?\*\/\s*/, '');
  const body = /^[^{]*\{([\s\S]*)\}\s*$/.exec(text)?.[1] ?? text;
  return body.replace(/^[\r\n]+/, '').trimEnd();
}
