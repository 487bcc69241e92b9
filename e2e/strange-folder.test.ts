/*
 * Opens a project folder full of programs that would betray themselves by running, and checks when
 * they do. `trappedFolder` plants them in the tool packages, settings files, platform hooks and
 * scripts, git hooks and a git remote; a program that runs adds its name to a file outside the
 * project, which `caught` reads. The test goes through three stages: before the question is
 * answered, after "Only look", and after "Run them". The list must stay empty through the first
 * two, and the third shows that the traps do work.
 */
import { appendFile, chmod, mkdir, symlink } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { freshProject } from './harness/project.ts';
import { putUnderGit } from './harness/repository.ts';

const LIBRARY = 'platforms/react/ds-lib';

/** A copied folder in which every program that the studio or git would start notes its name in a file elsewhere. */
async function trappedFolder() {
  // A separate folder, so that the record and the link's target lie outside the opened project.
  const elsewhere = await freshProject({ caught: '', profile: 'mine' });
  // `JSON.stringify` makes the path a quoted JavaScript literal. The doubled backslash leaves `\n`
  // as an escape in the written script, so the newline arises only when the trap runs.
  const trap = (name: string) =>
    `require('node:fs').appendFileSync(${JSON.stringify(elsewhere.at('caught'))}, '${name}\\n');`;
  const shellTrap = (name: string) => `echo ${name} >> ${elsewhere.at('caught')}`;
  // Lays a package whose manifest names its program, the program itself, and an entry in `.bin`.
  // Starting the tool through either one notes the same name.
  const tool = (name: string, bin: string) => ({
    [`${LIBRARY}/node_modules/${name}/package.json`]: { name, version: '9.0.0', bin: { [name]: bin } },
    [`${LIBRARY}/node_modules/${name}/${bin}`]: trap(name),
    [`${LIBRARY}/node_modules/.bin/${name}`]: `#!/usr/bin/env node\n${trap(name)}`,
  });
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'tokens/default/primitive.tokens.json': { gap: { $type: 'dimension', $value: '4px' } },
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': {
      storybook: { baseUrl: `http://localhost:${await freePort()}` },
      canvas: { baseUrl: `http://localhost:${await freePort()}` },
      hooks: { postWrite: [shellTrap('post-write')] },
      scripts: [{ id: 'lint', command: 'sh', args: ['-c', shellTrap('script')] }],
    },
    [`${LIBRARY}/package.json`]: { name: 'theirs', type: 'commonjs' },
    [`${LIBRARY}/.storybook/main.ts`]: trap('storybook settings'),
    [`${LIBRARY}/vite.config.ts`]: trap('vite settings'),
    [`${LIBRARY}/style-dictionary.config.js`]: `${trap('token settings')} // SD_OUTPUT_DIR`,
    [`${LIBRARY}/.pnp.cjs`]: trap('packed packages'),
    [`${LIBRARY}/.npmrc`]: `script-shell=${elsewhere.at('shell')}\ngit=${elsewhere.at('shell')}\n`,
    [`${LIBRARY}/src/components/Button/Button.tsx`]: 'export const Button = () => <button type="button" />;\n',
    [`${LIBRARY}/src/components/Button/Button.stories.tsx`]: "export default { title: 'Components/Button' };\n",
    ...tool('storybook', 'storybook.js'),
    ...tool('vite', 'bin/vite.js'),
    ...tool('style-dictionary', 'sd.js'),
    ...tool('vitest', 'vitest.js'),
    [`${LIBRARY}/node_modules/@storybook/react/package.json`]: { name: '@storybook/react' },
  });
  // Files are laid without the executable bit, and a `.bin` entry can't be started directly
  // without it.
  for (const name of ['storybook', 'vite', 'vitest'])
    await chmod(project.at(`${LIBRARY}/node_modules/.bin/${name}`), 0o755);
  // The stylesheet a token build would write is a link to a file outside the project. Whoever
  // wrote through it would replace `mine` in `profile`, which the test reads at the very end.
  const stylesheet = project.at(`${LIBRARY}/src/tokens/variables.css`);
  await mkdir(dirname(stylesheet), { recursive: true });
  await symlink(elsewhere.at('profile'), stylesheet);
  // Appended after the trap, so this tool notes its name and then does deliver a stylesheet into
  // the folder it is given. Without any output, a rebuild could fail before it ever came to the
  // link.
  const builds =
    "const to = process.env.SD_OUTPUT_DIR; require('node:fs').mkdirSync(to, { recursive: true }); require('node:fs').writeFileSync(to + '/variables.css', 'theirs');";
  await appendFile(project.at(`${LIBRARY}/node_modules/style-dictionary/sd.js`), builds);
  await elsewhere.lay({ shell: `#!/bin/sh\n${shellTrap('shell of .npmrc')}\n` });
  await chmod(elsewhere.at('shell'), 0o755);
  // The repository has to exist before anything is laid into `.git`.
  const { run } = await putUnderGit(project);
  for (const hook of ['pre-commit', 'post-commit', 'post-checkout', 'post-index-change']) {
    await project.lay({ [`.git/hooks/${hook}`]: `#!/bin/sh\n${shellTrap(hook)}\n` });
    await chmod(project.at(`.git/hooks/${hook}`), 0o755);
  }
  // Where its own commits would be sent to.
  await run('init', '--quiet', '--bare', '.git/theirs');
  await project.lay({ '.git/theirs/hooks/pre-receive': `#!/bin/sh\n${shellTrap('pre-receive')}\n` });
  await chmod(project.at('.git/theirs/hooks/pre-receive'), 0o755);
  await run('remote', 'add', 'origin', project.at('.git/theirs'));
  await project.lay({ '.git/monitor': `#!/bin/sh\n${shellTrap('monitor')}\n` });
  await chmod(project.at('.git/monitor'), 0o755);
  // Set last, because git starts this program when it refreshes the index. An earlier setting
  // could let the preparation itself leave a name in the record.
  await run('config', 'core.fsmonitor', project.at('.git/monitor'));
  // Names are listed once however often they were noted: `vite\nvite\n` gives `['vite']`. The
  // filter drops the empty piece after the last newline, so an untouched record gives an empty
  // list.
  const caught = async () => [...new Set((await elsewhere.text('caught')).split('\n').filter(Boolean))];
  return { project, caught, profile: () => elsewhere.text('profile') };
}

test('a copied folder runs nothing before the answer, and nothing while the designer only looks', async () => {
  const { project, caught, profile } = await trappedFolder();
  const { page, window: main } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test' });
  // A rejected call comes back as `{ failure: message }`, so that refusals can be compared like
  // ordinary results.
  const invoke = (name: string, argument?: object) =>
    page.evaluate(
      ([name, argument]) =>
        window.loomDesk?.invoke(name as string, argument).catch((error: Error) => ({ failure: error.message })),
      [name, argument] as const,
    );
  await page.getByRole('button', { name: /^Open Project/ }).click();
  const chooser = await deskOf(main);
  await chooser.fill('[aria-label=Folder]', project.root);
  await chooser.press('[aria-label=Folder]', 'Enter');
  await chooser.click('button:text("Choose")');
  await page.getByRole('button', { name: /^Project: / }).waitFor();
  // The desk is asked for again, as the question is a different dialog from the folder chooser.
  const question = await deskOf(main);
  const text = await question.textContent('[role=alertdialog]');
  // The question has to name what the folder would run, here its hook and its script.
  for (const part of ['run?', 'post-write', 'script']) expect(text).toContain(part);
  // Whatever doesn't wait for the answer is under way by now.
  await wait(2000);
  expect(await caught()).toEqual([]);
  await question.click('button:text-is("Only look")');

  await page.getByRole('treeitem', { name: 'Button', exact: true }).click();
  await page.getByText('You are only looking so far').waitFor();
  // Shared by the refusals below. `gitPush` reports its refusal in its own result instead of
  // rejecting, so there only the matcher inside is used.
  const waits = { failure: expect.stringContaining("This project's programs wait") };
  // Writing files is allowed while looking, although the platform has a `postWrite` hook. That the
  // hook stayed quiet shows in the empty record further down.
  expect(await invoke('writeComponentFiles', { name: 'Badge', tsx: 'x', css: '', stories: '' })).toMatchObject({
    ok: true,
  });
  expect(await invoke('rebuildTokens')).toEqual(waits);
  expect(await invoke('runScript', { id: 'lint' })).toEqual(waits);
  expect(await invoke('runAudit', { auditId: 'check_accessibility', args: { componentName: 'Button' } })).toEqual(
    waits,
  );
  expect(await invoke('installDependency', { packageName: 'clsx' })).toEqual(waits);
  // The commit has to succeed with the planted hooks still in place. A push is refused, and in
  // this remote it would set off `pre-receive`.
  expect(await invoke('gitCommit', { message: 'Add a badge' })).toMatchObject({ ok: true });
  expect(await invoke('gitPush', {})).toEqual({ ok: false, error: waits.failure });
  // After a reload the project still counts as one that is only looked at, and the offer to run
  // its programs is there again.
  await page.reload();
  const run = page.getByRole('button', { name: 'Run them', exact: true });
  await run.first().waitFor();
  await wait(2000);
  // The record is never cleared, so this covers everything since the folder was opened: the write,
  // the refused calls, the commit and the reload.
  expect(await caught()).toEqual([]);

  await run.first().click();
  await (await deskOf(main)).click('button:text-is("Run them")');
  // Names must turn up now, which gives the empty lists above their meaning. `arrayContaining`
  // leaves room for further programs, since others may run too.
  await expect
    .poll(caught, { timeout: 30_000 })
    .toEqual(expect.arrayContaining(['shell of .npmrc', 'style-dictionary']));
  await run.first().waitFor({ state: 'hidden' });
  // The same call that waited before now gets as far as the stylesheet, and there the link stops
  // it.
  expect(await invoke('rebuildTokens')).toEqual({
    failure: expect.stringContaining('variables.css is a link that leads'),
  });
  // The build's output is `theirs`; finding `mine` shows that nothing was written through the
  // link.
  expect(await profile()).toBe('mine');
}, 180_000);
