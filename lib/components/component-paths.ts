/** Where a component lies, and which component a file belongs to. Each platform's `platform.yml` says how. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  componentCodeName,
  type FileRole,
  isFlatComponentLayout,
} from '../../common/components/component-file-names.ts';
import {
  isSafeComponentName,
  NAME_TOKENS,
  namesMatch,
  renderNameTemplate,
} from '../../common/components/component-names.ts';
import {
  conventionText,
  conventionValue,
  type PlatformConventions,
} from '../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import { RECORD_FILE } from '../layout/conformance-record.ts';

export interface ComponentFileMatch {
  name: string;
  role: FileRole;
}

const DEFAULT_SOURCE = '{ComponentName}.tsx';
const PATTERN_KEYS: [FileRole, key: string, usual: string][] = [
  ['source', 'filePattern', DEFAULT_SOURCE],
  ['style', 'stylePattern', '{ComponentName}.css'],
  ['story', 'storyPattern', '{ComponentName}.stories.tsx'],
  ['template', 'templatePattern', ''],
  ['schema', 'schemaPattern', ''],
  ['test', 'testPattern', ''],
];

/** As on a flat layout, where the folder's pattern has no place for a name. */
export function sharesFolder(conventions: PlatformConventions): boolean {
  const pattern = conventionText(conventions, 'paths', 'componentDir');
  return isFlatComponentLayout(conventions) || (pattern !== null && !NAME_TOKENS.test(pattern));
}

/** The component's folder in the components folder; empty on a flat layout. */
function componentDirName(conventions: PlatformConventions, name: string): string {
  if (isFlatComponentLayout(conventions)) return '';
  return renderNameTemplate(conventionText(conventions, 'paths', 'componentDir') ?? name, name);
}

/** Whatever name a disk may hold already, but none that could lead to another folder. */
export function isAddressableComponentName(name: string): boolean {
  return !/[/\\]/.test(name) && name !== '..' && name.trim() !== '';
}

export function assertAddressableComponentName(name: string): void {
  if (!isAddressableComponentName(name)) throw new Error(`Invalid component name: ${JSON.stringify(name)}`);
}

/** The absolute folder of a component's files. */
export function componentDirFor(conventions: PlatformConventions, baseDir: string, name: string): string {
  assertAddressableComponentName(name);
  const named = componentDirName(conventions, name);
  // Folders from before the pattern was declared, or from elsewhere, are listed as they are spelled.
  const isOlder = named !== '' && named !== name && isListed(conventions, baseDir, name);
  // Joined, so that an absolute pattern stays below the base too.
  const directory = resolveAndValidatePath(join(baseDir, isOlder ? name : named), baseDir);
  if (directory === null) throw new Error(`Component directory escapes the components dir: ${JSON.stringify(name)}`);
  return directory;
}

/** The spelling under which a component is listed once it is written. */
export function canonicalComponentName(conventions: PlatformConventions, name: string): string {
  if (isFlatComponentLayout(conventions)) {
    const source = renderNameTemplate(conventionText(conventions, 'output', 'filePattern') ?? `${name}.tsx`, name);
    return matchComponentFile(conventions, source)?.name ?? name;
  }
  const segments = conventionText(conventions, 'paths', 'componentDir')?.split('/');
  const naming = segments?.find((segment) => NAME_TOKENS.test(segment));
  return naming ? renderNameTemplate(naming, name) : name;
}

/** The component that a file belongs to, told by its name alone; null for any other file. */
export function matchComponentFile(conventions: PlatformConventions, fileName: string): ComponentFileMatch | null {
  let best: ComponentFileMatch | null = null;
  for (const [role, key, usual] of PATTERN_KEYS) {
    const name = nameIn(fileName, conventionText(conventions, 'output', key) ?? usual);
    // "Button.stories" fits a pattern for sources; the pattern for stories finds the shorter name.
    if (name !== null && (best === null || name.length < best.name.length)) best = { name, role };
  }
  return best;
}

/**
 * Whether a folder among the components, given with the names in it, holds the component that it is named after. Where
 * that lies deeper, as in a package's "src", the names there tell it ("src/Button.tsx"); without them "src" is enough.
 */
export function isComponentDirectory(
  conventions: PlatformConventions,
  directoryName: string,
  names: readonly string[],
): boolean {
  const whole = conventionText(conventions, 'output', 'filePattern') ?? DEFAULT_SOURCE;
  const pattern = whole.split(/[/\\]/, namelessFolder(whole).length + 1).join('/');
  const codeName = componentCodeName(conventions, directoryName);
  if (names.includes(renderNameTemplate(pattern, codeName))) return true;
  const [folder = '', ...deeper] = renderNameTemplate(whole, codeName).split(/[/\\]/);
  if (deeper.length > 0 && !names.some((name) => name.startsWith(`${folder}/`))) return names.includes(folder);
  return names.some((file) => {
    const name = nameIn(file, pattern);
    return name !== null && namesMatch(name, directoryName);
  });
}

/** The folders in a component's own that have its source and its stories, such as "src"; none where all lie together. */
export function innerFolders(conventions: PlatformConventions): string[] {
  const [source = '', stories = ''] = ['filePattern', 'storyPattern'].map((key) =>
    namelessFolder(conventionText(conventions, 'output', key) ?? '').join('/'),
  );
  return source === '' ? [] : [...new Set([source, stories])].filter((folder) => folder !== '');
}

/** The steps of a pattern's folder that are the same for all components. */
function namelessFolder(pattern: string): string[] {
  const folders = pattern.split(/[/\\]/).slice(0, -1);
  const named = folders.findIndex((folder) => NAME_TOKENS.test(folder));
  return named < 0 ? folders : folders.slice(0, named);
}

function isListed(conventions: PlatformConventions, baseDir: string, name: string): boolean {
  try {
    // Some disks would open "button" as "Button" too.
    return (
      readdirSync(baseDir).includes(name) && isComponentDirectory(conventions, name, readdirSync(join(baseDir, name)))
    );
  } catch {
    return false;
  }
}

/** Where the conformance record of the component in a folder lies. */
export function recordIn(conventions: PlatformConventions, directory: string, name: string): string {
  // Components that share a folder must not share a record.
  return isFlatComponentLayout(conventions)
    ? join(directory, '.corvalen', `${canonicalComponentName(conventions, name)}.json`)
    : join(directory, RECORD_FILE);
}

/** What a component's source hands on. */
const EXPORTED: Record<BuiltinPlatformId, 'default' | 'class' | 'all'> = {
  react: 'all',
  lit: 'class',
  vue: 'default',
  svelte: 'default',
  vanilla: 'all',
};

/** The text of the component's own `index.ts`; null when the platform wants none. */
export function buildIndexExport(
  conventions: PlatformConventions,
  componentName: string,
  sourceFile: string,
): string | null {
  if (!conventionValue(conventions, 'output', 'indexExport')) return null;
  const withoutExtension = sourceFile.replace(/\.[^./]*$/, '');
  const template = conventionText(conventions, 'indexExportTemplate');
  if (template !== null) {
    return template
      .replaceAll('{ComponentName}', () => componentName)
      .replaceAll('{componentFile}', () => sourceFile)
      .replaceAll('{baseNoExt}', () => withoutExtension);
  }
  const framework = conventionText(conventions, 'framework') ?? '';
  switch (EXPORTED[isBuiltinPlatform(framework) ? framework : 'vanilla']) {
    case 'default':
      return `export { default as ${componentName} } from './${sourceFile}';\n`;
    case 'class':
      return `export { ${componentName} } from './${withoutExtension}';\n`;
    case 'all':
      // A star leaves the default out.
      return conventionText(conventions, 'componentPattern', 'exportStyle') === 'default'
        ? `export { default as ${componentName} } from './${withoutExtension}';\nexport * from './${withoutExtension}';\n`
        : `export * from './${withoutExtension}';\n`;
  }
}

/** What stands in a file's name where the pattern has its first name token; null for a name that doesn't fit. */
function nameIn(fileName: string, pattern: string): string | null {
  const expression = expressions.get(pattern) ?? expressionFor(pattern);
  expressions.set(pattern, expression);
  const name = expression.exec(fileName)?.[1];
  return name !== undefined && isSafeComponentName(name) ? name : null;
}

/** By pattern. Thousands of files may lie together, and each is asked about for each component there. */
const expressions = new Map<string, RegExp>();

/** One for a pattern without a name fits no file's name. */
function expressionFor(pattern: string): RegExp {
  const [first = '', ...others] = pattern.split(NAME_TOKENS).map((literal) => RegExp.escape(literal));
  const last = others.pop();
  if (last === undefined) return /(?!)/;
  const between = others.map((literal) => `${literal}[^/\\\\]+?`).join('');
  return new RegExp(`^${first}([^/\\\\]+?)${between}${last}$`);
}
