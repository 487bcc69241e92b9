/*
 * Turns the canvas context into chips for the studio and into text and a picture for the request.
 * `withCanvasContext` starts from the kinds that have a chip, drops those the designer left out,
 * tries to take the picture and writes the prompt last, so that the text speaks of a screenshot
 * only when one is attached. Both the chips and the prompt strip the scopes from the class names
 * of the selected element.
 */
import { ADDITION } from '../../common/agent/own-words.ts';
import { speakingClasses } from '../../common/canvas/class-names.ts';
import {
  type CanvasInspectedDeclaration,
  type CanvasInspectResult,
  formatArgValue,
} from '../../common/canvas/protocol.ts';
import type { AttachedImage } from '../inspiration/attached-images.ts';
import type { CanvasContext, CanvasContextKind } from './context.ts';
import { withoutScopes } from './module-classes.ts';

/** A part of the context, to be left out or put back. */
export interface CanvasContextChip {
  kind: CanvasContextKind;
  label: string;
  title: string;
}

/**
 * Also decides what can be sent: `withCanvasContext` takes its kinds from these chips, so a part
 * without a chip doesn't reach the request. The order here is the order on the bar.
 */
export function canvasContextChips(context: CanvasContext | null): CanvasContextChip[] {
  if (!context) return [];
  const { selection, story, args, globals, capture } = context;
  const chips: CanvasContextChip[] = [];
  if (selection) {
    // Trimmed first, because a leading space would make the split begin with an empty name.
    const [className] = speakingClasses(selection.className.trim().split(/\s+/));
    // The first speaking class is preferred, then the element's name, then its tag. With
    // `_button_1omkl_3 button--primary` the chip reads `.button` once its scope is gone; a div
    // with neither class nor name reads `<div>`.
    const label = className ? `.${className}` : (selection.name ?? `<${selection.tag}>`);
    const title = `The element you inspected: ${selection.path}`;
    chips.push({ kind: 'selection', label: withoutScopes(label), title: withoutScopes(title) });
  }
  chips.push({ kind: 'story', label: `Story: ${story.name}`, title: story.importPath });
  if (Object.keys(args).length > 0) {
    chips.push({ kind: 'args', label: formatArgs(args), title: 'Args you changed in Controls' });
  }
  if (globals.length > 0) {
    const label = globals.map(({ title, value }) => `${title}: ${value}`).join(', ');
    chips.push({ kind: 'globals', label, title: 'Canvas toolbar settings' });
  }
  if (capture) {
    chips.push({ kind: 'screenshot', label: 'Preview image', title: 'A picture of the canvas as you see it' });
  }
  return chips;
}

/**
 * Reads like attributes in JSX, where a bare name means true: `{ disabled: true, wide: false,
 * size: 'large' }` becomes `disabled, wide=false, size=large`.
 */
export const formatArgs = (args: Record<string, unknown>): string =>
  Object.entries(args)
    .map(([name, value]) => {
      if (value === true) return name;
      return value === false ? `${name}=false` : `${name}=${formatArgValue(value)}`;
    })
    .join(', ');

/** What the model reads of an element: the rest is seldom about what was asked. */
const DECLARATIONS_SHOWN = 16;

/** What is said about the canvas below the request. Empty when there is nothing to say. */
export function canvasContextPrompt(context: CanvasContext | null, included: ReadonlySet<CanvasContextKind>): string {
  if (!context) return '';
  const { story, args, globals, selection, capture } = context;
  const lines: string[] = [];
  if (included.has('story')) {
    lines.push(`- Story: "${story.name}" (export ${story.exportName} in ${story.importPath})`);
  }
  if (included.has('args') && Object.keys(args).length > 0) {
    lines.push(`- Args changed from the story's defaults: ${formatArgs(args)}`);
  }
  if (included.has('globals') && globals.length > 0) {
    lines.push(`- Canvas settings: ${globals.map(({ title, value }) => `${title} = ${value}`).join(', ')}`);
  }
  if (included.has('selection') && selection) lines.push(...linesOf(selection).map(withoutScopes));
  if (included.has('screenshot') && capture) lines.push('- A screenshot of the canvas is attached.');
  // Returns before the separator is added, so a request with nothing to tell keeps its text
  // unchanged.
  if (lines.length === 0) return '';
  const heading = 'Context from the preview canvas (what the designer was looking at while asking):';
  return ADDITION + [heading, ...lines].join('\n');
}

/**
 * An element without declarations gets its own line alone, so that no heading stands above an
 * empty list.
 */
function linesOf({ path, selector, declarations }: CanvasInspectResult): string[] {
  const element = `- Selected element: \`${path}\` (selector \`${selector}\`)`;
  if (declarations.length === 0) return [element];
  const heading = '  Styled by these tokens (each chain runs from the rule down to its value):';
  return [element, heading, ...declarations.slice(0, DECLARATIONS_SHOWN).map(lineOf)];
}

function lineOf({
  property,
  sides,
  state,
  selector,
  chain,
  varName,
  rawValue,
  resolved,
}: CanvasInspectedDeclaration): string {
  // The chain is preferred because it names the variables on the way; without one the single
  // variable is named, and without that the raw value is called hard-coded. A chain of `--a` and
  // `--b` that resolves to teal reads `--a → --b = teal`.
  const source = chain.map(({ name }) => name).join(' → ') || varName || `hard-coded ${rawValue}`;
  const value = resolved ? ` = ${resolved}` : '';
  return `  - ${property}${sides ? ` (${sides.join(', ')})` : ''}${state ? ` ${state}` : ''} in \`${selector}\`: ${source}${value}`;
}

/** The request with what the designer wants to go along. */
export async function withCanvasContext(
  { text, images }: { text: string; images: AttachedImage[] },
  context: CanvasContext,
  leftOut: ReadonlySet<CanvasContextKind>,
): Promise<{ text: string; images: AttachedImage[] }> {
  const kinds = canvasContextChips(context).map(({ kind }) => kind);
  const included = new Set(kinds.filter((kind) => !leftOut.has(kind)));
  // A picture that can't be taken must not stop the request, so a rejected promise counts as no
  // picture.
  const picture = included.has('screenshot') ? await context.capture?.().catch(() => null) : null;
  // Has to come before the prompt is built: `canvasContextPrompt` only sees that there is a
  // `capture`, not that it came back with nothing.
  if (!picture) included.delete('screenshot');
  return {
    text: `${text}${canvasContextPrompt(context, included)}`,
    images: picture ? [...images, picture] : images,
  };
}
