/*
 * Plays a designer who changes many kinds of project files and leaves a numbered mark in what they
 * write. Each mark is noted in `marks` before its file is written, so a test can later search the
 * project for the list. An edit touches one randomly chosen platform's library and the files that
 * the platforms share, and it may move a component to another folder. A mark that the designer
 * overwrites leaves the list again.
 */
import { existsSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Project } from './project.ts';
import type { Random } from './random-numbers.ts';

export const PRIMITIVE = 'tokens/default/primitive.tokens.json';
/** It is moved between these. */
export const SORTED = ['Sorted', 'atoms/Sorted', 'molecules/forms/Sorted'];
export const libraryOf = (platform: string) => `platforms/${platform}/ds-lib`;

/** Puts a mark into each file that they change, so that it can be found again. */
export class MarkingDesigner {
  /**
   * The marks that should still be found. The array is changed in place, so a reference to it
   * stays current.
   */
  readonly marks: string[] = [];
  readonly #folder: Project;
  readonly #platforms: string[];
  readonly #random: Random;
  #count = 0;

  constructor(folder: Project, platforms: string[], random: Random) {
    this.#folder = folder;
    this.#platforms = platforms;
    this.#random = random;
  }

  async edit(when: string): Promise<void> {
    const library = libraryOf(this.#platforms[this.#random(this.#platforms.length)] as string);
    const button = `${library}/src/components/Button`;
    await this.#add(`${button}/Button.tsx`, when, (mark) => `// ${mark}`);
    await this.#add(`${button}/icons/add.ts`, when, (mark) => `// ${mark}`);
    const components = `${library}/src/components`;
    // Undefined if the component lies in none of the three places. Then it is neither moved nor
    // marked.
    const place = SORTED.findLast((one) => existsSync(this.#folder.at(`${components}/${one}/Sorted.stories.tsx`)));
    const to = SORTED[this.#random(SORTED.length)] as string;
    if (place && place !== to) {
      // A folder can't be renamed onto one that still has files, and renaming doesn't create
      // missing parents. So the target is cleared and its parent made first.
      await rm(this.#folder.at(`${components}/${to}`), { recursive: true, force: true });
      await mkdir(dirname(this.#folder.at(`${components}/${to}`)), { recursive: true });
      await rename(this.#folder.at(`${components}/${place}`), this.#folder.at(`${components}/${to}`));
    }
    // The component lies in `to` by now, whether it was moved or was there already.
    if (place) await this.#add(`${components}/${to}/Sorted.tsx`, when, (mark) => `// ${mark}`);
    await this.#add(`${components}/molecules/New${when}/New${when}.tsx`, when, (mark) => `// ${mark}`);
    await this.#add(`${library}/src/components/New${when}/New${when}.tsx`, when, (mark) => `// ${mark}`);
    await this.#add(`${library}/vite.config.ts`, when, (mark) => `// ${mark}`);
    await this.#add('specs/button.spec.yaml', when, (mark) => `${mark}: true`);
    await this.#add('system-guidance.yaml', when, (mark) => `${mark}: true`);
    await this.#add('corvalen.yml', when, (mark) => `# ${mark}`);
    // Read before the write below, because the old value of `red` tells which mark is about to
    // disappear.
    const tokens = await this.#folder.json(PRIMITIVE);
    // They change their own token once more.
    this.marks.splice(0, Infinity, ...this.marks.filter((mark) => mark !== tokens.red?.$value));
    // One mark replaces the value of `red`, the other goes into a token that is new with this
    // `when`.
    const [red, added] = [this.#mark(when), this.#mark(when)];
    await this.#folder.lay({ [PRIMITIVE]: { ...tokens, red: { $value: red }, [`new${when}`]: { $value: added } } });
  }

  async breakSpec(): Promise<void> {
    // The bracket is never closed, so this is not valid YAML. The spec's former text is replaced
    // as a whole.
    await this.#folder.lay({ 'specs/card.spec.yaml': `name: [${this.#mark('late')}` });
    await this.#add(`${libraryOf('react')}/src/components/Card/Card.tsx`, 'late', (mark) => `// ${mark}`);
  }

  async #add(path: string, when: string, line: (mark: string) => string): Promise<void> {
    // A file that can't be read counts as empty, which is how the `New…` components come into
    // being.
    const text = await this.#folder.text(path).catch(() => '');
    await this.#folder.lay({ [path]: `${text}${line(this.#mark(when))}\n` });
  }

  #mark(when: string): string {
    // The count runs on across files and edits, so marks differ even for the same `when`:
    // `made-first-0`, then `made-first-1`.
    const mark = `made-${when}-${this.#count++}`;
    this.marks.push(mark);
    return mark;
  }
}
