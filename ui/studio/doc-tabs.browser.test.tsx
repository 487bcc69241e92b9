/*
 * Runs `DocTabs` in a real browser, since focus, scrolling and measured widths are part of what it
 * checks. `Documents` holds the open documents in state, so a close from the menu comes back as a
 * shorter list. The last test passes a fixed list instead and changes only the document in front
 * and the width.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import '../kit/kit.ts';
import { mount } from '../kit/foundation/mount.ts';
import type { OpenDoc } from '../workspace/documents.ts';
import { DocTabs } from './doc-tabs.tsx';

/**
 * Two share the name Button and differ only in kind, so a mix-up of the two would show in the
 * titles.
 */
const DOCS: OpenDoc[] = [
  { name: 'Button', kind: 'component' },
  { name: 'Card', kind: 'component' },
  { name: 'Button', kind: 'recipe' },
  { name: 'Tag', kind: 'component' },
];

/** The tabs over documents that open and close at once. */
function Documents({ disabled = false }) {
  const [docs, setDocs] = useState(DOCS);
  // Closing doesn't change it: once Card is closed, it matches no tab.
  const [active, setActive] = useState<OpenDoc | null>(DOCS[1] ?? null);
  return (
    <DocTabs
      docs={docs}
      active={active}
      onOpen={setActive}
      onClose={(closed) => setDocs(docs.filter((doc) => !closed.includes(doc)))}
      onReveal={() => {}}
      view="preview"
      onViewChange={() => {}}
      disabled={disabled}
    />
  );
}

const tabs = () => [...document.querySelectorAll<HTMLButtonElement>('[role="tab"]')];
/**
 * Cuts the hint off the title, which leaves the name, with (recipe) behind it for a recipe.
 */
const titles = () => tabs().map((tab) => tab.title.replace(' · right-click for more', ''));
const item = (name: string) => page.getByRole('menuitem', { name, exact: true });
const openMenu = (index: number) => userEvent.click(tabs()[index] as Element, { button: 'right' });

test.each([
  ['Close', ['Button', 'Button (recipe)', 'Tag']],
  ['Close others', ['Card']],
  ['Close tabs to the right', ['Button', 'Card']],
  ['Close all', []],
])('"%s" on the second tab', async (name, left) => {
  mount(<Documents />);
  await openMenu(1);
  await userEvent.click(item(name));
  expect(titles()).toEqual(left);
});

test('during a run the active document can be neither closed nor left', async () => {
  mount(<Documents disabled />);
  expect(tabs().map((tab) => tab.disabled)).toEqual([true, false, true, true]);
  await expect.element(page.getByRole('button', { name: 'Close Card' })).toBeDisabled();
  await openMenu(1);
  await expect.element(item('Close')).toBeDisabled();
  // The active Card is held back from the closing, so the other three go.
  await userEvent.click(item('Close all'));
  expect(titles()).toEqual(['Card']);
});

test('the keyboard reaches every tab and its menu, and stays in the list as tabs close', async () => {
  mount(<Documents />);
  tabs()[1]?.focus();
  // From Card the arrow moves to the third tab, whose menu Shift+F10 then opens.
  await userEvent.keyboard('{ArrowRight}{Shift>}{F10}{/Shift}');
  await expect.element(item('Close')).toHaveFocus();
  expect(await accessibilityFaults(document, { runOnly: ['wcag2a'] })).toEqual([]);
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(item('Show in Library')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(tabs()[2]);

  await userEvent.keyboard('{ContextMenu}{Enter}');
  expect(titles()).toEqual(['Button', 'Card', 'Tag']);
  // The third tab is gone; Tag has moved up into its place and has the focus.
  expect(document.activeElement).toBe(tabs()[2]);
});

test('names stay whole however many documents are open, and the one in front is in sight', async () => {
  const docs = Array.from({ length: 10 }, (_, index): OpenDoc => ({ name: `Typography ${index}`, kind: 'component' }));
  const rest = { docs, onOpen() {}, onClose() {}, onReveal() {}, onViewChange() {}, view: 'preview' } as const;
  const tabsOver = (active: OpenDoc | undefined, width: number) => (
    <div style={{ width }}>
      <DocTabs {...rest} active={active ?? null} />
    </div>
  );
  const { render } = mount(tabsOver(docs[0], 800));
  const names = [...document.querySelectorAll('.doc-tabs__name')];
  expect(names.filter((name) => name.scrollWidth > name.clientWidth)).toEqual([]);
  const endOf = (index: number) => tabs().at(index)?.getBoundingClientRect().right;
  // Ten whole names don't fit in 800 pixels, so the last tab ends beyond the edge at first.
  expect(endOf(-1)).toBeGreaterThan(800);
  render(tabsOver(docs.at(-1), 800));
  await expect.poll(() => endOf(-1)).toBeLessThan(800);
  // The same document stays in front, so only the change of width can bring its tab back into
  // sight.
  render(tabsOver(docs.at(-1), 500));
  await expect.poll(() => endOf(-1)).toBeLessThan(500);
});
