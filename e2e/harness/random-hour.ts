/**
 * Two studios on two folders of one cloud project. From a seed come their edits, the cuts of their network, their ends in
 * the middle of a pass, and how their users decide about conflicts. The clock is the test's own.
 */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { componentLocation } from '../../common/sync/unit-names.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { freshProject } from './project.ts';
import { randomFrom } from './random-numbers.ts';
import { hasMark, MARK, RandomStudio, SORTING_UNITS } from './random-studio.ts';

const HOUR = 60 * 60_000;

export interface Course {
  studios: [RandomStudio, RandomStudio];
  project: CloudProject;
  /** What has happened, for a seed that fails. */
  log: string[];
  /** What must never happen. */
  faults: string[];
  /** The files over which a user has chosen their own. */
  overruled: Set<string>;
  unclear: ReadonlySet<string>;
}

/** An hour with both. Afterwards the network holds, nobody edits, and every conflict is decided. */
export async function liveThroughAnHour(cloud: CloudServer, seed: number): Promise<Course> {
  const random = randomFrom(seed);
  const platforms = random(2) === 0 ? ['react'] : ['react', 'vue'];
  const project = cloud.addProject({ slug: `northwind-${seed}` });
  const unclear = new Set(SORTING_UNITS);
  const open = async (name: string) => {
    const files = { 'platforms/platforms.json': { active: 'react', platforms } };
    const config = {
      controlPlaneUrl: cloud.address,
      token: cloud.openStudio(name),
      projectKey: project.uuid as string,
    };
    const folder = await freshProject(files);
    for (const platform of platforms) {
      const library = `platforms/${platform}/ds-lib`;
      await folder.lay({ [`${library}/package.json`]: '{}\n', [`${library}/.storybook/main.ts`]: '// Storybook\n' });
    }
    return new RandomStudio(name, folder, config, random, project, platforms, unclear);
  };
  const studios: [RandomStudio, RandomStudio] = [await open('mira'), await open('noor')];
  const course: Course = { studios, project, log: [], faults: [], overruled: new Set(), unclear };
  for (const studio of studios) studio.log = (line) => void course.log.push(line);
  const decided = new Set<string>();

  let clock = 0;
  cloud.now = () => clock;
  const now = () => clock;
  const pass = async (studio: RandomStudio, trouble: boolean, meanwhile?: () => Promise<void>): Promise<boolean> => {
    const result = await studio.sync(trouble, now, meanwhile);
    const told = result && { ...result, unchanged: result.unchanged.length };
    course.log.push(`${studio.name} syncs: ${JSON.stringify(told && summary(told))}`);
    for (const conflict of result?.conflicts ?? []) {
      const { name, platform, conflict: head } = conflict;
      const once = [studio.name, platform, name, head.currentVersion].join();
      if (decided.has(once)) course.faults.push(`${once} was shown again after it was decided`);
      // Whoever has chosen their own has changed something, too, and left no mark.
      const isMarked = ![...course.overruled].some((files) =>
        files.startsWith(JSON.stringify([platform, name]).slice(0, -1)),
      );
      if (isMarked && !(await studio.isReal(conflict))) course.faults.push(`${once} was no conflict`);
      if (trouble && random(2) === 0) continue;
      const decision = await studio.decide(conflict, now);
      course.log.push(decision);
      if (decision.includes('takes mine')) course.overruled.add(JSON.stringify([platform, name, head.currentManifest]));
      decided.add(once);
    }
    return Boolean(result?.pushed.length || result?.pulled.length || result?.conflicts.length);
  };

  // Two that were made in different folders would be two.
  await studios[0].makeSorted();
  for (const studio of studios) await pass(studio, false);
  while (clock < HOUR) {
    clock += random(120_000);
    const studio = studios[random(2)] as RandomStudio;
    const other = studios.find((one) => one !== studio) as RandomStudio;
    if (random(12) === 0) course.log.push(await studio.pullFrom(other));
    else if (random(3) > 0) course.log.push(await studio.edit());
    else if (random(5) > 0) await pass(studio, true);
    else await pass(studio, true, async () => void (await pass(other, true)));
  }
  for (let round = 0; ; round++) {
    const moved = [await pass(studios[0], false), await pass(studios[1], false)];
    if (!moved.includes(true)) break;
    if (round > 10) {
      course.faults.push('They never come to rest');
      break;
    }
  }
  return course;
}

/** The marks that are nowhere any more: on no disk, in no copy and in no version of the cloud. */
export async function lostMarks({ studios, project }: Course): Promise<string[]> {
  const kept = await Promise.all(studios.map((studio) => studio.everything()));
  const all = [...kept, ...[...project.blobs.values()].map(String)].join('\n');
  return studios.flatMap(({ marks }) => marks).filter((mark) => !hasMark(all, mark));
}

/** The versions that lack what the ones before them had, though nobody has decided so. */
export function unaskedReverts({ project, overruled, unclear }: Course): string[] {
  const found: string[] = [];
  const { blobs } = project;
  const marksOf = ({ manifest }: { manifest: Record<string, string> }) =>
    Object.values(manifest).flatMap((sha) => String(blobs.get(sha)).match(MARK) ?? []);
  for (const [key, units] of project.branches.get('main')?.units ?? []) {
    for (const [name, { versions }] of units) {
      if (unclear.has(componentLocation(name).dirName)) continue;
      // What was overruled may go only later, when somebody has sent more on top of it.
      const decided = [...overruled]
        .map((files) => JSON.parse(files))
        .filter(([platform, unit]) => {
          return platform === (key || 'react') && unit === name;
        });
      const overruledMarks = new Set(decided.flatMap(([, , manifest]) => marksOf({ manifest })));
      for (const version of versions) {
        const [parent] = version.parents;
        const kept = new Set([...marksOf(version), ...overruledMarks]);
        const gone = parent && marksOf(parent).filter((mark) => !kept.has(mark));
        if (gone?.length) found.push(`${name} (${key}) v${version.version} lacks ${gone}`);
      }
    }
  }
  return found;
}

function summary({ pushed, pulled, conflicts, leftOut }: Omit<ComponentSyncResult, 'unchanged'>) {
  const named = (units: { name: string; version: number }[]) => units.map(({ name, version }) => `${name} v${version}`);
  return {
    pushed: named(pushed),
    pulled: named(pulled),
    conflicts: conflicts.map(({ name, base, conflict }) => `${name} v${base}/${conflict.currentVersion}`),
    ...(leftOut && { leftOut }),
  };
}
