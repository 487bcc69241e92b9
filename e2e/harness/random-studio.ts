import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { componentSpecFile, recipeSpecFile } from '../../common/components/component-spec.ts';
import type { ComponentConflict, ComponentSyncResult } from '../../common/sync/components.ts';
import { componentLocation, isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import type { HttpClient } from '../../lib/account/control-plane.ts';
import type { TransportConfig } from '../../lib/cloud/project-requests.ts';
import { handedOnTo } from '../../lib/components/former-places.ts';
import { blobSha } from '../../lib/files/content.ts';
import { resolveComponentConflict } from '../../lib/sync/conflicts.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import type { UnitNote } from '../../lib/sync/state/sync-file.ts';
import { syncComponents } from '../../lib/sync/sync-pass.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { Project } from './project.ts';
import type { Random } from './random-numbers.ts';

const COMPONENTS = ['Button', 'Card', 'recipe:Checkout'];
/** These are moved from folder to folder, and begin here. */
const SORTED = new Map([
  ['Badge', 'atoms/'],
  ['Field', 'molecules/forms/'],
]);
const FOLDERS = ['', ...SORTED.values()];
/** Nobody can tell by the marks in a folder whose they are. */
export const SORTING_UNITS = ['atoms', 'molecules', ...SORTED.keys()];
const LIBRARY_FILES = ['package.json', '.storybook/main.ts', 'src/reset.css'];
/** What users write into files, each once. */
export const MARK = /\b(?:mira|noor)\d+\b/g;

/** A studio whose user edits, decides and loses the network as the random numbers say. */
export class RandomStudio {
  readonly name: string;
  readonly folder: Project;
  /** Every mark that the user has put into a file here. */
  readonly marks: string[] = [];
  /** The components whose marks don't tell who has changed what: a file was removed, or came by git. */
  readonly unclear: Set<string>;
  log: (line: string) => void = () => {};
  readonly #config: TransportConfig;
  readonly #random: Random;
  readonly #project: CloudProject;
  /** An edit of this component may have been made on top of the old version or of the new one. */
  #halfWritten: string | null = null;
  readonly #platforms: string[];
  /** Requests until the network is cut, or the studio ends. */
  #end: { after: number; kind: 'cut' | 'lost' | 'killed' | 'killed while it writes' } | null = null;
  #marked = 0;
  #editing = Promise.resolve();
  #killed = () => {};
  #marksBefore = 0;
  #meanwhile: { after: number; happens: () => Promise<void> } | undefined;
  #before: ReadonlyMap<string, string> = new Map();

  constructor(
    name: string,
    folder: Project,
    config: TransportConfig,
    random: Random,
    project: CloudProject,
    platforms: string[],
    unclear: Set<string>,
  ) {
    this.unclear = unclear;
    this.name = name;
    this.folder = folder;
    this.#config = config;
    this.#random = random;
    this.#project = project;
    this.#platforms = platforms;
  }

  /** What is moved from folder to folder later on. */
  async makeSorted(): Promise<void> {
    for (const platform of this.#platforms) {
      const library = `platforms/${platform}/ds-lib/src`;
      const places = [...SORTED].map(([name, folder]) => `components/${folder}${name}`);
      const files = places.flatMap((place) => [
        [`${library}/${place}/${basename(place)}.tsx`, `export const ${basename(place)} = () => null;\n`],
        [`${library}/${place}/${basename(place)}.stories.tsx`, 'export default {};'],
      ]);
      const exports = places.map((place) => `export * from './${place}';\n`).join('');
      await this.folder.lay({ ...Object.fromEntries(files), [`${library}/index.ts`]: exports });
    }
  }

  /** Everything that the user does to files between two passes, or while one runs. */
  async edit({ moves = true } = {}): Promise<string> {
    const random = this.#random;
    const platform = this.#pick(this.#platforms);
    const library = `platforms/${platform}/ds-lib`;
    const { dirName: component, isRecipe } = componentLocation(this.#pick([...COMPONENTS, ...SORTED.keys()]));
    const components = `${library}/src/${isRecipe ? 'recipes' : 'components'}`;
    const places = await this.#foldersOf(components, component);
    const place = places[0] ?? SORTED.get(component) ?? '';
    const folder = `${components}/${place}${component}`;
    const spec = isRecipe ? `specs/recipes/${recipeSpecFile(component)}` : `specs/${componentSpecFile(component)}`;
    if (this.#halfWritten === component) this.unclear.add(component);
    const mark = `${this.name}${this.#marked++}`;
    const add = async (path: string, comment: (mark: string) => string) => {
      const text = await readFile(this.folder.at(path), 'utf8').catch(() => '');
      const save = () => this.folder.lay({ [path]: `${text}${comment(mark)}\n` });
      // A pass may just have moved the folder.
      await save().catch(save);
      this.marks.push(mark);
      return `${this.name} adds ${mark} to ${path}`;
    };
    const isThere = places.length > 0;
    const to = this.#pick(FOLDERS) + component;
    // Where a pass has ended in the middle of a folder, nobody would go on moving what is there of it.
    const isWhole = places.length === 1 && this.#halfWritten === null;
    if (moves && isWhole && SORTED.has(component) && to !== place + component && random(3) === 0) {
      await rm(this.folder.at(`${components}/${to}`), { recursive: true, force: true });
      await mkdir(dirname(this.folder.at(`${components}/${to}`)), { recursive: true });
      await rename(this.folder.at(folder), this.folder.at(`${components}/${to}`));
      return `${this.name} moves ${place}${component} to ${to} for ${platform}`;
    }
    if (!isThere) {
      if (SORTED.has(component)) return `${this.name} finds no ${component}`;
      await add(`${folder}/${component}.tsx`, (own) => `// ${own}`);
      if (isRecipe) return `${this.name} creates the recipe ${component} for ${platform}`;
      const barrel = `${library}/src/index.ts`;
      const line = `export * from './components/${place}${component}';\n`;
      const text = await readFile(this.folder.at(barrel), 'utf8').catch(() => '');
      const lines = [...new Set([...text.split(/(?<=\n)/), line])].sort();
      await this.folder.lay({ [barrel]: lines.join('') });
      return `${this.name} creates ${component} for ${platform}`;
    }
    switch (random(9)) {
      case 0:
        return add(`${folder}/icons/add.ts`, (own) => `// ${own}`);
      case 1:
        return add(`${folder}/${component}.css`, (own) => `/* ${own} */`);
      case 2:
        return add(spec, (own) => `${own}: true`);
      case 3:
        return add(`${library}/${this.#pick(LIBRARY_FILES)}`, (own) => `// ${own}`);
      case 4: {
        const styles = `${folder}/${component}.css`;
        const text = await this.folder.text(styles).catch(() => '');
        // Their own user has thrown them away.
        this.marks.splice(0, Infinity, ...this.marks.filter((mark) => !hasMark(text, mark)));
        await rm(this.folder.at(styles), { force: true });
        if (text !== '') this.unclear.add(component);
        return `${this.name} removes the styles of ${component} for ${platform}`;
      }
      case 5: {
        // As an editor on Windows saves it.
        const text = await this.folder.text(`${folder}/${component}.tsx`).catch(() => '');
        await this.folder.lay({ [`${folder}/${component}.tsx`]: text.replace(/\r?\n/g, '\r\n') });
        return `${this.name} gives ${component} for ${platform} other line ends`;
      }
      case 6:
      case 7:
        // A change of a component is often one of several files.
        await add(`${folder}/${component}.css`, (own) => `/* ${own} */`);
        return add(`${folder}/${component}.tsx`, (own) => `// ${own}`);
      default:
        return add(`${folder}/${component}.tsx`, (own) => `// ${own}`);
    }
  }

  async #foldersOf(components: string, component: string): Promise<string[]> {
    const source = `${component}/${component}.tsx`;
    const files = await this.folder.files(components);
    return files.filter((path) => `/${path}`.endsWith(`/${source}`)).map((path) => path.slice(0, -source.length));
  }

  /** As a git pull does: the other one's component as it is there, with its spec. */
  async pullFrom(other: RandomStudio): Promise<string> {
    const folder = `platforms/${this.#pick(this.#platforms)}/ds-lib/src/components/${this.#pick(COMPONENTS)}`;
    const spec = `specs/${componentSpecFile(basename(folder))}`;
    const [own, theirs] = await Promise.all([this, other].map((studio) => studio.#texts()));
    const isMeant = (path: string) => path.startsWith(`${folder}/`) || path === spec;
    const texts = [...(theirs as Map<string, string>)].filter(([path]) => isMeant(path));
    const isEdited = [...(own as Map<string, string>)].some(
      ([path, text]) => isMeant(path) && this.#isMarkedSince((theirs as Map<string, string>).get(path), text),
    );
    // Git refuses to write over what isn't committed.
    if (isEdited || texts.length === 0) return `${this.name} pulls nothing`;
    await this.folder.lay(Object.fromEntries(texts));
    this.unclear.add(basename(folder));
    return `${this.name} pulls ${folder} of ${other.name} with git`;
  }

  /** Null for a pass that didn't come to its end. `meanwhile` happens at some moment of it. */
  async sync(
    trouble: boolean,
    now: () => number,
    meanwhile?: () => Promise<void>,
  ): Promise<ComponentSyncResult | null> {
    const kinds = ['cut', 'lost', 'killed', 'killed while it writes'] as const;
    const kind = this.#pick(kinds);
    const after = kind === 'killed while it writes' ? Infinity : this.#random(14);
    this.#end = trouble && this.#random(2) === 0 ? { after, kind } : null;
    this.#meanwhile = meanwhile && { after: this.#random(25), happens: meanwhile };
    const before = await this.#texts();
    this.#before = before;
    this.#marksBefore = this.marks.length;
    const killed = new Promise<'killed'>((resolve) => {
      this.#killed = () => resolve('killed');
    });
    const pass = openCopy(this.folder.root, { ...this.#config, http: this.#http(trouble), now }).then(syncComponents);
    const end = await Promise.race([pass.catch((error: Error) => error), killed]);
    this.#halfWritten = null;
    if (end === 'killed') await this.#leaveHalfWritten();
    if (end instanceof Error && !/could not be reached/.test(end.message)) throw end;
    return end === 'killed' || end instanceof Error ? null : end;
  }

  async decide(conflict: ComponentConflict, now: () => number): Promise<string> {
    const { name, platform, conflict: head } = conflict;
    const resolution = this.#pick(['mine', 'theirs'] as const);
    const { currentVersion: version, currentManifest: manifest, currentSpecSha: specSha } = head;
    const decided = { name, platform, version, manifest, specSha, resolution };
    await resolveComponentConflict(await openCopy(this.folder.root, { ...this.#config, now }), decided);
    return `${this.name} takes ${resolution} for ${name} (${platform}) at v${version}`;
  }

  /** Whether each side of a conflict has a mark that the other lacks. */
  async isReal({ name, platform, conflict }: ComponentConflict): Promise<boolean> {
    const { blobs } = this.#project;
    const { dirName, isRecipe } = componentLocation(name);
    if (isInfrastructureSyncName(name) || this.unclear.has(dirName)) return true;
    const folder = `platforms/${platform}/ds-lib/src/${isRecipe ? 'recipes' : 'components'}/${dirName}/`;
    const spec = isRecipe ? `specs/recipes/${recipeSpecFile(dirName)}` : `specs/${componentSpecFile(dirName)}`;
    // Later on the pass may have brought some of theirs with another platform.
    const texts = [...this.#before].filter(([path]) => path.startsWith(folder) || path === spec);
    const shas = [...Object.values(conflict.currentManifest), conflict.currentSpecSha ?? ''];
    const marksIn = (side: string[]) => new Set(side.join('\n').match(MARK));
    const ours = marksIn(texts.map(([, text]) => text));
    const theirs = marksIn(shas.map((sha) => String(blobs.get(sha) ?? '')));
    const isEdited = [...ours, ...this.marks.slice(this.#marksBefore)].some((mark) => !theirs.has(mark));
    return isEdited && [...theirs].some((mark) => !ours.has(mark));
  }

  /** All that this sync is for, by path, whatever the line ends. What stays in a former place is deleted here only. */
  async files(): Promise<Record<string, string>> {
    const texts = [...(await this.#texts())].filter(
      ([path, text]) => !/^(?:\.corvalen\/|corvalen\.yml$)/.test(path) && handedOnTo(text) === null,
    );
    return Object.fromEntries(texts.map(([path, text]) => [path, withLineFeeds(text)]));
  }

  /** The texts of all files, the replaced ones included. */
  async #texts(): Promise<Map<string, string>> {
    const paths = (await this.folder.files()).filter((path) => path !== '.corvalen/sync.json');
    return new Map(await Promise.all(paths.map(async (path) => [path, await this.folder.text(path)] as const)));
  }

  async everything(): Promise<string> {
    return [...(await this.#texts()).values()].join('\n');
  }

  #http(edits: boolean): HttpClient {
    const fetch = async (...request: Parameters<typeof globalThis.fetch>) => {
      // Users don't wait for a pass.
      if (edits && this.#random(40) === 0) {
        // One after the other, though the requests go out side by side.
        this.#editing = this.#editing.then(async () =>
          this.log(`during its pass, ${await this.edit({ moves: false })}`),
        );
        await this.#editing;
      }
      const moment = this.#meanwhile;
      if (moment && moment.after-- === 0) await moment.happens();
      const end = this.#end;
      // The first texts have come, and so the first files are being written.
      const isText = /\/blobs\/[\da-f]{64}$/.test(String(request[0]));
      if (end?.after === Infinity && isText) end.after = 1 + this.#random(3);
      if (!end || end.after-- > 0) return globalThis.fetch(...request);
      this.log(`${this.name} is ${end.kind} at ${request[0]}`);
      if (end.kind === 'cut') throw new TypeError('cut');
      const response = await globalThis.fetch(...request);
      await response.arrayBuffer();
      if (end.kind === 'lost') throw new TypeError('lost');
      this.#killed();
      // Nothing of this pass ever goes on.
      return new Promise<Response>(() => {});
    };
    return { fetch: fetch as typeof globalThis.fetch };
  }

  /** As if it had ended in the middle of the next version: some of its files are there already. */
  async #leaveHalfWritten(): Promise<void> {
    const state = await this.folder.json('.corvalen/sync.json').catch(() => null);
    const noted = Object.entries(state?.notes?.main?.units ?? {}).flatMap(([platform, units]) =>
      Object.entries(units as Record<string, UnitNote>).flatMap(([name, { landing }]) =>
        landing ? [{ platform, name, landing }] : [],
      ),
    );
    if (noted.length === 0) return;
    const { platform, name, landing } = this.#pick(noted);
    const { dirName, isRecipe } = componentLocation(name);
    const library = `platforms/${platform || this.#platforms[0]}/ds-lib`;
    const folder = `${library}/src/${isRecipe ? 'recipes' : 'components'}/${dirName}`;
    for (const [key, sha] of Object.entries(landing.files)) {
      const path = join(isInfrastructureSyncName(name) ? library : folder, key);
      const text = await this.folder.text(path).catch(() => undefined);
      const own = text === undefined ? undefined : blobSha(withLineFeeds(text));
      // Of what only this user has, a copy is kept before it gives way.
      const isKept = own !== undefined && !this.#project.blobs.has(own);
      if (this.#random(2) === 0 || own !== landing.from.files[key] || isKept) continue;
      await this.folder.lay({ [path]: String(this.#project.blobs.get(sha)) });
      this.#halfWritten = dirName;
    }
  }

  /** The user has edited it since. */
  #isMarkedSince(before: string | undefined, now: string): boolean {
    return this.marks.some((mark) => hasMark(now, mark) && !hasMark(before ?? '', mark));
  }

  #pick<Entry>(entries: readonly Entry[]): Entry {
    return entries[this.#random(entries.length)] as Entry;
  }
}

export function hasMark(text: string, mark: string): boolean {
  return new RegExp(`\\b${mark}\\b`).test(text);
}
