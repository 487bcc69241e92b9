/** How the files of a layer and its modes are called. */
export interface FileNaming {
  layer: string;
  /** The default first. */
  contexts: string[];
  /** With `{mode}`, and with `{layer}` where the layer's name is told apart from the mode's. */
  pattern: string;
}

const SEPARATOR = /([-_./ ])/;

/**
 * Tells the modes from the names of documents that are alternatives of each other: `theme-light` and `theme-dark` are
 * the modes light and dark of the layer theme. Null where one pattern can't name them all.
 *
 * @param taken names that the layer can't have
 */
export function modeNaming(kept: string, others: string[], taken: ReadonlySet<string>): FileNaming | null {
  const names = [kept, ...others];
  const naming = byOneWord(names) ?? byAddition(names) ?? byEnd(names);
  if (naming.contexts.some((mode) => mode === '' || mode.includes('/'))) return null;
  const { contexts, pattern } = naming;
  const layer = pattern.replace(/^\{mode\}[-_./ ]|[-_./ ]((mode|theme)[-_. ])?\{mode\}$/, '');
  if (layer.includes('{mode}') || (taken.has(layer) && layer !== kept)) return { layer: kept, contexts, pattern };
  return { layer, contexts, pattern: pattern.replace(layer, '{layer}') };
}

type Naming = Omit<FileNaming, 'layer'>;

/** `color/dark/roles-dark` and `color/light/roles-light`: the same word differs, wherever it stands. */
function byOneWord(names: string[]): Naming | null {
  const words = names.map((name) => name.split(SEPARATOR));
  const [first = []] = words;
  const differing = first.flatMap((word, at) => (words.every((one) => one[at] === word) ? [] : [at]));
  const isAlike = words.every(
    (one) => one.length === first.length && new Set(differing.map((at) => one[at])).size === 1,
  );
  if (!isAlike) return null;
  const pattern = first.map((word, at) => (differing.includes(at) ? '{mode}' : word)).join('');
  return { pattern, contexts: words.map((one) => one[differing[0] ?? 0] ?? '') };
}

/** `roles` and `roles.dark`: the default mode goes without a name, which the layout wants all the same. */
function byAddition([kept = '', ...others]: string[]): Naming | null {
  const start = kept + (/^[-_. ]((mode|theme)[-_. ])?/.exec(others[0]?.slice(kept.length) ?? '')?.[0] ?? '');
  if (start === kept || !others.every((name) => name.startsWith(start))) return null;
  const modes = others.map((name) => name.slice(start.length));
  const usual = modes.includes('dark') && !modes.includes('light') ? 'light' : 'default';
  return { pattern: `${start}{mode}`, contexts: [usual, ...modes] };
}

/** `light` and `dark_ax`, `size-m` and `size-m-wide`: what follows the last separator that they have in common. */
function byEnd(names: string[]): Naming {
  const [first = ''] = names;
  const differs = [...first].findIndex((letter, at) => names.some((name) => name[at] !== letter));
  const common = first.slice(0, differs === -1 ? first.length : differs);
  const start = common.length - (common.split(SEPARATOR).at(-1) as string).length;
  return { pattern: `${first.slice(0, start)}{mode}`, contexts: names.map((name) => name.slice(start)) };
}
