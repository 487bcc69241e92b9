import { find, isContent, ownClasses, ROOT_ID, selectorFor, spokenName } from '../dom.ts';
import {
  type CanvasAncestor,
  type CanvasBoxMetrics,
  type CanvasInspectResult,
  type CanvasSides,
  INLINE_STYLE,
} from '../protocol.ts';
import type { Canvas, StartTool } from '../tool.ts';
import { reveal, scale } from '../viewport.ts';
import { declarationsFor, forgetElements, invalidateDeclarations } from './declarations.ts';

const MOST_SEGMENTS = 5;

type ComponentsAt = Canvas['componentsAt'];

/** The element, or the nearest one around it that is styled: a click often lands on a plain wrapper. */
export const styledAt = (clicked: Element): Element => [clicked, ...around(clicked)].find(isStyled) ?? clicked;

function inspect(clicked: Element, componentsAt: ComponentsAt): CanvasInspectResult {
  // Styles may have changed in this very frame.
  invalidateDeclarations();
  const element = styledAt(clicked);
  return { ...describe(element, componentsAt), climbed: element !== clicked };
}

function describe(element: Element, componentsAt: ComponentsAt): Omit<CanvasInspectResult, 'climbed'> {
  return {
    tag: element.localName,
    className: ownClasses(element).join(' '),
    path: pathOf(element),
    selector: selectorFor(element),
    declarations: declarationsFor(element),
    name: spokenName(element, componentsAt(element)),
    ancestors: ancestorsOf(element, componentsAt),
    box: boxOf(element),
  };
}

/** The story's elements around this one, the nearest first. */
function around(element: Element): Element[] {
  const parent = element.parentElement;
  if (!parent || parent === document.body || parent.id === ROOT_ID) return [];
  return isContent(parent) ? [parent, ...around(parent)] : around(parent);
}

/** A rule for a tag alone styles the whole page, not this element. */
function isStyled(element: Element): boolean {
  const classes = ownClasses(element).map((name) => `.${CSS.escape(name)}`);
  const names = (selector: string) =>
    classes.some((name) => selector.split(name).some((rest, place) => place > 0 && !/^[\w-]/.test(rest)));
  return declarationsFor(element).some(
    ({ varName, selector }) => varName !== null || selector === INLINE_STYLE || names(selector),
  );
}

const segmentOf = (element: Element) => [element.localName, ...ownClasses(element)].join('.');

function pathOf(element: Element): string {
  const segments = [element, ...around(element)].slice(0, MOST_SEGMENTS).map(segmentOf);
  return segments.reverse().join(' > ');
}

function ancestorsOf(element: Element, componentsAt: ComponentsAt): CanvasAncestor[] {
  return around(element)
    .filter((one) => ownClasses(one).length > 0)
    .map((one) => ({
      segment: segmentOf(one),
      selector: selectorFor(one),
      name: spokenName(one, componentsAt(one)),
    }))
    .reverse();
}

export function boxOf(element: Element): CanvasBoxMetrics {
  const style = getComputedStyle(element);
  const { width, height } = element.getBoundingClientRect();
  const sides = (name: (side: string) => string) =>
    ['top', 'right', 'bottom', 'left'].map((side) => lengthOf(style.getPropertyValue(name(side)))) as CanvasSides;
  const gap = (value: string) => (/flex|grid/.test(style.display) && value !== 'normal' ? lengthOf(value) : null);
  return {
    width: rounded(width / scale()),
    height: rounded(height / scale()),
    margin: sides((side) => `margin-${side}`),
    border: sides((side) => `border-${side}-width`),
    padding: sides((side) => `padding-${side}`),
    rowGap: gap(style.rowGap),
    columnGap: gap(style.columnGap),
  };
}

const rounded = (value: number) => Math.round(value * 100) / 100;
const lengthOf = (value: string) => rounded(Number.parseFloat(value) || 0);

/** Tells the studio of the element that was clicked here or named there, and of what changes about it. */
export const inspector: StartTool = (canvas) => {
  let told: CanvasInspectResult | null = null;
  const show = (element: Element, isUpdate = false) => {
    told = inspect(element, canvas.componentsAt);
    canvas.inspected = told.selector;
    canvas.post({ type: 'inspect', payload: told, isUpdate });
    canvas.move();
  };
  /** An editor saves its stylesheet, the theme is another one, an arg gives it another class. */
  const tellChanges = () => {
    const element = find(canvas.inspected);
    if (!element || !told) return;
    forgetElements();
    const payload = { ...describe(element, canvas.componentsAt), climbed: told.climbed };
    if (JSON.stringify(payload) === JSON.stringify(told)) return;
    told = payload;
    canvas.post({ type: 'inspect', payload, isUpdate: true });
  };

  // The same place in another story is another element. The studio selects and sets both again after each index.
  let storyId: string | null = null;
  let hasBoard = false;
  return {
    messages: {
      select: (message) => {
        if (message.storyId !== storyId) canvas.inspected = null;
        storyId = message.storyId;
      },
      board: ({ board }) => {
        if (board || hasBoard) canvas.inspected = null;
        hasBoard = board !== null;
      },
      inspect: ({ selector }) => {
        const element = find(selector);
        if (!element) return;
        // The studio asks again after an edit.
        const isUpdate = selector === canvas.inspected;
        if (!isUpdate) reveal(element);
        show(element, isUpdate);
      },
    },
    picks: {
      inspect: (element) => {
        if (isContent(element)) show(element);
      },
    },
    changed: tellChanges,
    restyled: invalidateDeclarations,
  };
};
