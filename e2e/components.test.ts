import { expect, test } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';

test("a project's commands run once the user has agreed to them", async () => {
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': { hooks: { postWrite: ['echo formatted > "$PWD/done.txt"'] } },
  });
  const { page, window: main } = await startForTest({ projectRoot: project.root });
  const invoke = (name: string, argument?: object) =>
    page.evaluate(([name, argument]) => window.loomDesk?.invoke(name as string, argument), [name, argument] as const);

  const written = invoke('writeComponentFiles', { name: 'Button', tsx: 'x', css: '', stories: '' });
  const question = await deskOf(main);
  expect(await question.textContent('[role=alertdialog]')).toContain('echo formatted > "$PWD/done.txt"');
  await question.click('button:text-is("Run")');
  expect(await written).toEqual({ ok: true, path: project.at('platforms/react/ds-lib/src/components/Button') });
  expect(await project.text('platforms/react/ds-lib/done.txt')).toBe('formatted\n');
  expect(await invoke('listComponents')).toEqual({ components: ['Button'] });
});
