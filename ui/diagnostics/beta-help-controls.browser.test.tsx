import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DiagnosticsChoice } from '../../common/account/product-metrics-types.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { closeTour, tour } from '../workspace/tour.ts';
import { BetaHelpControls } from './beta-help-controls.tsx';

const FRESH = {
  chosen: false,
  usageEnabled: false,
  errorsEnabled: false,
  crashReportingConfigured: false,
  uploadError: false,
  isUnsaved: false,
  queued: 0,
};

let saved: DiagnosticsChoice[];
let tracked: string[];
let save: () => Promise<void>;

/** The services as the page sees them, with these preferences stored. */
function desktop(stored: Partial<typeof FRESH>) {
  const preferences = { ...FRESH, ...stored };
  standInDesktop({
    getDiagnosticsPreferences: () => preferences,
    trackUsageEvent: (name: string) => tracked.push(name),
    // The choice is recorded before the save is tried, so `saved` holds failed attempts too. The
    // preferences change only after it succeeds, which keeps `chosen` false when it fails.
    configureDiagnostics: async (choice: DiagnosticsChoice) => {
      saved.push(choice);
      await save();
      Object.assign(preferences, choice, { chosen: true });
    },
  });
}

beforeEach(() => {
  saved = [];
  tracked = [];
  save = async () => {};
  localStorage.clear();
  // The tour counts as seen, since an unseen one holds both questions back. Tests about waiting
  // undo this first.
  tour.set({ isOpen: false, isSeen: true });
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const checkbox = (name: string) => page.getByRole('checkbox', { name });
const consent = page.getByRole('complementary', { name: 'Optional beta diagnostics' });
const prompt = page.getByRole('complementary', { name: 'Share your beta experience' });
const previewIsReady = () => window.dispatchEvent(new Event('corvalen:first-value'));

test('asks until an answer is saved, and only then how the first preview felt', async () => {
  desktop({});
  mount(<BetaHelpControls />);
  await expect.element(consent).toBeVisible();
  // The preview is ready before the first question is answered. The second must wait, but may not
  // forget that it was triggered.
  previewIsReady();
  save = () => Promise.reject(new Error('disk full'));
  await userEvent.click(button('No thanks'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not save your preferences. Try again.');
  expect(await accessibilityFaults(consent.element())).toEqual([]);
  expect(prompt.query()).toBeNull();

  save = async () => {};
  await userEvent.click(button('Share usage & errors'));
  await expect.element(prompt).toBeVisible();
  expect(consent.query()).toBeNull();
  // The refusal that couldn't be saved comes first, then the consent that could.
  expect(saved).toEqual([
    { usageEnabled: false, errorsEnabled: false },
    { usageEnabled: true, errorsEnabled: true },
  ]);

  await userEvent.click(button('Dismiss'));
  // The same event again must not bring back a prompt that was dismissed.
  previewIsReady();
  await expect.poll(() => tracked).toEqual(['feedback_prompt_dismissed']);
  expect(prompt.query()).toBeNull();
});

test('waits with its question until the tour is over', async () => {
  tour.set({ isSeen: false });
  desktop({});
  mount(<BetaHelpControls />);
  // The Privacy button appears only with loaded preferences. Waiting for it makes sure that the
  // missing question is held back by the tour and not by loading.
  await expect.element(button('Privacy')).toBeVisible();
  expect(consent.query()).toBeNull();
  closeTour();
  await expect.element(consent).toBeVisible();
});

test('asks nobody who is writing', async () => {
  tour.set({ isSeen: false });
  desktop({});
  mount(
    <>
      <input aria-label="Request" />
      <BetaHelpControls />
    </>,
  );
  // The focus stays in the input after typing, so the question has to wait although the tour is
  // closed. Taking the focus away lets it appear.
  await userEvent.type(page.getByLabelText('Request'), 'A card');
  closeTour();
  await expect.element(button('Privacy')).toBeVisible();
  expect(consent.query()).toBeNull();
  (document.activeElement as HTMLElement).blur();
  await expect.element(consent).toBeVisible();
});

test('two quick changes in the dialog keep each other', async () => {
  desktop({ chosen: true, usageEnabled: true, errorsEnabled: true });
  // With 300 ms for each save, the second click should come while the first is still under way.
  // The second choice has to build on the first: usage stays false in both records, and only
  // errors changes.
  save = () => new Promise((resolve) => setTimeout(resolve, 300));
  mount(<BetaHelpControls />);
  await userEvent.click(button('Privacy'));
  await userEvent.click(checkbox('Share feature usage'));
  await userEvent.click(checkbox('Share scrubbed error reports'));
  await expect.element(checkbox('Share feature usage')).not.toBeChecked();
  await expect.element(checkbox('Share scrubbed error reports')).not.toBeChecked();
  expect(saved).toEqual([
    { usageEnabled: false, errorsEnabled: true },
    { usageEnabled: false, errorsEnabled: false },
  ]);
});

test('a choice that holds but isn’t saved is shown as both', async () => {
  const stored = { ...FRESH, chosen: true, usageEnabled: true, errorsEnabled: true };
  standInDesktop({
    getDiagnosticsPreferences: () => ({ ...stored }),
    // The choice takes hold in memory and then the write fails, so the checkbox has to follow the
    // new value while the alert reports the failure.
    configureDiagnostics: (choice: DiagnosticsChoice) => {
      Object.assign(stored, choice, { isUnsaved: true });
      throw new Error('disk full');
    },
  });
  mount(<BetaHelpControls />);
  await userEvent.click(button('Privacy'));
  await userEvent.click(checkbox('Share feature usage'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not save your preferences. Try again.');
  await expect.element(checkbox('Share feature usage')).not.toBeChecked();
  // Closing and opening again shows that the state comes from the stored preferences and not from
  // what the dialog remembered.
  await userEvent.keyboard('{Escape}');
  await userEvent.click(button('Privacy'));
  await expect.element(page.getByText(/it isn't saved yet/)).toBeVisible();
  await expect.element(checkbox('Share feature usage')).not.toBeChecked();
});

test('in an ordinary browser there is only the way to help', async () => {
  mount(<BetaHelpControls />);
  previewIsReady();
  await expect.element(button('Help & feedback')).toBeVisible();
  // Exactly one button: without preferences there is no way into the privacy dialog and no
  // question.
  expect(page.getByRole('button').elements()).toHaveLength(1);
});
