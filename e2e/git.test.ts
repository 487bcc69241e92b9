/*
 * Takes a changed repository through branch, commit and pull request by clicks in the application.
 * Git believes in a GitHub remote but pushes to a folder on this machine, and the browser's opener
 * is watched, so the final address can be compared without a visit to it.
 */
import { expect, test, vi } from 'vitest';
import { startForTest } from './harness/application.ts';
import { withGh } from './harness/fake-gh.ts';
import { watchOpener } from './harness/opener.ts';
import { freshRepository, withRemote } from './harness/repository.ts';

test('a designer takes a change from the disk to a pull request', async () => {
  const here = await freshRepository({ 'tokens/brands.json': { active: 'default', brands: ['default'] } });
  const remote = await withRemote(here);
  const address = 'https://github.com/team/design.git';
  await here.run('remote', 'set-url', 'origin', address);
  // insteadOf makes git swap the address only when it connects. The configured one stays that of
  // GitHub, from which the address of the pull request is built.
  await here.run('config', `url.${remote.root}.insteadOf`, address);
  // The application has another home folder.
  await here.run('config', 'user.name', 'Ada');
  await here.run('config', 'user.email', 'ada@example.org');
  // A machine that runs the test may have the real one.
  await withGh(here, {});
  // Has to be set before the application starts, so that its git commands find the prepared
  // programs.
  vi.stubEnv('PATH', here.repository.env.PATH);
  const openedAddress = await watchOpener();
  const { page } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    projectRoot: here.project.root,
  });

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Git repository found');
  await press('Use git');
  await page.getByPlaceholder('New branch name').fill('component/IconButton');
  await press('New branch');
  await page.getByText('Branch created.').waitFor();
  await page.getByPlaceholder('Commit message').fill('Add the icon button');
  await press('Commit');
  await page.getByText('Changes committed.').waitFor();
  await vi.waitFor(async () => expect(await page.getByLabel('Description').inputValue()).toContain('Add the icon'));
  await press('Open pull request');
  await page.getByText('Finish opening the pull request in your browser.').waitFor();

  // The branch component/IconButton gives the title "Icon Button". The body holds the commit
  // message as a list item, a blank line and a closing sentence, all percent-encoded.
  expect(await openedAddress()).toBe(
    'https://github.com/team/design/compare/main...component/IconButton?expand=1&title=Icon%20Button&body=-%20Add%20the%20icon%20button%0A%0AOpened%20from%20Corvalen.',
  );
  // Equal hashes show that the branch was pushed with its newest commit.
  expect(await here.run('rev-parse', 'origin/component/IconButton')).toBe(await here.run('rev-parse', 'HEAD'));
}, 120_000);
