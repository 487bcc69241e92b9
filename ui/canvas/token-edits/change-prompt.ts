/*
 * Builds a one-sentence request from an inspected declaration: the file, the rule, the variable to
 * use and what it replaces, followed by a limit on the change.
 */
import type { LiteralPart } from '../../../common/canvas/css-value-parts.ts';
import { type CanvasInspectedDeclaration, INLINE_STYLE } from '../../../common/canvas/protocol.ts';
import { project } from '../../workspace/project.ts';
import { withoutScopes } from '../module-classes.ts';

/** Asks the agent for the change that the canvas can't make itself. */
export function declarationChangePrompt(
  { source, property, selector, state, varName, rawValue }: CanvasInspectedDeclaration,
  toVar: string,
  part?: Pick<LiteralPart, 'kind' | 'text'>,
): string {
  const isInline = selector === INLINE_STYLE;
  // Stands in only when the declaration has no `source`.
  const file = isInline ? "the component's code" : "the component's stylesheet";
  const rule = isInline ? "in the element's own `style`" : `under \`${withoutScopes(selector)}\``;
  const place = `the \`${property}\` declaration ${rule}${state ? ` (its ${state} state)` : ''}`;
  return `In ${source ? inProject(source) : file}, change ${place} to use \`var(${toVar})\` instead of ${replaced()}.
Change nothing else.`;

  function replaced(): string {
    if (varName !== null) return `\`var(${varName})\``;
    // A part is named by itself only if it is less than the whole value, such as `16px` in `8px
    // 16px`.
    if (!part || part.kind === 'whole') return `the hard-coded value \`${rawValue}\``;
    return `the hard-coded ${part.text} in \`${rawValue}\` (keep the rest of the value)`;
  }
}

/** The request goes into the project's history, which others read too. */
function inProject(path: string): string {
  // The closing slash keeps similar folders apart: with the root `/home/ana`, `/home/ana/ds/b.css`
  // becomes `ds/b.css`, but `/home/anabel/b.css` stays whole.
  const folder = `${project.get().root}/`;
  return path.startsWith(folder) ? path.slice(folder.length) : path;
}
