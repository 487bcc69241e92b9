import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import '../../kit/kit.ts';
import { mount } from '../../kit/foundation/mount.ts';
import type { LibrarySelection } from '../../workspace/documents.ts';
import { exchanges } from '../../workspace/library-files.ts';
import { keepSpecEdit, keptSpecEdit } from '../kept-spec-edits.ts';
import { LibrarySidebar, type LibrarySidebarProps } from '../library-sidebar.tsx';
import type { LibraryStory } from './library-lines.ts';

type Answer = (argument: { name: string }) => unknown;
let answers: Record<string, Answer>;

/**
 * Gives ids such as "button--primary". Only a story called Ghost has `argsLive` off, which makes
 * its leaf a fixed layout.
 */
const story = (componentName: string, name: string): LibraryStory => ({
  id: `${componentName}--${name}`.toLowerCase(),
  name,
  componentName,
  importPath: '',
  argsLive: name !== 'Ghost',
});
const STORIES = [story('Button', 'Primary'), story('Button', 'Ghost'), story('Card', 'Plain')];

beforeEach(() => {
  answers = {
    listComponents: () => ({ components: ['Button', 'Card'] }),
    listRecipes: () => ({ recipes: ['LoginForm'] }),
    listAllPlatformComponents: () => ({ platforms: {} }),
  };
  standInDesktop(answers);
  // The first click would give it the focus, at which the lists are read again.
  window.focus();
});

/** The sidebar beside a stage that shows whatever is chosen. */
function Library(props: Partial<LibrarySidebarProps>) {
  // The props are spread last, so a test that passes `selectedName` pins the selection whatever is
  // clicked.
  const [shown, setShown] = useState<LibrarySelection | null>(null);
  return (
    <div style={{ width: 260, height: 600 }}>
      <LibrarySidebar
        platformId="react"
        selectedName={shown?.name ?? null}
        selectedKind={shown?.kind ?? 'component'}
        selectedStoryId={shown?.storyId ?? null}
        view={shown?.view ?? 'preview'}
        stories={STORIES}
        onSelect={setShown}
        onDelete={() => {}}
        {...props}
      />
    </div>
  );
}

/**
 * Exact, or "Button" would also find "VButton".
 */
const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
/**
 * Lists the rows in the DOM, in their order there. In a long library those are only the drawn
 * ones.
 */
const rows = () => [...document.querySelectorAll('[role="treeitem"]')].map((item) => item.getAttribute('aria-label'));
/**
 * A `tabIndex` of 0 is the only falsy one, so this finds the rows that Tab can reach.
 */
const tabStops = () => [...document.querySelectorAll<HTMLElement>('[role="treeitem"]')].filter((one) => !one.tabIndex);
const focused = () => document.activeElement?.getAttribute('aria-label');
const search = page.getByRole('searchbox', { name: 'Find components and stories' });
const foot = () => document.querySelector('.library-sidebar__foot')?.textContent;

test('a search gives way to the component that was just made', async () => {
  const { render } = mount(<Library />);
  await userEvent.fill(search, 'card');
  await expect.poll(rows).toEqual(['Card']);
  answers.listComponents = () => ({ components: ['Button', 'Card', 'Tooltip'] });
  // The new component doesn't match "card", so it can only show if the search is given up.
  render(<Library refreshKey={1} selectedName="Tooltip" />);
  await expect.element(row('Tooltip')).toBeVisible();
  await expect.element(search).toHaveValue('');
});

test('an artifact opens to its spec and its stories, and a search finds both', async () => {
  mount(<Library />);
  await userEvent.click(row('Button'));
  // Only the clicked component is unfolded. Its leaves are the spec and then its stories, in the
  // order of STORIES.
  expect(rows()).toEqual(['Button', 'Spec', 'Primary', 'Ghost', 'Card', 'LoginForm']);

  await userEvent.click(row('Card'));
  // Opening Card has folded Button, and the spaces around the text must not count. The hit is
  // still shown beneath its component, whose own name doesn't match.
  await userEvent.fill(search, ' Ghost ');
  expect(rows()).toEqual(['Button', 'Ghost']);
  expect(document.querySelector('mark')?.textContent).toBe('Ghost');
  await expect.element(row('Ghost')).toHaveAttribute('title', 'Ghost — a fixed layout: Controls don’t change it');
  // The foot counts the whole library and not the two rows that were found.
  expect(foot()).toBe('2 components · 1 recipe · 3 stories');

  await userEvent.fill(search, 'butt');
  // A component found by its own name doesn't bring along stories that don't match.
  expect(rows()).toEqual(['Button']);
  await userEvent.fill(search, ' zz ');
  await expect.element(page.getByText('Nothing matches “zz”.')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Clear search' }));
  // Card was open before the search and still is, and what the search showed under Button is
  // folded again.
  expect(rows()).toEqual(['Button', 'Card', 'Spec', 'Plain', 'LoginForm']);
});

test('a search begins with the nearest name, Enter opens it, and it stays in sight and keeps the focus', async () => {
  // Sixty names that contain the word only at their end, and are listed before the better matches.
  const others = Array.from({ length: 60 }, (_, index) => `Account${index}Card`);
  answers.listComponents = () => ({ components: [...others, 'Cardboard', 'Card'] });
  const library = mount(<Library stories={null} />);
  await search.fill('card');
  // The exact name comes first, then the one that begins with the text, then those that merely
  // contain it. The object with indices compares just these three places.
  await expect.poll(rows).toMatchObject({ 0: 'Card', 1: 'Cardboard', 2: 'Account0Card' });
  await userEvent.keyboard('{Enter}');
  await expect.poll(focused).toBe('Card');
  // The stories are known some seconds later.
  library.render(<Library stories={others.map((name) => story(name, 'In a card'))} />);
  // Ending the search is a new occasion for the tree, which has to find the open Card among 62
  // components and their new stories.
  await userEvent.click(page.getByRole('button', { name: 'Clear search' }));
  await expect.element(row('Card')).toBeInViewport();
  // An open artifact is marked "true"; "page" is kept for an open leaf.
  expect(row('Card').element().getAttribute('aria-current')).toBe('true');
});

test('one row takes the focus, and the keys lead on from there', async () => {
  mount(<Library />);
  await expect.element(row('Button')).toBeVisible();
  // The tree is a single stop for Tab, and the arrows do the rest.
  expect(tabStops()).toHaveLength(1);
  await userEvent.click(search);
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toBe('Button');
  // Button is the first row, so ArrowUp has nowhere to go. The last key leads from Spec to
  // Primary, the row beneath it.
  await userEvent.keyboard('{ArrowUp}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowDown}');
  expect(focused()).toBe('Primary');
  await userEvent.keyboard('{Enter}');
  // Moving the focus selects nothing; it takes Enter to open the story, and the tab stop follows
  // it.
  await expect.element(row('Primary')).toHaveAttribute('aria-current', 'page');
  expect(tabStops().map((stop) => stop.ariaLabel)).toEqual(['Primary']);

  await userEvent.keyboard('{ArrowLeft}');
  // The first ArrowLeft goes from the leaf up to its component, and the second folds that.
  expect(focused()).toBe('Button');
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(row('Button')).toHaveAttribute('aria-expanded', 'false');
  // The leaf that it stood on is folded away.
  expect(tabStops().map((stop) => stop.ariaLabel)).toEqual(['Button']);
  // ArrowDown on the last row stays there and doesn't start over at the top.
  await userEvent.keyboard('{End}{ArrowDown}');
  expect(focused()).toBe('LoginForm');
  expect(await accessibilityFaults(document, { runOnly: ['wcag2a'] })).toEqual([]);
});

test('a document that was opened elsewhere comes into view, again when asked, and once its panel shows', async () => {
  // Far more than fit in the panel, so Part400 is out of sight unless the tree scrolls.
  answers.listComponents = () => ({ components: Array.from({ length: 500 }, (_, index) => `Part${index}`) });
  // With `display: none` the scroller has no height, and a scroll position set then would be lost.
  const panel = (revealKey: number, display: string) => (
    <div style={{ display }}>
      <Library selectedName="Part400" revealKey={revealKey} />
    </div>
  );
  const { render } = mount(panel(0, 'none'));
  // The query finds hidden elements too, so this waits for the list without showing the panel.
  // Part400 has no stories, hence the leaf "Preview".
  await expect.poll(rows).toContain('Preview');
  render(panel(0, 'block'));
  await expect.element(row('Part400')).toBeInViewport();
  const scroller = document.querySelector('.library-sidebar__scroller') as HTMLElement;
  scroller.scrollTop = 0;
  // Waits until the top is really drawn, or the check after the next render could pass on the old
  // position.
  await expect.element(row('Part3')).toBeInViewport();
  // Only `revealKey` differs, so the same open document has to come back without being selected
  // again.
  render(panel(1, 'block'));
  await expect.element(row('Part400')).toBeInViewport();
});

test('the list of a platform left behind is dropped when it comes late', async () => {
  const late = Promise.withResolvers();
  // Left open on purpose, so that the request for the first platform is still under way when the
  // second one is answered.
  answers.listComponents = () => late.promise;
  const { render } = mount(<Library platformId="react" />);
  answers.listComponents = () => ({ components: ['VButton'] });
  render(<Library platformId="vue" />);
  await expect.element(row('VButton')).toBeVisible();
  late.resolve({ components: ['Button'] });
  // Lets the late answer run through its promise callbacks. Without this pause the list would be
  // compared before the answer could do any harm.
  await new Promise((resolve) => setTimeout(resolve));
  expect(rows()).toEqual(['VButton', 'LoginForm']);
});

test('a library that can’t be listed says why, and one that could keeps its list', async () => {
  // Kept so that "Try again" can succeed with the same answer that the other tests get.
  const listed = answers.listComponents as Answer;
  const fail = () => {
    throw new Error('The folder can’t be read.');
  };
  answers.listComponents = fail;
  // Nothing has been listed yet, so the failure takes the place of the list and offers another
  // try.
  const { render } = mount(<Library refreshKey={0} />);
  await expect.element(page.getByText('The folder can’t be read.')).toBeVisible();
  answers.listComponents = listed;
  await userEvent.click(page.getByRole('button', { name: 'Try again' }));
  await expect.element(row('Card')).toBeVisible();
  answers.listComponents = fail;
  answers.listRecipes = fail;
  render(<Library refreshKey={1} />);
  // This time both reads fail after one that worked. The components stay on show, while the
  // recipe's row goes.
  await expect.poll(rows).toEqual(['Button', 'Card']);
});

test('what others added is listed when the user comes back to the window', async () => {
  mount(<Library />);
  await expect.element(row('Card')).toBeVisible();
  answers.listComponents = () => ({ components: ['Button', 'Card', 'Dialog'] });
  // Sent by hand, since the test window has the focus already and wouldn't get another event.
  window.dispatchEvent(new Event('focus'));
  await expect.element(row('Dialog')).toBeVisible();
});

test('a deletion lists what it removes, and says when it fails', async () => {
  // Turns pairs of component and spec file into the shape the desktop answers with, such as `{
  // Button: { specFile: 'action.spec.yaml' } }`.
  const listing = (name: string, specs: Record<string, string>) => {
    const statuses = Object.entries(specs).map(([component, specFile]) => [component, { specFile }]);
    return { name, componentStatus: Object.fromEntries(statuses) };
  };
  // Button's spec is also that of VButton in Vue, while no other component uses Card's. So one
  // deletion spares the spec and the other takes it along.
  const shared = { Button: 'action.spec.yaml', Card: 'date-card.spec.yaml' };
  answers.listAllPlatformComponents = () => ({
    platforms: { react: listing('React', shared), vue: listing('Vue', { VButton: 'action.spec.yaml' }) },
  });
  // Held open, so that the dialog can be looked at while the deletion is running.
  const deletion = Promise.withResolvers();
  answers.deleteComponent = () => deletion.promise;
  const deleted = vi.fn();
  mount(<Library libraryRoot="packages/ui" componentsRel="src/parts" onDelete={deleted} />);
  // `force` skips the wait for the button to be ready for a pointer.
  await userEvent.click(page.getByRole('button', { name: 'Delete Button' }), { force: true });
  await expect.element(page.getByText('The spec stays: the component shares it with Vue.')).toBeVisible();
  // The spec is missing from these paths because Vue still needs it. The first two follow from
  // `libraryRoot` and `componentsRel`, the last from the root alone.
  expect([...document.querySelectorAll('dialog code')].map((path) => path.textContent)).toEqual([
    'packages/ui/src/parts/Button/',
    'packages/ui/src/parts/index.ts (barrel export cleanup)',
    'packages/ui/src/index.ts (barrel export cleanup)',
  ]);
  await userEvent.click(page.getByRole('button', { name: 'Delete component' }));
  // A running deletion can't be dismissed: the dialog is still there afterwards, with its button
  // disabled.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Deleting...' })).toBeDisabled();
  deletion.reject(new Error('Invalid component name'));
  // The dialog stays open with the reason, so the same button can be pressed again below.
  await expect.element(page.getByText('Invalid component name')).toBeVisible();

  answers.deleteComponent = () => ({ ok: true, removed: ['specs/action.spec.yaml'] });
  // An unsaved edit of the spec has to go with its component, which is checked once the deletion
  // is through.
  keepSpecEdit('Button', { text: 'name: Mine', base: 'name: Button' });
  await userEvent.click(page.getByRole('button', { name: 'Delete component' }));
  await expect.poll(() => deleted.mock.calls).toEqual([['Button']]);
  expect(keptSpecEdit('Button')).toBeNull();
  // `listComponents` still answers with Button, so the row is gone because the sidebar takes it
  // out itself.
  expect(rows()).toEqual(['Card', 'LoginForm']);
  await userEvent.click(page.getByRole('button', { name: 'Delete Card' }), { force: true });
  await expect.element(page.getByText('specs/date-card.spec.yaml')).toBeVisible();
});

test('a component is deleted by keyboard alone, and the keys go on beside it', async () => {
  answers.deleteComponent = () => ({ ok: true, removed: [] });
  mount(<Library />);
  await userEvent.click(search);
  // Typing leaves Button as the only component. ArrowDown enters the tree, and the two ArrowRight
  // end on the button inside the row, which Tab skips.
  await userEvent.keyboard('but{ArrowDown}{ArrowRight}{ArrowRight}');
  expect(focused()).toBe('Delete Button');
  // ArrowLeft goes back to the row, where the Delete key asks the same question as the button.
  await userEvent.keyboard('{ArrowLeft}{Delete}');
  await expect.element(page.getByRole('dialog', { name: 'Delete Button?' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Closing the dialog returns the focus to the row it was opened from.
  await expect.poll(focused).toBe('Button');
  // The first press ends the search, the next one leads on.
  await userEvent.click(search);
  await userEvent.keyboard('{Escape}');
  // The text is gone and the whole list is back, but the focus is still in the field.
  expect([rows()[0], focused()]).toEqual(['Button', 'Find components and stories']);
  // The second Escape enters the tree at Button, so Delete is meant for that row.
  await userEvent.keyboard('{Escape}{Delete}');
  await userEvent.click(page.getByRole('button', { name: 'Delete component' }));
  // The focused row no longer exists, so its neighbour takes the focus; otherwise the keys would
  // lead nowhere.
  await expect.poll(focused).toBe('Card');
});

test('the question before a deletion names what lies in the same folder, and all of it leaves the list', async () => {
  // Both components get the same folder, and no spec file that could be listed with it.
  const status = (folder: string) => ({ folder, specFile: null });
  answers.listAllPlatformComponents = () => ({
    platforms: { react: { componentStatus: { Button: status('actions'), Card: status('actions') } } },
  });
  answers.deleteComponent = () => ({ ok: true, removed: [] });
  mount(<Library />);
  await userEvent.click(page.getByRole('button', { name: 'Delete Button' }), { force: true });
  await expect.element(page.getByText('Card lies in the same folder and will be deleted too.')).toBeVisible();
  await expect.element(page.getByText('platforms/react/ds-lib/src/components/actions/')).toBeVisible();
  // The button counts what goes, so Card is part of the question though only Button was clicked.
  await userEvent.click(page.getByRole('button', { name: 'Delete 2 components' }));
  // As in the test before last, the desktop still lists both, and the sidebar drops them on its
  // own.
  await expect.poll(rows).toEqual(['LoginForm']);
});

test('a component that an editor has made is listed once the sync has sent it', async () => {
  mount(<Library />);
  await expect.element(row('Card')).toBeVisible();
  answers.listComponents = () => ({ components: ['Button', 'Card', 'Tooltip'] });
  // The store outlives a single test, so the count goes up from wherever it stands. It is the
  // change that has the list read again.
  exchanges.set({ count: exchanges.get().count + 1 });
  await expect.element(row('Tooltip')).toBeVisible();
});

test('of two components with one name, of which the canvas shows only one, either can be deleted', async () => {
  const folders = ['Button', 'forms/Button'];
  // The list names Button once, and `twice` says in which folders the two of them lie.
  answers.listComponents = () => ({ components: ['Button', 'Card'], twice: [{ name: 'Button', folders }] });
  const deleted = vi.fn((_: unknown) => ({ ok: true, removed: [] }));
  answers.deleteComponent = deleted;
  // Places the stories in forms/Button, so that is the one on the canvas, and the one deleted
  // here.
  const importPath = './src/components/forms/Button/Button.stories.tsx';
  mount(<Library stories={STORIES.map((one) => ({ ...one, importPath }))} />);
  await expect.element(page.getByText('Two components are called Button')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Delete forms/Button' }));
  await expect.element(page.getByText('platforms/react/ds-lib/src/components/forms/Button/')).toBeVisible();
  // Changed before the deletion is confirmed, so that the reading after it finds a single Button.
  answers.listComponents = () => ({ components: ['Button', 'Card'], twice: [] });
  await userEvent.click(page.getByRole('button', { name: 'Delete component' }));
  await expect.element(page.getByText('Two components are called Button')).not.toBeInTheDocument();
  // The name fits both components, so the folder has to say which one is meant.
  expect(deleted).toHaveBeenCalledWith({ name: 'Button', platform: 'react', folder: 'forms/Button' });
  // Unlike after an ordinary deletion the row stays, because the other Button is still there.
  expect(rows()).toContain('Button');
});

test('one of two components with one name can be renamed, or the library says why not', async () => {
  const folders = ['Button', 'forms/Button'];
  answers.listComponents = () => ({ components: ['Button', 'Card'], twice: [{ name: 'Button', folders }] });
  // Refuses the first attempt, to show that the dialog stays open with the reason and takes
  // another name.
  const renamed = vi.fn(async (_: unknown) => Promise.reject(new Error('The library has a Card already.')));
  answers.renameComponent = renamed;
  mount(<Library stories={null} hasCanvas={false} />);
  await userEvent.click(page.getByRole('button', { name: 'Rename forms/Button' }));
  const submit = page.getByRole('button', { name: 'Rename', exact: true });
  await expect.element(submit).toBeDisabled();
  // Typed without a click, so the name field must have the focus as soon as the dialog opens.
  await userEvent.keyboard('Card{Enter}');
  await expect.element(page.getByText('The library has a Card already.')).toBeVisible();
  answers.renameComponent = () => ({ ok: true, name: 'SendButton' });
  answers.listComponents = () => ({ components: ['Button', 'Card', 'SendButton'], twice: [] });
  // Selects the refused "Card" first, so that the new name replaces it instead of being added to
  // it.
  await userEvent.keyboard('{ControlOrMeta>}a{/ControlOrMeta}SendButton{Enter}');
  await expect.element(page.getByText('Two components are called Button')).not.toBeInTheDocument();
  expect(rows()).toContain('SendButton');
  // Saw only the first attempt, since the entry was replaced before the second.
  expect(renamed).toHaveBeenCalledWith({ folder: 'forms/Button', to: 'Card', platform: 'react' });
});

test('where there is no canvas, two components with one name are always told of', async () => {
  // Neither folder lies at the top level, and without stories nothing tells which of the two is on
  // show.
  const folders = ['forms/Button', 'web/Button'];
  answers.listComponents = () => ({ components: ['Button', 'Card'], twice: [{ name: 'Button', folders }] });
  mount(<Library stories={null} hasCanvas={false} />);
  await expect.element(page.getByText('Two components are called Button')).toBeVisible();
});
