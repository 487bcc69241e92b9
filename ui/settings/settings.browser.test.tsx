import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  type AiProvider,
  BUILTIN_AI_PROVIDERS,
  type Settings,
  type SettingsView,
} from '../../common/account/settings.ts';
import { DEFAULT_GIT_STATE } from '../../common/project/git.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { gitState } from '../git/git-state.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { project } from '../workspace/project.ts';
import { refreshSettings, settings } from '../workspace/settings.ts';
import '../shell/theme.css';
import { AiSetupScreen } from './ai-setup-screen.tsx';
import { SettingsPage } from './settings-page.tsx';

const fail = (message: string) => {
  throw new Error(message);
};

/** The services as the page sees them, with the settings that they keep. Answers every patch that was saved. */
function serve(stored: Settings, answers: Answers = {}) {
  const saved: Settings[] = [];
  standInDesktop({
    // The order of the spreads matters: stored values win over those in the store, and the derived
    // fields win over both. A session token counts as a key for the provider `corvalen` alone:
    // with `anthropic` and just a token, `hasApiKey` is false while `corvalenSignedIn` is true.
    getSettings: (): Partial<SettingsView> => ({
      ...settings.get(),
      ...(stored as Partial<SettingsView>),
      aiProviders: [...BUILTIN_AI_PROVIDERS, ...plugins],
      hasChosenModel: Boolean(stored.model),
      hasApiKey: Boolean(stored.apiKey || (stored.provider === 'corvalen' && stored.corvalenSessionToken)),
      corvalenSignedIn: Boolean(stored.corvalenSessionToken),
    }),
    // A patch is merged, as fields that it leaves out keep their value. To clear a key, the screen
    // has to send an empty one.
    saveSettings: (patch: Settings) => {
      saved.push(patch);
      Object.assign(stored, patch);
    },
    // Deliberately not in alphabetical order, so that a test can tell a sorted list from one shown
    // as it came.
    fetchModels: () => ({ data: [{ id: 'model-b' }, { id: 'model-a' }] }),
    getPlaywrightBrowserStatus: () => ({ installed: true }),
    ...answers,
  });
  // This is the live array, so patches saved later appear in it too. It stays empty where a test
  // brings its own `saveSettings`, since `answers` replace the defaults.
  return saved;
}

/**
 * Three kinds of plugin: one that names its models, one that names none, and one that is not
 * connected.
 */
const plugins: AiProvider[] = [
  { ...plugin('lists'), models: ['local-small', 'local-large'] },
  plugin('asks'),
  { ...plugin('waits'), connected: false },
];

function plugin(id: string): AiProvider {
  return {
    id: `plugin:lab:${id}`,
    name: id,
    pluginName: 'Lab',
    description: '',
    type: 'openai',
    enabled: true,
    connected: true,
  };
}

/**
 * The settings are loaded before mounting, so the first rendering already has the values given to
 * `serve`.
 */
async function openSettings(section: string) {
  await refreshSettings();
  mount(
    <main>
      <SettingsPage />
    </main>,
  );
  await page.getByRole('link', { name: section }).click();
}

/**
 * Exact, because some names begin alike: "Continue" must not find "Continue without a working
 * key".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * A locator looks for its element anew at each use, so one constant serves all tests, whether the
 * control is a list or a text field at that moment.
 */
const model = page.getByLabelText('Model', { exact: true });
const optionsOf = (select: typeof model) =>
  [...(select.element() as HTMLSelectElement).options].map((option) => option.text);

const faults = () => accessibilityFaults();

// Vitest runs the returned function after the test, which puts back the settings that the test has
// loaded into the shared store.
beforeEach(() => {
  const before = settings.get();
  document.documentElement.dataset.surface = 'inverse';
  return () => settings.set(before);
});

test('a model list that comes after a newer one is dropped', async () => {
  // Each request for models leaves its resolver here and stays open, so the test can answer the
  // second before the first.
  const answers: ((id: string) => void)[] = [];
  const fetchModels = () => new Promise((resolve) => answers.push((id) => resolve({ data: [{ id }] })));
  serve({ provider: 'openai', apiKey: 'k', model: '' }, { fetchModels });
  await openSettings('AI Provider');
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // The changed key, once saved, causes the second request while the first is still waiting.
  await userEvent.type(page.getByLabelText('API Key'), 'k2');
  await button('Save changes').click();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.('newer');
  await vi.waitFor(() => expect(optionsOf(model)).toEqual(['Select a model...', 'newer', 'Custom…']));
  answers[0]?.('older');
  // Gives the late answer a turn of the event loop to be handled. Without it the check would run
  // too early to notice that "older" had replaced the list.
  await new Promise((resolve) => setTimeout(resolve));
  expect(optionsOf(model)).toContain('newer');
});

test('a provider that nobody knows any more is named as the fault, and never said to work', async () => {
  // A key and a session token are both present, so the unknown provider is the one thing left to
  // be named as the fault.
  serve({ provider: 'gone', apiKey: 'k', corvalenSessionToken: 'token' });
  await openSettings('Account');
  await expect.element(page.getByText(/Generation can’t run on gone: see AI Provider/)).toBeVisible();
  await page.getByRole('link', { name: 'AI Provider' }).click();
  await expect.element(page.getByText(/This provider is no longer available/)).toBeVisible();
});

test('a plugin that is not saved yet offers the models that it names, or takes any name', async () => {
  const fetchModels = vi.fn(() => ({ data: [{ id: 'claude' }] }));
  serve({ provider: 'anthropic', apiKey: 'k', model: 'claude' }, { fetchModels });
  await openSettings('AI Provider');
  const choose = (id: string) => userEvent.selectOptions(page.getByLabelText('Plugin providers'), `plugin:lab:${id}`);
  await choose('lists');
  // These names come from the plugin's own `models`, with no request made for them.
  expect(optionsOf(model)).toEqual(['Select a model...', 'local-small', 'local-large', 'Custom…']);
  await choose('asks');
  // `asks` names no models, so the control is now a text field: `fill` would fail on a list.
  await model.fill('my-own');
  // The one call is for the saved provider, made on opening. Choosing plugins without saving must
  // add none; the save below brings the second.
  expect(fetchModels).toHaveBeenCalledTimes(1);
  await button('Save changes').click();
  await vi.waitFor(() => expect(fetchModels).toHaveBeenCalledTimes(2));
});

test('nothing is saved over settings that could not be read', async () => {
  const stored: Settings = { provider: 'anthropic', apiKey: 'k' };
  const saved = serve(stored);
  await openSettings('AI Provider');
  serve(stored, { getSettings: () => fail('The settings are out of reach.') });
  await button('OpenAI Compatible').click();
  await button('Save changes').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The settings are out of reach.');
  expect([saved, stored.apiKey]).toEqual([[], 'k']);
  // The choice that could not be saved stays on the screen, so the user can try again.
  await expect.element(button('OpenAI Compatible')).toHaveAttribute('aria-pressed', 'true');
});

// The last column is the state before the click, which is also where the switch has to return.
// None of these settings is stored, so it is the default of each.
test.each([
  ['Project', 'Use system Node.js instead of bundled', false],
  ['Work Orders', 'Enable Work Orders', false],
  ['Version control', 'Commit after each agent run', true],
  ['Visual Testing', 'Enable visual testing', true],
  ['Advanced', 'Show token usage and timing stats while the agent runs', true],
])('a switch of the %s section that could not be saved moves back and says why', async (section, name, isOn) => {
  serve({ provider: 'anthropic', apiKey: 'k' }, { saveSettings: () => fail('The disk is full.') });
  await openSettings(section);
  const control = page.getByRole('switch', { name });
  // The click goes to the label's text, which has to work the switch just as a click on the switch
  // does.
  await page.getByText(name).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  expect((control.element() as HTMLInputElement).checked).toBe(isOn);
});

test('a browser for visual tests is downloaded while its progress is shown, and a failure stays', async () => {
  // The project needs revision 920 and another project has left 905 behind, so the page has to
  // name both.
  const missing = { installed: false, revision: '920', otherRevisions: ['905'], installCommand: 'npx install' };
  let finish = (_status: object) => {};
  // The first attempt fails. The second gets a promise that stays open until the test calls
  // `finish`, which leaves time to look at the progress.
  const installPlaywrightBrowser = vi
    .fn()
    .mockRejectedValueOnce(new Error('The download has failed. Run: npx install\n\nserver returned code 503'))
    .mockReturnValue(new Promise((resolve) => (finish = resolve)));
  serve({ provider: 'anthropic' }, { getPlaywrightBrowserStatus: () => missing, installPlaywrightBrowser });
  let say = (_text: string) => {};
  const stop = vi.fn();
  // Keeps the listener for the download's output, so that `say` can play the part of the
  // installer. Other streams may be subscribed to but stay silent.
  const onStream = (name: string, listener: typeof say) => {
    if (name === 'browser-install') say = listener;
    return stop;
  };
  Object.assign(globalThis.loomDesk as object, { onStream });

  await openSettings('Visual Testing');
  await expect.element(page.getByText(/chromium-920.*chromium-905 from another project/)).toBeVisible();
  await button('Download browser').click();
  // The message has a summary, a blank line and a detail. The summary must be in the alert, and
  // the detail must be readable too.
  await expect.element(page.getByRole('alert')).toHaveTextContent('The download has failed. Run: npx install');
  await expect.element(page.getByText('server returned code 503')).toBeVisible();
  expect(await faults()).toEqual([]);

  await button('Download browser').click();
  await expect.element(page.getByText('Starting download…')).toBeVisible();
  // One chunk holds a heading and a progress bar. Just the part after the bar, "50% of 160 MiB",
  // is to be shown.
  say('Downloading Chrome\n|■■■■    |  50% of 160 MiB\n');
  await expect.element(page.getByText('50% of 160 MiB', { exact: true })).toBeVisible();
  await expect.element(button('Downloading…')).toBeDisabled();
  // The status service goes on answering `missing`, so "Installed" can only come from the result
  // of the download itself.
  finish({ ...missing, installed: true });
  await expect.element(page.getByText('Installed', { exact: true })).toBeVisible();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  // Once for each attempt: the failed download has to give up its subscription as well as the
  // successful one.
  expect(stop).toHaveBeenCalledTimes(2);
});

test('the guidance for a library’s users is refreshed, with what is to be known about it', async () => {
  // Functions, not ready values: a rejected promise made up front would count as unhandled before
  // the third click asks for it.
  const replies = [
    () => ({ updated: ['AGENTS.md', 'llms.txt'], warnings: ['React: Tag has no matching spec.'], skillPath: '' }),
    () => ({ updated: [], warnings: [], skillPath: '' }),
    () => Promise.reject(new Error('Two skills')),
  ];
  serve({ projectRoot: '/design' }, { refreshConsumerGuidance: () => replies.shift()?.() });
  project.set({ root: '/design' });
  // The hook above restores the settings alone, so a test that sets the project has to put it back
  // itself.
  onTestFinished(() => project.set({ root: null }));
  await openSettings('Project');
  // The texts follow the order of the replies: two updated files with a warning, nothing to
  // update, then a failure whose message is shown as it is.
  for (const text of ['Updated 2 files. React: Tag has no matching spec.', 'Guidance is up to date.', 'Two skills']) {
    await button('Refresh consumer guidance').click();
    await expect.element(page.getByText(text, { exact: true })).toBeVisible();
  }
});

test('a project is put under git, and what is in the way is told', async () => {
  project.set({ root: '/design' });
  onTestFinished(() => project.set({ root: null }));
  // The answers below read these two variables at each call, so what the page does changes what it
  // is told next.
  let initialized = false;
  let mode: string | null = null;
  serve(
    { provider: 'anthropic', apiKey: 'k' },
    {
      gitStatus: () => ({ ...DEFAULT_GIT_STATE, available: true, version: '2.50.0', initialized }),
      gitProjectModeGet: () => ({ mode }),
      gitProjectModeSet: (chosen: { mode: string }) => {
        mode = chosen.mode;
        return { ok: true };
      },
      gitBranches: () => ({ branches: [], current: '' }),
      // The repository is made, but its first commit lacks an author. The answer is therefore a
      // refusal although `initialized` is now true.
      gitInit: () => {
        initialized = true;
        return { ok: false, error: '*** Please tell me who you are.', needsAuthor: true };
      },
    },
  );
  await openSettings('Version control');
  await expect.element(button('Initialize repository')).toBeVisible();
  // Nothing has changed yet, so a second look must still offer to initialize.
  await button('Check again').click();
  await button('Initialize repository').click();
  await expect.element(button('Initialize repository')).not.toBeInTheDocument();
  // The Git panel asks for the name, and then makes the first commit.
  await vi.waitFor(() => expect(gitState.get().panelOpen).toBe(true));
  // A missing author is a question for the panel to ask, not a failure to show here.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  await expect.element(page.getByRole('switch', { name: 'Use git for this project' })).toBeChecked();
  expect(await faults()).toEqual([]);
});

const session = { sessionToken: 's', team: { name: 'Northwind', slug: 'northwind' }, user: {} };

test('a sign-in for the hosted AI leaves no model key behind', async () => {
  const stored: Settings = { provider: 'anthropic', apiKey: 'k' };
  serve(stored, { startCorvalenAccountSignIn: () => session });
  await openSettings('AI Provider');
  await button('Corvalen hosted').click();
  await button('Log in').click();
  await expect.element(page.getByText("Runs on Northwind's Corvalen account.")).toBeVisible();
  // The old key `k` belonged to `anthropic`. It has to be overwritten with an empty string,
  // because a patch that merely left it out would keep it.
  expect(stored).toMatchObject({ provider: 'corvalen', model: 'advanced', apiKey: '', corvalenSessionToken: 's' });
  expect(await faults()).toEqual([]);
});

// The stored key is good for `anthropic`, so "Continue" is enabled at first. Switching to the
// other provider must show no key as set, and the new key then takes the old one's place.
test('on the first run, a key of another provider neither counts nor stays', async () => {
  const stored: Settings = { provider: 'anthropic', apiKey: 'sk-ant', model: 'model-a' };
  serve(stored);
  mount(<AiSetupScreen onDone={() => {}} />);
  await expect.element(button('Continue')).toBeEnabled();
  await page.getByRole('radio', { name: /^OpenAI Compatible/ }).click();
  await expect.element(page.getByText('Not set')).toBeVisible();
  await expect.element(button('Continue')).toBeDisabled();
  expect(await faults()).toEqual([]);
  await page.getByLabelText('API Key').fill('sk-new');
  await userEvent.keyboard('{Enter}');
  // The services answer `model-b` first; the list is expected in sorted order.
  await vi.waitFor(() => expect(optionsOf(model)).toEqual(['Select a model…', 'model-a', 'model-b', 'Custom…']));
  expect(stored).toMatchObject({ provider: 'openai', apiKey: 'sk-new' });
});

test('on the first run, a server on this machine needs its address alone', async () => {
  const stored: Settings = {};
  serve(stored);
  mount(<AiSetupScreen onDone={() => {}} />);
  await button("I'll use my own API key instead").click();
  await page.getByRole('radio', { name: /^OpenAI Compatible/ }).click();
  await page.getByLabelText('Base URL').fill('http://127.0.0.1:11434/v1');
  // The address points to this machine, so no key is asked for and the address can be saved alone.
  await expect.element(page.getByText('Not needed')).toBeVisible();
  expect(await faults()).toEqual([]);
  await button('Save address').click();
  await userEvent.selectOptions(model, 'model-b');
  await button('Continue').click();
  await vi.waitFor(() => expect(stored.aiSetupCompleted).toBe(true));
  expect(stored).toMatchObject({ provider: 'openai', baseUrl: 'http://127.0.0.1:11434/v1', model: 'model-b' });
});

test('a key stays with the address that it was given for', async () => {
  const stored: Settings = { provider: 'openai', apiKey: 'sk-one', model: 'model-a', baseUrl: 'https://one.test/v1' };
  serve(stored);
  mount(<AiSetupScreen onDone={() => {}} />);
  await page.getByLabelText('Base URL').fill('https://one.test/v2');
  // `query` answers null at once when nothing is found. A new path on the same host, `/v1` to
  // `/v2`, keeps the key.
  expect(page.getByText(/^Enter the key for this address/).query()).toBeNull();
  await page.getByLabelText('Base URL').fill('https://two.test/v1');
  await expect.element(page.getByText(/^Enter the key for this address/)).toBeVisible();
  await button('Saved').click();
  // Another host was entered without a key of its own, so the key for `one.test` is cleared rather
  // than kept for `two.test`.
  await vi.waitFor(() => expect(stored).toMatchObject({ baseUrl: 'https://two.test/v1', apiKey: '' }));
});

test('on the first run, an approval that comes late leaves generation to the key chosen meanwhile', async () => {
  let approve = (_session: typeof session) => {};
  const stored: Settings = { provider: 'anthropic', model: 'model-a' };
  // The sign-in stays open until the test calls `approve`, which happens after another key has
  // been saved.
  const signIn = () => new Promise<typeof session>((resolve) => (approve = resolve));
  serve(stored, { startCorvalenAccountSignIn: signIn });
  const onDone = vi.fn();
  mount(<AiSetupScreen onDone={onDone} />);
  await button('Log in or create account').click();
  await button("I'll use my own API key instead").click();
  await page.getByLabelText('Anthropic API Key').fill('sk-ant');
  await button('Save key').click();
  approve(session);
  await expect.element(page.getByText(/^Logged in to Northwind\./)).toBeVisible();
  // The late session is kept, but provider and key stay as chosen. The setup also waits for
  // "Continue" instead of closing by itself.
  expect(stored).toMatchObject({ provider: 'anthropic', apiKey: 'sk-ant', corvalenSessionToken: 's' });
  expect(onDone).not.toHaveBeenCalled();
  await button('Continue').click();
  await vi.waitFor(() => expect(onDone).toHaveBeenCalled());
  expect(stored.aiSetupCompleted).toBe(true);
});

test('on the first run, the hosted AI is connected without a look at the form for a key', async () => {
  serve({ provider: 'anthropic' }, { startCorvalenAccountSignIn: () => session });
  const headings: string[] = [];
  // Notes which heading stands on the screen at the moment of each call. The single expected entry
  // thus proves one call, made while the welcome was still shown.
  const onDone = vi.fn(() => headings.push(page.getByRole('heading', { level: 1 }).element().textContent));
  mount(<AiSetupScreen onDone={onDone} />);
  await button('Log in or create account').click();
  await expect.element(page.getByText('Hosted AI is connected.')).toBeVisible();
  await vi.waitFor(() => expect(headings).toEqual(['Welcome to Corvalen']));
});

test('a key that the provider refuses is never called configured, and a provider out of reach stops nobody', async () => {
  const stored: Settings = { provider: 'anthropic', model: 'model-a' };
  // Read at each request, so a new value changes how the next one fails.
  let reason = 'API error 401: invalid x-api-key';
  serve(stored, { fetchModels: () => fail(reason) });
  mount(<AiSetupScreen onDone={() => {}} />);
  await button("I'll use my own API key instead").click();
  await expect.element(page.getByRole('radio', { name: /^Anthropic/ })).toHaveFocus();
  await page.getByLabelText('Anthropic API Key').fill('sk-old');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toMatchTextContent(/^The provider refused this key/);
  await expect.element(page.getByText('Refused', { exact: true })).toBeVisible();
  // A refused key does not block the way on, but the button says what one continues without.
  await expect.element(button('Continue without a working key')).toBeEnabled();
  expect(await faults()).toEqual([]);

  // No answer says nothing about the key, so it counts as configured again and the failure is
  // merely shown.
  reason = 'Failed to fetch models: no answer within 15 s';
  await button('Refresh model list').click();
  await expect.element(page.getByText(reason)).toBeVisible();
  await expect.element(page.getByText('Configured')).toBeVisible();
  await expect.element(button('Continue')).toBeEnabled();
});
