import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { UpdaterEvent } from '../../../common/desktop/updates.ts';
import packageFile from '../../../package.json' with { type: 'json' };
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { ModalDialog } from '../../kit/kit.ts';
import { AppStatusBar } from '../app-status-bar.tsx';
import { ChangelogModal } from './changelog-modal.tsx';
import { UpdateBanner } from './update-banner.tsx';
import { followUpdater, updaterNews } from './updater-news.ts';

/**
 * The listener that `followUpdater` registered last. It is set only once `start` has run, so a
 * test has to call that first.
 */
let report: (event: UpdaterEvent) => void;
/**
 * Names of the bridge calls since the last `start`, in order.
 */
let called: string[];

/**
 * The version may be a promise, so that a test can decide when the answer comes. The default has
 * no section in the changelog and thus never leads to a banner about an installed release.
 */
function start(version: Promise<string> | string = '0.0.0-unknown') {
  called = [];
  const invoke = async (name: string) => {
    called.push(name);
    return name === 'getCurrentVersion' ? version : undefined;
  };
  const onUpdaterEvent = (listener: typeof report) => {
    report = listener;
    return () => {};
  };
  standInDesktop({}, { invoke, onUpdaterEvent });
  // The store belongs to the module and would carry the news of the previous test into this one.
  updaterNews.set({ ready: null, error: null });
  followUpdater();
}

// The version seen last is kept there. Without it each test begins as a first installation.
beforeEach(() => localStorage.clear());

const banner = () => document.querySelector('.update-banner');
const button = (name: string) => page.getByRole('button', { name, exact: true });
const downloaded = (releaseNotes: string | null = null) =>
  report({ type: 'downloaded', version: '2.0.0', releaseNotes });

test('tells of an installed update once, and nothing of a first installation or one without notes', async () => {
  start(packageFile.version);
  const { render } = mount(<UpdateBanner key="first start" />);
  // The stored version is the sign that the answer was handled. Checking for no banner before that
  // would pass even if one were about to appear.
  await vi.waitFor(() => expect(localStorage.getItem('corvalen:last-seen-version')).toBe(packageFile.version));
  expect(banner()).toBeNull();

  // An older version seen last turns the next mount into the first start after an update.
  localStorage.setItem('corvalen:last-seen-version', '0.0.1');
  start(packageFile.version);
  render(<UpdateBanner />);
  await expect.element(page.getByText(`Corvalen ${packageFile.version} is installed.`)).toBeVisible();
  await expect.element(button('Hide what’s new')).toBeVisible();
  expect(await accessibilityFaults(banner() as HTMLElement)).toEqual([]);

  render(<UpdateBanner key="next start" />);
  // `start` emptied the list before the previous render, so the second entry is the version
  // request of this mount. By then the version was already stored, and the release isn't announced
  // again.
  await vi.waitFor(() => expect(called).toHaveLength(2));
  expect(banner()).toBeNull();
  start();
  render(<UpdateBanner key="next version" />);
  // The version is noted even when the changelog has nothing on it, so the write can be waited for
  // here too.
  await vi.waitFor(() => expect(localStorage.getItem('corvalen:last-seen-version')).toBe('0.0.0-unknown'));
  expect(banner()).toBeNull();
});

test('tells of an update that was ready before there was a workspace', async () => {
  start();
  // Reported before anything is mounted: the store has to hold the news until the banner reads it.
  downloaded();
  mount(<UpdateBanner />);
  await expect.element(page.getByText('Corvalen 2.0.0 is ready to install.')).toBeVisible();
});

test('an error covers a ready update until it is dismissed', async () => {
  start();
  mount(<UpdateBanner />);
  downloaded();
  await expect.element(page.getByText('Corvalen 2.0.0 is ready to install.')).toBeVisible();
  // `downloaded()` passes null as notes, which become an empty string, and so there is nothing to
  // unfold.
  expect(button('What’s new').query()).toBeNull();
  report({ type: 'error', message: 'net::ERR_INTERNET_DISCONNECTED' });
  await expect.element(page.getByText('Update check failed: net::ERR_INTERNET_DISCONNECTED')).toBeVisible();
  expect(button('Restart now').query()).toBeNull();
  await userEvent.click(button('Dismiss'));
  // This button can be found only if dismissing the error left the ready release in the store.
  await userEvent.click(button('Restart now'));
  expect(called).toContain('installUpdate');
  await userEvent.click(button('Later'));
  expect(banner()).toBeNull();
});

test('the late answer about the running version does not replace the notes of a ready one', async () => {
  const version = Promise.withResolvers<string>();
  // The version request stays open until `resolve` is called below, which puts the download before
  // the answer.
  start(version.promise);
  mount(<UpdateBanner />);
  downloaded('Sharper previews.');
  version.resolve(packageFile.version);
  await vi.waitFor(() => expect(localStorage.getItem('corvalen:last-seen-version')).toBe(packageFile.version));
  await userEvent.click(button('What’s new'));
  await expect.element(page.getByText('Sharper previews.')).toBeVisible();
});

test('release notes can neither run nor cover anything, and their links leave the window', async () => {
  start();
  mount(<UpdateBanner />);
  // The notes mix a plain link with a script link, an event handler, a style sheet and an inline
  // style. The first has to come out as a link to a new window, and no trace of the others may be
  // left in the rendered HTML.
  downloaded(`
[All changes](https://corvalen.app/changes) [trap](javascript:alert(1))

<img src="x" onerror="document.title='run'"><style>.update-banner { display: none }</style>
<div style="position: fixed; inset: 0">cover</div>`);
  await userEvent.click(button('What’s new'));
  const link = page.getByRole('link', { name: 'All changes' });
  await expect.element(link).toHaveAttribute('target', '_blank');
  expect(document.querySelector('.update-banner__notes')?.innerHTML).not.toMatch(/onerror|javascript:|<style|style=/);
});

test('stays in reach above a dialog, and survives it', async () => {
  start();
  // The banner keeps its place in the tree whether or not the dialog is there, so React keeps its
  // state across both renders.
  const screen = (hasDialog: boolean) => (
    <>
      <UpdateBanner />
      {hasDialog && <ModalDialog title="Rename brand" onClose={() => {}} />}
    </>
  );
  const { render } = mount(screen(false));
  downloaded('Sharper previews.');
  await expect.element(button('What’s new')).toBeVisible();
  render(screen(true));
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // The dialog is modal and makes what lies outside of it inert, so this click succeeds only if
  // the layer has moved into it.
  await userEvent.click(button('What’s new'));
  render(screen(false));
  // The button has this name only while the notes are unfolded. Finding it shows that the banner
  // outlived the dialog with its state, and that it can be clicked again.
  await userEvent.click(button('Hide what’s new'));
});

test('leaves the questions in the status bar free, however high they are', async () => {
  start();
  // The block of 120 pixels makes the status bar much higher than usual, so a fixed distance from
  // the bottom edge would not be enough.
  const { host } = mount(
    <div style={{ position: 'fixed', inset: 'auto 0 0' }}>
      <AppStatusBar>
        <div style={{ height: 120 }} />
      </AppStatusBar>
      <UpdateBanner />
    </div>,
  );
  report({ type: 'error', message: 'No way to the feed' });
  await expect.element(page.getByText('Update check failed: No way to the feed')).toBeVisible();
  const top = host.querySelector('.app-status-bar')?.getBoundingClientRect().top ?? 0;
  // Both values are measured from the top of the window: the banner's lower edge has to lie above
  // the bar's upper one.
  expect(banner()?.getBoundingClientRect().bottom).toBeLessThan(top);
});

test('the changelog closes on Escape and is gone while closed', async () => {
  const onClose = vi.fn();
  const { render } = mount(<ChangelogModal open onClose={onClose} />);
  const dialog = page.getByRole('dialog', { name: 'Changelog' });
  await expect.element(dialog.getByRole('heading', { name: new RegExp(`^${packageFile.version}`) })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Escape only asks to close. The dialog goes when the owner passes `open={false}`, as the next
  // render does.
  expect(onClose).toHaveBeenCalledOnce();
  render(<ChangelogModal open={false} onClose={onClose} />);
  expect(dialog.query()).toBeNull();
});
