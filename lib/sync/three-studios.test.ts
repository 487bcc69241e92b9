/*
 * Lets three simulated designers add, sync and publish in a random order that a seed makes
 * repeatable, then checks that nothing anybody added is lost or doubled. Each course first takes
 * 60 random steps, then lets everybody finish until a whole round moves nothing, and only then
 * publishes. The checks compare the published snapshot with what the designers say they made, and
 * then each folder of today's studio with the same list.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { AddingDesigner, BARREL, PACKAGE, START, TOKENS } from '../../e2e/harness/adding-designer.ts';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { designerWithBoth, designerWithTextStudio, type OlderDesigner } from '../../e2e/harness/older-designer.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { randomFrom } from '../../e2e/harness/random-numbers.ts';
import { branchOf } from '../../stand-ins/cloud/cloud-project.ts';

/** `SEEDS=1-100 vitest run lib/sync/three-studios` goes through many more. */
const { SEEDS = '1-2' } = process.env;
/**
 * `1-100` gives 1 and 100; a single `7` leaves `to` undefined, so it falls back to `from` and only
 * seed 7 runs.
 */
const [from = 1, to = from] = SEEDS.split('-').map(Number);
const seeds = Array.from({ length: to - from + 1 }, (_, index) => from + index);

const kinds = ['today’s', 'a text', 'now today’s, now a text'] as const;
/**
 * Three kinds times the two default seeds make six courses.
 */
const courses = kinds.flatMap((kind) => seeds.map((seed) => ({ kind, seed })));

test.each(courses)(
  'what any of three designers adds is there for everybody in the end, also with $kind studio (seed $seed)',
  async ({ kind, seed }) => {
    await freshHome();
    const cloud = await freshCloud();
    const project = cloud.addProject({ slug: `northwind-${seed}` });
    const random = randomFrom(seed);
    const isToday = kind === 'today’s';
    // Needs a seed that 4 divides, so the default seeds 1 and 2 never reach `meet`; `SEEDS=4`
    // does.
    const staysOnMain = isToday && seed % 4 === 0;
    const open = async (name: string) =>
      new AddingDesigner(name, await freshCopy(cloud, project, START, name), project, random, {
        isAmongAdding: isToday,
        staysOnMain,
      });
    const openThird = () => {
      if (kind === 'a text') return designerWithTextStudio(cloud, project, random);
      if (kind === 'now today’s, now a text') return designerWithBoth(cloud, project, random);
      return open('ana');
    };
    const designers = [await open('mira'), await open('noor'), await openThird()];
    // In some teams everybody may change the shared copy, also once there are others.
    const isShared = !isToday || seed % 2 === 0;
    // Called again after each step, so that a “main” that has become protected meanwhile is opened
    // again.
    const share = () => {
      if (isShared) Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
    };
    /** Those that everybody had. */
    let shared: string[] = [];
    // Syncs everybody four times without deciding conflicts, then compares. What all had at the
    // last meeting must still be there for each of them. Only when nobody has an open conflict
    // must the maps agree, order included, with no name in two places.
    const meet = async () => {
      for (let round = 0; round < 4; round += 1) {
        for (const designer of designers) await (designer as AddingDesigner).sync({ decides: false });
      }
      const all = await Promise.all(designers.map((designer) => (designer as AddingDesigner).places()));
      const isDecided = !designers.some((designer) => (designer as AddingDesigner).hasConflicts);
      for (const places of all) {
        expect(shared.filter((name) => !places.has(name))).toEqual([]);
        if (isDecided) expect([...places]).toEqual([...(all[0] as typeof places)]);
        if (isDecided) expect([...places.values()].filter(({ length }) => length > 1)).toEqual([]);
      }
      // The names that all three have now, which the next meeting holds them to.
      shared = [...(all[0] as Map<string, string[]>).keys()].filter((name) => all.every((places) => places.has(name)));
    };
    for (let step = 0; step < 60; step += 1) {
      // Steps 9, 19 and so on up to 59, so six meetings in a course.
      if (staysOnMain && step % 10 === 9) await meet();
      const designer = designers[random(3)] as AddingDesigner | OlderDesigner;
      // Five of the nine values mean work and three a sync, so changes pile up between syncs.
      const chance = random(9);
      if (chance < 3) await designer.sync();
      else if (chance === 3) await designer.goOn();
      else await designer.work();
      share();
    }
    let isAtRest = false;
    // One designer's finish can bring something new for another who was done before, so only a
    // full round without a move counts as rest. After 12 restless rounds the test fails.
    for (let round = 0; round < 12 && !isAtRest; round += 1) {
      const moved = [];
      for (const designer of designers) {
        moved.push(await designer.finish());
        share();
      }
      isAtRest = !moved.includes(true);
    }
    expect(isAtRest).toBe(true);
    for (const designer of designers.toReversed()) await designer.publish(true);

    const made = designers.flatMap((designer) => (designer instanceof AddingDesigner ? [...designer.components] : []));
    // A component's main file is left out of the comparison by path; its story is looked for by
    // name instead, in whatever folder it lies.
    const isComponent = (path: string) => made.some((name) => path.endsWith(`/${name}/${name}.tsx`));
    const added = designers.flatMap((designer) => [...designer.added]).filter((path) => !isComponent(path));
    const published = Object.keys(project.snapshot ?? {});
    expect(added.filter((path) => !published.includes(path))).toEqual([]);
    // Keeps duplicates, so a component that was published in two places fails the comparison too.
    const storiesIn = (paths: string[]) => paths.flatMap((path) => /(\w+)\.stories\.tsx$/.exec(path)?.[1] ?? []).sort();
    expect(storiesIn(published)).toEqual(made.toSorted());
    for (const [path, { sha }] of Object.entries(project.snapshot ?? {})) {
      // Each PNG begins with the byte 0x89, which would not survive being read and written as
      // UTF-8 text. A missing blob gives undefined and fails as well.
      if (path.endsWith('.png')) expect(project.blobs.get(sha)?.[0], path).toBe(0x89);
    }
    // Documents and additions to `Button` have to be published, but a folder may lack them.
    const wanted = added.filter((path) => !path.startsWith('docs/') && !path.includes('/Button/'));
    const today = designers.filter((designer) => designer instanceof AddingDesigner);
    const packages = await Promise.all(today.map(({ folder }) => folder.json(PACKAGE)));
    const [first, ...others] = packages.map(({ dependencies }) => Object.keys(dependencies).sort());
    for (const own of others) expect(own).toEqual(first);
    for (const { folder, deleted } of today) {
      const files = (await folder.files()).filter((path) => !path.startsWith('.corvalen/'));
      expect(wanted.filter((path) => !files.includes(path))).toEqual([]);
      expect(storiesIn(files)).toEqual(made.toSorted());
      for (const name of made) expect(files).toContain(`specs/${name}.spec.yaml`);
      // Folder and file must share a name: `Card/Card.tsx` counts, `Card/Card.stories.tsx`
      // doesn't.
      const components = new Set(files.flatMap((path) => /(\w+)\/\1\.tsx$/.exec(path)?.[1] ?? []));
      // Takes the last word of each export's path, so `'./Card/Card';` gives `Card`. An export
      // that is there twice stays twice and fails.
      const exported = (await folder.text(BARREL)).match(/\w+(?=';)/g)?.sort();
      expect(exported).toEqual([...components].sort());
      // `Button` may be gone only where this designer deleted it.
      expect(components.has('Button') || deleted.has('Button')).toBe(true);
      for (const picture of files.filter((path) => path.endsWith('.png'))) {
        expect((await readFile(folder.at(picture)))[0], picture).toBe(0x89);
      }
      expect(await folder.json(TOKENS)).toEqual(START[TOKENS]);
    }
  },
);
