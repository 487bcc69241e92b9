/*
 * Takes one button through a whole conversation with a scripted model: the user picks the kind of
 * change, answers the model's question and approves its plan, and the patched file ends up
 * committed. The script is laid out before the first of these choices, and its answers have to
 * stand in the order in which the conversation needs them.
 */
import { expect, test, vi } from 'vitest';
import { freshProject } from './harness/project.ts';
import { putUnderGit } from './harness/repository.ts';
import { startWithModel } from './harness/scripted-model.ts';

const LIBRARY = 'platforms/react/ds-lib';
const BUTTON = `${LIBRARY}/src/components/Button/Button.tsx`;

test('a change goes from the intake over questions and a plan to a commit', async () => {
  const project = await freshProject({
    '.corvalen/git.json': { mode: 'enabled' },
    '.gitignore': '.corvalen/\n',
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': 'id: react\n',
    [`${LIBRARY}/package.json`]: { name: 'ds-lib' },
    [`${LIBRARY}/.storybook/main.ts`]: '',
    [BUTTON]: 'export const Button = () => <button className="plain" />;\n',
  });
  const repository = await putUnderGit(project);
  const { page, model } = await startWithModel(project);
  const press = (name: string | RegExp) => page.getByRole('button', { name }).click();

  await page.getByRole('treeitem', { name: 'Button' }).click();
  await page.getByRole('tab', { name: 'Button', selected: true }).waitFor();
  await page.getByText('What do you want to change?').waitFor();
  // The label is how the test finds the field again further down, so both must read the same.
  const field = { id: 'tone', type: 'text', label: 'Which tone?' };
  // Turns className="plain" into className="calm". The search text has to occur in the file laid
  // above.
  const patch = { file: 'tsx', operations: [{ search: 'plain', replace: 'calm' }] };
  model.script.push(
    { text: '{}' },
    { text: 'CONTEXT BRIEF: nothing.' },
    { calls: [{ name: 'present_questionnaire', input: { title: 'Button', sections: [{ fields: [field] }] } }] },
    { calls: [{ name: 'present_plan', input: { title: 'Calmer', steps: [{ title: 'Patch', detail: 'The class' }] } }] },
    { calls: [{ name: 'read_component', input: { name: 'Button' } }] },
    { calls: [{ name: 'patch_component', input: { name: 'Button', patches: [patch] } }] },
    { text: 'It is calmer.' },
  );
  await press(/^Appearance/);
  await press('Next');
  await press('Skip');
  await page.getByLabel('Which tone?').fill('Soft');
  await press('Continue with these choices');
  await page.getByRole('dialog').waitFor();
  await press('Approve');
  await page.getByText('It is calmer.').waitFor();
  // Polled, since the commit may land after the closing text. The newest comes first, and the
  // exact match rules out a third commit.
  await vi.waitFor(async () => expect(await repository.run('log', '--format=%s')).toBe('Update Button\nFirst'));
  // The exact match also means that no second branch is left over.
  expect(await repository.run('branch', '--format=%(refname:short)')).toBe('main');
  expect(await project.text(BUTTON)).toContain('calm');
}, 120_000);
