/** A designer whose studio isn't today's. They only edit components. */
import { openCopy } from '../../lib/sync/copy.ts';
import { publishFolder, readyForPublication } from '../../lib/sync/project-snapshot.ts';
import { syncTokens } from '../../lib/sync/token-sync.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { START } from './adding-designer.ts';
import { freshCopy } from './cloud.ts';
import { freshProject, type Project } from './project.ts';
import type { Random } from './random-numbers.ts';
import { TextStudio } from './text-studio/text-studio.ts';

/**
 * What a designer needs of a studio, whichever version it is. A conflict is opaque to them: it
 * comes out of `sync` and only goes back into `resolve`, so each studio can choose its own form
 * for it.
 */
interface OlderStudio<Conflict> {
  sync(): Promise<{ conflicts: Conflict[]; pushed: unknown[]; pulled: unknown[] }>;
  resolve(conflict: Conflict, resolution: 'mine' | 'theirs'): Promise<unknown>;
  publish(): Promise<unknown>;
}

/**
 * Edits components at random and syncs them through the studio that it is given. Publishing is
 * part of a sync without conflicts; after one with conflicts it waits for a later call.
 */
export class OlderDesigner<Conflict = unknown> {
  readonly folder: Project;
  /**
   * Stays empty, as does `deleted`, because `work` only changes components that exist.
   */
  readonly added: ReadonlySet<string> = new Set();
  readonly deleted: ReadonlySet<string> = new Set();
  readonly #studio: OlderStudio<Conflict>;
  readonly #random: Random;
  #edits = 0;

  constructor(folder: Project, studio: OlderStudio<Conflict>, random: Random) {
    this.folder = folder;
    this.#studio = studio;
    this.#random = random;
  }

  async work(): Promise<void> {
    // The file must be named after its folder: `src/components/Button/Button.tsx` counts,
    // `src/components/Button/Icon.tsx` and `src/components/atoms/Sorted/Sorted.tsx` don't.
    const sources = (await this.folder.files()).filter((path) => /src\/components\/(\w+)\/\1\.tsx$/.test(path));
    // Undefined if there are no components, and then nothing is edited.
    const source = sources[this.#random(sources.length)];
    if (!source) return;
    // The running number makes each edit differ from this designer's earlier ones.
    await this.folder.lay({ [source]: `${await this.folder.text(source)}\n// ${this.#edits++}` });
  }

  async sync(): Promise<boolean> {
    const { conflicts, pushed, pulled } = await this.#studio.sync();
    // With theirs alone, the component would lose what others have added to it.
    for (const conflict of conflicts) await this.#studio.resolve(conflict, 'theirs');
    if (conflicts.length === 0) await this.publish();
    // Tells whether anything moved or conflicted. False means that this sync found nothing to do.
    return conflicts.length + pushed.length + pulled.length > 0;
  }

  finish = (): Promise<boolean> => this.sync();

  goOn = (): Promise<void> => this.work();

  async publish(): Promise<void> {
    await this.#studio.publish();
  }
}

/**
 * The project's `uuid` in `corvalen.yml` ties the folder to the cloud project.
 */
const startingFolder = ({ uuid }: CloudProject) =>
  freshProject({
    ...START,
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'corvalen.yml': `cloud:\n  project: ${uuid}\n`,
  });

/** Reads all files as texts. */
export async function designerWithTextStudio(cloud: CloudServer, project: CloudProject, random: Random) {
  const folder = await startingFolder(project);
  const access = {
    controlPlaneUrl: cloud.address,
    token: cloud.openStudio('A text studio'),
    projectKey: String(project.uuid),
  };
  return new OlderDesigner(folder, new TextStudio(folder.root, access), random);
}

/** Works in one folder with a text studio and with today's, now this one, now that one. */
export async function designerWithBoth(cloud: CloudServer, project: CloudProject, random: Random) {
  // Both studios get the same folder and the same access, so each finds what the other has left
  // there.
  const today = await freshCopy(cloud, project, START, 'Both studios');
  const text = new TextStudio(today.folder.root, today.config);
  const open = () => openCopy(today.folder.root, today.config);
  // Remembers which studio synced last, because `publish` has to go through the same one.
  let isText = false;
  // Here a conflict is a function that settles itself with the studio that found it. The choice of
  // theirs is already built in, so `resolve` only calls it and needs no second argument.
  const studio: OlderStudio<() => Promise<unknown>> = {
    sync: async () => {
      isText = random(2) === 0;
      // Today's studio syncs tokens in a step of its own, ahead of the components.
      if (!isText) await syncTokens(await open());
      const textEnd = isText ? await text.sync() : null;
      if (textEnd) return { ...textEnd, conflicts: textEnd.conflicts.map((one) => () => text.resolve(one, 'theirs')) };
      const end = await today.sync();
      return { ...end, conflicts: end.conflicts.map((one) => () => today.resolve(one, 'theirs')) };
    },
    resolve: (decide) => decide(),
    publish: async () => {
      if (isText) return text.publish();
      const copy = await open();
      const ready = await readyForPublication(copy);
      // An answer with `published` in it leaves nothing to hand to `publishFolder`.
      if (!('published' in ready)) await publishFolder(copy, ready);
    },
  };
  return new OlderDesigner(today.folder, studio, random);
}
