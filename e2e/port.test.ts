/*
 * Drives the matrix of components and platforms with a scripted model and checks when a cell reads
 * as stale or synced. One test ports a component while its spec changes underneath, then has the
 * result reviewed; the other changes a component and its spec on one platform and lets the agent
 * bring the second one up to date. Both line up the model's answers, act in the page, and compare
 * the cells, the files and the last request.
 */
import { writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { recordComponentConformanceForPlatform } from '../lib/components/platform-renderings.ts';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

const BUTTON = 'platforms/react/ds-lib/src/components/Button';
const LABEL = 'platforms/react/ds-lib/src/components/Label';
const SPEC = 'specVersion: 1\nname: Button\ndescription: Starts an action.\n';
/**
 * The keys are whole paths, so a later entry in the same object replaces one of these, as the
 * second test does with the platform.yml of vue.
 */
const library = (platform: string) => ({
  [`platforms/${platform}/platform.yml`]: `id: ${platform}\nname: ${platform}\nframework: ${platform}\n`,
  [`platforms/${platform}/ds-lib/package.json`]: { name: 'ds-lib' },
  [`platforms/${platform}/ds-lib/.storybook/main.ts`]: '',
  [`platforms/${platform}/ds-lib/src/index.ts`]: '',
});

test('a component is ported by the spec of that time, and then reviewed on its own', async () => {
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
    ...library('react'),
    ...library('vue'),
    [`${BUTTON}/Button.tsx`]: 'export const Button = () => <button className="first" />;\n',
    [`${BUTTON}/.corvalen.json`]: { componentId: 'shared-button' },
    [`${LABEL}/Label.tsx`]: 'export {};\n',
    'specs/button.spec.yaml': SPEC,
  });
  const { page, model } = await startWithModel(project);
  const source = '<template><button class="ported" /></template>\n';
  const write = { name: 'write_component', input: { name: 'Button', tsx: source, css: '', stories: '' } };
  const record = { name: 'record_component_conformance', input: { name: 'Button', component_id: 'shared-button' } };
  // The run takes three answers: this text, then the one from otherwise once the script is empty,
  // then 'Ported.', which otherwise has pushed for the question after it.
  model.script.push({ text: 'CONTEXT BRIEF: nothing.' });
  model.otherwise = () => {
    // A teammate's change arrives while the agent is at work.
    writeFileSync(project.at('specs/button.spec.yaml'), `${SPEC}api: { props: [{ name: isBusy }] }\n`);
    model.script.push({ text: 'Ported.' });
    // By now the spec on disk already has isBusy, while the port began without it. The record must
    // hold the spec from the beginning, or the cell would not turn stale below.
    return { calls: [write, record] };
  };
  await page.getByRole('treeitem', { name: 'Label' }).click();
  await page.getByRole('tab', { name: 'Label', selected: true }).waitFor();
  await page.getByRole('tab', { name: 'Matrix' }).click();
  await page.getByRole('button', { name: 'Port', exact: true }).first().click();
  await page.getByText('Ported.').waitFor();
  const ported = 'platforms/vue/ds-lib/src/components/Button';
  // The file may not be there yet or may still lack the id, so the check is repeated until it
  // passes.
  await vi.waitFor(async () =>
    expect(await project.json(`${ported}/.corvalen.json`)).toMatchObject({ componentId: 'shared-button' }),
  );
  // The document that was open before has no part in it.
  expect(await project.text(`${LABEL}/Label.tsx`)).toBe('export {};\n');
  await expect(project.text(`${LABEL}/.corvalen.json`)).rejects.toThrow('ENOENT');

  model.script.push({ text: 'It conforms.' });
  await page.getByRole('tab', { name: 'Matrix' }).click();
  // Reading all inner texts doesn't wait for anything, so the matrix must have drawn its stale
  // cell first.
  await page.getByText('Stale').first().waitFor();
  expect(await page.locator('.component-matrix__cell').allInnerTexts()).toContainEqual(
    expect.stringMatching(/^Stale\s+Resolve$/),
  );
  await page.getByRole('button', { name: 'Review', exact: true }).first().click();
  await page.getByText('It conforms.').waitFor();
  // The request holds the other platform's rendering, not the one that was in hand.
  expect(JSON.stringify(model.questions.at(-1)?.body.messages)).toMatch(/Review .{0,3}Button.*className=.{0,4}first/);
}, 120_000);

test('a property that one platform gets leaves the other behind, until the agent has built it there, too', async () => {
  const inVue = 'platforms/vue/ds-lib/src/components/Button/Button.vue';
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
    ...library('react'),
    ...library('vue'),
    'platforms/vue/platform.yml': 'framework: vue\noutput: { filePattern: "{ComponentName}.vue" }\n',
    [`${BUTTON}/Button.tsx`]: 'export const Button = () => null;\n',
    [inVue]: '<template><button /></template>\n',
    'specs/button.spec.yaml': 'name: Button\napi: { props: [] }\n',
  });
  // Both platforms start out recorded against a spec without properties, so the later change is
  // the only thing that can make one of them stale.
  for (const id of ['react', 'vue']) await recordComponentConformanceForPlatform(project.root, id, 'Button');
  const { page, model, ask } = await startWithModel(project);
  const read = { calls: [{ name: 'read_component', input: { name: 'Button' } }] };
  const write = (tsx: string) => ({ name: 'write_component', input: { name: 'Button', tsx, css: '', stories: '' } });
  // The poll calls this again until the cells match, so each call refreshes the matrix instead of
  // reading the same state twice. The cells come in the order of the platforms: react, then vue.
  const matrix = async () => {
    await page.getByRole('tab', { name: 'Matrix' }).click();
    await page.getByRole('button', { name: 'Refresh' }).click();
    return page.locator('.component-matrix__cell').allInnerTexts();
  };

  const spec = 'name: Button\napi: { props: [{ name: isBusy }] }\n';
  const withSpec = [
    { name: 'update_spec', input: { name: 'Button', yaml: spec } },
    write('export const isBusy = 1;\n'),
  ];
  // No call records conformance for react, yet its cell must read as synced: updating the spec and
  // writing the component in one answer is enough. For vue, nothing was written, so it falls
  // behind.
  model.script.push(read, { calls: withSpec }, { text: 'It can be busy.' });
  await page.getByRole('treeitem', { name: 'Button' }).click();
  await page.getByRole('tab', { name: 'Button', selected: true }).waitFor();
  await ask('Let it be busy');
  await page.getByText('It can be busy.').waitFor();
  await expect.poll(matrix).toEqual(['Synced', expect.stringMatching(/^Stale\s+Resolve$/)]);

  const source = '<template><button :aria-busy="isBusy" /></template>\n';
  const record = { name: 'record_component_conformance', input: { name: 'Button' } };
  // On vue the spec stays as it is, and the agent records the conformance itself, in an answer of
  // its own after the write.
  model.script.push(read, { calls: [write(source)] }, { calls: [record] }, { text: 'Here as well.' });
  await page.getByRole('button', { name: 'Resolve' }).click();
  await page.getByText('Here as well.').waitFor();
  // The request names the difference since the last record of vue: the properties went from an
  // empty list to isBusy, which gives this one line.
  expect(JSON.stringify(model.questions.at(-1)?.body.messages)).toContain('New: api.props.isBusy');
  await expect.poll(matrix).toEqual(['Synced', 'Synced']);
  // The file pattern in the platform.yml of vue turns the name Button into Button.vue, so the
  // source lands in the existing file.
  expect(await project.text(inVue)).toBe(source);
}, 120_000);
