/** What may be done to a file of a project, by its path alone. The sentences call the file `name`. */
import { parsedJson } from '../text/json-text.ts';
import { isRecord } from '../values/records.ts';
import { isSecretFile } from './secret-files.ts';

/** Why a file is never read, as a sentence for whoever asked; null when it may be. */
export function readRefusal(path: string, name = path): string | null {
  return isSecretFile(path)
    ? `${name} holds passwords and keys, so it stays closed. The designer can look into it themselves and say what the work needs to know.`
    : null;
}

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
  if (['platform.yml', 'corvalen.yml'].includes(names.at(-1) ?? '')) {
    return `${name} names commands that run on this machine, so only the designer changes it. They can do so in their own editor.`;
  }
  return null;
}

/** The tools that look for a configuration beside the files that they work on, wherever those lie. */
const TOOLS =
  'vite|vitest|storybook|postcss|eslint|style-dictionary|babel|jest|playwright|prettier|rollup|stylelint|svelte|tailwind|tsup';
const TOOL_SETTINGS = [
  new RegExp(`(^|/)(${TOOLS})\\.(config|workspace|setup)\\.\\w+$`),
  // Whatever else bears such a name outside of the sources is run by some tool too.
  /^(?!(.*\/)?src\/).*\.config\.\w+$/,
  /(^|\/)\.[\w-]+rc(\.\w+)?$/,
  /(^|\/)\.(storybook|husky)\//,
];

const isManifest = (path: string) => /(^|[\\/])package\.json$/i.test(path);

/** Whether some change to the file decides what a tool runs. */
export function steersTools(path: string): boolean {
  const file = path.toLowerCase().replaceAll('\\', '/');
  return isManifest(file) || TOOL_SETTINGS.some((pattern) => pattern.test(file));
}

/** Whether this change does, so that the user is asked first. */
export function changesTools(path: string, before: string, after: string): boolean {
  return steersTools(path) && (!isManifest(path) || changesScripts(before, after));
}

/** The entries of a manifest that describe the package. All others are read by npm, or by a tool as its settings. */
const DESCRIBING =
  /^(name|version|description|private|license|author|contributors|keywords|homepage|repository|bugs|type|main|module|types|svelte|style|exports|files|sideEffects|engines|(dev|peer|optional)?dependencies|peerDependenciesMeta)$/i;

function changesScripts(before: string, after: string): boolean {
  const [old, next] = [before, after].map(parsedJson);
  if (!isRecord(next)) return true;
  const running = (manifest: unknown) =>
    Object.entries(isRecord(manifest) ? manifest : {}).filter(([key]) => !DESCRIBING.test(key));
  const known = new Map(running(old).map(([key, value]) => [key, JSON.stringify(value)]));
  const changed = running(next).some(([key, value]) => known.get(key) !== JSON.stringify(value));
  return changed || running(next).length !== known.size;
}
