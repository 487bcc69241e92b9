/*
 * Tries the site header and the page links in a real browser. The width of the wrapper decides
 * which form of the header is tested: 1100 px shows the entries in the bar, 600 px folds them into
 * the drawer.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { MainNavigation, PaginationItem } from '../kit.ts';

/**
 * The addresses are fragments, so following a link leaves the test page in place.
 */
const content = {
  items: [{ label: 'Releases', href: '#releases' }],
  solutions: [{ label: 'For agencies', description: 'A brand each.', href: '#agencies' }],
};

test('the solutions open by keyboard; Escape hands the focus back, a link or a press outside closes too', async () => {
  // The height leaves free space under the header for the press outside further down.
  mount(
    <div style={{ width: 1100, height: 500 }}>
      <MainNavigation {...content} />
    </div>,
  );
  const opener = page.getByRole('button', { name: 'Solutions' });
  const solution = page.getByRole('link', { name: /For agencies/ });
  // The first Tab reaches the home link and the second the Solutions button; Enter opens the
  // panel, and the last Tab goes on to its first link.
  await userEvent.keyboard('{Tab}{Tab}{Enter}{Tab}');
  await expect.element(solution).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(opener).toHaveFocus();
  await expect.element(opener).toHaveAttribute('aria-expanded', 'false');

  await opener.click();
  await solution.click();
  // The drawer holds a second copy of this link, but it is hidden, and a query by role passes over
  // hidden elements.
  await expect.element(solution).not.toBeInTheDocument();

  await opener.click();
  // A point inside the wrapper but below the header and its open panel.
  await userEvent.click(document.body, { position: { x: 600, y: 450 } });
  await expect.element(solution).not.toBeInTheDocument();
});

test('a narrow header folds into a drawer', async () => {
  const onMobileOpenChange = vi.fn();
  mount(
    <div style={{ width: 600 }}>
      <MainNavigation {...content} onMobileOpenChange={onMobileOpenChange} />
    </div>,
  );
  await page.getByRole('button', { name: 'Open main menu' }).click();
  await expect.element(page.getByRole('button', { name: 'Close main menu' })).toBeVisible();
  await page.getByRole('link', { name: 'Releases' }).click();
  // Compares the whole list of calls: one for opening, one for closing by the link, and no repeats
  // in between.
  expect(onMobileOpenChange.mock.calls).toEqual([[true], [false]]);
});

test('a disabled page link goes nowhere, and an ellipsis is nothing but itself', async () => {
  const onClick = vi.fn();
  const { host } = mount(
    <>
      <PaginationItem href="#next" disabled onClick={onClick}>
        Next
      </PaginationItem>
      <PaginationItem href="#gap" ellipsis onClick={onClick}>
        …
      </PaginationItem>
    </>,
  );
  const [next, gap] = host.children;
  // Without an href the disabled link leads nowhere, and the tabindex of -1 takes it out of the
  // Tab order. The ellipsis isn't a link at all, though it was given an address.
  expect([next?.getAttribute('href'), next?.getAttribute('tabindex'), gap?.tagName]).toEqual([null, '-1', 'SPAN']);
  // The DOM's own click() sends the event whether or not an element can be focused, so both
  // handlers are really put to the test.
  for (const element of host.children) (element as HTMLElement).click();
  expect(onClick).not.toHaveBeenCalled();
});
