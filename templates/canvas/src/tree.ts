/*
 * Walks the rendered DOM depth first and turns it into nested rows for the studio. Each visited
 * element gets its row, or none, from its tag, classes, text and components; without one, its
 * children move up to the nearest row above. The tool at the end runs this walk on renders and
 * changes, and remembers the last outline as text to tell whether a change altered it.
 */
import { speakingClasses } from './class-names.ts';
import { besideStory, ownClasses, ROOT_ID, selectorFor, textOf } from './dom.ts';
import type { CanvasTreeNode } from './protocol.ts';
import type { StartTool } from './tool.ts';

const MOST_NODES = 1500;
const MOST_LEVELS = 40;
/** These get a row without any class. */
const TELLING_TAGS = new Set(
  'button a input select textarea label img svg h1 h2 h3 h4 h5 h6 p ul ol li table nav header footer section article aside form dialog hr'.split(
    ' ',
  ),
);
const NO_CONTENT = '.corvalen-board__caption, .corvalen-board__colhead, .corvalen-board__note';

export const treeRoot = (): HTMLElement | null => document.getElementById(ROOT_ID);

/**
 * An outline of what is rendered below an element, and of what lies beside it. Wrappers that say nothing are left out,
 * their content is not.
 */
export function buildTree(
  top: Element,
  componentsAt: (element: Element) => string[],
  beside: Element[] = [],
): CanvasTreeNode[] {
  let count = 0;
  const visitChildren = (element: Element, level: number): CanvasTreeNode[] =>
    [...element.children].flatMap((child) => visit(child, level));

  const visit = (element: Element, level: number): CanvasTreeNode[] => {
    // Levels count wrappers too, but the node limit counts only rows. Parents are counted after
    // their children, so those already begun when the limit is reached still add their rows.
    if (count >= MOST_NODES || level > MOST_LEVELS || element.matches(NO_CONTENT)) return [];
    const children = element.localName === 'svg' ? [] : visitChildren(element, level + 1);
    // The children come first, because text is quoted only where no row lies below.
    const row = rowOf(element, componentsAt(element), children.length > 0);
    if (!row) return children;
    count += 1;
    return [{ selector: selectorFor(element), ...row, children }];
  };
  return [...visitChildren(top, 0), ...beside.flatMap((element) => visit(element, 0))];
}

type Row = Pick<CanvasTreeNode, 'kind' | 'label' | 'detail'>;

function rowOf(element: Element, components: string[], hasChildren: boolean): Row | null {
  const cell = element.getAttribute('data-corvalen-label');
  // An empty label still makes a cell; only a missing attribute doesn't.
  if (cell !== null) return { kind: 'cell', label: cell, detail: '' };
  const tag = element.localName;
  const [firstClass] = speakingClasses(ownClasses(element));
  const text = hasChildren ? '' : textOf(element);
  const quoted = text && `“${text}”`;
  if (components.length > 0) {
    // A button with the speaking class "primary" and the text "Save" gives: button.primary “Save”.
    const detail = [firstClass ? `${tag}.${firstClass}` : tag, quoted].filter(Boolean).join(' ');
    return { kind: 'component', label: components.join(' › '), detail };
  }
  if (!firstClass && !TELLING_TAGS.has(tag)) return null;
  return { kind: 'element', label: firstClass ? `.${firstClass}` : `<${tag}>`, detail: quoted || tag };
}

/** The studio gets the outline after each render, and whenever the story changes it by itself. */
export const layers: StartTool = (canvas) => {
  let last = '';
  const send = (isNews: (text: string) => boolean) => {
    const root = treeRoot();
    if (!root) return;
    const nodes = buildTree(root, canvas.componentsAt, besideStory());
    const text = JSON.stringify(nodes);
    if (isNews(text)) canvas.post({ type: 'tree', nodes });
    // Kept after renders as well, so the next change is compared with what was sent last.
    last = text;
  };
  return { rendered: () => send(() => true), changed: () => send((text) => text !== last) };
};
