import { cp, utimes } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { allowCommands } from '../../e2e/harness/commands.ts';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import {
  type CloudBranch,
  type CloudProject,
  cutBranch,
  recreateProject,
} from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutBefore, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { formatJson } from '../files/json-file.ts';
import { withGateClosed } from '../files/project-gate.ts';
import { askAboutProject } from '../permissions/approved-commands.ts';
import { openCopy } from './copy.ts';
import { fetchTokenCheckout, flushTokens, syncTokens } from './token-sync.ts';

const CONFIG = 'corvalen.yml';
const GUIDANCE = 'system-guidance.yaml';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';

const token = ($value: string) => ({ $value });

let cloud: CloudServer;
let shared: CloudProject;
let main: CloudBranch;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  shared = cloud.addProject({ slug: 'northwind-ui' });
  main = shared.branches.get('main') as CloudBranch;
  // Keeps the output quiet but still records the calls, which a test below reads.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

async function open(files: Record<string, string | object>): Promise<{ project: Project; config: TransportConfig }> {
  // Inside this function `token` is what the studio signs in with, and hides the helper of the
  // same name above.
  const token = cloud.openStudio('Mira Okafor');
  return {
    project: await freshProject(files),
    config: { controlPlaneUrl: cloud.address, token, projectKey: String(shared.uuid) },
  };
}

const pass = async ({ project, config }: Awaited<ReturnType<typeof open>>) =>
  syncTokens(await openCopy(project.root, config));

test('a teammate gets the settings, the guidance and the tokens that they name', async () => {
  const yaml =
    'tokens:\n  layers: [{ id: palette, shared: true }, { id: role }]\n  modes: { contexts: [light, dark], layers: [role] }\n';
  const mira = await open({
    [CONFIG]: yaml,
    [GUIDANCE]: 'intent: Calm\n',
    'tokens/default/palette.tokens.json': { red: { $value: 'red' } },
  });
  await pass(mira);
  // `role` says nothing of `shared` and is sent as false. Of the two contexts only `dark` gets an
  // overlay, so the single layer with modes yields just `role@dark`.
  expect(main.config).toEqual({
    yaml,
    version: 1,
    about: {
      cssPrefix: '',
      defaultBrand: 'default',
      layers: [
        { id: 'palette', shared: true },
        { id: 'role', shared: false },
      ],
      modes: {
        selector: "[data-theme='{mode}']",
        mediaQuery: true,
        mediaGuard: ':root:not([data-theme])',
        overlays: [{ id: 'role@dark', layer: 'role', mode: 'dark' }],
      },
    },
  });
  expect(main.guidance.about).toMatch(/^# System Guidance.*Calm/s);

  // This folder starts empty. Tokens of layers that a project doesn't declare are ignored, so the
  // settings that name `palette` have to land before the tokens do.
  const noor = await open({});
  expect(await pass(noor)).toMatchObject({
    texts: [CONFIG, GUIDANCE],
    written: [{ layer: 'palette' }],
  });
  expect(await noor.project.text(CONFIG)).toBe(`${yaml}\ncloud:\n  project: ${shared.uuid}\n`);
  expect(await noor.project.json('tokens/default/palette.tokens.json')).toEqual({ red: { $value: 'red' } });
  // Only the link differs, and travels next.
  await pass(noor);
  // The folder noted version 1, which is still the cloud's, so its text is sent as version 2 and
  // not replaced.
  expect(main.config).toMatchObject({ yaml: await noor.project.text(CONFIG), version: 2 });
});

test('an edited text that the team has changed meanwhile is kept beside theirs', async () => {
  const mira = await open({ [GUIDANCE]: 'intent: Calm\n' });
  const noor = await open({});
  await pass(mira);
  await pass(noor);
  await noor.project.lay({ [GUIDANCE]: 'intent: Loud\n' });
  await pass(noor);
  // This folder still knows version 1 while the cloud is at 2, so the edit isn't sent. The cloud's
  // text takes the file's place, and the edit, which no branch's notes know, is kept first.
  await mira.project.lay({ [GUIDANCE]: 'intent: Mine\n' });
  const { replacedIn } = await pass(mira);
  expect(await mira.project.text(GUIDANCE)).toBe('intent: Loud\n');
  expect(await mira.project.text(`${replacedIn}/${GUIDANCE}`)).toBe('intent: Mine\n');

  // Whoever has only what the cloud had needs no copy.
  await mira.project.lay({ [GUIDANCE]: 'intent: [\n' });
  expect(await pass(mira)).not.toHaveProperty('reasons');
  // Guidance that can't be parsed is sent all the same, only without a summary.
  expect(main.guidance).toEqual({ yaml: 'intent: [\n', version: 3, about: null });
  await pass(noor);
  // Landing parses the text first and fails, so the file and the noted version 2 stay as they
  // were. That lets the mended version 4 arrive in a later pass.
  expect(await noor.project.text(GUIDANCE)).toBe('intent: Loud\n');
  await mira.project.lay({ [GUIDANCE]: 'intent: Mended\n' });
  await pass(mira);
  // `Loud` is what the notes say was last in step, so it is replaced without a copy.
  expect(await pass(noor)).not.toHaveProperty('replacedIn');
  expect(await noor.project.text(GUIDANCE)).toBe('intent: Mended\n');
});

test('a text that a power cut has emptied comes from the cloud again', async () => {
  const mira = await open({ [CONFIG]: '', [GUIDANCE]: 'intent: Calm\n' });
  await pass(mira);
  await mira.project.lay({ [GUIDANCE]: '' });
  // Before this computer was started.
  await utimes(mira.project.at(GUIDANCE), 1, 1);
  // The noted version is still the cloud's, so without the check for a lost text the empty file
  // would be sent as version 2. The version staying at 1 shows that nothing was sent.
  expect(await pass(mira)).toMatchObject({ texts: [GUIDANCE], refilled: [GUIDANCE] });
  expect([await mira.project.text(GUIDANCE), main.guidance.version]).toEqual(['intent: Calm\n', 1]);
});

test('a text that is saved while the pass runs stays', async () => {
  const mira = await open({ [CONFIG]: '# one\n' });
  await pass(mira);
  main.config = { ...main.config, yaml: '# theirs\n', version: 2 };
  // A pass reads the local file before it asks the cloud, so this save falls between reading and
  // writing. The write then finds a text other than the one it compared, and leaves it.
  cloud.hinder(
    'GET /config',
    async (answer) => {
      await mira.project.lay({ [CONFIG]: '# late\n' });
      return answer();
    },
    { times: 1 },
  );
  await pass(mira);
  expect(await mira.project.text(CONFIG)).toBe('# late\n');
  // The noted version is still 1, so this pass compares anew, keeps the late text and takes
  // version 2.
  const { replacedIn } = await pass(mira);
  expect(await mira.project.text(CONFIG)).toMatch('# theirs');
  expect(await mira.project.text(`${replacedIn}/${CONFIG}`)).toBe('# late\n');
});

test('what was written is told, though a later step fails', async () => {
  const { project, config } = await open({});
  main.config = { yaml: '# theirs\n', version: 1, about: null };
  const mend = cloud.hinder('GET /token-ops', refuse(500));
  const message = 'Pulling token ops failed (500)';
  // The settings land before the token request fails. The pass has then changed the folder, so it
  // answers with what it wrote and gives the failure as a reason.
  expect(await pass({ project, config })).toMatchObject({ texts: [CONFIG], reasons: [{ kind: 'not-sent', message }] });
  // This time nothing was written before the failure, so the pass rejects.
  await expect(pass({ project, config })).rejects.toThrow(message);
  mend();
  main.tokenOps.push({
    number: 1,
    op: {
      brand: 'default',
      layer: 'motion',
      path: 'fast',
      op: 'set',
      value: token('1s'),
      hlc: '000001700000000:00000:noor',
    },
  });
  shared.tokenOpCount = 1;
  await pass({ project, config });
  expect(console.warn).toHaveBeenLastCalledWith(
    "[token-sync] ignored ops for layers this project does not declare: motion (1 ops). A teammate's corvalen.yml likely differs from this one.",
  );
});

test('tells what isn’t in the cloud, and fails where that is needed', async () => {
  const { project, config } = await open({ [CONFIG]: '# one\n', [PRIMITIVE]: { red: { $value: 'red' } } });
  main.isProtected = true;
  const reason = '“main” takes changes only through a change request.';
  expect(await pass({ project, config })).toMatchObject({
    pushed: 0,
    reasons: [{ kind: 'held-back', message: reason }],
  });
  // The same refusal is answered here as `unsent` with its code, not as a reason.
  expect(await flushTokens(await openCopy(project.root, config))).toMatchObject({
    unsent: { code: 'branch_protected' },
  });
  main.isProtected = false;
  // A cloud that answers 404 for both texts must not hold up the tokens: no reasons, and nothing
  // unsent.
  cloud.hinder('GET /config', refuse(404));
  cloud.hinder('GET /guidance', refuse(404));
  expect(await pass({ project, config })).not.toHaveProperty('reasons');
  expect(await flushTokens(await openCopy(project.root, config))).toEqual({ tokensWritten: 0, unsent: null });
});

test('tokens and settings that an editor changed are built at once, also without a connection', async () => {
  await allowCommands();
  // The build only copies the token file, so `built.json` shows which tokens the last build saw.
  const build = { command: process.execPath, args: ['build.cjs'] };
  const { project, config } = await open({
    [CONFIG]: JSON.stringify({ tokens: { build } }),
    'build.cjs': `require('node:fs').copyFileSync('${PRIMITIVE}', 'built.json')`,
    [PRIMITIVE]: { red: token('red') },
  });
  await askAboutProject(project.root);
  const built = () => project.json('built.json');
  await pass({ project, config });
  await project.lay({ [PRIMITIVE]: { red: token('crimson') } });
  await pass({ project, config });
  expect(await built()).toEqual({ red: token('crimson') });

  // The tokens stay the same here. Emptying the built file first proves that the changed settings
  // alone start a build.
  await project.lay({ 'built.json': '{}', [CONFIG]: JSON.stringify({ tokens: { cssPrefix: 'acme', build } }) });
  await pass({ project, config });
  expect(await built()).toEqual({ red: token('crimson') });

  // Every request fails from here on, so the pass rejects, but the changed tokens must have been
  // built by then.
  await project.lay({ [PRIMITIVE]: { red: token('ruby') } });
  cloud.hinder('*', cutBefore);
  await expect(pass({ project, config })).rejects.toThrow('could not be reached');
  expect(await built()).toEqual({ red: token('ruby') });
  // Nothing but the built file has changed, so it stays empty: a build follows a change, not each
  // pass.
  await project.lay({ 'built.json': '{}' });
  await expect(pass({ project, config })).rejects.toThrow('could not be reached');
  expect(await built()).toEqual({});
});

test('a checkout puts a branch into the folder and sends nothing; its edits stay its own', async () => {
  // The tokens are laid out by `formatJson` because the checkouts below compare the file letter by
  // letter.
  const files = {
    [CONFIG]: '# one\n',
    [GUIDANCE]: 'intent: Calm\n',
    [PRIMITIVE]: formatJson({ red: token('red'), blue: token('blue') }),
  };
  const { project, config } = await open(files);
  await pass({ project, config });
  const draft = cutBranch(shared, 'draft');
  draft.config = { yaml: '# draft\n', version: 5, about: null };
  const { index } = await openCopy(project.root);
  index.forkBranch('draft', 'main');
  // Changes `red`, drops `blue` and adds `tan`, so the draft differs from “main” in all three
  // ways.
  await project.lay({ [PRIMITIVE]: formatJson({ red: token('crimson'), tan: token('tan') }) });
  await pass({ project, config });
  const drafted = await project.text(PRIMITIVE);
  expect(await project.text(CONFIG)).toMatch('# draft');

  // Counts only requests other than GET, since a checkout may read but not send.
  const sent = () => cloud.plane.received.filter(({ method }) => method !== 'GET').length;
  const before = sent();
  for (const [branch, text] of [
    ['main', files[PRIMITIVE]],
    ['draft', drafted],
    ['main', files[PRIMITIVE]],
  ] as const) {
    index.beginCheckout(branch);
    // Both copies are opened before either lands, so that the second repeats a checkout that is
    // already done.
    const [copy, again] = [await openCopy(project.root, config), await openCopy(project.root, config)];
    // The requests are over before the gate closes; only the function they answer with runs behind
    // it.
    await withGateClosed(project.root, await fetchTokenCheckout(copy));
    expect(await project.text(PRIMITIVE)).toBe(text);
    await (await fetchTokenCheckout(again))();
    // The first landing changes files and marks the stylesheets as old; the repeated one finds
    // nothing to change.
    expect([copy, again].map(({ stylesheets }) => stylesheets.areOld)).toEqual([true, false]);
  }
  expect(sent()).toBe(before);
  // Back on “main”, the draft's tokens must not look like fresh edits, so nothing is pushed or
  // written.
  expect(await pass({ project, config })).toMatchObject({ pushed: 0, written: [], texts: [] });
});

test('a folder that was copied with its state is another copy', async () => {
  const { project, config } = await open({ [PRIMITIVE]: formatJson({ red: token('red') }) });
  await pass({ project, config });
  const copy = await freshProject();
  await cp(project.root, copy.root, { recursive: true });
  // Both edits are seen in the same millisecond.
  const now = () => Date.UTC(2040, 0);
  await project.lay({ [PRIMITIVE]: formatJson({ red: token('one') }) });
  await copy.lay({ [PRIMITIVE]: formatJson({ red: token('two') }) });
  // Two rounds, since the first folder can get the other's edit only after that one has synced.
  for (const { root } of [project, copy, project, copy]) await syncTokens(await openCopy(root, { ...config, now }));
  // One stamp for the first `red` and one for each edit. If both folders stamped as the same copy
  // in the same millisecond, two edits could share a stamp.
  expect(new Set(main.tokenOps.map(({ op }) => op.hlc)).size).toBe(3);
  expect(await copy.text(PRIMITIVE)).toBe(await project.text(PRIMITIVE));
});

test('a project that was created anew gets everything again', async () => {
  const { project, config } = await open({ [CONFIG]: '# one\n', [PRIMITIVE]: { red: { $value: 'red' } } });
  await pass({ project, config });
  recreateProject(shared);
  // The cloud has no texts any more, and a missing text lets the local one be sent whatever
  // version was noted. The token goes up again too, and nothing in the folder is rewritten.
  expect(await pass({ project, config })).toMatchObject({ pushed: 1, written: [] });
  // The branch is looked up again, since `main` was taken before the project was created anew.
  expect(shared.branches.get('main')).toMatchObject({
    config: { yaml: '# one\n', version: 1 },
    tokenOps: [{ op: { path: 'red' } }],
  });
});
