import { rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { type Random, randomFrom } from '../../e2e/harness/random-numbers.ts';
import { openCopy } from './copy.ts';
import { publishFolder, readyForPublication } from './project-snapshot.ts';

/** `SEEDS=1-100 vitest run lib/sync/three-studios` goes through many more. */
const [from = 1, to = 3] = (process.env.SEEDS ?? '1-3').split('-').map(Number);
const seeds = Array.from({ length: to - from + 1 }, (_, index) => from + index);

const LIBRARY = 'platforms/react/ds-lib';
const COMPONENTS = `${LIBRARY}/src/components`;
const BARREL = `${LIBRARY}/src/index.ts`;
const FONTS = 'tokens/default/fonts.json';

type Copy = Awaited<ReturnType<typeof freshCopy>>;

class Designer {
  readonly copy: Copy;
  readonly deleted = new Set<string>();
  readonly #name: string;
  readonly #random: Random;
  #made = 0;

  constructor(name: string, copy: Copy, random: Random) {
    this.copy = copy;
    this.#name = name;
    this.#random = random;
  }

  /** Adds, edits or deletes something. Answers the file that everybody is to have from then on. */
  async work(): Promise<string | null> {
    const { folder } = this.copy;
    const own = `${this.#name}${this.#made++}`;
    switch (this.#random(8)) {
      case 0:
      case 1: {
        const source = `${COMPONENTS}/${own}/${own}.tsx`;
        await folder.lay({
          [source]: own,
          [BARREL]: `${await folder.text(BARREL)}export * from './components/${own}';\n`,
        });
        return source;
      }
      case 2: {
        const picture = `${COMPONENTS}/Button/${own}.png`;
        if (!(await folder.files(COMPONENTS)).some((path) => path.startsWith('Button/'))) return null;
        await folder.lay({ [picture]: '' });
        await writeFile(folder.at(picture), Buffer.from([0x89, 0, this.#made]));
        return picture;
      }
      case 3:
        return this.#add(`${LIBRARY}/src/utils/${own}.ts`);
      case 4:
        return this.#add(this.#random(2) === 0 ? `${COMPONENTS}/${own}.ts` : `${COMPONENTS}/shared/${own}.ts`);
      case 5: {
        const path = `${LIBRARY}/package.json`;
        const { dependencies, ...more } = await folder.json(path);
        await folder.lay({ [path]: { ...more, dependencies: { ...dependencies, [own]: '1.0.0' } } });
        return null;
      }
      case 6: {
        const font = `fonts/${own}.woff2`;
        const { imports, faces } = await folder.json(FONTS);
        await folder.lay({ [FONTS]: { imports, faces: [...faces, { family: own, sources: [{ path: font }] }] } });
        return this.#add(`tokens/default/${font}`);
      }
      default: {
        const source = `${COMPONENTS}/Button/Button.tsx`;
        const isThere = (await folder.files(COMPONENTS)).includes('Button/Button.tsx');
        if (!isThere || this.#random(3) > 0) return this.#add(`docs/${own}.md`);
        // What nobody has got yet goes with it.
        await this.sync();
        await rm(dirname(folder.at(source)), { recursive: true });
        const barrel = await folder.text(BARREL);
        await folder.lay({ [BARREL]: barrel.replace("export * from './components/Button';\n", '') });
        this.deleted.add('Button');
        return null;
      }
    }
  }

  /** Answers whether anything has moved. */
  async sync(): Promise<boolean> {
    const { conflicts, pushed, pulled } = await this.copy.sync();
    for (const conflict of conflicts) await this.copy.resolve(conflict, this.#random(2) === 0 ? 'mine' : 'theirs');
    if (conflicts.length === 0) await this.publish();
    return conflicts.length + pushed.length + pulled.length > 0;
  }

  async publish(isAfresh = false): Promise<void> {
    const copy = await openCopy(this.copy.folder.root, this.copy.config);
    const ready = await readyForPublication(copy, { isAfresh });
    if (!('published' in ready)) await publishFolder(copy, ready);
  }

  async #add(path: string): Promise<string> {
    await this.copy.folder.lay({ [path]: path });
    return path;
  }
}

test.each(seeds)('what any of three designers adds is there for everybody in the end (seed %i)', async (seed) => {
  await freshHome();
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: `northwind-${seed}` });
  const random = randomFrom(seed);
  const start = {
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    [FONTS]: { imports: [], faces: [] },
    [`${LIBRARY}/package.json`]: { name: 'ui', dependencies: {} },
    [`${COMPONENTS}/Button/Button.tsx`]: 'Button',
    [BARREL]: "export * from './components/Button';\n",
  };
  const designers: Designer[] = [];
  for (const name of ['mira', 'noor', 'ana']) {
    designers.push(new Designer(name, await freshCopy(cloud, project, start, name), random));
  }
  const added = new Set<string>();
  for (let step = 0; step < 60; step += 1) {
    const designer = designers[random(3)] as Designer;
    if (random(3) === 0) await designer.sync();
    else added.add((await designer.work()) ?? BARREL);
  }
  for (let round = 0; round < 12; round += 1) {
    const moved = [];
    for (const designer of designers) moved.push(await designer.sync());
    if (!moved.includes(true)) break;
  }
  for (const designer of designers) await designer.publish(true);

  const published = Object.keys(project.snapshot ?? {});
  expect([...added].filter((path) => !published.includes(path))).toEqual([]);
  const isTravelling = (path: string) => !path.startsWith('docs/') && !path.includes('/Button/');
  const wanted = [...added].filter(isTravelling).sort();
  const packageOf = async ({ copy }: Designer) =>
    Object.keys((await copy.folder.json(`${LIBRARY}/package.json`)).dependencies).sort();
  const packages = await Promise.all(designers.map(packageOf));
  for (const own of packages) expect(own).toEqual(packages[0]);
  for (const { copy, deleted } of designers) {
    const files = await copy.folder.files();
    expect(wanted.filter((path) => !files.includes(path))).toEqual([]);
    const components = new Set(files.flatMap((path) => /src\/components\/(\w+)\/\1\.tsx$/.exec(path)?.[1] ?? []));
    const exported = (await copy.folder.text(BARREL)).match(/\w+(?=';)/g)?.sort();
    expect(exported).toEqual([...components].sort());
    expect(components.has('Button') || deleted.has('Button')).toBe(true);
  }
});
