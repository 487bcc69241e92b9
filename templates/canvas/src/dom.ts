import { speakingClasses } from './class-names.ts';

export const ROOT_ID = 'corvalen-canvas-root';

export function storyRoot(): HTMLElement {
  const root = document.getElementById(ROOT_ID);
  if (!root) throw new Error(`The canvas page has no #${ROOT_ID}.`);
  return root;
}

/**
 * A selector that finds the element again, also after its story was rendered anew. It begins with that of each element
 * around it, since it goes by places only.
 */
export function selectorFor(element: Element): string {
  if (element.id === ROOT_ID) return `#${ROOT_ID}`;
  const parent = element.parentElement;
  if (!parent || element === document.body) return element.localName;
  return `${selectorFor(parent)} > :nth-child(${[...parent.children].indexOf(element) + 1})`;
}

/** The element that a selector from outside finds. One that the browser doesn't take finds nothing. */
export function find(selector: string | null): Element | null {
  try {
    return selector === null ? null : document.querySelector(selector);
  } catch {
    return null;
  }
}

/**
 * What the story has put beside its place: dialogs, menus, toasts. Icons and empty holders can stand there for good.
 */
export function besideStory(): Element[] {
  return [...document.body.children].filter((element) => {
    const isFilled = element.childElementCount > 0 || !!element.textContent?.trim();
    return element.id !== ROOT_ID && isFilled && isContent(element) && !element.matches('script, style, svg, template');
  });
}

/** The element's text on one line, cut short. */
export function textOf(element: Element): string {
  return (element.textContent ?? '').trim().replace(/\s+/g, ' ').slice(0, 40);
}

/** The classes that the library gave the element; the canvas marks elements with classes of its own. */
export function ownClasses(element: Element): string[] {
  return [...element.classList].filter((name) => !name.startsWith('corvalen-'));
}

const ROLES: Record<string, string> = {
  a: 'Link',
  article: 'Article',
  aside: 'Aside',
  button: 'Button',
  dialog: 'Dialog',
  footer: 'Footer',
  form: 'Form',
  header: 'Header',
  img: 'Image',
  input: 'Field',
  label: 'Label',
  li: 'List item',
  main: 'Main',
  nav: 'Navigation',
  ol: 'List',
  p: 'Paragraph',
  section: 'Section',
  select: 'Select',
  svg: 'Icon',
  table: 'Table',
  textarea: 'Field',
  ul: 'List',
};

/** For an element whose classes say nothing: the component that it is, its role, or its text. */
export function spokenName(element: Element, components: readonly string[]): string | undefined {
  if (speakingClasses(ownClasses(element)).length > 0) return undefined;
  const role = element.getAttribute('role')?.replace(/^./, (first) => first.toUpperCase());
  const ofTag = ROLES[element.localName] ?? (/^h[1-6]$/.test(element.localName) ? 'Heading' : undefined);
  const text = element.childElementCount === 0 ? textOf(element).slice(0, 24) : '';
  return components.at(-1) ?? role ?? ofTag ?? (text ? `“${text}”` : undefined);
}

/** Whether the key is for a field. That may lie inside a web component, which hides it from the event's target. */
export function isTyped(event: KeyboardEvent, fields = 'input, textarea, select'): boolean {
  const [target] = event.composedPath();
  return target instanceof HTMLElement && (target.isContentEditable || target.matches(fields));
}

/** Whether it belongs to a story and is none of what the canvas draws around it. */
export function isContent(element: Element): boolean {
  if (!document.body.contains(element) || element === document.body) return false;
  const isOwn = [...element.classList].some((name) => /^corvalen-(?!highlight$)/.test(name));
  return !isOwn && !element.closest('.corvalen-board__caption');
}
