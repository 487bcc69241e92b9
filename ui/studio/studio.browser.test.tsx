import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import '../kit/kit.ts';
import { mount } from '../kit/foundation/mount.ts';
import { STUDIO_LAYOUT_KEY, type StudioLayout } from './layout/stored-layout.ts';
import { CANVAS_PANELS } from './panels.ts';
import { useStudio } from './studio-context.ts';
import { StudioShell, type StudioShellProps } from './studio-shell.tsx';
import { StudioTaskbar } from './studio-taskbar.tsx';

/** What the canvas does with the studio: it fills a panel from within the stage. */
function Canvas() {
  // Outside a studio the context may be missing, hence the optional calls. The 120 is above what a
  // badge can show, which the last test relies on; the other panels get 0.
  const studio = useStudio();
  const setPanelState = studio?.setPanelState;
  useEffect(() => {
    for (const id of CANVAS_PANELS) setPanelState?.(id, { available: true, badge: id === 'a11y' ? 120 : 0 });
  }, [setPanelState]);
  // In the DOM the input sits in the tokens panel, but React still bubbles its events through the
  // stage. That is what lets a press in the panel be mistaken for one on the stage.
  return studio && createPortal(<input aria-label="Token filter" />, studio.panelHost('tokens'));
}

/**
 * The width belongs to the box, not the window, so a test can cross a size limit by rendering
 * again. The rest is spread last and replaces any default above it.
 */
function Studio({ width, ...rest }: { width: number } & Partial<StudioShellProps>) {
  return (
    <div style={{ width, height: 700 }}>
      <StudioShell
        library={
          <>
            <input type="search" aria-label="Search" />
            <div style={{ height: 3000 }}>Button</div>
          </>
        }
        agent="A conversation"
        docBar={null}
        stage={<Canvas />}
        taskbar={<StudioTaskbar placeholder="Ask" action="Send" onSubmit={() => {}} onStop={() => {}} />}
        {...rest}
      />
    </div>
  );
}

/**
 * Takes any object, so that a test can store a layout that breaks the type.
 */
const store = (layout: object) => localStorage.setItem(STUDIO_LAYOUT_KEY, JSON.stringify(layout));
const stored = (): StudioLayout => JSON.parse(localStorage.getItem(STUDIO_LAYOUT_KEY) ?? 'null');
const studio = () => document.querySelector<HTMLElement>('.studio') as HTMLElement;
/**
 * Exact, because 'Library' would otherwise also find 'Unpin Library' and 'Close Library'.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const shown = (column: typeof dock) => column.getByRole('heading');
const dock = page.getByRole('region', { name: 'Panel', exact: true });
const pinned = page.getByRole('region', { name: 'Pinned panels' });
const librarySearch = page.getByRole('searchbox', { name: 'Search' });
const focused = () => document.activeElement?.getAttribute('aria-label');

beforeEach(() => localStorage.clear());

test('a stored layout keeps what makes sense and is stored again without the rest', async () => {
  // The second 'tokens' and the unknown 'x' are dropped, 'nope' falls back to 'agent' and the
  // width 'a' to 340. The fields left out, dockOpen and pinnedWidth, are filled in.
  store({ pinned: ['tokens', 'tokens', 'x'], active: 'nope', dockWidth: 'a' });
  mount(<Studio width={1400} />);
  await expect
    .poll(stored)
    .toEqual({ pinned: ['tokens'], active: 'agent', dockOpen: true, dockWidth: 340, pinnedWidth: 260 });
});

test('the studio’s own width decides how the dock stands', async () => {
  // One pixel below the limit: 1279 is medium with a floating dock that starts closed, while 1280
  // is wide and shows it docked.
  const { render } = mount(<Studio width={1279} />);
  expect(studio().dataset).toMatchObject({ size: 'medium', dockMode: 'float' });
  expect(dock.query()).toBeNull();

  render(<Studio width={1280} />);
  await expect.element(shown(dock)).toHaveTextContent('Agent');
  expect(studio().dataset).toMatchObject({ size: 'wide', dockMode: 'docked' });

  render(<Studio width={999} />);
  await expect.poll(() => studio().dataset.size).toBe('narrow');
  // At 999 neither column stands on its own, so even the pinned library has to be opened from its
  // button, and it then appears in the dock.
  expect([pinned.query(), dock.query()]).toEqual([null, null]);
  await userEvent.click(button('Library'));
  await expect.element(shown(dock)).toHaveTextContent('Library');
  await userEvent.click(button('Unpin Library'));
  // The pressed button gives way to its opposite, and the focus must not be lost with it.
  await expect.element(button('Pin Library open')).toHaveFocus();
});

test('columns stay within a third of their room', async () => {
  store({ pinned: ['library'], pinnedWidth: 260, dockWidth: 900 });
  mount(<Studio width={1200} />);
  await userEvent.click(button('Agent'));
  // 1200 less the pinned 260 leaves 940, and a third of that is 313, so the stored 900 does not
  // hold.
  expect((dock.element() as HTMLElement).offsetWidth).toBe(313);
  const handle = page.getByRole('separator', { name: 'Resize pinned panels' });
  (handle.element() as HTMLElement).focus();
  // Twelve steps are enough to run into the limit: the width stops at 400, a third of 1200. A
  // double click then brings back 260.
  for (let step = 0; step < 12; step++) await userEvent.keyboard('{ArrowRight}');
  expect(stored().pinnedWidth).toBe(400);
  await userEvent.dblClick(handle);
  expect(stored().pinnedWidth).toBe(260);
});

test('a panel takes its content, its place and the focus with it', async () => {
  mount(<Studio width={1400} />);
  // These references are taken once and compared to the end. A panel that was rendered anew in its
  // other column would leave them pointing at dead nodes, and the typed text and the scroll
  // position would be gone.
  const host = document.querySelector('.studio-panel__host--library') as HTMLElement;
  const field = librarySearch.element() as HTMLInputElement;
  await userEvent.fill(field, 'butt');
  host.scrollTop = 500;

  await userEvent.click(button('Unpin Library'));
  await expect.element(shown(dock)).toHaveTextContent('Library');
  await userEvent.click(button('Close Library'));
  await expect.element(button('Library')).toHaveFocus();
  await userEvent.click(button('Library'));
  expect([field.value, host.scrollTop]).toEqual(['butt', 500]);

  // A plain focus would scroll the field into view and spoil the 500 that is checked below.
  field.focus({ preventScroll: true });
  // A click from script leaves the focus in the field, where a real one would move it to the
  // button. Moving a node in the DOM normally costs it focus and scroll position, so both must be
  // restored.
  (button('Pin Library open').element() as HTMLElement).click();
  await expect.element(shown(pinned)).toHaveTextContent('Library');
  expect([host.scrollTop, document.activeElement]).toEqual([500, field]);
});

test('"/" leads to the library’s search, unless the key belongs to something else', async () => {
  mount(<Studio width={1400} />);
  const frame = () => pinned.element().querySelector('.studio-panel') as HTMLElement;

  // In a text field the slash is a character to type, so the focus stays.
  await userEvent.click(page.getByRole('textbox', { name: 'Ask' }));
  await userEvent.keyboard('/');
  expect(focused()).toBe('Ask');

  // Two kinds of cover are tried one after the other: an open modal dialog, then an element marked
  // with data-covers-page. Under neither may the library's frame light up.
  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.showModal();
  const tour = document.createElement('div');
  tour.dataset.coversPage = '';
  await userEvent.keyboard('/');
  dialog.replaceWith(tour);
  await userEvent.keyboard('/');
  tour.remove();
  expect(frame().className).toBe('studio-panel');

  // It lights up for less than a key may take on its way.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Registered at once, so that real timers return even when a check below fails.
  onTestFinished(() => void vi.useRealTimers());
  await userEvent.keyboard('/');
  await vi.advanceTimersByTimeAsync(1);
  expect(focused()).toBe('Search');
  expect(frame().className).toBe('studio-panel studio-panel--flash');
  await expect.poll(() => frame().className).toBe('studio-panel');
});

test('a floating dock leaves with Escape and with a press on the stage, not with one on its own content', async () => {
  mount(<Studio width={1200} />);
  await userEvent.click(button('Tokens'));
  await userEvent.click(page.getByRole('textbox', { name: 'Token filter' }));
  // The taskbar does not count as a press on the stage either: the dock is still there after this
  // click. The first Escape is spent in the field, and only the second closes the dock.
  await userEvent.click(page.getByRole('textbox', { name: 'Ask' }));
  await userEvent.keyboard('{Escape}');
  await expect.element(dock).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => dock.query()).toBeNull();

  await userEvent.click(button('Tokens'));
  // A point near the corner, to press the stage itself and not something lying on it.
  await userEvent.click(document.querySelector('.studio__stage') as Element, { position: { x: 20, y: 20 } });
  await expect.poll(() => dock.query()).toBeNull();
});

test('a request opens its panel once, even for a studio that comes back', async () => {
  store({ dockOpen: false });
  const request = { panel: 'agent', nonce: 1, takesFocus: false } as const;
  const { render } = mount(<Studio width={1400} request={request} />);
  await expect.element(dock).toBeVisible();
  await userEvent.click(button('Close Agent'));
  // This unmounts the studio, so component state cannot be what remembers the request. The same
  // nonce comes back with the second mount and must not reopen the panel that was closed.
  render(null);
  render(<Studio width={1400} request={request} />);
  expect(dock.query()).toBeNull();
});

test('the workspace is accessible, and tells of what waits in its panels', async () => {
  mount(<Studio width={1400} checks="Two problems" checksBadge={2} isAgentRunning />);
  await expect.element(button('Accessibility (120)')).toHaveTextContent('99+');
  await expect.element(button('Checks (2)')).toBeVisible();
  await expect.element(button('Library, pinned')).toHaveAttribute('aria-pressed', 'true');
  // With nothing waiting there is no badge at all, not one that says 0.
  expect(button('Notes').element().textContent).toBe('');
  // The badge cuts off at 99, where the name says the number.
  const rules = { 'label-content-name-mismatch': { enabled: false } };
  expect(await accessibilityFaults(studio(), { rules })).toEqual([]);
});
