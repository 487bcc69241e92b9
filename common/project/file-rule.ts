/** What may be done to a file of a project, by its path alone. The sentences call the file `name`. */
import { hasKeyName, KEY_BEGINNING } from './private-keys.ts';
import { isSecretFile } from './secret-files.ts';
import { SYSTEM_GUIDANCE_FILENAME } from './system-guidance.ts';

/** Why a file is never read, as a sentence for whoever asked; null when it may be. */
export function readRefusal(path: string, name = path): string | null {
  if (isSecretFile(path) || hasKeyName(path)) return closed(name);
  // The addresses of remotes often hold a password.
  return /(^|[\\/])\.git[\\/](.*[\\/])?config(\.worktree)?$/i.test(path) ? closed(name) : null;
}

/** As `readRefusal`, for what has been read: some keys are told by nothing else. */
export function contentRefusal(content: string, name: string): string | null {
  return KEY_BEGINNING.test(content) ? closed(name) : null;
}

const closed = (name: string) =>
  `${name} holds passwords and keys, so it stays closed. The designer can look into it themselves and say what the work needs to know.`;

/** Why a file is never written; null when it may be, perhaps after a question. */
export function writeRefusal(path: string, name = path): string | null {
  const names = path.toLowerCase().split(/[\\/]/);
  if (isSecretFile(path)) {
    return `${name} holds passwords and keys, which only the designer writes. They can put in what is missing themselves.`;
  }
  if (names.includes('.git')) {
    return `${name} belongs to git. The designer can change the repository's settings with git itself.`;
  }
  if (names.includes('node_modules')) {
    return `${name} belongs to an installed package, and the next installation would replace it. The designer can choose another version of the package.`;
  }
  if (names.at(-1) === SYSTEM_GUIDANCE_FILENAME) {
    return `${name} is the guidance, which people write, on the Guidance page. Say what should stand there, word for word, so that the designer can put it in.`;
  }
  if (['platform.yml', 'corvalen.yml'].includes(names.at(-1) ?? '')) {
    return `${name} names commands that run on this machine, so only the designer changes it. They can do so in their own editor.`;
  }
  return null;
}

/** Where people and the agent write most, relative to the project and with "/". */
export interface OpenPlaces {
  /** The sources around the components: a library's root is none of them, since tools begin there. */
  sources: readonly string[];
  /** Specs and tokens. */
  documents: readonly string[];
  /** Pictures, fonts and the like: a library's pages get them as they are. */
  assets: readonly string[];
}

const PICTURE = /\.(svg|png|jpe?g|gif|webp|avif|ico)$/i;
/** What pages are made of. A file of another kind may be a program, or written in a language that runs while it is compiled. */
const PAGE_FILE =
  /\.([cm]?[jt]sx?|vue|svelte|html|css|s[ac]ss|less|p(ost)?css|mdx|jsonc?|ya?ml|txt|csv|svg|png|jpe?g|gif|webp|avif|ico|woff2?|[ot]tf|eot|mp[34]|webm)$/i;
/** What some tool looks for beside the files that it works on, or runs while it compiles them. */
const TOOL_FILE =
  /\.(config|workspace)\.\w+$|(^|\.)macro\.\w+$|\.(styl(us)?|pug)$|^(setupProxy\.\w+|(project|turbo|deno)\.jsonc?)$/i;

export const isToolFile = (path: string) => TOOL_FILE.test(nameOf(path)) || makesOtherFile(path);

/** As "Card.css.ts": a program that writes the stylesheet while it is compiled. Svelte calls its shared state alike. */
export function makesOtherFile(path: string): boolean {
  const stem = path.replace(/\.[cm]?[jt]sx?$/i, '');
  return stem !== path && PAGE_FILE.test(stem) && !/\.svelte$/i.test(stem);
}

const nameOf = (path: string) => path.split('/').at(-1) ?? '';

/**
 * Whether the agent writes the file without a question, as far as its path tells: what a page shows and what people read.
 * Whatever else a project holds may be run by some program, and nobody knows all of those.
 */
export function isOpenToAgent(path: string, { sources, documents, assets }: OpenPlaces): boolean {
  const names = path.split('/');
  const name = nameOf(path);
  const isIn = (folders: readonly string[]) => folders.some((folder) => path.startsWith(`${folder}/`));
  if (names.slice(0, -1).some((folder) => folder.startsWith('.'))) return false;
  if (isDesignBrief(path)) return false;
  // The conformance records are the studio's own.
  const isKnown = ['.gitignore', '.corvalen.json', 'tsconfig.json'].includes(name);
  if (isKnown || /\.md$/i.test(name)) return true;
  if (name.startsWith('.') || isManifest(name)) return false;
  if (isIn(assets) && PICTURE.test(name)) return true;
  return isIn(documents) ? /\.(json|ya?ml)$/i.test(name) : isIn(sources) && PAGE_FILE.test(name) && !isToolFile(name);
}

/** What stands there counts as the designer's own word. */
export const isDesignBrief = (path: string) => path.toLowerCase() === 'design.md';

export const isManifest = (path: string) => /(^|\/)package\.json$/i.test(path);
