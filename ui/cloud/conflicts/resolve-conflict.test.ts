import { beforeEach, expect, test } from 'vitest';
import type { ComponentConflict } from '../../../common/sync/components.ts';
import { freshCloud, freshCopy } from '../../../e2e/harness/cloud.ts';
import { serveInPage } from '../../../e2e/harness/page-services.ts';
import { freshHome } from '../../../e2e/harness/project.ts';
import { standInConductor } from '../../../e2e/harness/stand-in-conductor.ts';
import { writeSettings } from '../../../lib/settings/settings-store.ts';
import { branchOf, type CloudProject, readUnit, writeUnit } from '../../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../../../stand-ins/cloud/cloud-server.ts';
import type { ModelAnswer } from '../../../stand-ins/model-answers.ts';
import { runErrand } from '../../agent/errand.ts';
import { readComponent, writeComponentFiles, writeSpec } from '../../bridge/components.ts';
import { combineVersions } from '../merge-request.ts';
import { resolveSyncConflict } from './resolve-conflict.ts';

const BUTTON = 'platforms/react/ds-lib/src/components/Button';
const SPEC = 'specs/button.spec.yaml';

let cloud: CloudServer;
let project: CloudProject;
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

type Files = Record<string, string>;

/** The studio is open on a copy that has changed Button, as a teammate has. */
async function inConflict(
  mine: Files,
  theirs: Files,
  { platform, shared = 1 }: { platform?: string; shared?: number } = {},
) {
  // With another default, the platform under test has to be named and can't be met by chance.
  if (platform) project.defaultPlatform = 'react';
  const before = { 'Button.tsx': 'shared', 'Button.css': 'shared' };
  // Each round saves one more version, so the teammate's change becomes v2 by default and v7 with
  // `shared: 6`.
  for (let version = 1; version <= shared; version++) {
    writeUnit(project, 'Button', before, { platform, spec: 'intent: Shared\n' });
  }
  // The order makes the conflict: the first sync gives this copy the shared version, then each
  // side changes it, and the second sync finds both changes. Without the first sync there would be
  // no common version to start from.
  const copy = await freshCopy(cloud, project, { 'corvalen.yml': `cloud: { project: ${project.uuid} }\n` });
  await copy.sync();
  await copy.folder.lay(mine);
  writeUnit(project, 'Button', theirs, { platform, spec: 'intent: Acts\n' });
  const [conflict] = (await copy.sync()).conflicts;
  // resolveSyncConflict is given neither a folder nor a cloud, so both have to be set up for this
  // copy before a test calls it.
  await serveInPage(copy.folder.root);
  await writeSettings({ controlPlaneUrl: cloud.address, corvalenSessionToken: copy.token });
  return { copy, conflict: conflict as ComponentConflict };
}

const read = { name: 'read_component', input: { name: 'Button' } };
/**
 * The css is the teammate's on purpose: a test can then tell from the result that both versions
 * went into the agent's one.
 */
const write = { name: 'write_component', input: { name: 'Button', tsx: 'both', css: 'theirs' } };

/** An agent whose model gives these answers. */
function agentThat(...answers: ModelAnswer[]) {
  // The model is scripted, but its calls reach the real bridge functions and so change files in
  // the copy. `asked` keeps what the model was told.
  const { conduct, asked } = standInConductor(answers, { readComponent, writeComponentFiles, writeSpec });
  const errand: typeof runErrand = (work) => runErrand(work, conduct);
  return { errand, asked };
}

test('what was replaced by theirs can be found again', async () => {
  const { copy, conflict } = await inConflict({ [`${BUTTON}/Button.tsx`]: 'mine' }, { 'Button.tsx': 'theirs' });
  const { notice, conflicts } = await resolveSyncConflict(conflict, 'theirs');
  expect(notice).toMatch(/^Button \(react\) now matches their v2 — your local copy was replaced\. /);
  // The notice is where a user learns the folder's name, so the test takes the name from there,
  // too.
  const [folder] = notice.match(/\.corvalen\/replaced\/[\w-]+/) ?? [];
  expect(await copy.folder.text(`${folder}/${BUTTON}/Button.tsx`)).toBe('mine');
  expect(conflicts).toEqual([]);
});

test('one’s own version becomes the next one, on whatever platform', async () => {
  const mine = { 'platforms/vue/ds-lib/src/components/Button/Button.tsx': 'mine' };
  // Six shared versions make theirs v7, so one's own has to go out as v8.
  const { conflict } = await inConflict(mine, { 'Button.tsx': 'theirs' }, { platform: 'vue', shared: 6 });
  const { notice } = await resolveSyncConflict(conflict, 'mine');
  expect(notice).toBe('Button (vue) kept your version — pushed as v8 on top of their v7 (a feature change).');
});

test('one’s own version that was overtaken or can’t be sent says so', async () => {
  const { copy, conflict } = await inConflict({ [`${BUTTON}/Button.tsx`]: 'mine' }, { 'Button.tsx': 'theirs' });
  // This is v3, saved after the conflict was reported against v2, so the choice below is made on
  // outdated knowledge.
  const newer = writeUnit(project, 'Button', { 'Button.tsx': 'newer' });
  const overtaken = await resolveSyncConflict(conflict, 'mine');
  // The new conflict has base 2: the choice against v2 has held, and only v3 is left to settle.
  expect(overtaken).toMatchObject({ isFailure: true, conflicts: [{ name: 'Button', base: 2 }] });
  expect(overtaken.notice).toContain(`a teammate has saved v${newer.version} meanwhile`);

  const [again] = overtaken.conflicts as [ComponentConflict];
  // Only the first attempt is refused, so the sync within resolveSyncConflict fails to push and
  // the one at the end of the test gets through.
  cloud.hinder('POST /components/:name/versions', refuse(503, 'busy', 'The cloud has a rest.'), { times: 1 });
  const unsent = await resolveSyncConflict(again, 'mine');
  expect(unsent).toMatchObject({ isFailure: true, conflicts: [] });
  expect(unsent.notice).toMatch(/kept your version, but it can't be pushed yet: The cloud has a rest\.$/);
  // The decision has outlasted the refusal: a plain sync sends it as v4, on top of the teammate's
  // v3, without asking again.
  expect(await copy.sync()).toMatchObject({ pushed: [{ name: 'Button', version: 4 }], conflicts: [] });
});

test('one’s own version promises nothing on a branch that takes no changes', async () => {
  const { conflict } = await inConflict({ [`${BUTTON}/Button.tsx`]: 'mine' }, { 'Button.tsx': 'theirs' });
  // Protected only now, because the conflict has to come about on a branch that still takes
  // changes.
  branchOf(project, 'main').isProtected = true;
  const { notice } = await resolveSyncConflict(conflict, 'mine');
  expect(notice).toMatch(/^Button \(react\) kept your version on this computer\. “Start new work”/);
});

test('the agent writes one version out of both, with all that only a teammate has added', async () => {
  const { copy, conflict } = await inConflict(
    { [`${BUTTON}/Button.tsx`]: 'mine' },
    { 'Button.tsx': 'theirs', 'Button.css': 'theirs', 'icons/add.ts': 'added' },
  );
  const { errand, asked } = agentThat({ calls: [read] }, { calls: [write] });
  // The last argument puts the scripted agent into the real combineVersions, so all but the
  // model's answers is under test.
  const { notice, conflicts } = await resolveSyncConflict(conflict, 'rebase', {}, (unit, files) =>
    combineVersions(unit, files, errand),
  );
  expect(notice).toMatch(/^Button \(react\) was combined by the agent and pushed as v3 \(a feature change\)\. /);
  expect(conflicts).toEqual([]);
  // The agent wrote only the tsx and the css. The added icon has to come along although no answer
  // mentions it.
  expect(readUnit(project, 'Button')).toMatchObject({
    'Button.tsx': 'both',
    'Button.css': 'theirs',
    'icons/add.ts': 'added',
  });
  // Only the teammate has changed the spec, so it is taken over as it is, and the agent's request
  // needn't speak of it.
  expect(await copy.folder.text(SPEC)).toBe('intent: Acts\n');
  expect(asked[0]?.last).not.toContain('intent:');
  const [folder] = notice.match(/\.corvalen\/replaced\/[\w-]+/) ?? [];
  expect(await copy.folder.text(`${folder}/${BUTTON}/Button.tsx`)).toBe('mine');
});

test('the agent combines a component that lies in a folder with others, and what else was changed there stays', async () => {
  const component = (name: string, css: string) => ({
    [`${name}/${name}.tsx`]: `export const ${name} = 1;`,
    [`${name}/${name}.stories.tsx`]: `export default { title: '${name}' };`,
    [`${name}/${name}.css`]: css,
  });
  // One unit holds two components here, so the sync settles `atoms` as a whole while the agent may
  // work on Button alone.
  writeUnit(project, 'atoms', { ...component('Button', 'shared'), ...component('Badge', 'shared') });
  const copy = await freshCopy(cloud, project, { 'corvalen.yml': `cloud: { project: ${project.uuid} }\n` });
  await copy.sync();
  const atoms = 'platforms/react/ds-lib/src/components/atoms';
  // Button.css is changed on both sides and so is contested. Badge.tsx changes only here and
  // Badge.css only at the teammate's, so both changes have to survive without the agent.
  await copy.folder.lay({ [`${atoms}/Button/Button.css`]: 'mine', [`${atoms}/Badge/Badge.tsx`]: 'mine' });
  writeUnit(project, 'atoms', { ...component('Button', 'theirs'), ...component('Badge', 'theirs') });
  const [conflict] = (await copy.sync()).conflicts;
  expect(conflict).toMatchObject({ name: 'atoms', folder: 'Button', contested: ['Button/Button.css'] });
  await serveInPage(copy.folder.root);
  await writeSettings({ controlPlaneUrl: cloud.address, corvalenSessionToken: copy.token });
  const { errand, asked } = agentThat(
    { calls: [read] },
    { calls: [{ name: 'write_component', input: { name: 'Button', tsx: 'export const Button = 1;', css: 'both' } }] },
  );
  const { notice } = await resolveSyncConflict(conflict as ComponentConflict, 'rebase', {}, (unit, files) =>
    combineVersions(unit, files, errand),
  );
  expect(notice).toMatch(/^Button\/Button.css \(react\) was combined by the agent and pushed as v3/);
  // The agent is told the file's name as seen from the component, without the folder, and hears
  // nothing of Badge.
  expect(asked[0]?.last).toContain('**Button.css**');
  expect(asked[0]?.last).not.toContain('Badge');
  expect(readUnit(project, 'atoms')).toMatchObject({
    'Button/Button.css': 'both',
    'Badge/Badge.tsx': 'mine',
    'Badge/Badge.css': 'theirs',
  });
});

// The agent's tools find a component by its name alone. In the first case two folders have a Tag
// with stories, in the second no Tag has stories, so the name never leads to exactly one
// component.
test.each([
  ['another one has its name', { 'forms/Tag/Tag.tsx': 'other', 'forms/Tag/Tag.stories.tsx': '' }],
  ['it is only a part of others', {}],
])('a component in a folder isn’t for the agent where %s', async (_, others) => {
  // The stories go into both the shared and the teammate's version, so they are never what
  // differs.
  const stories: Files = Object.keys(others).length > 0 ? { 'Tag/Tag.stories.tsx': '' } : {};
  const tag = (text: string): Files => ({ 'Tag/Tag.tsx': text, ...stories });
  writeUnit(project, 'atoms', tag('shared'));
  const copy = await freshCopy(cloud, project, { 'corvalen.yml': `cloud: { project: ${project.uuid} }\n` });
  await copy.sync();
  const at = (path: string) => `platforms/react/ds-lib/src/components/${path}`;
  const mine = { ...others, 'atoms/Tag/Tag.tsx': 'mine' };
  await copy.folder.lay(Object.fromEntries(Object.entries(mine).map(([path, text]) => [at(path), text])));
  writeUnit(project, 'atoms', tag('theirs'));
  const [conflict] = (await copy.sync()).conflicts;
  expect(conflict).toMatchObject({ folder: 'Tag' });
  await serveInPage(copy.folder.root);
  await writeSettings({ controlPlaneUrl: cloud.address, corvalenSessionToken: copy.token });
  const { errand, asked } = agentThat({ calls: [{ name: 'write_component', input: { name: 'Tag', tsx: 'both' } }] });
  const { notice } = await resolveSyncConflict(conflict as ComponentConflict, 'rebase', {}, (unit, files) =>
    combineVersions(unit, files, errand),
  );
  expect(notice).toMatch(/none or several called Tag/);
  // It is turned down before the model is asked, so the scripted answer stays unused.
  expect(asked).toEqual([]);
  // The other Tag is checked as well: a write by name could have landed there.
  for (const [path, text] of Object.entries(mine)) expect(await copy.folder.text(at(path))).toBe(text);
});

// Each row has an agent that falls short in its own way, and the part of the notice that tells
// why. All of them have to end with the same untouched folder.
test.each<[string, typeof runErrand, reason: RegExp]>([
  [
    'only looks at it',
    agentThat({ calls: [read] }, { text: 'Fine as it is.' }).errand,
    /Button\.tsx, button\.spec\.yaml/,
  ],
  [
    'forgets what a teammate has said in the spec',
    agentThat({ calls: [read] }, { calls: [write] }).errand,
    /It left button\.spec\.yaml as you had it, without their change/,
  ],
  [
    'is stopped half-way',
    async () => {
      // The half-written file really lies in the folder when the errand stops, so the test fails
      // unless it is put back.
      await writeComponentFiles({ name: 'Button', tsx: 'half' });
      return { how: 'stopped' };
    },
    /still open\. Your/,
  ],
])('an agent that %s has combined nothing, and the version here is what it was', async (_, errand, reason) => {
  const theirs = { 'Button.tsx': 'theirs', 'icons/add.ts': 'added', 'hero.png': 'their \0 picture' };
  const mine = { [`${BUTTON}/Button.tsx`]: 'mine', [`${BUTTON}/hero.png`]: 'my \0 picture', [SPEC]: 'intent: Mine\n' };
  const { copy, conflict } = await inConflict(mine, theirs);
  let asked = '';
  // A picture is chosen too, so that there is more to undo than what the agent wrote.
  const outcome = await resolveSyncConflict(conflict, 'rebase', { 'hero.png': 'theirs' }, (unit, files) =>
    combineVersions(unit, files, (work) => {
      asked = work.request;
      return errand(work);
    }),
  );
  expect(outcome).toMatchObject({ isFailure: true, conflicts: [conflict] });
  expect(outcome.notice).toMatch(/nothing was pushed\. The conflict is still open\. .*Your version is as it was\.$/);
  expect(outcome.notice).toMatch(reason);
  // Both have changed the spec.
  expect(asked).toMatch(/intent: Acts.*intent: Mine.*update_spec/s);
  for (const [file, text] of Object.entries(mine)) expect(await copy.folder.text(file)).toBe(text);
  // The file that only the teammate has added has to be gone again, or the next sync would take it
  // for this user's own.
  expect(await copy.folder.files()).not.toContain(`${BUTTON}/icons/add.ts`);
  // The next sync reports the very same conflict, so the failed attempt hasn't counted as a
  // decision.
  expect((await copy.sync()).conflicts).toEqual([conflict]);
});

test('with the combined code goes the picture that was chosen, and what one side alone has changed', async () => {
  const theirs = {
    'Button.tsx': 'theirs',
    'Button.css': 'theirs',
    'hero.png': 'their \0 hero',
    'icon.png': 'their \0 icon',
  };
  const mine = { 'Button.tsx': 'mine', 'hero.png': 'my \0 hero', 'icon.png': 'my \0 icon', 'notes.md': 'mine' };
  const laid = Object.fromEntries(Object.entries(mine).map(([file, text]) => [`${BUTTON}/${file}`, text]));
  const { conflict } = await inConflict(laid, theirs);
  // This write leaves out the css, so the teammate's css can only come from the merge of what one
  // side alone has changed.
  const { errand } = agentThat({ calls: [read] }, { calls: [{ ...write, input: { name: 'Button', tsx: 'both' } }] });
  const { notice } = await resolveSyncConflict(conflict, 'rebase', { 'hero.png': 'theirs' }, (unit, files) =>
    combineVersions(unit, files, errand),
  );
  expect(notice).toContain('was combined by the agent and pushed as v3');
  // hero.png was chosen as theirs. icon.png was contested too but not named in the choice, so it
  // stays as it is here.
  const chosen = { 'hero.png': 'their \0 hero', 'icon.png': 'my \0 icon' };
  // Later spreads win: this user's files lie over the teammate's, then come the combined code and
  // the chosen picture. Button.css and notes.md each come from the one side that has changed them.
  expect(readUnit(project, 'Button')).toMatchObject({ ...theirs, ...mine, 'Button.tsx': 'both', ...chosen });
});

test('where only a picture was to be chosen, no agent is told to have combined anything', async () => {
  // The teammate's code equals the shared one, which leaves the picture as the only thing in
  // conflict.
  const same = { 'Button.tsx': 'shared', 'Button.css': 'shared' };
  const { conflict } = await inConflict(
    { [`${BUTTON}/hero.png`]: 'my \0 hero' },
    { ...same, 'hero.png': 'their \0 hero' },
  );
  // No scripted agent is passed, so this gets by only if the real combineVersions finishes without
  // asking one.
  const { notice } = await resolveSyncConflict(conflict, 'rebase', { 'hero.png': 'theirs' });
  expect(notice).toMatch(/^Button \(react\) has the pictures that you chose\. What was here before is kept/);
});
