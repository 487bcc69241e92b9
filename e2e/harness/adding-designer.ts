/**
 * A designer who adds to a library in every way there is, on the shared copy or on copies of their own, and now and then
 * deletes a component. What each step is comes from random numbers.
 */
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { FileContent } from '../../common/sync/components.ts';
import { createBranch, switchBranch } from '../../lib/branches/branches.ts';
import { finishCheckout } from '../../lib/sync/checkout.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { publishFolder, readyForPublication } from '../../lib/sync/project-snapshot.ts';
import { syncTokens } from '../../lib/sync/token-sync.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { freshCopy } from './cloud.ts';
import { addForEveryone, type Combine, getLatest } from './merging.ts';
import type { Project } from './project.ts';
import type { Random } from './random-numbers.ts';

const LIBRARY = 'platforms/react/ds-lib';
const COMPONENTS = `${LIBRARY}/src/components`;
/** A component lies among all others, or in a folder that sorts it. */
const SORTED = ['', 'atoms/', 'molecules/', 'molecules/forms/'];
const FONTS = 'tokens/default/fonts.json';
export const TOKENS = 'tokens/default/primitive.tokens.json';
export const BARREL = `${LIBRARY}/src/index.ts`;
export const PACKAGE = `${LIBRARY}/package.json`;

/**
 * Button has no story here, so places() doesn't list it: it is never moved or edited, only given
 * images or deleted.
 */
export const START = {
  'tokens/brands.json': { active: 'default', brands: ['default'] },
  [FONTS]: { imports: [], faces: [] },
  [TOKENS]: { color: { $root: { $value: '#00f' }, red: { $value: '#f00' } } },
  [PACKAGE]: { name: 'ui', dependencies: {} },
  [`${COMPONENTS}/Button/Button.tsx`]: 'Button',
  [BARREL]: "export * from './components/Button';\n",
};

export class AddingDesigner {
  readonly folder: Project;
  /** The files that everybody is to have in the end. */
  readonly added = new Set<string>();
  /**
   * Holds component names, whereas `added` holds paths from the project's root.
   */
  readonly deleted = new Set<string>();
  /** The names of those that were made here. */
  readonly components = new Set<string>();
  readonly #copy: Awaited<ReturnType<typeof freshCopy>>;
  readonly #name: string;
  readonly #project: CloudProject;
  readonly #random: Random;
  readonly #isAmongAdding: boolean;
  readonly #staysOnMain: boolean;
  /**
   * Tells what the latest sync met, even if it has settled those conflicts since.
   */
  hasConflicts = false;
  /** Null on the shared copy. */
  #ownCopy: string | null = null;
  /**
   * Goes up with every piece of work and every new branch, so one designer never uses a name
   * twice.
   */
  #made = 0;

  constructor(
    name: string,
    copy: Awaited<ReturnType<typeof freshCopy>>,
    project: CloudProject,
    random: Random,
    { isAmongAdding = true, staysOnMain = false } = {},
  ) {
    this.folder = copy.folder;
    this.#copy = copy;
    this.#name = name;
    this.#project = project;
    this.#random = random;
    // Switched off, this designer edits no component, never deletes Button and settles every
    // conflict with "theirs".
    this.#isAmongAdding = isAmongAdding;
    this.#staysOnMain = staysOnMain;
  }

  /** Adds, edits or deletes something. */
  async work(): Promise<void> {
    const { folder } = this;
    // For a designer called Ada these are Ada0, Ada1 and so on. A number is used up even when the
    // step then does nothing.
    const own = `${this.#name}${this.#made++}`;
    // Several numbers share a case to make it more frequent: 0 and 1 make a component, 9 to 11
    // edit one. Only 7 reaches the default.
    switch (this.#random(12)) {
      case 0:
      case 1: {
        const place = `${this.#pick(SORTED)}${own}`;
        await folder.lay({ [`${COMPONENTS}/${place}/${own}.stories.tsx`]: `export default { title: '${own}' };` });
        await folder.lay({ [`specs/${own}.spec.yaml`]: `name: ${own}\n` });
        this.components.add(own);
        // Only this file is recorded in `added`; the story and the spec are laid without being
        // followed.
        await this.#add(`${COMPONENTS}/${place}/${own}.tsx`);
        return folder.lay({ [BARREL]: `${await folder.text(BARREL)}export * from './components/${place}';\n` });
      }
      case 8:
        return this.#moveComponent();
      case 9:
      case 10:
      case 11:
        return this.#isAmongAdding ? this.#editComponent(own) : undefined;
      case 2:
        // #draw makes no folders, so without Button's folder the write would fail.
        if (await this.#hasButton()) await this.#draw(`${COMPONENTS}/Button/${own}.png`);
        return;
      case 3: {
        const path = `${LIBRARY}/src/utils/${own}`;
        // The text file goes first, because it brings the folder that #draw needs for the image.
        await this.#add(`${path}.ts`, `import './${own}.png';`);
        return this.#draw(`${path}.png`);
      }
      case 4:
        return this.#add(this.#random(2) === 0 ? `${COMPONENTS}/${own}.ts` : `${COMPONENTS}/shared/${own}.ts`);
      case 5: {
        // Takes the dependencies out and puts them back with one more, so the other fields and
        // earlier entries stay.
        const { dependencies, ...more } = await folder.json(PACKAGE);
        return folder.lay({ [PACKAGE]: { ...more, dependencies: { ...dependencies, [own]: '1.0.0' } } });
      }
      case 6: {
        const font = `fonts/${own}.woff2`;
        const { imports, faces } = await folder.json(FONTS);
        await folder.lay({ [FONTS]: { imports, faces: [...faces, { family: own, sources: [{ path: font }] }] } });
        return this.#add(`tokens/default/${font}`);
      }
      default:
        // Deletion needs a second number of 0 out of three, a designer who may delete, and a
        // Button that is still there. Otherwise a document is added.
        if (this.#random(3) > 0 || !this.#isAmongAdding || !(await this.#hasButton()))
          return this.#add(`docs/${own}.md`);
        return this.#deleteButton();
    }
  }

  /** Answers whether anything has moved, or waits here for a copy that it may travel with. */
  async sync({ decides = true } = {}): Promise<boolean> {
    await syncTokens(await this.#open());
    const { conflicts, pushed, pulled, heldBack } = await this.#copy.sync();
    // Set before anything is resolved, so that a caller can still learn of conflicts that the loop
    // below settles.
    this.hasConflicts = conflicts.length > 0;
    for (const conflict of decides ? conflicts : []) {
      // Beside somebody who edits components, "mine" would take from one what others have added to it.
      const choice = this.#isAmongAdding && this.#random(2) === 0 ? 'mine' : 'theirs';
      await this.#copy.resolve(conflict, choice);
      // Of a component that is all of it.
      const own = [...this.added].filter((path) => path.startsWith(`${COMPONENTS}/${conflict.name}/`));
      // Taking "theirs" may drop the files that were added here. With a conflict in Button,
      // Button/Ada3.png is therefore no longer expected in the end.
      if (choice === 'theirs') for (const path of own) this.added.delete(path);
    }
    // The rest of the folder is published only from the shared copy, and never in a round that met
    // conflicts, even settled ones.
    if (conflicts.length === 0 && !this.#ownCopy) await this.publish();
    return conflicts.length + pushed.length + pulled.length > 0 || Boolean(heldBack);
  }

  /** Where each component lies, by its name. */
  async places(): Promise<Map<string, string[]>> {
    const files = await this.folder.files(COMPONENTS);
    // The back reference demands a story named like its folder, and the lookahead leaves the file
    // out of the match: atoms/Ada0/Ada0.stories.tsx gives atoms/Ada0.
    const found = files.flatMap((path) => /^(?:.*\/)?(\w+)(?=\/\1\.stories\.tsx$)/.exec(path)?.[0] ?? []);
    // A story without its component beside it is only half there and doesn't count.
    const whole = found.filter((place) => files.includes(`${place}/${basename(place)}.tsx`));
    // The value is a list, since the same name can lie in more than one folder.
    return Map.groupBy(whole, (place) => basename(place));
  }

  /** Whatever is still here alone is added for everyone. */
  async finish(): Promise<boolean> {
    const hasMoved = await this.sync();
    if (hasMoved && !this.#ownCopy) await this.#startCopy();
    // Read before addForEveryone() resets the field. The answer is true if there was a copy of
    // their own to add.
    const hasMore = this.#ownCopy !== null;
    await this.addForEveryone();
    return hasMore;
  }

  async publish(isAfresh = false): Promise<void> {
    const copy = await this.#open();
    const ready = await readyForPublication(copy, { isAfresh });
    // A result with `published` in it has nothing to hand over, so the call ends quietly.
    if (!('published' in ready)) await publishFolder(copy, ready);
  }

  /** Starts a copy of their own, brings it what the shared one has got since, or adds it there and is back on that one. */
  async goOn(): Promise<void> {
    // Conflicts are left open here, since decides is false.
    if (this.#staysOnMain) await this.sync({ decides: false });
    else if (!this.#ownCopy) await this.#startCopy();
    else if (this.#random(3) === 0) await this.#lookAtMain(this.#ownCopy);
    else if (this.#random(2) === 0) await getLatest(() => this.#open(), this.#combine);
    else await this.addForEveryone();
  }

  /** And back. */
  async #lookAtMain(own: string): Promise<void> {
    const before = await this.places();
    const left = await switchBranch(await this.#open(), 'main');
    // Something has to be decided first.
    if (!left.ok) return void (await this.sync());
    await switchBranch(await this.#open(), own);
    const now = await this.places();
    // Compares names and not places, so a component that has only moved isn't taken for lost.
    const lost = [...before.keys()].filter((name) => !now.has(name));
    if (lost.length > 0) throw new Error(`${this.#name} lacks ${lost} after a look at the shared copy`);
  }

  async addForEveryone(): Promise<void> {
    if (!this.#ownCopy) return;
    // Passes a function instead of a copy, so that each step can open the folder in its present
    // state.
    await addForEveryone(() => this.#open(), this.#project, this.#ownCopy, this.#combine);
    const back = await switchBranch(await this.#open(), 'main');
    if (!back.ok) throw new Error(`${this.#name} can’t go back: ${back.reason}`);
    // Cleared only once the folder is back on main; after a failed switch the field still names
    // the branch.
    this.#ownCopy = null;
  }

  async #startCopy(): Promise<void> {
    const outcome = await createBranch(await this.#open(), `${this.#name}-${this.#made++}`);
    // The branch is remembered even if the outcome isn't ok, since both can come together.
    // Otherwise later steps would take this for the shared copy.
    if (outcome.branch) this.#ownCopy = outcome.branch.name;
    if (!outcome.ok) await this.sync();
  }

  /**
   * An arrow function in a field, so it keeps its `this` when handed to getLatest() and
   * addForEveryone().
   */
  readonly #combine: Combine = async (name, files) => {
    const both = files.filter(({ changedBy }) => changedBy === 'both');
    const textOf = (content: FileContent | null) => (typeof content === 'string' ? content : '');
    // Joins both whole texts, mine first, so no line of either side is lost: "a\n" and "b\n"
    // become "a\nb\n". Content that is null or not text adds nothing.
    const texts = both.map((file) => [`${COMPONENTS}/${name}/${file.name}`, textOf(file.mine) + textOf(file.theirs)]);
    await this.folder.lay(Object.fromEntries(texts));
  };

  async #open() {
    const copy = await openCopy(this.folder.root, this.#copy.config);
    // Completes a checkout that may have been left halfway, before anybody works with the copy.
    await finishCheckout(copy);
    return copy;
  }

  async #hasButton(): Promise<boolean> {
    return (await this.folder.files(COMPONENTS)).includes('Button/Button.tsx');
  }

  async #editComponent(own: string): Promise<void> {
    const { folder } = this;
    const places = [...(await this.places()).values()].flat();
    if (places.length === 0) return;
    const place = this.#pick(places);
    const name = basename(place);
    const spec = `specs/${name}.spec.yaml`;
    const path = this.#random(3) === 0 ? spec : `${COMPONENTS}/${place}/${name}.tsx`;
    const line = path === spec ? `intent: ${own}\n` : `${own}\n`;
    // A spec is written anew with name and intent, so an earlier intent is replaced. A component
    // keeps its text and gets one more line.
    await folder.lay({ [path]: path === spec ? `name: ${name}\n${line}` : (await folder.text(path)) + line });
  }

  /** Into a folder that sorts it, on to another one, or out again. */
  async #moveComponent(): Promise<void> {
    const { folder } = this;
    const places = [...(await this.places()).values()].flat();
    if (places.length === 0) return;
    const from = this.#pick(places);
    const to = this.#pick(SORTED) + basename(from);
    if (from === to) return;
    await mkdir(dirname(folder.at(`${COMPONENTS}/${to}`)), { recursive: true });
    // rename() fails on a folder that has contents, so whatever already lies at the target goes
    // first. Only its parent was made above.
    await rm(folder.at(`${COMPONENTS}/${to}`), { recursive: true, force: true });
    await rename(folder.at(`${COMPONENTS}/${from}`), folder.at(`${COMPONENTS}/${to}`));
  }

  #pick<Entry>(entries: readonly Entry[]): Entry {
    // Expects #random(n) to give a whole number from 0 to n - 1. An empty list would give
    // undefined, so callers with a varying list check its length first.
    return entries[this.#random(entries.length)] as Entry;
  }

  async #deleteButton(): Promise<void> {
    const { folder } = this;
    // What nobody has got yet would go with it.
    await this.sync();
    // The first sync may still move something. Only when a second one finds nothing left to do is
    // the folder deleted.
    if (await this.sync()) return;
    await rm(dirname(folder.at(`${COMPONENTS}/Button/Button.tsx`)), { recursive: true, force: true });
    const barrel = await folder.text(BARREL);
    // Removes the line together with its line break and leaves the exports of other components as
    // they are.
    await folder.lay({ [BARREL]: barrel.replace("export * from './components/Button';\n", '') });
    this.deleted.add('Button');
  }

  /**
   * The path serves as the text by default, so files in different places also differ in content.
   */
  async #add(path: string, text = path): Promise<void> {
    await this.folder.lay({ [path]: text });
    this.added.add(path);
  }

  async #draw(path: string): Promise<void> {
    // The last byte is the counter, which Buffer.from cuts to 0 to 255, so 257 becomes 1. Images
    // from successive steps therefore differ.
    await writeFile(this.folder.at(path), Buffer.from([0x89, 0, this.#made]));
    this.added.add(path);
  }
}
