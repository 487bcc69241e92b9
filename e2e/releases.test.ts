import { expect, test, vi } from 'vitest';
import { openCopy } from '../lib/sync/copy.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { branchOf, readUnit } from '../stand-ins/cloud/cloud-project.ts';
import { freshCloud, freshCopy } from './harness/cloud.ts';
import { startWithModel } from './harness/scripted-model.ts';

const LIBRARY = 'platforms/react/ds-lib';
const BUTTON = `${LIBRARY}/src/components/Button/Button.tsx`;

test('work goes from a question over a copy and its review to everyone', async () => {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  const files = {
    'corvalen.yml': `cloud: { project: ${project.uuid} }\n`,
    'platforms/react/platform.yml': 'id: react\n',
    [`${LIBRARY}/package.json`]: { name: 'ds-lib' },
    [`${LIBRARY}/.storybook/main.ts`]: '',
  };
  const noor = await freshCopy(cloud, project, { ...files, [BUTTON]: 'export const Button = "plain";\n' }, 'Noor');
  await syncTokens(await openCopy(noor.folder.root, noor.config));
  await noor.sync();
  const mira = await freshCopy(cloud, project, files);
  // This copy was laid out without the button and gets it from the cloud, where the first copy has
  // just put it.
  await mira.sync();
  // Protected only now, so that the first sync above could still put its files on the main branch.
  Object.assign(branchOf(project, 'main'), { isProtected: true, requiresReview: true });

  const { page, model, ask } = await startWithModel(mira.folder, [], {
    controlPlaneUrl: cloud.address,
    corvalenSessionToken: mira.token,
  });
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

  // Nothing happens to the shared copy before the question is answered.
  await page.getByRole('treeitem', { name: 'Button' }).click();
  await page.getByRole('tab', { name: 'Button', selected: true }).waitFor();
  const patch = { file: 'tsx', operations: [{ search: 'plain', replace: 'calm' }] };
  model.script.push(
    { calls: [{ name: 'read_component', input: { name: 'Button' } }] },
    { calls: [{ name: 'patch_component', input: { name: 'Button', patches: [patch] } }] },
    { text: 'It is calmer.' },
  );
  await ask('Make the button calmer');
  const question = page.getByRole('dialog', { name: 'Start your own copy for this work?' });
  await question.waitFor();
  // The suggested name is made from the request, "Make the button calmer".
  expect(await question.getByLabel('Name of the new copy').inputValue()).toBe('update-button-calmer');
  await press('Create copy & start');
  await page.getByText('It is calmer.').waitFor();

  await page.getByRole('tab', { name: 'Releases' }).click();
  await page.getByText('You are working on your own copy.').waitFor();
  await press('Share for review');
  await page.getByLabel('What changed').fill('Calmer buttons');
  await press('Share');
  await page.getByText('Shared for review — "Calmer buttons" is now waiting in step 2').waitFor();
  // Sharing alone changes nothing for others: the main branch still has the old text.
  expect(readUnit(project, 'Button')).toEqual({ 'Button.tsx': 'export const Button = "plain";\n' });

  // Noor gets a change of the same component through meanwhile, and approves this one.
  branchOf(project, 'main').isProtected = false;
  // Both versions now start from "plain": one says "calm", the other "plain, and round".
  // Protection is lifted just for this sync, so that it reaches the main branch without a review.
  await noor.folder.lay({ [BUTTON]: 'export const Button = "plain, and round";\n' });
  await noor.sync();
  branchOf(project, 'main').isProtected = true;
  // The approval is written straight into the cloud's record, so the page learns of it only by
  // checking again.
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  await press('Check now');
  await page.getByText('Approved').first().waitFor();
  // The button for adding is pressed only once the region lists at least one item. The whole path
  // is walked twice, as the first attempt is cancelled.
  const add = async () => {
    await press('Add to shared copy…');
    await page.getByRole('region', { name: 'Add “Calmer buttons”' }).getByRole('listitem').first().waitFor();
    await press('Add for everyone');
  };

  // Without a working agent the designer chooses, or leaves all as it is.
  const { mood } = model;
  // Every question to the model now fails with 401, so the agent can't combine the versions and
  // the choice falls to the designer. Cancelling must leave the release open for another attempt.
  model.mood = { kind: 'refusing', answer: { status: 401 } };
  await add();
  const settling = page.getByRole('dialog', { name: 'Which version of Button stays?' });
  await settling.getByRole('button', { name: 'View the shared copy' }).click();
  await settling.getByText('plain, and round').waitFor();
  await settling.getByRole('button', { name: 'Cancel' }).click();
  await page.getByText("The agent didn't finish combining 'Button'").waitFor();
  model.mood = mood;

  // The combined text keeps a part of each side: "calm" from the review and "and round" from the
  // shared copy.
  model.script.push(
    { calls: [{ name: 'read_component', input: { name: 'Button' } }] },
    {
      calls: [
        { name: 'write_component', input: { name: 'Button', tsx: 'export const Button = "calm, and round";\n' } },
      ],
    },
    { text: 'Both are in it.' },
  );
  await add();
  await page.getByText('Done — "Calmer buttons" is now in the shared copy, and you\'re back on it.').waitFor();

  await vi.waitFor(async () =>
    expect(await mira.folder.text(BUTTON)).toBe('export const Button = "calm, and round";\n'),
  );
  // The other copy receives the result through an ordinary sync, which shows that it has reached
  // the shared copy and not just the folder where it was combined.
  await noor.sync();
  expect(await noor.folder.text(BUTTON)).toBe('export const Button = "calm, and round";\n');
}, 180_000);
