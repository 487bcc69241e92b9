/*
 * Tests the git handlers against real repositories in fresh folders, calling them directly by
 * operation name instead of through the desktop's messages. `openedRepository` makes a repository
 * the open project by writing its root into the settings, which is where the handlers look for it.
 * The last test adds a cloud project and a remote, to see how a pull deals with work that the sync
 * has brought.
 */
import { expect, test } from 'vitest';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import { freshHome, type Project } from '../e2e/harness/project.ts';
import { commitAll, freshRepository, putUnderGit, withRemote } from '../e2e/harness/repository.ts';
import { formatJson } from '../lib/files/json-file.ts';
import { readSettings, updateSettings } from '../lib/settings/settings-store.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import { registerGitHandlers } from './git.ts';

const services = new Map(registerGitHandlers().map(({ operation, handler }) => [operation.name, handler]));
/**
 * A name that isn't registered gives undefined instead of failing, so a misspelt operation shows
 * up only in the expectation.
 */
const ask = (name: string, argument?: unknown) => services.get(name)?.(argument);

async function openedRepository(files: Record<string, string | object>): Promise<Project> {
  const { project } = await freshRepository(files);
  await updateSettings(() => ({ projectRoot: project.root }));
  return project;
}

test('without an open project every answer says what to do', async () => {
  await freshHome();
  const refusal = {
    ok: false,
    error: 'No project root configured. Open Settings to select your project directory.',
  };
  // The names cover both wrappers in `git.ts`: `gitPush` and `gitCheckout` take the sync's turn,
  // the others don't. The refusal has to be the same record from each.
  for (const name of ['gitStatus', 'gitLog', 'gitPush', 'gitProjectModeGet'])
    expect(await ask(name, {})).toEqual(refusal);
  expect(await ask('gitCheckout', { branch: 'main' })).toEqual(refusal);
});

test('a commit leaves out what the active platform declares', async () => {
  const project = await openedRepository({
    'platforms/platforms.json': { active: 'lit', platforms: ['lit'] },
    'platforms/lit/platform.yml': 'hooks: { gitExclude: ["", drafts/, 7] }',
  });
  await project.lay({ 'drafts/a.json': '', 'a.json': '' });
  // Of the three declared patterns only `drafts/` is usable; the empty text and the number are
  // dropped. So `a.json` is committed, and `drafts/` is still reported as changed.
  expect(await ask('gitCommit', { message: 'Part' })).toMatchObject({ ok: true, message: 'Part' });
  expect(await ask('gitStatus')).toMatchObject({ changedFiles: ['drafts/'] });
});

test('whether a project uses git is its own choice, and before that the one of older settings', async () => {
  const project = await openedRepository({ 'a.json': '' });
  expect(await ask('gitProjectModeGet')).toEqual({ mode: null });
  await updateSettings(() => ({ gitEnabled: true }));
  expect(await ask('gitProjectModeGet')).toEqual({ mode: 'enabled' });
  // A project file with an unknown mode or a wrong shape still outranks the older setting:
  // `gitEnabled` is true here, yet the mode is null and not `enabled`.
  for (const unknown of [{ mode: 'sometimes' }, 'broken']) {
    await project.lay({ '.corvalen/git.json': unknown });
    expect(await ask('gitProjectModeGet')).toEqual({ mode: null });
  }
  expect(await ask('gitProjectModeSet', { mode: 'enabled' })).toEqual({ ok: true });
  expect(await project.text('.corvalen/git.json')).toBe(formatJson({ mode: 'enabled' }));
  // The mode file itself doesn't appear among the changes, only `.gitignore` does.
  expect(await ask('gitStatus')).toMatchObject({ changedFiles: ['.gitignore'] });
});

test('a pull leaves what the cloud has brought since the commit', async () => {
  const file = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  const { cloud, project, folder } = await openCloudProject({ '.gitignore': '.corvalen/\ntokens/', [file]: 'first' });
  const repository = await putUnderGit(folder);
  await withRemote(repository);
  await folder.lay({ [file]: 'second' });
  await commitAll(repository, 'Second');
  await repository.run('push', '--quiet');
  // Puts the branch and the file back to `first` while the remote keeps `second`, so there is
  // exactly one commit to pull.
  await repository.run('reset', '--quiet', '--hard', 'HEAD~1');
  // The cloud's history now holds the remote's text and a later one, which makes `second` an
  // overtaken state of the file.
  for (const text of ['second', 'third']) writeUnit(project, 'Button', { 'Button.tsx': text });
  const { corvalenSessionToken: token = '' } = await readSettings();
  await folder.lay({ [file]: 'third' });
  const connection = { controlPlaneUrl: cloud.address, token, projectKey: String(project.uuid) };
  await syncComponents(await openCopy(folder.root, connection));
  expect(await ask('gitPull', {})).toEqual({ ok: true });
  expect(await folder.text(file)).toBe('third');
  // The pull has taken the commit, so nothing is behind, but the file kept `third` and therefore
  // counts as changed against `second`.
  expect(await ask('gitStatus')).toMatchObject({ behind: 0, changedFiles: [file] });
});
