import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PluginMarketplaces, PluginSummary } from '../../common/extensions/plugins.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import '../settings/settings-page.tsx';
import '../shell/theme.css';
import { PluginsPanel } from './plugins-panel.tsx';
import { SkillsPanel } from './skills-panel.tsx';

/**
 * The fields cover the cases of a form: `token` has a saved value, `max` and `site` have only a
 * default, `port` has neither, and the null is a malformed entry that must not break the card.
 * `hidden` is saved without having a field, which shows whether a save keeps values the form
 * doesn't know.
 */
const ACME: PluginSummary = {
  id: 'acme',
  name: 'Acme',
  version: '1.0',
  enabled: true,
  connected: true,
  configFields: [
    { key: 'token', label: 'Token', type: 'password' },
    { key: 'max', label: 'Most', type: 'number', default: 20 },
    { key: 'port', label: 'Port', type: 'number' },
    { key: 'site', label: 'Site', default: 'https://a.example' },
    null as never,
  ],
  config: { token: 'x1', hidden: true },
  tools: [{ name: 'echo', description: 'Says it again', input_schema: {} }],
  aiProviders: [],
  hasPackageJson: false,
  dependenciesInstalled: false,
};
const OWN = 'https://own.example/plugins.json';
const offer = { id: 'acme', name: 'Acme', downloadUrl: OWN, installed: true, installedVersion: '1.0' };
/**
 * The first catalogue has an error instead of plugins, which must not keep the second from being
 * shown. With 1.0 installed, the entry at 2.0 is marked as an update and the one at 0.9 isn't.
 */
const CATALOGUES: PluginMarketplaces = {
  urls: ['https://built-in.example/', OWN],
  marketplaces: [
    { sourceUrl: 'https://built-in.example/', name: 'Built in', plugins: [], error: 'Marketplace returned 503' },
    {
      sourceUrl: OWN,
      name: 'Own',
      plugins: [
        { ...offer, version: '2.0', isUpdate: true, repoUrl: 'javascript:alert(1)' },
        { ...offer, id: 'other', name: 'Other', version: '0.9', repoUrl: 'https://git.example/other' },
      ],
    },
  ],
};

/** Opens a panel over these services. Answers what each was called with. */
function open(Panel: typeof PluginsPanel, answers: Answers) {
  const calls: unknown[] = [];
  // Only the answers a test passes are wrapped. Calls that fall through to the defaults below
  // leave no trace in `calls`.
  const noted = Object.entries(answers).map(([name, answer]) => [
    name,
    (argument: never) => {
      // Requests without an argument, such as the listings, aren't noted, so the tests needn't
      // know how often a list is read.
      if (argument !== undefined) calls.push([name, argument]);
      return answer(argument);
    },
  ]);
  // The test's answers are spread last and so win over the defaults.
  standInDesktop({ listPlugins: () => [ACME], listPluginMarketplaces: () => CATALOGUES, ...Object.fromEntries(noted) });
  mount(
    <main className="settings-page" data-surface="inverse" style={{ background: 'var(--color-surface)' }}>
      <Panel />
    </main>,
  );
  // Still the same array that later calls are added to, so a test can compare it after its clicks.
  return calls;
}

/**
 * Matches the whole name, as "Install" would otherwise find "Install .zip" too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Gives back a function that throws, so it can stand in the table of answers as it is.
 */
const fail = (message: string) => () => {
  throw new Error(message);
};

test('only values that were typed are saved, so that a plugin can change its defaults', async () => {
  // Looked up at each listing, because saving reads the list again before it sends anything.
  let stored = ACME;
  const calls = open(PluginsPanel, {
    listPlugins: () => [stored],
    setPluginConfig: ({ config }) => [{ ...ACME, config }],
  });
  await expect.element(page.getByLabelText('Site')).toHaveValue('https://a.example');
  // An empty number field has the value null. Showing a default doesn't count as an edit either,
  // hence the disabled button that follows.
  await expect.element(page.getByLabelText('Port')).toHaveValue(null);
  await expect.element(button('Saved')).toBeDisabled();
  // Clearing a number is an edit too: the draft becomes 0 and doesn't fall back to the default of
  // 20.
  await userEvent.clear(page.getByLabelText('Most'));
  await userEvent.fill(page.getByLabelText('Token'), 'x2');
  // Somebody has edited the settings file since the panel was opened.
  stored = { ...ACME, config: { token: 'x1', hidden: false } };
  await button('Save config').click();
  await expect.element(button('Saved')).toBeDisabled();
  await expect.element(page.getByLabelText('Most')).toHaveValue(0);
  // The drafts, `token` x2 and `max` 0, are laid over the values as they are at the time of
  // saving, so `hidden` is false and not the true that was listed at first. `site` was only shown
  // with its default and isn't sent.
  expect(calls).toEqual([['setPluginConfig', { id: 'acme', config: { token: 'x2', hidden: false, max: 0 } }]]);
});

test('a server that fails to start leaves the switch on, with the reason', async () => {
  const off = { ...ACME, enabled: false, connected: false, tools: [] };
  // Settled by the test itself, which leaves time to look at the panel while the switch is still
  // under way.
  const answer = Promise.withResolvers<PluginSummary[]>();
  open(PluginsPanel, { listPlugins: () => [off], setPluginEnabled: () => answer.promise });
  const toggle = page.getByRole('switch', { name: 'Acme' });
  await userEvent.click(toggle);
  await expect.element(page.getByText('Starting…')).toBeVisible();
  await expect.element(toggle).toBeDisabled();
  // The plugin comes back enabled but not connected. The switch follows `enabled`, and the failure
  // is told by the error text alone.
  answer.resolve([{ ...off, enabled: true, error: 'It ended.' }]);
  await expect.element(page.getByText('It ended.')).toBeVisible();
  await expect.element(page.getByText('Error', { exact: true })).toBeVisible();
  await expect.element(toggle).toBeChecked();
});

test('catalogues are added and removed by their address; one that is refused stays to be put right', async () => {
  const refusal = 'Marketplace URL must use https.';
  const calls = open(PluginsPanel, {
    savePluginMarketplaceUrls: ({ urls }: { urls: string[] }) =>
      urls.some((url) => url.startsWith('http:')) ? fail(refusal)() : urls,
  });
  await expect.element(page.getByText('Marketplace returned 503')).toBeVisible();
  expect(page.getByText('Update').elements()).toHaveLength(1);
  expect(page.getByText('v1.0 installed').elements()).toHaveLength(1);
  // Both entries have a `repoUrl`, but only the https one may become a link; the `javascript:`
  // address must not.
  expect(page.getByRole('link', { name: 'Source' }).elements()).toHaveLength(1);

  const address = page.getByLabelText('Marketplace address');
  await userEvent.fill(address, ' http://a.example ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent(refusal);
  // The field keeps even its blanks, as the model trims only what it sends and empties the field
  // only after a save that succeeded.
  await expect.element(address).toHaveValue(' http://a.example ');
  await userEvent.fill(address, 'https://a.example');
  await button('Add').click();
  await expect.element(address).toHaveValue('');
  await button('Remove marketplace Own').click();
  expect(calls.slice(1)).toEqual([
    ['savePluginMarketplaceUrls', { urls: [...CATALOGUES.urls, 'https://a.example'], base: CATALOGUES.urls }],
    ['savePluginMarketplaceUrls', { urls: [CATALOGUES.urls[0]], base: CATALOGUES.urls }],
  ]);
  expect(await accessibilityFaults(document.body)).toEqual([]);
});

test('what would replace another plugin is installed only after a yes', async () => {
  // Not installed, so that the entry has an Install button to press.
  const offered = { ...offer, id: 'other', name: 'Other', installed: false };
  const question = {
    replaces: { name: 'Acme', version: '1.0' },
    by: { name: 'Better', catalogue: OWN },
    keepsSettings: false,
    keepsFiles: false,
    consent: 'c1',
  };
  const better = { ...ACME, name: 'Better', enabled: false, connected: false };
  const calls = open(PluginsPanel, {
    listPluginMarketplaces: () => ({
      urls: [OWN],
      marketplaces: [{ sourceUrl: OWN, name: 'Own', plugins: [offered] }],
    }),
    // Without the consent the answer is the question again, so the plugin can't arrive before
    // somebody has agreed.
    installPluginFromMarketplace: ({ consent }) =>
      consent === 'c1' ? { installed: better, plugins: [better] } : question,
  });
  const install = button('Install');
  await install.click();
  const dialog = page.getByRole('dialog', { name: 'Replace "Acme"?' });
  // `replaces` names no catalogue, so the dialog has to say that the old plugin's origin is
  // unknown.
  await expect.element(dialog).toMatchTextContent(/"Better" \(from https:\/\/own\.example.*"Acme" 1\.0 \(of unknown/);
  await button('Cancel').click();
  // After a no, the old plugin is still listed and still switched on.
  await expect.element(page.getByRole('switch', { name: 'Acme' })).toBeChecked();
  await install.click();
  await button('Replace').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Installed Better.');
  await expect.element(page.getByRole('switch', { name: 'Better' })).not.toBeChecked();
  const request = { sourceUrl: OWN, pluginId: 'other' };
  // A no isn't remembered: the second click starts over without consent, and only the yes adds it,
  // which makes three requests. `toEqual` ignores keys that are undefined, so the first two may
  // carry an undefined `consent`.
  expect(calls).toEqual(
    [request, request, { ...request, consent: 'c1' }].map((sent) => ['installPluginFromMarketplace', sent]),
  );
});

test('skills are installed, switched and read again', async () => {
  // Serves as the old skill and as the new one, so the question is about Voice taking the place of
  // Voice.
  const voice = { id: 'voice', name: 'Voice', enabled: false, path: '/home/skills/voice' };
  const calls = open(SkillsPanel, {
    listSkills: () => [],
    installSkillFromZip: (agreed) =>
      agreed
        ? { installed: voice, skills: [voice] }
        : { replaces: voice, by: voice, consent: 'c1', path: '/voice.zip' },
    setSkillEnabled: ({ enabled }) => [{ ...voice, enabled }],
    reloadSkills: fail('The folder is gone.'),
  });
  await expect.element(page.getByText('No skills installed.')).toBeVisible();
  await button('Install .zip').click();
  await page.getByRole('dialog', { name: 'Replace "Voice"?' }).getByRole('button', { name: 'Replace' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Installed Voice.');
  await userEvent.click(page.getByRole('switch', { name: 'Voice' }));
  await expect.element(page.getByText('Enabled').first()).toBeVisible();
  // The install was requested twice, but the first request had no argument and wasn't noted. What
  // is left is the one with the path and the consent from the question.
  expect(calls).toEqual([
    ['installSkillFromZip', { path: '/voice.zip', consent: 'c1' }],
    ['setSkillEnabled', { id: 'voice', enabled: true }],
  ]);
  // `reloadSkills` throws here, and the message has to reach the alert instead of getting lost.
  await button('Rescan').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The folder is gone.');
  expect(await accessibilityFaults(document.body)).toEqual([]);
});
