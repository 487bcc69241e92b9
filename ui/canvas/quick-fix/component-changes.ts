import { matchComponentStories, titleKey } from '../../../common/canvas/protocol.ts';
import { type DiffRow, diffLines, type SkippedRows, withContext } from '../../../common/text/diff-lines.ts';
import type { CanvasNote } from '../frame/notes.ts';

export const COMPONENT_FILE_PARTS = ['tsx', 'css', 'stories', 'spec', 'template', 'schema'] as const;
export type ComponentFilePart = (typeof COMPONENT_FILE_PARTS)[number];
const FILE_PART_WORDS: Record<ComponentFilePart, string> = {
  tsx: 'component',
  css: 'styles',
  stories: 'stories',
  spec: 'spec',
  template: 'template',
  schema: 'schema',
};

/** The files of a component. One that isn't there is empty. */
export type ComponentTexts = Record<ComponentFilePart, string>;
/** By component name. One that couldn't be read is missing. */
export type ComponentSnapshot = ReadonlyMap<string, ComponentTexts>;
export type ReadComponentTexts = (name: string) => Promise<Partial<ComponentTexts>>;

/** What a fix did to one file. */
export interface QuickFixFileChange {
  component: string;
  part: ComponentFilePart;
  label: string;
  /** In lines. */
  added: number;
  removed: number;
  rows: (DiffRow | SkippedRows)[];
  /** The file wasn't there before. */
  isNew: boolean;
}

/**
 * The components that a fix of the note may change: the one on the canvas, and those around the element, as the library
 * spells them. Its folders may be named otherwise than their components. `inHand` is the first, whose stories may have
 * another title.
 */
export function watchedComponents(
  { componentName, importPath, components = [] }: CanvasNote,
  inHand: string,
  library: readonly string[],
): string[] {
  const spelled = (name: string) => library.find((other) => titleKey(other) === titleKey(name)) ?? name;
  const isInHand = matchComponentStories([{ componentName, importPath }], inHand, library).length > 0;
  const byKey = new Map<string, string>();
  for (const name of [isInHand ? inHand : spelled(componentName), ...components.map(spelled)]) {
    if (name && !byKey.has(titleKey(name))) byKey.set(titleKey(name), name);
  }
  return [...byKey.values()];
}

export async function snapshotComponents(names: string[], read: ReadComponentTexts): Promise<ComponentSnapshot> {
  const snapshot = new Map<string, ComponentTexts>();
  const reading = names.map(async (name) => {
    const texts = await read(name).catch(() => null);
    if (texts)
      snapshot.set(
        name,
        allParts((part) => texts[part] ?? ''),
      );
  });
  await Promise.all(reading);
  return snapshot;
}

const allParts = (textOf: (part: ComponentFilePart) => string) =>
  Object.fromEntries(COMPONENT_FILE_PARTS.map((part) => [part, textOf(part)])) as ComponentTexts;

export function componentChanges(before: ComponentSnapshot, after: ComponentSnapshot): QuickFixFileChange[] {
  return [...before].flatMap(([component, old]) => {
    const now = after.get(component);
    // Without its source it isn't there any more: others have renamed or deleted it.
    if (!now || (old.tsx !== '' && now.tsx === '')) return [];
    return COMPONENT_FILE_PARTS.filter((part) => old[part] !== now[part]).map((part) => {
      const rows = diffLines(old[part], now[part]);
      const count = (kind: DiffRow['kind']) => rows.filter((row) => row.kind === kind).length;
      return {
        component,
        part,
        label: `${component} · ${FILE_PART_WORDS[part]}`,
        added: count('added'),
        removed: count('removed'),
        rows: withContext(rows),
        isNew: old[part] === '',
      };
    });
  });
}
