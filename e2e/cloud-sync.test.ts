/*
 * Runs the application on a project folder while a second copy of the same cloud project changes
 * two components. One change touches nothing local and must arrive by itself; the other collides
 * with a local edit and must wait as a conflict. Meanwhile the test types into the request field,
 * so that any dialog or lost focus shows up in the text.
 */
import { expect, test, vi } from 'vitest';
import { readUnit } from '../stand-ins/cloud/cloud-project.ts';
import { startForTest } from './harness/application.ts';
import { freshCloud, freshCopy } from './harness/cloud.ts';
import { PROJECT_FILES } from './harness/platform-project.ts';
import { freshProject } from './harness/project.ts';

const place = (name: string) => `platforms/react/ds-lib/src/components/${name}/${name}.tsx`;
const source = (name: string, type = 'button') => `export const ${name} = () => <button type="${type}" />;\n`;

test('teammates’ changes come by themselves, and take the focus from nobody who types', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const folder = await freshProject({
    ...PROJECT_FILES,
    'corvalen.yml': `${PROJECT_FILES['corvalen.yml']}cloud: { project: ${project.uuid} }\n`,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    [place('Button')]: source('Button'),
    [place('Card')]: source('Card'),
  });
  const { page } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: cloud.openStudio('Mira Okafor'),
    projectRoot: folder.root,
  });
  const chip = page.getByRole('button', { name: /^main/ });
  await chip.getByLabel('Live').waitFor();
  // The cloud must hold both sides' starting point before the second copy is made from it.
  await vi.waitFor(() => expect(readUnit(project, 'Card')).toMatchObject({ 'Card.tsx': source('Card') }), 30_000);

  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await noor.sync();
  const request = page.locator('#studio-taskbar-input');
  await request.pressSequentially('A date');
  await noor.folder.lay({ [place('Button')]: source('Button', 'submit'), [place('Card')]: source('Card', 'submit') });
  // Card now differs on both sides from the synced `button`: `submit` there, `reset` here. Button
  // has changed only there, so it can be taken over without a question.
  await folder.lay({ [place('Card')]: source('Card', 'reset') });
  await noor.sync();
  await vi.waitFor(async () => expect(await folder.text(place('Button'))).toBe(source('Button', 'submit')), 30_000);
  await page.getByRole('button', { name: 'main 1' }).waitFor();
  // Typed at the page and not at the field, so the words reach the field only if it has kept the
  // focus.
  await page.keyboard.type(' picker');
  expect(await request.inputValue()).toBe('A date picker');
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await folder.text(place('Card'))).toBe(source('Card', 'reset'));

  // Leaving the field is what lets the waiting question appear.
  await request.blur();
  await page.getByRole('dialog', { name: 'Resolve conflicts' }).waitFor();
}, 180_000);
