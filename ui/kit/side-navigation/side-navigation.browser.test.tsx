/*
 * Browser tests of the side navigation, drawn from one fixed set of three sections. The helpers
 * read the page as a user meets it: the texts of the visible links and the text of the live
 * region. One test folds and searches in a single run, so each step builds on the state that the
 * one before left; the other follows a click from a link up to the navigation.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { SideNavigation } from '../kit.ts';

const sections = [
  {
    id: 'foundations',
    label: 'Foundations',
    items: [
      { id: 'colour', label: 'Colour', href: '#colour', active: true, badge: 0 },
      { id: 'type', label: 'Typography', href: '#type' },
    ],
  },
  { id: 'more', label: 'More', items: [{ id: 'icons', label: 'Icons', href: '#icons' }] },
  { id: 'plan', label: 'Plan', collapsible: false, items: [{ id: 'billing', label: 'Billing', href: '#billing' }] },
];

/**
 * Links of a folded section stay in the document, so only the visible ones count. The text
 * includes the badge, hence 'Colour0'.
 */
const links = () =>
  [...document.querySelectorAll('nav a')].filter((link) => link.checkVisibility()).map((link) => link.textContent);
const announcement = () => document.querySelector('.side-navigation__announcement')?.textContent;

test('sections fold by keyboard, and a search looks into the folded ones for as long as it lasts', async () => {
  const onExpandedSectionsChange = vi.fn();
  mount(<SideNavigation sections={sections} onExpandedSectionsChange={onExpandedSectionsChange} />);
  expect(links()).toEqual(['Colour0', 'Typography', 'Icons', 'Billing']);
  expect(announcement()).toBe('');

  // The first Tab reaches the search box, the second the trigger of Foundations, and Enter folds
  // it. Plan isn't in the reported ids because it can't be folded.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  expect(onExpandedSectionsChange).toHaveBeenLastCalledWith(['more']);
  expect(links()).toEqual(['Icons', 'Billing']);

  const search = page.getByRole('searchbox', { name: 'Search navigation' });
  // Spaces around the text and its case don't matter, and the match lies in the section that was
  // just folded.
  await search.fill('  TYPO ');
  expect(links()).toEqual(['Typography']);
  expect(announcement()).toBe('1 navigation item found.');
  // Colour, Typography and Icons contain an 'o', Billing doesn't.
  await search.fill('o');
  expect(announcement()).toBe('3 navigation items found.');
  await search.fill('nothing like it');
  expect(announcement()).toBe('0 navigation items found.');
  await expect.element(page.getByText('No navigation items found.')).toBeVisible();

  // An empty search brings back the folding from before it.
  await search.fill('');
  expect(links()).toEqual(['Icons', 'Billing']);
});

test('a handler on the navigation sees the clicks on its links', async () => {
  // Keeps the browser from following the link. The click may land on the label inside the anchor,
  // so the handler looks upwards for it.
  const follow = vi.fn((event: React.MouseEvent) => {
    event.preventDefault();
    return (event.target as HTMLElement).closest('a')?.hash;
  });
  mount(<SideNavigation sections={sections} onClick={follow} />);
  await page.getByRole('link', { name: 'Billing' }).click();
  expect(follow).toHaveReturnedWith('#billing');
});
