import { speakingClasses } from '../../../../common/canvas/class-names.ts';
import { withoutScopes } from '../../module-classes.ts';
import { labelFromName } from '../../token-edits/text-styles.ts';

/** An element as people would name it. */
export interface ElementLabel {
  label: string;
  tag: string;
  /** What is special about it, such as "Open". */
  modifiers: string[];
}

/**
 * The last part of the path that has a name, as in `div.accordion > div.accordion__item.accordion__item--open`. `name` is
 * what the canvas calls an element whose classes say nothing.
 */
export function elementLabel(path: string, tag: string, name?: string): ElementLabel {
  if (name) return { label: name, tag, modifiers: [] };
  const named = path.split('>').flatMap((segment) => segmentLabel(segment) ?? []);
  return named.at(-1) ?? { label: `<${tag}>`, tag, modifiers: [] };
}

/** Null for an element whose classes don't name it. */
export function segmentLabel(segment: string): ElementLabel | null {
  const [tag = '', ...all] = withoutScopes(segment).trim().split('.');
  const classes = speakingClasses(all);
  const base = classes.find((name) => !name.includes('--'));
  if (!base) return null;
  return {
    label: labelFromName(after(base, '__')),
    tag: tag || 'element',
    modifiers: classes.filter((name) => name.includes('--')).map((name) => labelFromName(after(name, '--'))),
  };
}

const after = (name: string, mark: string) => name.split(mark).at(-1) ?? name;
