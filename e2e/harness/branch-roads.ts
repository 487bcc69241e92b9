/**
 * A designer with work of some kind on a branch of some state, who goes some road to another one, while something goes
 * wrong. Whatever it is, what they made has to be found afterwards, and on no branch where it doesn't belong.
 */
import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { joinBranch, switchBranch } from '../../lib/branches/branches.ts';
import { finishCheckout } from '../../lib/sync/checkout.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { syncComponents } from '../../lib/sync/sync-pass.ts';
import { syncTokens } from '../../lib/sync/token-sync.ts';
import {
  branchOf,
  type CloudBranch,
  type CloudChangeRequest,
  type CloudProject,
  cutBranch,
  writeUnit,
} from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutAfter, cutBefore } from '../../stand-ins/cloud/cloud-server.ts';
import { noteStep } from '../../stand-ins/cloud/merges.ts';
import { freshCopy } from './cloud.ts';
import type { EndedRoad } from './ended-studio.ts';
import { libraryOf, MarkingDesigner, PRIMITIVE } from './marking-designer.ts';
import type { Project } from './project.ts';
import type { Random } from './random-numbers.ts';
import { commitAll, putUnderGit } from './repository.ts';

export const ROADS = ['switch', 'create', 'update', 'share', 'merge'] as const;
export const STATES = ['main', 'protected main', 'open', 'protected', 'merged', 'closed', 'gone'] as const;
/**
 * Unsent is the late edit alone. Unsound adds a broken spec to it, conflicting a teammate's write
 * on the same branch, and half sent a pass that is broken off midway.
 */
export const WORKS = ['unsent', 'unsound', 'conflicting', 'half sent'] as const;
export const TROUBLES = ['none', 'cut before', 'cut after', 'killed at a change', 'killed at an answer'] as const;

export interface Journey {
  road: (typeof ROADS)[number];
  state: (typeof STATES)[number];
  work: (typeof WORKS)[number];
  trouble: (typeof TROUBLES)[number];
  /** How far it gets until then; by chance when left out. */
  step?: number;
}

const PLATFORMS = ['react', 'vue'];
const COMPONENTS = ['Button', 'Card', 'Plain'];
/**
 * Paths below the atoms folder. filesOf lays them there on the disk, and changeOther writes them
 * as the unit atoms with an Extra beside them.
 */
const SORTED_FILES = { 'Sorted/Sorted.tsx': 'sorted\n', 'Sorted/Sorted.stories.tsx': 'export default {};\n' };

/** Answers what must not have happened. */
export async function travel(cloud: CloudServer, journey: Journey, random: Random): Promise<string[]> {
  const { road, state, work } = journey;
  const platforms = PLATFORMS.slice(0, 1 + random(2));
  const project = cloud.addProject({ slug: `northwind-${cloud.projects.length}`, defaultPlatform: 'react' });
  const { folder, config } = await freshCopy(cloud, project, {
    'platforms/platforms.json': { active: 'react', platforms },
    ...filesOf(platforms),
  });
  const { root } = folder;
  const designer = new MarkingDesigner(folder, platforms, random);
  // Each step opens the copy anew, so none goes on with an index from before the last step, or
  // from before the road that another process took.
  const sync = async () => {
    await finishCheckout(await openCopy(root, config));
    return {
      tokens: await syncTokens(await openCopy(root, config)),
      components: await syncComponents(await openCopy(root, config)),
    };
  };

  const isInGit = random(3) === 0;
  // Laid before the repository is made, so that git leaves the copy's own records out of its
  // commits.
  await folder.lay({ '.gitignore': '.corvalen/\n' });
  const repository = isInGit ? await putUnderGit(folder) : null;
  await sync();
  const main = branchOf(project, 'main');
  changeOther(project, cut(project, 'other'));
  const isOnMain = state.endsWith('main');
  const home = isOnMain ? 'main' : 'home';
  if (!isOnMain) {
    cut(project, 'home');
    await switchBranch(await openCopy(root, config), 'home');
    joinBranch(await openCopy(root));
    await designer.edit('early');
    await sync();
  }
  const branch = branchOf(project, home);
  // A branch isn't merged into itself, so from main it is the other one that goes there.
  if (road === 'merge') project.changeRequests.push(approvedRequest(isOnMain ? 'other' : home));
  if (road === 'update') writeUnit(project, 'Tag', { 'Tag.tsx': 'tag\n' });

  await designer.edit('late');
  if (work === 'unsound') await designer.breakSpec();
  if (repository) await commitAll(repository, 'Late');
  if (work === 'conflicting') writeUnit(project, 'Button', { 'Button.tsx': 'noor\n' }, { branch: home });
  if (work === 'half sent') await endAfter(cloud, random(25), cutAfter, sync);
  // Comes after the teammate's write and the broken pass, which still meet the branch as it was.
  // What is left unsent then faces the new state.
  close(project, branch, state);

  // With -1 the count in meanwhile starts below zero and never gets there, so no edit comes in
  // between.
  const during = random(3) === 0 ? random(40) : -1;
  const to = road === 'create' ? 'fresh' : 'other';
  const place = { road, to, projectRoot: root, config };
  const { steps, outcome } = await meanwhile(
    cloud,
    during,
    () => designer.edit('during'),
    () => go(cloud, place, journey, random),
  );
  const log = [
    `${JSON.stringify({ ...journey, during, platforms, isInGit })} at ${JSON.stringify(steps)}: ${JSON.stringify(outcome)}`,
  ];

  // A new branch may take the work along unless the old one is open. So create allows home alone
  // when open, home and fresh when merged, and the merge road allows main as well.
  const isCarried = road === 'create' && state !== 'open';
  const mayHave = [home, ...(isCarried ? ['fresh'] : []), ...(road === 'merge' ? ['main'] : [])];
  const look = async (): Promise<string[]> => {
    // The first one finishes what was left.
    const first = await sync().catch((error: Error) => error);
    const last = await sync().catch((error: Error) => error);
    const current = (await openCopy(root)).index.currentBranch();
    const faults = await findFaults(project, folder, designer.marks, mayHave);
    // The branch is deleted and the copy still on it, so a pass may fail. The marks must be found
    // all the same, which findFaults has checked by now.
    const isNowhere = state === 'gone' && current === 'home';
    for (const end of [first, last])
      if (end instanceof Error && !isNowhere) faults.push(`a pass fails: ${end.message}`);
    if (last instanceof Error) return faults;
    const { conflicts, heldBack, invalidSpecs } = last.components;
    // Conflicts, held back work and invalid specs are reasons for disk and cloud to differ, so
    // they are compared only after a pass that reports none of these.
    const isInStep =
      conflicts.length === 0 &&
      !heldBack &&
      !invalidSpecs &&
      !last.tokens.reasons?.some(({ kind }) => kind === 'held-back');
    return [...faults, ...(isInStep ? await findDifferences(project, folder, platforms, current) : [])].map(
      (fault) => `on ${current}: ${fault}`,
    );
  };
  const faults = await look();
  if (faults.length > 0) return [...log, ...faults];

  // One more change of branch, without trouble this time, shows whether work that still lay on the
  // disk is now lost or sent to a branch where it doesn't belong.
  const back = await switchBranch(await openCopy(root, config), isOnMain ? 'main' : 'other');
  const faultsThere = await look();
  main.isProtected = false;
  return faultsThere.length > 0 ? [...log, `then ${JSON.stringify(back)}`, ...faultsThere] : [];
}

/**
 * The texts name their platform, so a file that got into the wrong library shows as a difference.
 * Specs are shared: Button has one specs/button.spec.yaml, however many platforms there are.
 */
function filesOf(platforms: string[]): Record<string, string | object> {
  const components = platforms.flatMap((platform) => {
    const folder = `${libraryOf(platform)}/src/components`;
    const sorted = Object.entries(SORTED_FILES).map(([file, text]) => [`${folder}/atoms/${file}`, text]);
    return [...COMPONENTS.map((name) => [`${folder}/${name}/${name}.tsx`, `${platform} ${name}\n`]), ...sorted];
  });
  const specs = COMPONENTS.map((name) => [`specs/${name.toLowerCase()}.spec.yaml`, `name: ${name}\n`]);
  return {
    'corvalen.yml': '# main\n',
    'system-guidance.yaml': 'intent: main\n',
    [PRIMITIVE]: { red: { $value: 'red' }, blue: { $value: 'blue' } },
    ...Object.fromEntries(
      platforms.flatMap((platform) =>
        ['package.json', '.storybook/main.ts'].map((file) => [`${libraryOf(platform)}/${file}`, '{}']),
      ),
    ),
    ...Object.fromEntries([...components, ...specs]),
  };
}

function cut(project: CloudProject, name: string): CloudBranch {
  const branch = cutBranch(project, name);
  noteStep(branchOf(project, 'main'), branch);
  return branch;
}

/** As a teammate would, on a branch of their own. */
function changeOther(project: CloudProject, other: CloudBranch): void {
  const branch = other.name;
  writeUnit(project, 'Button', { 'Button.tsx': 'other button\n' }, { branch, spec: 'name: Other\n' });
  writeUnit(project, 'Badge', { 'Badge.tsx': 'badge\n' }, { branch });
  // Together with the writes above, this gives a switch something to add, to change and to remove:
  // Extra is new, Plain has another text, and Card goes.
  for (const platform of other.units.keys()) {
    writeUnit(project, 'atoms', { ...SORTED_FILES, 'Extra/Extra.tsx': 'extra\n' }, { branch, platform });
    writeUnit(project, 'Plain', { 'Plain.tsx': 'without a spec\n' }, { branch, platform });
    other.units.get(platform)?.delete('Card');
  }
  // A new object instead of a change in place, as the branch may share the old one with main, from
  // which it was cut.
  other.guidance = { ...other.guidance, yaml: 'intent: other\n', version: other.guidance.version + 1 };
}

function approvedRequest(source: string): CloudChangeRequest {
  const texts = { title: '', description: '', author: 'Noor Haddad', created_at: '', merged_at: null };
  return { id: 1, source, target: 'main', status: 'approved', ...texts };
}

/**
 * Main and open match no case and stay as they are, while protected main shares the prefix of
 * protected and is treated like it.
 */
function close(project: CloudProject, branch: CloudBranch, state: Journey['state']): void {
  if (state.startsWith('protected')) Object.assign(branch, { isProtected: true, requiresReview: true });
  if (state === 'merged' || state === 'closed') branch.status = state;
  if (state === 'gone') project.branches.delete(branch.name);
}

/**
 * A cut is made from here while the process runs on, but a kill is handed to the process as the
 * place to end at. Without trouble that place is null. A step is drawn only if none is given, so
 * giving one also shifts what random yields afterwards.
 */
async function go(cloud: CloudServer, place: Omit<EndedRoad, 'end'>, { trouble, ...given }: Journey, random: Random) {
  if (trouble === 'cut before' || trouble === 'cut after') {
    const { step = random(60) } = given;
    const hindrance = trouble === 'cut before' ? cutBefore : cutAfter;
    return endAfter(cloud, step, hindrance, async () => (await run({ ...place, end: null })).outcome).then(
      (outcome) => ({
        steps: step,
        outcome,
      }),
    );
  }
  const at = trouble === 'killed at a change' ? 'change' : 'answer';
  const { step = random(at === 'change' ? 100 : 40) } = given;
  return run({ ...place, end: trouble === 'none' ? null : { at, step } });
}

const ENDED_STUDIO = fileURLToPath(new URL('./ended-studio.ts', import.meta.url));

/**
 * The road has a process of its own, so that a kill leaves the disk as it is at that moment and
 * the test lives on to look at it.
 */
async function run(road: EndedRoad): Promise<{ steps: unknown; outcome: unknown }> {
  const { stdout } = await promisify(execFile)(process.execPath, [ENDED_STUDIO, JSON.stringify(road)]).catch(
    (error) => {
      // A killed process can't be counted on for a report, so one is made up from where it was to
      // end. Any other failure is thrown on.
      if (error.signal === 'SIGKILL') return { stdout: JSON.stringify({ steps: road.end, outcome: 'killed' }) };
      throw error;
    },
  );
  return JSON.parse(stdout);
}

/** Something happens while the cloud is asked for the so-manieth time. */
async function meanwhile<End>(
  cloud: CloudServer,
  requests: number,
  happens: () => Promise<void>,
  work: () => Promise<End>,
): Promise<End> {
  // With 2, the first two requests pass, and the third waits for the event before it is answered.
  // The count then runs below zero, so it happens once.
  let left = requests;
  const stop = cloud.hinder('*', async (answer) => {
    if (left-- === 0) await happens();
    return answer();
  });
  try {
    return await work();
  } finally {
    // Needed after a failure too, or a later pass could still set off the event.
    stop();
  }
}

/** The network holds for so many requests, and is back afterwards. */
async function endAfter<End>(
  cloud: CloudServer,
  requests: number,
  hindrance: typeof cutAfter,
  work: () => Promise<End>,
): Promise<End | Error> {
  // With 2, the first two requests are answered, and the third and those after it are hindered.
  // With 0 it starts at the first.
  let left = requests;
  const mend = cloud.hinder('*', (answer, request) => (left-- > 0 ? answer() : hindrance(answer, request)));
  // A failure becomes the result, so that the network is mended either way and the journey gets to
  // its checks.
  const end = await work().catch((error: Error) => error);
  mend();
  return end;
}

/** The marks that are nowhere, and those that have come to a branch on which nobody has made them. */
async function findFaults(
  project: CloudProject,
  folder: Project,
  marks: string[],
  mayHave: string[],
): Promise<string[]> {
  // A mark that stands only in the sync record counts as lost, since no file has the work any
  // more.
  const paths = (await folder.files()).filter((path) => path !== '.corvalen/sync.json');
  const here = (await Promise.all(paths.map((path) => folder.text(path)))).join('\n');
  const inCloud = [...project.branches].map(([name, branch]) => [name, contentOf(project, branch)] as const);
  // Whole words only, or a mark ending in 1 would seem to be found where just the one ending in 12
  // stands.
  const has = (text: string, mark: string) => new RegExp(`\\b${mark}\\b`).test(text);
  return marks.flatMap((mark) => {
    // A mark on home and main, with only home allowed, is reported as come to main. It is lost
    // only if the disk doesn't have it either.
    const holders = inCloud.filter(([, text]) => has(text, mark)).map(([name]) => name);
    const strays = holders.filter((name) => !mayHave.includes(name));
    return [
      ...(holders.length === 0 && !has(here, mark) ? [`${mark} is lost`] : []),
      ...strays.map((name) => `${mark} has come to ${name}`),
    ];
  });
}

function contentOf({ blobs }: CloudProject, { units, tokenOps, config, guidance }: CloudBranch): string {
  // Takes in older versions besides the head, so work that a later one replaced still counts as
  // found. A blob that no version names is on no branch and is left out.
  const versions = [...units.values()].flatMap((own) => [...own.values()].flatMap((unit) => unit.versions));
  const shas = new Set(versions.flatMap(({ manifest, specSha }) => [...Object.values(manifest), specSha ?? '']));
  return [
    ...[...shas].map((sha) => String(blobs.get(sha) ?? '')),
    JSON.stringify(tokenOps),
    config.yaml,
    guidance.yaml,
  ].join('\n');
}

/** What the disk has otherwise than its branch in the cloud. */
async function findDifferences(
  project: CloudProject,
  folder: Project,
  platforms: string[],
  name: string,
): Promise<string[]> {
  const branch = branchOf(project, name);
  const components = { here: new Map<string, string>(), cloud: new Map<string, string>() };
  const specs = { here: new Map<string, string>(), cloud: new Map<string, string>() };
  // Both sides get the same keys: the disk's atoms/Sorted/Sorted.tsx and the file
  // Sorted/Sorted.tsx of the cloud's unit atoms both become react/atoms/Sorted/Sorted.tsx.
  for (const platform of platforms) {
    const places = `${libraryOf(platform)}/src/components`;
    for (const path of await folder.files(places)) {
      components.here.set(`${platform}/${path}`, await folder.text(`${places}/${path}`));
    }
    for (const [unit, { head }] of branch.units.get(platform) ?? []) {
      if (!head || /^(?:library|project):/.test(unit)) continue;
      for (const [file, sha] of Object.entries(head.manifest)) {
        components.cloud.set(`${platform}/${unit}/${file}`, String(project.blobs.get(sha)));
      }
      const spec = `${unit.toLowerCase()}.spec.yaml`;
      // It is settled with the first platform.
      if (head.specSha && !specs.cloud.has(spec)) specs.cloud.set(spec, String(project.blobs.get(head.specSha)));
    }
  }
  for (const path of await folder.files('specs')) specs.here.set(path, await folder.text(`specs/${path}`));
  const tokens = { here: new Map<string, string>(), cloud: new Map<string, string>() };
  for (const [path, token] of Object.entries(await folder.json(PRIMITIVE))) {
    tokens.here.set(path, (token as { $value: string }).$value);
  }
  // Clocks of fixed width sort as text.
  for (const { op } of branch.tokenOps.toSorted((one, two) => (one.op.hlc < two.op.hlc ? -1 : 1))) {
    // The last value for a path wins, and an operation without one takes the token away.
    if (op.value) tokens.cloud.set(op.path, String(op.value.$value));
    else tokens.cloud.delete(op.path);
  }
  const guidance = {
    here: new Map([['', await folder.text('system-guidance.yaml')]]),
    cloud: new Map([['', branch.guidance.yaml ?? '']]),
  };
  // Goes through the keys of both sides, so that a file only one of them has is reported too, with
  // undefined for the other.
  return Object.entries({ components, specs, tokens, guidance }).flatMap(([kind, { here, cloud }]) =>
    [...new Set([...here.keys(), ...cloud.keys()])].flatMap((key) => {
      const [own, theirs] = [here.get(key), cloud.get(key)];
      return own === theirs ? [] : [`${kind} ${key} is ${JSON.stringify(own)}, and there ${JSON.stringify(theirs)}`];
    }),
  );
}
