import { expect, test } from 'vitest';
import { AddingDesigner, BARREL, PACKAGE, START } from '../../e2e/harness/adding-designer.ts';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { OlderDesigner } from '../../e2e/harness/older-designer.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { randomFrom } from '../../e2e/harness/random-numbers.ts';
import { branchOf } from '../../stand-ins/cloud/cloud-project.ts';

/**
 * `SEEDS=1-100 vitest run lib/sync/three-studios` goes through many more. With `OLDER_STUDIO`, a checkout of another version
 * with its packages, the third designer works in that one.
 */
const { SEEDS = '1-3', OLDER_STUDIO } = process.env;
const [from = 1, to = from] = SEEDS.split('-').map(Number);
const seeds = Array.from({ length: to - from + 1 }, (_, index) => from + index);

test.each(seeds)('what any of three designers adds is there for everybody in the end (seed %i)', async (seed) => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: `northwind-${seed}` });
  const random = randomFrom(seed);
  // A version of a studio up to 0.1.0 has no pictures: they live on the disks until somebody sends them again.
  const deletes = !OLDER_STUDIO;
  const open = async (name: string) =>
    new AddingDesigner(name, await freshCopy(cloud, project, START, name), project, random, { deletes });
  const designers = [
    await open('mira'),
    await open('noor'),
    OLDER_STUDIO ? await OlderDesigner.start(OLDER_STUDIO, cloud, project, random) : await open('ana'),
  ];
  // In some teams everybody may change the shared copy, also once there are others.
  const isShared = OLDER_STUDIO !== undefined || seed % 2 === 0;
  for (let step = 0; step < 60; step += 1) {
    const designer = designers[random(3)] as AddingDesigner | OlderDesigner;
    const chance = random(9);
    if (chance < 3) await designer.sync();
    else if (chance === 3) await designer.goOn();
    else await designer.work();
    if (isShared) Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
  }
  for (let round = 0; round < 12; round += 1) {
    const moved = [];
    for (const designer of designers) moved.push(await designer.finish());
    if (!moved.includes(true)) break;
  }
  for (const designer of designers) await designer.publish(true);

  const added = designers.flatMap((designer) => [...designer.added]);
  const published = Object.keys(project.snapshot ?? {});
  expect(added.filter((path) => !published.includes(path))).toEqual([]);
  const wanted = added.filter((path) => !path.startsWith('docs/') && !path.includes('/Button/'));
  const today = designers.filter((designer) => designer instanceof AddingDesigner);
  const packages = await Promise.all(today.map(({ folder }) => folder.json(PACKAGE)));
  const [first, ...others] = packages.map(({ dependencies }) => Object.keys(dependencies).sort());
  for (const own of others) expect(own).toEqual(first);
  for (const { folder, deleted } of today) {
    const files = await folder.files();
    expect(wanted.filter((path) => !files.includes(path))).toEqual([]);
    const components = new Set(files.flatMap((path) => /src\/components\/(\w+)\/\1\.tsx$/.exec(path)?.[1] ?? []));
    const exported = (await folder.text(BARREL)).match(/\w+(?=';)/g)?.sort();
    expect(exported).toEqual([...components].sort());
    expect(components.has('Button') || deleted.has('Button')).toBe(true);
  }
});
