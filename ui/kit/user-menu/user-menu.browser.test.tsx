/*
 * Drives the user menu in a real browser with keys and clicks, and checks where the focus lands,
 * when the menu closes and what gets chosen. The tests start from mountMenu, which leaves the
 * focus on the closed trigger, so a test can go straight on with keys. They read the outcome from
 * the live document and from the spy that mountMenu returns.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Button, UserMenu, UserMenuItem, UserMenuSection } from '../kit.ts';

const trigger = page.getByRole('button', { name: 'Ana' });
/**
 * Looked up afresh at each call, since the menu leaves the document when it closes: null means
 * closed.
 */
const menu = () => document.querySelector('[role=menu]');
const focused = () => document.activeElement?.textContent;
/** Beside the open menu, not below it. */
const aside = { marginLeft: 400 };
const nextFrame = () => new Promise(requestAnimationFrame);

/** Presses the keys one after the other and tells where the focus went. */
async function follow(...keys: string[]) {
  const steps: unknown[] = [];
  for (const key of keys) {
    await userEvent.keyboard(`{${key}}`);
    // The focus may move a frame after the key, so it is read one frame later.
    await nextFrame();
    steps.push(focused());
  }
  return steps;
}

function mountMenu(onSelect = vi.fn()) {
  mount(
    <>
      <UserMenu name="Ana">
        <UserMenuSection label="Team">
          <UserMenuItem disabled>Archive</UserMenuItem>
          <UserMenuItem selected trailingContent="Owner" onSelect={() => onSelect('Design')}>
            Design
          </UserMenuItem>
          <UserMenuItem
            href="#labs"
            trailingContent={0}
            onClick={(event) => event.preventDefault()}
            onSelect={() => onSelect('Labs')}
          >
            Labs
          </UserMenuItem>
        </UserMenuSection>
        <UserMenuItem onSelect={() => onSelect('Sign out')}>Sign out</UserMenuItem>
      </UserMenu>
      <Button style={aside}>After</Button>
    </>,
  );
  // Keys go to the focused element; without this the first one would miss the trigger.
  (trigger.element() as HTMLElement).focus();
  return onSelect;
}

test('the keys move through the entries that can be chosen, and around the ends', async () => {
  mountMenu();
  expect(await follow('ArrowUp')).toEqual(['Sign out']);
  // Goes on from Sign out, the last entry: down wraps past the disabled Archive to Design. The 0
  // in "Labs0" is trailing content, which must be drawn although 0 is falsy.
  expect(await follow('ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp', 'Home', 'End')).toEqual([
    'Design',
    'Labs0',
    'Design',
    'Sign out',
    'Design',
    'Sign out',
  ]);
  // In document order Archive, Design, Labs, Sign out: the focused entry alone can be reached with
  // Tab.
  expect([...document.querySelectorAll<HTMLElement>('[role^=menuitem]')].map(({ tabIndex }) => tabIndex)).toEqual([
    -1, -1, -1, 0,
  ]);
  expect(await follow('Escape')).toEqual(['AAna']);
  expect(menu()).toBeNull();
  expect(await follow('ArrowDown')).toEqual(['Design']);
});

test('Tab leaves the menu behind', async () => {
  mountMenu();
  expect(await follow('Enter', 'Tab')).toEqual(['Design', 'After']);
  expect(menu()).toBeNull();
});

test('a choice closes the menu and gives the focus back to the trigger', async () => {
  const onSelect = mountMenu();
  await follow('Enter', 'End', 'Enter');
  expect(onSelect.mock.calls).toEqual([['Sign out']]);
  expect(menu()).toBeNull();
  expect(document.activeElement).toBe(trigger.element());
});

test('a click on a disabled entry does nothing, and one whose own click is prevented is not selected', async () => {
  const onSelect = mountMenu();
  await userEvent.click(trigger);
  // Forced, because the click would otherwise wait for the entry to become enabled.
  await userEvent.click(page.getByRole('menuitem', { name: 'Archive' }), { force: true });
  expect(menu()).not.toBeNull();
  await userEvent.click(page.getByRole('menuitem', { name: /Labs/ }));
  // The popover closes on the click itself, even a prevented one; what is held back is the
  // selection.
  expect(menu()).toBeNull();
  expect(onSelect).not.toHaveBeenCalled();
});

test('a press outside closes the menu, also one inside a frame', async () => {
  mountMenu();
  mount(<iframe title="Canvas" srcDoc="<p>Story</p>" style={aside} />);
  await userEvent.click(trigger);
  await userEvent.click(page.getByRole('button', { name: 'After' }));
  expect(menu()).toBeNull();
  await userEvent.click(trigger);
  expect(menu()).not.toBeNull();
  await userEvent.click(page.getByTitle('Canvas'));
  // Presses in a frame don't bubble into the document around it, so the closing may come a little
  // after the click.
  await vi.waitFor(() => expect(menu()).toBeNull());
});
