/** A designer whose studio is another version's, run from a checkout of it. They only edit components. */
import { fileURLToPath } from 'node:url';
import { onTestFinished } from 'vitest';
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { START } from './adding-designer.ts';
import { freshProject, type Project } from './project.ts';
import type { Random } from './random-numbers.ts';
import { StudioServices } from './studio-services.ts';

const SERVICES = fileURLToPath(new URL('./older-services.ts', import.meta.url));

export class OlderDesigner {
  readonly folder: Project;
  readonly added: ReadonlySet<string> = new Set();
  readonly deleted: ReadonlySet<string> = new Set();
  readonly #studio: StudioServices;
  readonly #random: Random;
  #edits = 0;

  private constructor(folder: Project, studio: StudioServices, random: Random) {
    this.folder = folder;
    this.#studio = studio;
    this.#random = random;
  }

  static async start(checkout: string, cloud: CloudServer, project: CloudProject, random: Random) {
    const folder = await freshProject({
      ...START,
      'platforms/platforms.json': { active: 'react', platforms: ['react'] },
      'corvalen.yml': `cloud: { project: ${project.uuid} }`,
    });
    const corvalenSessionToken = cloud.openStudio('An older studio');
    const settings = { controlPlaneUrl: cloud.address, projectRoot: folder.root, corvalenSessionToken };
    const home = await freshProject({ '.loom-desk/settings.json': settings });
    const studio = await StudioServices.start({ ...process.env, HOME: home.root }, SERVICES, checkout);
    onTestFinished(async () => void (await studio.kill(true)));
    return new OlderDesigner(folder, studio, random);
  }

  async work(): Promise<void> {
    const sources = (await this.folder.files()).filter((path) => /src\/components\/(\w+)\/\1\.tsx$/.test(path));
    const source = sources[this.#random(sources.length)];
    if (!source) return;
    await this.folder.lay({ [source]: `${await this.folder.text(source)}\n// ${this.#edits++}` });
  }

  async sync(): Promise<boolean> {
    await this.#studio.call('syncTokens');
    const { conflicts, pushed, pulled } = await this.#studio.call<ComponentSyncResult>('syncComponents');
    for (const { name, platform, conflict } of conflicts) {
      const { currentVersion: version, currentManifest: manifest, currentSpecSha: specSha } = conflict;
      const resolution = this.#random(2) === 0 ? 'mine' : 'theirs';
      const decision = { name, platform, version, manifest, specSha, resolution };
      await this.#studio.call('resolveComponentConflict', decision);
    }
    if (conflicts.length === 0) await this.publish();
    return conflicts.length + pushed.length + pulled.length > 0;
  }

  finish = (): Promise<boolean> => this.sync();

  goOn = (): Promise<void> => this.work();

  async publish(): Promise<void> {
    await this.#studio.call('syncProjectSnapshot');
  }
}
