/*
 * Checks the tooltip in a real browser, with pointer and keys: when it opens and closes, where it
 * stands, and what it leaves to its trigger and to the page. The tests look up surface, trigger
 * and a spot elsewhere anew at each use, because the surface is in the document only while the
 * tooltip is open. The pointer is moved off the trigger before each test, so that no hover is
 * carried over.
 */
import { useState } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Button, Tooltip } from '../kit.ts';

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const surface = () => document.querySelector('[role=tooltip]');
const trigger = page.getByRole('button', { name: 'Publish' });
const elsewhere = page.getByText('Elsewhere');

/**
 * The padding leaves space around the trigger for the surface, and the paragraph 200px further
 * down gives the pointer somewhere to go that is clear of both.
 */
function InRoom({ children }: { children: React.ReactNode }) {
  return (
    <div style={{ padding: 200 }}>
      {children}
      <p style={{ margin: '200px 0 0' }}>Elsewhere</p>
    </div>
  );
}

/**
 * Its pressed state shows whether the button's own click handler still runs beside the one that
 * the tooltip adds.
 */
function Pressable() {
  const [pressed, setPressed] = useState(false);
  return (
    <Tooltip content="Shows the grid">
      <Button aria-pressed={pressed} onClick={() => setPressed(!pressed)}>
        Publish
      </Button>
    </Tooltip>
  );
}

// The pointer stays where the test before left it.
beforeEach(async () => {
  await userEvent.unhover(document.body);
});

test('opens after a while of hovering and stays while the pointer is on it', async () => {
  mount(
    <InRoom>
      <Tooltip content="Sends the release to every project">
        <Button>Publish</Button>
      </Tooltip>
    </InRoom>,
  );
  // The hand that moves the pointer may be slower than the while.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Brings the real timers back even if an expectation fails before the line that does so.
  onTestFinished(() => void vi.useRealTimers());
  await userEvent.hover(trigger);
  // The tooltip waits 300 ms before it opens: 250 are too few, and the 100 that follow make 350.
  await vi.advanceTimersByTimeAsync(250);
  expect(surface()).toBeNull();
  await vi.advanceTimersByTimeAsync(100);
  // From here on time has to pass by itself, or `wait` would never end on the faked `setTimeout`.
  vi.useRealTimers();
  await vi.waitFor(() => expect(surface()).not.toBeNull());
  expect(surface()?.textContent).toBe('Sends the release to every project');
  expect(trigger.element().getAttribute('aria-describedby')).toBe(surface()?.id);

  await userEvent.hover(surface() as Element);
  // Well over the 100 ms after which the surface closes once the pointer has left, so it would be
  // gone by now if being on it didn't count.
  await wait(300);
  expect(surface()).not.toBeNull();

  await userEvent.hover(elsewhere);
  await vi.waitFor(() => expect(surface()).toBeNull());
});

test('leaves the trigger its own click, and closes after a click once the pointer leaves', async () => {
  mount(
    <InRoom>
      <Pressable />
    </InRoom>,
  );
  await userEvent.click(trigger);
  await expect.element(trigger).toHaveAttribute('aria-pressed', 'true');
  // The click opens the tooltip at once, without the delay of hovering.
  expect(surface()).not.toBeNull();
  await userEvent.hover(elsewhere);
  await vi.waitFor(() => expect(surface()).toBeNull());
});

test('opens on keyboard focus; Escape closes it and spends the key', async () => {
  const unspent = vi.fn();
  mount(
    <InRoom>
      <Tooltip content="A named value">token</Tooltip>
    </InRoom>,
  );
  // Listens as a dialog around the trigger might, and counts only keys whose default nobody has
  // prevented. The tooltip handles Escape in the capture phase, ahead of this listener.
  const listen = (event: KeyboardEvent) => event.defaultPrevented || unspent(event.key);
  document.addEventListener('keydown', listen);
  await userEvent.keyboard('{Tab}');
  expect(surface()?.textContent).toBe('A named value');
  // The Tab may have been counted as well, and the check after Escape needs an empty record.
  unspent.mockClear();
  await userEvent.keyboard('{Escape}');
  expect(surface()).toBeNull();
  expect(unspent).not.toHaveBeenCalled();
  // With nothing left to close, the same key now goes through to the page.
  await userEvent.keyboard('{Escape}');
  expect(unspent).toHaveBeenCalledWith('Escape');
  document.removeEventListener('keydown', listen);
});

test('goes to the other side at the edge of the window, and out of a parent that clips', async () => {
  mount(
    <div style={{ width: 160, height: 60, overflow: 'hidden' }}>
      <Tooltip content="Below instead" defaultOpen>
        <Button>Publish</Button>
      </Tooltip>
    </div>,
  );
  const wrapper = document.querySelector('.tooltip');
  // The tooltip asks for the top by default but finds no room there; the class names the side it
  // really took.
  await vi.waitFor(() => expect(wrapper?.className).toBe('tooltip tooltip--open tooltip--bottom'));
  const box = (surface() as Element).getBoundingClientRect();
  // If the parent, 60px high, clipped the surface, the point at its middle would belong to another
  // element.
  expect(document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)?.closest('[role=tooltip]')).toBe(
    surface(),
  );
});

test('goes with its trigger when that is scrolled out of sight', async () => {
  mount(
    <div style={{ height: 200, overflow: 'auto' }} data-testid="pane">
      <Tooltip content="Next to the button" placement="right" defaultOpen>
        <Button>Publish</Button>
      </Tooltip>
      <div style={{ height: 600 }} />
    </div>,
  );
  await expect.element(page.getByRole('tooltip')).toBeVisible();
  // The pane is 200px high with the button at its top, so 300px take the button out of sight. The
  // tooltip stays open but is hidden.
  page.getByTestId('pane').element().scrollTop = 300;
  await expect.element(page.getByText('Next to the button')).not.toBeVisible();
});

test('never opens while disabled', async () => {
  mount(
    <InRoom>
      <Tooltip content="Never" disabled defaultOpen>
        <Button>Publish</Button>
      </Tooltip>
    </InRoom>,
  );
  expect(surface()).toBeNull();
  await userEvent.click(trigger);
  // The click also leaves the pointer on the trigger, so this waits past the 300 ms after which
  // hovering would open it.
  await wait(350);
  expect(surface()).toBeNull();
});
