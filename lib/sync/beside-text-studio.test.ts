/*
 * Lets pictures and groups' own tokens travel between studios of today and a `TextStudio`, which
 * reads pictures as text and sends on what remains of them. A fresh home, cloud and project
 * precede each test, and the helpers share them through `cloud` and `project`. The studios have
 * folders of their own, or two of them work in one. `comeToRest` syncs them in turn until nothing
 * moves any more, and the tests then look at the disks, at what each pass reports and at the heads
 * that the cloud holds.
 */
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { getLatest } from '../../e2e/harness/merging.ts';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { TextStudio } from '../../e2e/harness/text-studio/text-studio.ts';
import { branchOf, type CloudProject, unitOf, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { createBranch, switchBranch } from '../branches/branches.ts';
import { cutRelease } from '../cloud/releases.ts';
import { sendWholeAgain } from './before-release.ts';
import { openCopy } from './copy.ts';
import { checkOutProject } from './project-checkout.ts';
import { publishFolder, readyForPublication } from './project-snapshot.ts';
import { syncTokens } from './token-sync.ts';

const LIBRARY = 'platforms/react/ds-lib';
const BUTTON = `${LIBRARY}/src/components/Button`;
const LOGO = `${BUTTON}/logo.png`;
const HERO = `${LIBRARY}/src/hero.png`;
const TOKENS = 'tokens/default/primitive.tokens.json';
const FONTS = 'tokens/default/fonts.json';
const START = {
  'platforms/platforms.json': { active: 'react', platforms: ['react'] },
  'tokens/brands.json': { active: 'default', brands: ['default'] },
  [FONTS]: { imports: [], faces: [] },
};
/**
 * `$root` is the token of the group `color` itself, with the path `color.$root`. `red` is an
 * ordinary one beside it, so that losing the first can be told from losing the file.
 */
const COLORS = { color: { $root: { $value: '#00f' }, red: { $value: '#f00' } } };
/** What a studio makes of it that reads it as text. */
const remainder = (bytes: Buffer) => Buffer.from(String(bytes));
/**
 * Neither 0x89 nor 0xff is valid UTF-8 here, so `remainder` makes three bytes of each, and five
 * bytes become nine. A picture and its remainder are therefore never equal, while `last` tells two
 * whole pictures apart.
 */
const picture = (last = 1) => Buffer.from([0x89, 0x50, 0, 0xff, last]);

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind' });
});

/**
 * Goes from the head of Button on "main" through its manifest to the blob, so that it answers what
 * the cloud would hand out now, whatever lies on the disks.
 */
function sentLogo(): Buffer | undefined {
  const sha = unitOf(branchOf(project, 'main'), '', 'Button')?.head?.manifest['logo.png'];
  return project.blobs.get(sha ?? '');
}

async function studioOfToday(files: Record<string, string | object> = {}) {
  const copy = await freshCopy(cloud, project, { ...START, ...files });
  return {
    ...copy,
    // Tokens go first, through a copy that is opened anew for each pass. What `syncTokens` answers
    // is dropped, so `comeToRest` counts only what `copy.sync()` reports.
    sync: async () => {
      await syncTokens(await openCopy(copy.folder.root, copy.config));
      return copy.sync();
    },
    // Writes the bytes as they are and creates no folder. A file has to be laid or synced beside
    // the picture before, as Button.tsx is for the logo.
    draw: (path: string, content: Buffer) => writeFile(copy.folder.at(path), content),
    see: (path: string) => readFile(copy.folder.at(path)),
  };
}

/**
 * Given a folder, it works in the same root as the studio that is there already. Otherwise it
 * starts in a project of its own that has only START.
 */
async function textStudio(folder?: Project) {
  const { root } = folder ?? (await freshProject(START));
  const token = cloud.openStudio('Noor Haddad');
  return new TextStudio(root, { controlPlaneUrl: cloud.address, token, projectKey: String(project.uuid) });
}

/** Answers how many rounds they were at it. */
async function comeToRest(
  ...studios: { sync(): Promise<{ pushed: unknown[]; pulled: unknown[] }> }[]
): Promise<number> {
  // The quiet round counts as well: studios that were at rest already give 1, and a single round
  // of exchange gives 2. Nine rounds without rest are a failure. Within a round they go one after
  // the other, so that the later ones can meet what the earlier ones have just sent.
  for (let round = 1; round < 10; round += 1) {
    let moved = 0;
    for (const studio of studios) {
      const { pushed, pulled } = await studio.sync();
      moved += pushed.length + pulled.length;
    }
    if (moved === 0) return round;
  }
  throw new Error('They answer each other for ever.');
}

test('a component’s picture and a group’s own token stay whole, also for whoever comes next', async () => {
  const mira = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one', [TOKENS]: COLORS });
  await mira.draw(LOGO, picture());
  const noor = await textStudio();
  await comeToRest(mira, noor);
  // As a git clone, as a copy of what the other one has published, and on an empty machine.
  const clone = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one' });
  await clone.draw(LOGO, picture());
  const copy = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one' });
  await copy.draw(LOGO, remainder(picture()));
  const ana = await studioOfToday();
  // The three begin with the whole logo, with its remainder and with none. None may send anything
  // on its first pass; `copy` above all must not pass off its remainder as a change.
  for (const other of [clone, copy, ana]) expect(await other.sync()).toMatchObject({ pushed: [], conflicts: [] });
  await comeToRest(mira, noor, clone, copy, ana);
  for (const studio of [mira, clone, copy, ana]) {
    expect(await studio.see(LOGO)).toEqual(picture());
    expect(await studio.folder.json(TOKENS)).toEqual(COLORS);
  }
  // What is sent anyway is whole.
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'two' });
  // Only the text was edited, but the new version lists the logo too, and must not take over the
  // remainder that the cloud had for it.
  await mira.sync();
  expect(sentLogo()).toEqual(picture());
});

test('a new picture here is no conflict with what another studio has made of the old one', async () => {
  const mira = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one' });
  await mira.draw(LOGO, picture(1));
  const noor = await textStudio();
  await mira.sync();
  await noor.sync();
  await noor.sync();
  // This is the state that the test needs: the cloud's head has the remainder, while `mira` last
  // sent picture(1). With picture(2) both sides have moved on from there, which would be a
  // conflict if the remainder counted as somebody's change.
  expect(sentLogo()).toEqual(remainder(picture(1)));
  await mira.draw(LOGO, picture(2));
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'Button' }], conflicts: [] });
  await comeToRest(mira, noor);
  expect(await mira.see(LOGO)).toEqual(picture(2));
});

test('a picture that nobody has sent whole is named until somebody does', async () => {
  const files = { 'Button.tsx': 'one', 'logo.png': remainder(picture()) };
  // Goes into the cloud directly, so that no studio has ever had the whole picture and none can
  // put it right by itself.
  writeUnit(project, 'Button', files);
  const mira = await studioOfToday();
  await mira.sync();
  const damaged = [{ name: 'Button', message: expect.stringMatching(/^logo\.png is damaged.* adds it again/) }];
  // The pass before has already fetched the unit. These two find nothing new and still have to
  // name the damage, each time anew.
  for (let pass = 0; pass < 2; pass += 1) expect(await mira.sync()).toMatchObject({ damaged, pushed: [] });
  await mira.draw(LOGO, picture());
  // The key itself has to be gone; an empty list would fail here.
  expect(await mira.sync()).not.toHaveProperty('damaged');
  expect(sentLogo()).toEqual(picture());
});

test('a group’s own token goes when somebody deletes it who knows of it', async () => {
  const [mira, ana] = [await studioOfToday({ [TOKENS]: COLORS }), await studioOfToday()];
  const noor = await textStudio();
  await comeToRest(mira, ana, noor);
  // `mira` has had `$root`, so a file without it is a deletion that is meant, unlike the loss in a
  // text studio. `red` stays, to show that the rest of the group isn't taken along.
  await mira.folder.lay({ [TOKENS]: { color: { red: COLORS.color.red } } });
  await comeToRest(mira, ana, noor);
  for (const studio of [mira, ana])
    expect(await studio.folder.json(TOKENS)).toEqual({ color: { red: COLORS.color.red } });
});

test('a release holds both whole', async () => {
  const mira = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one', [TOKENS]: COLORS });
  await mira.draw(LOGO, picture());
  const noor = await textStudio();
  await comeToRest(mira, noor);
  expect(sentLogo()).toEqual(remainder(picture()));
  // Has to come before `cutRelease`, since a release is made of what the cloud holds, and that is
  // the remainder until here.
  await sendWholeAgain(await openCopy(mira.folder.root, mira.config));
  expect(sentLogo()).toEqual(picture());
  const { manifest } = await cutRelease(mira.config, { version: '1.0.0' });
  expect(manifest.tokens.default?.primitive).toMatchObject({ 'color.$root': COLORS.color.$root });
  // What was sent ahead of the release is what lies on this disk, so the next pass must find
  // nothing to send and nothing to settle.
  expect(await mira.sync()).toMatchObject({ pushed: [], conflicts: [] });
  await comeToRest(mira, noor);
  expect(await mira.see(LOGO)).toEqual(picture());
});

test('one folder may be worked on in both, one after the other', async () => {
  const card = `${LIBRARY}/src/components/Card/Card.tsx`;
  const mira = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one', [card]: '', [TOKENS]: COLORS });
  await mira.draw(LOGO, picture());
  const ana = await studioOfToday();
  await comeToRest(mira, ana);
  const older = await textStudio(mira.folder);
  // Each turn starts from what the one before has left in the shared folder. The values differ by
  // turn, so that there is something to send each time: `#000`, `#100` and `#200`, with a font
  // file named and filled to match.
  for (let turn = 0; turn < 3; turn += 1) {
    const color = { ...COLORS.color, red: { $value: `#${turn}00` } };
    const font = `fonts/${turn}.woff2`;
    const fonts = { imports: [], faces: [{ family: 'Inter', sources: [{ path: font }] }] };
    await ana.folder.lay({ [card]: `ana ${turn}`, [TOKENS]: { color }, [FONTS]: fonts });
    await ana.folder.lay({ [`tokens/default/${font}`]: font });
    // `mira` stays out of this round. It is the text studio that brings Ana's changes into her
    // folder, as the next line proves.
    await comeToRest(ana, older);
    expect(await mira.folder.text(card)).toBe(`ana ${turn}`);
    // Now `mira` finds files in her folder that she didn't fetch herself, and must neither take
    // them for her own changes nor keep a damaged logo.
    await comeToRest(mira, ana);
    for (const studio of [mira, ana]) {
      expect(await studio.see(LOGO)).toEqual(picture());
      expect(await studio.folder.json(TOKENS)).toEqual({ color });
      expect(await studio.folder.files('tokens/default/fonts')).toContain(`${turn}.woff2`);
    }
  }
});

test('a picture travels back and forth no more than once, also where both work in one folder', async () => {
  const files = { [`${LIBRARY}/src/app.ts`]: "import './hero.png'", [`${BUTTON}/Button.tsx`]: 'one' };
  const mira = await studioOfToday(files);
  await mira.draw(LOGO, picture());
  await mira.draw(HERO, picture());
  await comeToRest(mira, await textStudio(mira.folder));
  await comeToRest(mira, await textStudio());
  expect(await mira.see(HERO)).toEqual(picture());
  // What nobody has got yet is sent all the same.
  await mira.draw(`${LIBRARY}/src/new.png`, picture(2));
  await mira.draw(LOGO, picture(2));
  // `toMatchObject` also compares the length of arrays, so exactly these two units may go: Button
  // for the redrawn logo, and `library:src` for new.png.
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'Button' }, { name: 'library:src' }] });
});

test.each(['merged', 'opened'])('a picture that was left out of a branch is there once that is %s', async (way) => {
  const mira = await studioOfToday({ [`${LIBRARY}/src/app.ts`]: '' });
  const ana = await studioOfToday();
  await comeToRest(mira, ana);
  const open = () => openCopy(ana.folder.root, ana.config);
  expect(await createBranch(await open(), 'icons')).toMatchObject({ ok: true });
  Object.assign(branchOf(project, 'main'), { isProtected: false });
  // Gives the branch a change of its own in `library:src`, the unit that "main" is about to change
  // too, so that merging has two sides to join.
  await ana.folder.lay({ [`${LIBRARY}/src/icons.ts`]: 'icons' });
  await ana.sync();
  await mira.folder.lay({ [`${LIBRARY}/src/app.ts`]: "import './hero.png'" });
  await mira.draw(HERO, picture());
  await comeToRest(mira, await textStudio());
  const { manifest = {}, version } = unitOf(branchOf(project, 'main'), '', 'library:src')?.head ?? {};
  // Version 1 has the empty app.ts, version 2 adds the picture, and version 3 comes from the text
  // studio, which leaves it out. The head of "main" thus no longer leads `ana` to the picture.
  expect([version, Object.keys(manifest)]).toEqual([3, ['src/app.ts']]);
  if (way === 'merged') await getLatest(open, async () => {});
  else await switchBranch(await open(), 'main');
  await ana.sync();
  expect(await ana.see(HERO)).toEqual(picture());
});

describe('a picture beside the components that no text names', () => {
  const INDEX = `${LIBRARY}/src/index.ts`;
  const ASSETS = `${LIBRARY}/src/assets`;
  let mira: Awaited<ReturnType<typeof studioOfToday>>;
  let noor: Awaited<ReturnType<typeof textStudio>>;
  // Has the text studio send a new version of `library:src` and makes sure that its manifest lacks
  // the picture. Without that check the tests could pass merely because the head still had it.
  const editElsewhere = async (text: string) => {
    await writeFile(join(noor.root, INDEX), text);
    await comeToRest(noor);
    expect(Object.keys(unitOf(branchOf(project, 'main'), '', 'library:src')?.head?.manifest ?? {})).toEqual([
      'src/index.ts',
    ]);
  };

  /** It is published, and another studio has gone on without it. */
  beforeEach(async () => {
    mira = await studioOfToday({ 'corvalen.yml': `cloud: { project: ${project.uuid} }`, [INDEX]: 'one' });
    await mkdir(mira.folder.at(ASSETS));
    await mira.draw(`${ASSETS}/hero.png`, picture());
    await mira.sync();
    const copy = await openCopy(mira.folder.root, mira.config);
    const ready = await readyForPublication(copy);
    if (!('published' in ready)) await publishFolder(copy, ready);
    // Comes only after the publication, so that the published list has the picture and the later
    // head doesn't.
    noor = await textStudio();
    await noor.sync();
    await editElsewhere('two');
  });

  test('reaches late copies and new machines, and stays deleted where it was', async () => {
    const late = await studioOfToday();
    const { root } = await freshProject();
    await checkOutProject(mira.config, { key: String(project.uuid), directory: join(root, 'new') });
    // Read before `late` syncs or anybody deletes anything, so that the new machine has it from
    // the checkout alone.
    const fresh = await readFile(join(root, 'new', ASSETS, 'hero.png'));
    await late.sync();
    expect([await late.see(`${ASSETS}/hero.png`), fresh]).toEqual([picture(), picture()]);
    await comeToRest(mira, late);
    await rm(late.folder.at(`${ASSETS}/hero.png`));
    await late.sync();
    // Gives `late` a newer version of the unit to place, which is when the deleted picture could
    // come back. `mira` keeps hers, since the deletion is one of that folder only.
    await editElsewhere('three');
    await comeToRest(mira, late);
    expect(await late.folder.files(ASSETS)).toEqual([]);
    expect(await mira.folder.files(ASSETS)).toEqual(['hero.png']);
  });

  test('is there again on the way back from another copy, which has its own', async () => {
    const open = () => openCopy(mira.folder.root, mira.config);
    await mira.sync();
    expect(await createBranch(await open(), 'icons')).toMatchObject({ ok: true });
    Object.assign(branchOf(project, 'main'), { isProtected: false });
    await rm(mira.folder.at(`${ASSETS}/hero.png`));
    await mira.draw(`${ASSETS}/icon.png`, picture(2));
    await mira.sync();
    // The second trip starts from what the first has left behind. The text differs too, `three 0`
    // and then `three 1`, so that "main" has really moved on each time.
    for (let times = 0; times < 2; times += 1) {
      await switchBranch(await open(), 'main');
      expect(await mira.folder.files(ASSETS)).toEqual(['hero.png']);
      await mira.sync();
      await editElsewhere(`three ${times}`);
      await switchBranch(await open(), 'icons');
      expect(await mira.folder.files(ASSETS)).toEqual(['icon.png']);
      await mira.sync();
    }
  });
});

test('the published list forgets where a component was before it moved, whoever has published that', async () => {
  const mira = await studioOfToday({ [`${BUTTON}/Button.tsx`]: 'one', 'docs/tone.md': 'Ana’s' });
  const older = await textStudio(mira.folder);
  await comeToRest(mira, older);
  // Puts the old path of Button.tsx and docs/tone.md on the published list by another studio's
  // hand, before the one is moved and the other deleted.
  await older.publish();
  await rm(mira.folder.at('docs/tone.md'));
  await mkdir(mira.folder.at(`${LIBRARY}/src/components/atoms`));
  await rename(mira.folder.at(BUTTON), mira.folder.at(`${LIBRARY}/src/components/atoms/Button`));
  await mira.sync();
  const copy = await openCopy(mira.folder.root, mira.config);
  const ready = await readyForPublication(copy);
  if (!('published' in ready)) await publishFolder(copy, ready);
  const published = Object.keys(project.snapshot ?? {});
  // The component is still the same one after the move, so a leftover of the old path would show
  // here as a second Button.tsx.
  expect(published.filter((path) => path.endsWith('Button.tsx'))).toEqual([
    `${LIBRARY}/src/components/atoms/Button/Button.tsx`,
  ]);
  // Nothing tells whether it was deleted here, or added by somebody else.
  expect(published).toContain('docs/tone.md');
});
