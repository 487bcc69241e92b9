/** The pictures that a project's components are compared with, under `.visual-baselines/`. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import pixelmatch from 'pixelmatch';
import { PNG } from 'pngjs';
import type { Story } from '../../common/canvas/story-index.ts';
import type { InteractionState, StoryCapture } from '../../common/checks/visual-tests.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { marginOf, withoutMargin } from './margins.ts';

export const BASELINES_FOLDER = '.visual-baselines';
/** On the comparator's scale from 0 to 1. The lightest steps of a palette differ by 0.017. */
const COLOUR_TOLERANCE = 0.01;
/** Baselines without a note were taken while the browser drew edges differently each time, by up to 0.0225. */
const OLD_COLOUR_TOLERANCE = 0.023;

/** A component's pictures. Fails for a name that can't be one folder. */
export class Baselines {
  readonly #folder: string;
  readonly #componentName: string;
  /** By the story's id: what its files' names begin with. */
  readonly #names: Map<string, string>;

  constructor(folder: string, componentName: string, stories: readonly Story[]) {
    if (/[/\\]/.test(componentName) || /^\.{0,2}$/.test(componentName.trim())) {
      throw new Error(`Baselines are kept in a folder named after the component, and "${componentName}" can't be one.`);
    }
    this.#folder = folder;
    this.#componentName = componentName;
    this.#names = baselineNames(stories);
  }

  async update(story: Story, state: InteractionState, picture: Buffer): Promise<void> {
    await writeFileAtomic(join(this.#folder, this.#pathOf(story, state)), picture);
  }

  async compare(
    story: Story,
    state: InteractionState,
    picture: Buffer,
  ): Promise<Pick<StoryCapture, 'baseline' | 'diff' | 'diffPercent' | 'sizeChange' | 'warning'>> {
    const path = this.#pathOf(story, state);
    const baseline = await readFile(join(this.#folder, path)).catch(passOver('ENOENT'));
    if (!baseline) return { warning: `No baseline at ${path}. Run with updateBaseline=true to create one.` };
    try {
      const { diff, ...difference } = diffPngs(picture, baseline);
      return { baseline: baseline.toString('base64'), diff: diff.toString('base64'), ...difference };
    } catch (error) {
      // Git's large files, not fetched yet, are texts of the same name.
      return { warning: `The baseline at ${path} is no readable PNG: ${(error as Error).message}` };
    }
  }

  #pathOf({ id }: Story, state: InteractionState): string {
    return join(this.#componentName, `${this.#names.get(id)}-${state}.png`);
  }
}

/** A story's own name as far as it can be one, and its id as well where that leaves nothing, or the same for two. */
function baselineNames(stories: readonly Story[]): Map<string, string> {
  const stated = stories.map(({ name }) => sanitizeForFilename(name));
  // Some disks tell no "Primary" from "primary".
  const keys = stated.map((name) => name.toLowerCase());
  return new Map(
    stories.map(({ id }, index) => {
      const name = stated[index] as string;
      const isOwn = name !== '' && keys.indexOf(keys[index] as string) === keys.lastIndexOf(keys[index] as string);
      // Ids keep the letters of every script.
      return [id, isOwn ? name : [name, id.replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '-')].filter(Boolean).join('-')];
    }),
  );
}

function sanitizeForFilename(text: string): string {
  return text.replace(/\W+/g, '-').replace(/^-|-$/g, '');
}

function diffPngs(
  current: Buffer,
  baseline: Buffer,
): { diff: Buffer } & Required<Pick<StoryCapture, 'diffPercent'>> & Pick<StoryCapture, 'sizeChange'> {
  const other = PNG.sync.read(baseline);
  let one: PNG = PNG.sync.read(current);
  const isSameSize = () => one.width === other.width && one.height === other.height;
  const isOld = marginOf(baseline) === null;
  // It is compared with the part that it shows.
  if (isOld && !isSameSize()) one = withoutMargin(one, marginOf(current) ?? 0);
  const { width, height } = one;
  if (!isSameSize()) {
    const [from, to] = [sizeOf(other, marginOf(baseline)), sizeOf(one, isOld ? 0 : marginOf(current))];
    return { diff: current, diffPercent: 100, sizeChange: { from, to } };
  }
  const diff = new PNG({ width, height });
  const pixels = pixelmatch(one.data, other.data, diff.data, width, height, {
    threshold: isOld ? OLD_COLOUR_TOLERANCE : COLOUR_TOLERANCE,
    includeAA: true,
  });
  const percent = Math.round((pixels / (width * height)) * 100_000) / 1000;
  // 0 means that nothing has changed.
  return { diff: PNG.sync.write(diff), diffPercent: pixels > 0 ? Math.max(percent, 0.001) : 0 };
}

/** Of the story itself. */
function sizeOf({ width, height }: PNG, margin: number | null): string {
  const around = 2 * (margin ?? 0);
  return `${width - around} × ${height - around}`;
}
