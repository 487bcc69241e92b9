import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { DEFAULT_FIGMA_STATUS, type FigmaAuthStatus } from '../../../common/extensions/figma.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import '../../shell/theme.css';
import { SettingsPage } from '../settings-page.tsx';

/**
 * Without `running` the section would report a missing bridge instead of the pairing state that
 * the tests look for.
 */
const RUNNING = { ...DEFAULT_FIGMA_STATUS.plugin, running: true };
/**
 * The match must be exact: by default a name matches as a part, ignoring case, and "Connect Figma"
 * would also find "Disconnect Figma".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** The services as the section sees them; `change` is news of the plugin. */
async function open(first: Partial<FigmaAuthStatus>, answers: Record<string, (argument: never) => unknown> = {}) {
  document.documentElement.dataset.surface = 'inverse';
  let status = { ...DEFAULT_FIGMA_STATUS, ...first };
  // Does nothing until the section subscribes; `onStream` then puts the section's listener in its
  // place.
  let tell = () => {};
  const onStream = (_: string, listener: () => void) => {
    tell = listener;
    return () => {};
  };
  // `answers` is spread last, so a test can add calls or replace the status answer itself.
  standInDesktop({ figmaAuthStatus: () => status, ...answers }, { onStream });
  mount(
    <main>
      <SettingsPage />
    </main>,
  );
  await page.getByRole('link', { name: 'Figma' }).click();
  return (change: Partial<FigmaAuthStatus>) => {
    // The status has to change before `tell`, as the listener reads it at once. The merge is
    // shallow: a new `plugin` replaces the whole old one, which is why the tests spread `RUNNING`
    // into it.
    status = { ...status, ...change };
    tell();
  };
}

test('a plugin’s request is answered, also one that it has withdrawn', async () => {
  const respond = vi.fn((_: object) => {});
  const change = await open({ plugin: RUNNING }, { figmaPluginRespond: respond });
  await expect.element(page.getByText('Not paired')).toBeVisible();
  change({ plugin: { ...RUNNING, pendingRequest: { id: 'first', name: 'Harbour' } } });
  await expect.element(page.getByText(/running in “Harbour” wants to connect/)).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  await button('Deny').click();
  expect(respond).toHaveBeenCalledWith({ requestId: 'first', allow: false });

  // Another program takes the place of the one that was asked about.
  const second = { ...RUNNING, pendingRequest: { id: 'first', name: 'Harbour' }, pendingAsker: 2 };
  // Must come before the second question is mounted, because its waiting time starts in an effect
  // on mount. Only the timeout functions are replaced; the interval that polls the status stays
  // real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Brings the real timers back even if a check fails before the call below does so.
  onTestFinished(() => void vi.useRealTimers());
  change({ plugin: second });
  await expect.element(page.getByText(/^A second program has asked to connect/)).toBeVisible();
  await expect.element(button('Allow')).toBeDisabled();
  // The same length as `SETTLING_MS`, so "Allow" becomes usable exactly here.
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await button('Allow').click();
  expect(respond).toHaveBeenLastCalledWith({ requestId: 'first', allow: true, asker: 2 });

  // The request vanishes and the answer to it fails in the same call, as when a program withdraws
  // while its question is on screen. The error must appear in plain words, and the status read
  // after the failure must remove the question.
  respond.mockImplementation(() => {
    change({ plugin: RUNNING });
    throw new Error('No matching pairing request is pending');
  });
  await button('Allow').click();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent(
      'That pairing request expired while it was on screen. Run the Corvalen plugin in Figma again to retry.',
    );
  expect(button('Allow').query()).toBeNull();
});

test('the choice of a source knows whether there can be an account, and a choice that is not saved goes back', async () => {
  const save = vi.fn((_: object) => {
    throw new Error('The disk is full');
  });
  const change = await open({ provider: 'mcp', plugin: { ...RUNNING, paired: true } }, { saveSettings: save });
  const options = (name: string) =>
    [...(page.getByLabelText(name).element() as HTMLSelectElement).options].map(({ text }) => text);
  await expect.element(page.getByText('Paired — plugin not running')).toBeVisible();
  // The status says `mcp`, but without accounts that source isn't on offer, so the select has two
  // options and stands at `auto`.
  expect(options('Figma import')).toEqual(['On — import via the Corvalen plugin', 'Off']);
  await expect.element(page.getByLabelText('Figma import')).toHaveValue('auto');

  change({ mcp: { available: true, connected: true } });
  await expect.element(button('Disconnect Figma')).toBeVisible();
  const source = page.getByLabelText('Preferred source');
  await expect.element(source).toHaveValue('mcp');
  // The select moves to `off` before the save is tried. The save throws, the status is read again,
  // and it still says `mcp`, so the select goes back.
  await userEvent.selectOptions(source, 'off');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full');
  expect(save).toHaveBeenCalledWith({ figmaProvider: 'off' });
  await expect.element(source).toHaveValue('mcp');
});

test('a sign-in whose page was closed can be started again, and its end disturbs nobody', async () => {
  const signIns: PromiseWithResolvers<object>[] = [];
  const startFigmaAuth = () => {
    // Keeps every sign-in open and within reach, so that the test decides which one ends first.
    signIns.push(Promise.withResolvers());
    return signIns.at(-1)?.promise;
  };
  const change = await open({ mcp: { available: true, connected: false }, plugin: RUNNING }, { startFigmaAuth });
  await button('Connect Figma').click();
  await button('Start again').click();
  // The second sign-in has replaced this one, so its failure must neither show an error nor end
  // the waiting.
  signIns[0]?.reject(new Error('Another sign-in has begun.'));
  await expect.element(button('Start again')).toBeVisible();
  expect(page.getByRole('alert').query()).toBeNull();
  signIns[1]?.reject(new Error('Access was refused.'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Access was refused.');
  await expect.element(button('Connect Figma')).toBeEnabled();
  // The change to a connected account comes from the status alone; neither sign-in has succeeded.
  change({ mcp: { available: true, connected: true } });
  await expect.element(button('Disconnect Figma')).toBeVisible();
});
