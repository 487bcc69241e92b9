/**
 * A designer with work of some kind on a branch of some state, who goes some road to another one, while something goes
 * wrong. Whatever it is, what they made has to be found afterwards, and on no branch where it doesn't belong.
 */
import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { switchBranch } from '../../lib/branches/branches.ts';
import { finishCheckout } from '../../lib/sync/checkout.ts';
import { syncComponents } from '../../lib/sync/sync-pass.ts';
import { openSyncIndex } from '../../lib/sync/sync-state.ts';
import { syncTokens } from '../../lib/sync/token-sync.ts';
import {
  branchOf,
  type CloudBranch,
  type CloudProject,
  cutBranch,
  readUnit,
  writeUnit,
} from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutAfter, cutBefore } from '../../stand-ins/cloud/cloud-server.ts';
import { noteStep } from '../../stand-ins/cloud/merges.ts';
import { freshCopy } from './cloud.ts';
import type { EndedRoad } from './ended-studio.ts';
import type { Project } from './project.ts';
import type { Random } from './random-numbers.ts';

export const ROADS = ['switch', 'create', 'update', 'share', 'merge'] as const;
export const STATES = ['main', 'protected main', 'open', 'protected', 'merged', 'closed', 'gone'] as const;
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

const LIBRARY = 'platforms/react/ds-lib';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';

/** Answers what must not have happened. */
export async function travel(cloud: CloudServer, journey: Journey, random: Random): Promise<string[]> {
  const { road, state, work } = journey;
  const project = cloud.addProject({ slug: `northwind-${cloud.projects.length}`, defaultPlatform: 'react' });
  const { folder, config } = await freshCopy(cloud, project, {
    'corvalen.yml': '# main\n',
    'system-guidance.yaml': 'intent: main\n',
    [PRIMITIVE]: { red: { $value: 'red' }, blue: { $value: 'blue' } },
    [`${LIBRARY}/package.json`]: '{}',
    [`${LIBRARY}/src/components/Button/Button.tsx`]: 'button\n',
    [`${LIBRARY}/src/components/Card/Card.tsx`]: 'card\n',
    'specs/button.spec.yaml': 'name: Button\n',
    'specs/card.spec.yaml': 'name: Card\n',
    [`${LIBRARY}/src/components/Plain/Plain.tsx`]: 'plain\n',
    'specs/plain.spec.yaml': 'name: Plain\n',
  });
  const { root } = folder;
  const sync = async () => {
    await finishCheckout(root, config);
    return { tokens: await syncTokens(root, config), components: await syncComponents(root, config) };
  };
  const marks: string[] = [];
  let marked = 0;
  const mark = (where: string) => {
    marks.push(`made-${where}-${marked++}`);
    return marks.at(-1) as string;
  };
  const add = async (path: string, line: (own: string) => string, own: string) =>
    folder.lay({ [path]: `${await folder.text(path).catch(() => '')}${line(own)}\n` });
  const edit = async (where: string) => {
    const button = `${LIBRARY}/src/components/Button`;
    await add(`${button}/Button.tsx`, (own) => `// ${own}`, mark(where));
    await add(`${button}/icons/add.ts`, (own) => `// ${own}`, mark(where));
    await add(`${LIBRARY}/src/components/New${where}/New${where}.tsx`, (own) => `// ${own}`, mark(where));
    await add('specs/button.spec.yaml', (own) => `${own}: true`, mark(where));
    await add('system-guidance.yaml', (own) => `${own}: true`, mark(where));
    await add('corvalen.yml', (own) => `# ${own}`, mark(where));
    await add(`${LIBRARY}/vite.config.ts`, (own) => `// ${own}`, mark(where));
    const tokens = await folder.json(PRIMITIVE);
    const red = mark(where);
    await folder.lay({ [PRIMITIVE]: { ...tokens, red: { $value: red }, [`new${where}`]: { $value: mark(where) } } });
    // They have changed their own token once more.
    marks.splice(0, marks.length, ...marks.filter((other) => other !== tokens.red.$value));
  };

  await sync();
  const cut = (name: string) => {
    const branch = cutBranch(project, name);
    noteStep(branchOf(project, 'main'), branch);
    return branch;
  };
  const other = cut('other');
  writeUnit(project, 'Button', { 'Button.tsx': 'other button\n' }, { branch: 'other', spec: 'name: Other\n' });
  writeUnit(project, 'Badge', { 'Badge.tsx': 'badge\n' }, { branch: 'other' });
  writeUnit(project, 'Plain', { 'Plain.tsx': 'without a spec\n' }, { branch: 'other' });
  other.units.get('react')?.delete('Card');
  other.guidance = { ...other.guidance, yaml: 'intent: other\n', version: other.guidance.version + 1 };
  const isOnMain = state.endsWith('main');
  const home = isOnMain ? 'main' : 'home';
  if (!isOnMain) {
    cut('home');
    await switchBranch(root, config, 'home');
    await edit('early');
    await sync();
  }
  const branch = branchOf(project, home);
  if (road === 'merge') {
    const people = { author: 'Noor', created_at: '', merged_at: null, title: '', description: '' };
    project.changeRequests.push({
      id: 1,
      source: isOnMain ? 'other' : home,
      target: 'main',
      status: 'approved',
      ...people,
    });
  }
  if (road === 'update') writeUnit(project, 'Tag', { 'Tag.tsx': 'tag\n' });

  await edit('late');
  if (work === 'unsound') await folder.lay({ 'specs/card.spec.yaml': `name: [${mark('late')}` });
  if (work === 'unsound') await add(`${LIBRARY}/src/components/Card/Card.tsx`, (own) => `// ${own}`, mark('late'));
  if (work === 'conflicting') writeUnit(project, 'Button', { 'Button.tsx': 'noor\n' }, { branch: home });
  if (work === 'half sent') await endAfter(cloud, random(25), cutAfter, sync);
  close(project, branch, state);

  const to = road === 'create' ? 'fresh' : 'other';
  const place = { road, to, projectRoot: root, config };
  const { steps, outcome } = await go(cloud, place, journey, random);
  const log = [`${JSON.stringify(journey)} at ${JSON.stringify(steps)}: ${JSON.stringify(outcome)}`];

  // The next day.
  const last = await sync().catch((error: Error) => error);
  const after = await sync().catch((error: Error) => error);
  const isCarried = road === 'create' && state !== 'open';
  const mayHave = [home, ...(isCarried ? ['fresh'] : []), ...(road === 'merge' ? ['main'] : [])];
  const faults = await findFaults(project, folder, marks, mayHave);
  const current = (await openSyncIndex(root)).currentBranch();
  if (after instanceof Error) {
    if (!(state === 'gone' && current === 'home')) faults.push(`no pass gets through: ${after.message}`);
  } else if (!after.components.conflicts.length && !after.components.heldBack && !after.components.invalidSpecs) {
    faults.push(...(await findDifferences(project, folder, current)));
  }
  if (last instanceof Error && !(after instanceof Error)) faults.push(`the first pass failed: ${last.message}`);
  return faults.length > 0 ? [...log, `now on ${current}`, ...faults] : [];
}

function close(project: CloudProject, branch: CloudBranch, state: Journey['state']): void {
  if (state.startsWith('protected')) Object.assign(branch, { isProtected: true, requiresReview: true });
  if (state === 'merged' || state === 'closed') branch.status = state;
  if (state === 'gone') project.branches.delete(branch.name);
}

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

async function run(road: EndedRoad): Promise<{ steps: unknown; outcome: unknown }> {
  const { stdout } = await promisify(execFile)(process.execPath, [ENDED_STUDIO, JSON.stringify(road)]).catch(
    (error) => {
      if (error.signal === 'SIGKILL') return { stdout: JSON.stringify({ steps: road.end, outcome: 'killed' }) };
      throw error;
    },
  );
  return JSON.parse(stdout);
}

/** The network holds for so many requests, and is back afterwards. */
async function endAfter<End>(
  cloud: CloudServer,
  requests: number,
  hindrance: typeof cutAfter,
  work: () => Promise<End>,
): Promise<End | Error> {
  let left = requests;
  const mend = cloud.hinder('*', (answer, request) => (left-- > 0 ? answer() : hindrance(answer, request)));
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
  const paths = (await folder.files()).filter((path) => path !== '.corvalen/sync.json');
  const here = (await Promise.all(paths.map((path) => folder.text(path)))).join('\n');
  const inCloud = [...project.branches].map(([name, branch]) => [name, contentOf(project, branch)] as const);
  const has = (text: string, mark: string) => new RegExp(`\\b${mark}\\b`).test(text);
  return marks.flatMap((mark) => {
    const holders = inCloud.filter(([, text]) => has(text, mark)).map(([name]) => name);
    const strays = holders.filter((name) => !mayHave.includes(name));
    return [
      ...(holders.length === 0 && !has(here, mark) ? [`${mark} is lost`] : []),
      ...strays.map((name) => `${mark} has come to ${name}`),
    ];
  });
}

function contentOf({ blobs }: CloudProject, { units, tokenOps, config, guidance }: CloudBranch): string {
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
async function findDifferences(project: CloudProject, folder: Project, name: string): Promise<string[]> {
  const branch = branchOf(project, name);
  const isOwn = (unit: string) => !/^(?:library|project):/.test(unit);
  const heads = [...(branch.units.get('react') ?? [])].filter(([unit]) => isOwn(unit));
  const cloud = heads.flatMap(([unit]) =>
    Object.entries(readUnit(project, unit, { branch: name }) ?? {}).map(([file, text]) => [`${unit}/${file}`, text]),
  );
  const components = `${LIBRARY}/src/components`;
  const disk = (await folder.files(components)).map(async (path) => [path, await folder.text(`${components}/${path}`)]);
  const specs = heads.flatMap(([unit, { head }]) =>
    head?.specSha ? [[`${unit.toLowerCase()}.spec.yaml`, String(project.blobs.get(head.specSha))]] : [],
  );
  const ownSpecs = (await folder.files('specs')).map(async (path) => [path, await folder.text(`specs/${path}`)]);
  const tokens = new Map<string, unknown>();
  for (const { op } of branch.tokenOps.toSorted((one, two) => (one.op.hlc < two.op.hlc ? -1 : 1))) {
    if (op.value) tokens.set(op.path, op.value.$value);
    else tokens.delete(op.path);
  }
  const ownTokens = Object.entries(await folder.json(PRIMITIVE)).map(([path, token]) => [
    path,
    (token as { $value: string }).$value,
  ]);
  const sides = {
    components: [await Promise.all(disk), cloud],
    specs: [await Promise.all(ownSpecs), specs],
    tokens: [ownTokens, [...tokens]],
    guidance: [[await folder.text('system-guidance.yaml')], [branch.guidance.yaml]],
  };
  return Object.entries(sides).flatMap(([kind, [here, there]]) => {
    const [own, theirs] = [here, there].map((side) =>
      JSON.stringify([...(side as unknown[])].map((one) => JSON.stringify(one)).sort()),
    );
    return own === theirs ? [] : [`${kind} differ from ${name}: ${own} and there ${theirs}`];
  });
}
