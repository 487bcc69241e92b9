/*
 * Checks which recent projects the project picker offers, and how it behaves while opening one
 * takes time or fails. Each test sets the desktop's answers before it mounts the picker, over a
 * common list of recent projects. Two of them hold the validation of a folder on a promise, to
 * look at the picker in between.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type Answers, standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { ProjectPicker } from './project-picker.tsx';

/**
 * Of these eight, northwind is the open project and gone no longer exists. That leaves six, one
 * more than the picker offers.
 */
const recentProjects = ['northwind', 'aurora', 'gone', 'kite', 'tessera', 'pebble', 'mono', 'papaya'].map((name) => ({
  path: `/home/ana/${name}`,
  name,
  exists: name !== 'gone',
}));

/**
 * `chosen` is the folder that the directory dialog answers with, null for none. The answers of a
 * test come last and can replace the common settings.
 */
function answerWith(answers: Answers, chosen: string | null = null) {
  standInDesktop({ getSettings: () => ({ recentProjects }), ...answers }, { selectDirectory: async () => chosen });
}

const trigger = page.getByRole('button', { name: 'Project: northwind' });
/**
 * Matches the beginning of the name, so an entry may say more after it. The dots in 'New
 * Project...' match any character, themselves included.
 */
const entry = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });

function mountPicker() {
  const heard = { onSwitchToWelcome: vi.fn(), onPendingOpen: vi.fn() };
  mount(
    <main data-surface="inverse" style={{ background: 'var(--color-surface)', minHeight: 700 }}>
      <ProjectPicker projectRoot="/home/ana/northwind" cloudProjectsEnabled {...heard} />
    </main>,
  );
  return heard;
}

test('offers the newest five of the other projects that are still there', async () => {
  answerWith({});
  mountPicker();
  await userEvent.click(trigger);
  await expect.element(entry('aurora')).toBeVisible();
  const offered = [...document.querySelectorAll('.project-menu-item--project')].map((item) =>
    item.getAttribute('title'),
  );
  // Both the order and the cut are checked: papaya would be the sixth and is left out.
  expect(offered).toEqual(['aurora', 'kite', 'tessera', 'pebble', 'mono'].map((name) => `/home/ana/${name}`));
  expect(await accessibilityFaults(document.querySelector('main') as HTMLElement)).toEqual([]);
});

test('a project that needs an answer first is handed on; nothing else can be opened meanwhile', async () => {
  const { promise, resolve } = Promise.withResolvers();
  answerWith({ validateProjectDirectory: () => promise });
  const { onPendingOpen } = mountPicker();
  await userEvent.click(trigger);
  await userEvent.click(entry('kite'));
  await expect.element(entry('New Project...')).toBeDisabled();
  await expect.element(entry('aurora')).toBeDisabled();
  // A folder that is not valid is no failure here: it goes to `onPendingOpen` as one that needs
  // confirming.
  resolve({ valid: false });
  await vi.waitFor(() =>
    expect(onPendingOpen).toHaveBeenCalledWith({ status: 'needs-confirm', dir: '/home/ana/kite' }),
  );
  // The entry is gone because the list has closed once the project was handed on.
  expect(entry('kite').query()).toBeNull();
});

test('a failure shows even when the folder dialog has closed the list, until the list is closed', async () => {
  const { promise, reject } = Promise.withResolvers();
  // The dialog answers at once with this folder; it is the validation after it that waits and then
  // fails.
  answerWith({ validateProjectDirectory: () => promise }, '/home/ana/locked');
  mountPicker();
  await userEvent.click(trigger);
  await userEvent.click(entry('Open Project...'));
  await expect.element(trigger).toBeDisabled();
  // The browser takes the focus from what is disabled only when it draws.
  await new Promise(requestAnimationFrame);
  // The trigger has to keep the focus while it is disabled, or the keyboard would lose its place.
  await expect.element(trigger).toHaveFocus();
  reject(new Error('EACCES: permission denied'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('EACCES: permission denied');
  // The first click closes the list that the failure had opened and drops the message, the second
  // opens it afresh.
  await userEvent.click(trigger);
  await userEvent.click(trigger);
  await expect.element(entry('aurora')).toBeVisible();
  expect(page.getByRole('alert').query()).toBeNull();
});
