import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Settings } from '../common/account/settings.ts';
import { deskOf } from '../desktop/shell.ts';
import { controlPlane } from '../stand-ins/control-plane.ts';
import { modelProvider } from '../stand-ins/model-provider.ts';
import type { StandInServer } from '../stand-ins/stand-in-server.ts';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';

/**
 * The stop is registered only once the start has succeeded, and it runs whether the test passes or
 * fails. The type parameter keeps the concrete server type, so a caller can still reach members
 * such as `received`. It must be called while a test is running, since `onTestFinished` belongs to
 * the current test.
 */
async function started<Server extends StandInServer>(server: Server): Promise<Server> {
  await server.start();
  onTestFinished(() => server.stop());
  return server;
}

/**
 * The given settings are spread last, so they win over the accepted terms and the project root set
 * here. It returns with the provider page asked for but not awaited; the callers' next locators do
 * the waiting.
 */
async function openProviderSettings(settings: Settings) {
  const { root } = await freshProject({ 'tokens/colour.json': {} });
  const application = await startForTest({ termsAcceptedVersion: '2.0', projectRoot: root, ...settings });
  await application.page.getByRole('button', { name: 'Settings' }).click();
  await application.page.getByRole('link', { name: 'AI Provider' }).click();
  return application;
}

/**
 * Reads the file anew on each call and rejects if it is missing or isn't complete JSON. A caller
 * that can't be sure of the moment has to retry, as the first-run test does.
 */
const storedIn = async (home: string): Promise<Settings> =>
  JSON.parse(await readFile(join(home, '.loom-desk', 'settings.json'), 'utf8'));

test('whoever starts with a broken settings file learns where it is kept', async () => {
  // The comma before the closing brace makes this invalid JSON, so it is passed as a string: no
  // settings object could express it.
  const { window, home } = await startForTest('{"apiKey": "mine",}');
  // Text is matched by substring, so the path may stop at the dash and whatever follows it in the
  // file name needn't be known.
  const told = (await deskOf(window)).getByText(`${home}/.loom-desk/settings.json.broken-`);
  await told.waitFor();
});

test('a model key does not go along to another provider', async () => {
  const models = await started(modelProvider());
  const { page, home } = await openProviderSettings({ apiKey: 'sk-stand-in', baseUrl: `${models.address}/v1` });
  // Without `exact`, the label would match any other label that contains "Model". `selectOption`
  // also waits for the option to exist, so the provider is switched only after the model list has
  // it.
  await page.getByLabel('Model', { exact: true }).selectOption('claude-haiku-5-5');
  await page.getByRole('button', { name: 'OpenAI Compatible' }).click();
  await page.getByRole('button', { name: 'Save changes' }).click();
  await page.getByText('Settings saved.').waitFor();
  await page.getByText('Not set').waitFor();
  expect(await storedIn(home)).toMatchObject({ provider: 'openai', apiKey: '', baseUrl: 'https://api.openai.com/v1' });
});

test('a model key does not become a session of the account', async () => {
  const plane = await started(controlPlane());
  const { page } = await openProviderSettings({ apiKey: 'sk-of-my-own', controlPlaneUrl: plane.address });
  await page.getByRole('button', { name: 'Corvalen hosted' }).click();
  await page.getByRole('button', { name: 'Save changes' }).click();
  await page.getByText('Settings saved.').waitFor();
  await page.getByText('Needs sign-in').waitFor();
  // Not awaited here, so that the rejection reaches `rejects` below instead of ending the test.
  const teams = page.evaluate(() => window.loomDesk?.invoke('listCorvalenTeams'));
  await expect(teams).rejects.toThrow('Sign in to Corvalen to switch teams.');
  // The whole record is turned into one string, so the key would be found in whichever recorded
  // field it had travelled.
  expect(JSON.stringify(plane.received)).not.toContain('sk-of-my-own');
});

test('a request without a key leads to the settings, and the keyboard goes on there', async () => {
  const { root } = await freshProject({ 'tokens/colour.json': {} });
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', aiSetupCompleted: true, projectRoot: root });
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.getByRole('textbox', { name: /^Describe a/ }).fill('A price tag');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Open the provider’s settings' }).press('Enter');
  // `main:focus` matches only if the main area itself holds the focus, not a control inside it.
  // The button was pressed with Enter for the same reason: no mouse click helps the focus along.
  await page.locator('main:focus', { hasText: 'Anthropic API Key' }).waitFor();
});

test('the first run leads from a refused key to a chosen model and on', async () => {
  const models = await started(modelProvider());
  const { page, home } = await startForTest({ termsAcceptedVersion: '2.0' });
  await page.getByRole('button', { name: "I'll use my own API key instead" }).click();
  await page.getByRole('radio', { name: /^OpenAI Compatible/ }).check();
  await page.getByLabel('Base URL').fill(`${models.address}/v1`);
  await page.getByLabel('API Key').fill('sk-mistyped');
  await page.getByRole('button', { name: 'Save key' }).click();
  const refusal = page.getByText(/^The provider refused this key/);
  await refusal.waitFor();
  // In sight, and not below the buttons that keep to the window's bottom.
  const isOnTop = (line: Element) => {
    // Probes a point 4 pixels in from the left at half height: a line from 100 to 120 is probed at
    // 110. `elementFromPoint` gives the topmost element there, or null outside the viewport, so a
    // covered line and one scrolled out of sight both give false.
    const { left, top, bottom } = line.getBoundingClientRect();
    return document.elementFromPoint(left + 4, (top + bottom) / 2) === line;
  };
  await expect.poll(() => refusal.evaluate(isOnTop)).toBe(true);
  await page.getByLabel('API Key').fill('sk-stand-in');
  // `fill` has left the focus in the key field, so Enter acts on the form from there.
  await page.keyboard.press('Enter');
  await page.locator('select').selectOption('claude-haiku-5-5');
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('button', { name: /^Open Project/ }).waitFor();
  // The welcome screen may show before the file is written. A failed read or parse inside the
  // callback is retried just like a failed comparison.
  await vi.waitFor(async () =>
    expect(await storedIn(home)).toMatchObject({
      provider: 'openai',
      apiKey: 'sk-stand-in',
      baseUrl: `${models.address}/v1`,
      model: 'claude-haiku-5-5',
      aiSetupCompleted: true,
    }),
  );
});

test('a platform turned on in the settings is declared in the project and offered in the header', async () => {
  const project = await freshProject({ 'tokens/colour.json': {} });
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Project' }).click();
  expect(await page.getByRole('checkbox', { name: 'React' }).isDisabled()).toBe(true);
  await page.getByRole('checkbox', { name: 'Vue' }).click();
  await page.getByText('Multi-platform').waitFor();
  await page.getByRole('tab', { name: 'Matrix' }).waitFor();
  expect(await project.text('corvalen.yml')).toContain('enabled: [react, vue]');

  // A teammate's choice arrives while the page is open.
  await project.lay({ 'corvalen.yml': 'platforms: { enabled: [react, lit, vue] }\n' });
  // Turning Vue off must start from the list now on disk: [react, lit, vue] becomes [react, lit].
  // Had the page written from the list it saved earlier, [react, vue], the teammate's `lit` would
  // be lost.
  await page.getByRole('checkbox', { name: 'Vue' }).click();
  await vi.waitFor(async () => expect(await project.text('corvalen.yml')).toContain('enabled: [react, lit]'));
});
