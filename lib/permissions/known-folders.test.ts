/*
 * Takes a folder that nobody has vouched for through refusal, reopening and approval, with
 * settings on disk and a fake user who answers. All steps share the settings, the kept approvals
 * and the spy's call count, so their order matters. Folders are heeded first, the clone becomes
 * the open project after that, and each count includes the earlier prompts.
 */
import { symlink } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { runProcess } from '../process/run-process.ts';
import { writeSettings } from '../settings/settings-store.ts';
import {
  askAboutProject,
  doProgramsWait,
  forgetRefusals,
  mayRun,
  mayRunPrograms,
  requirePrograms,
} from './approved-commands.ts';
import { heedFolders, knowFolder } from './known-folders.ts';
import { type AskUser, askUserWith } from './permission.ts';
import { projectCommands } from './project-commands.ts';

test("a stranger's folder runs nothing before the answer, whoever forgets to ask, and nothing once it is only looked at", async () => {
  const ask = vi.fn<AskUser>(async () => false);
  askUserWith(ask);
  const [own, former, made, clone] = await Promise.all([
    freshProject(),
    freshProject(),
    freshProject(),
    freshProject({ 'corvalen.yml': 'tokens: { build: { command: make } }' }),
  ]);
  // Has to be there before heedFolders, which takes the folders it finds in the settings as known.
  // The folder in made is in none of them and needs knowFolder.
  await freshHome({
    '.loom-desk/settings.json': { recentProjects: [{ path: former.root }], projectRoot: own.root },
  });
  await heedFolders();
  await knowFolder(made.root);
  for (const { root } of [own, former, made]) expect(await mayRunPrograms(root)).toBe(true);
  expect(ask).not.toHaveBeenCalled();

  // Opened, though the studio ends before the answer: by the next start it is no better known.
  await writeSettings({ projectRoot: clone.root, recentProjects: [{ path: clone.root, name: '', lastOpenedAt: '' }] });
  // By now the user folder has its own approval, so recent projects aren't taken over again and
  // the clone stays unknown.
  await heedFolders();
  // Starts a program without asking, so only the guard that heedFolders sets can stop it.
  const forgetful = () => runProcess(process.execPath, ['--version'], { cwd: clone.root });
  await expect(forgetful()).rejects.toThrow('programs wait');
  // Asked at the same time, these three share one prompt.
  const answers = [
    mayRunPrograms(clone.root),
    mayRun(clone.root, await projectCommands(clone.root)),
    requirePrograms(clone.root).catch(String),
  ];
  expect(await Promise.all(answers)).toEqual([false, false, expect.stringContaining('programs wait')]);
  expect(ask).toHaveBeenCalledTimes(1);
  expect(ask.mock.calls[0]?.[1].map(({ kind }) => kind)).toEqual(['programs', 'command']);

  // Also when it is opened again, until the user wishes to be asked.
  await askAboutProject(clone.root);
  expect([await mayRunPrograms(clone.root), await doProgramsWait(clone.root)]).toEqual([false, true]);
  expect(ask).toHaveBeenCalledTimes(1);
  // The refusal is kept, so a new answer counts only after forgetRefusals.
  ask.mockResolvedValue(true);
  await forgetRefusals(clone.root);
  expect([
    await mayRunPrograms(clone.root),
    await mayRun(clone.root, await projectCommands(clone.root)),
    await doProgramsWait(clone.root),
  ]).toEqual([true, true, false]);
  expect(ask).toHaveBeenCalledTimes(2);
  await forgetful();

  // Another way to the same folder.
  const way = made.at('way');
  await symlink(clone.root, way);
  expect(await mayRun(way, await projectCommands(way))).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});
