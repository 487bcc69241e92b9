/**
 * The `index.ts` files through which a library exports its components. The studio adds and drops lines; people edit
 * them.
 */
import { dirname, join, resolve } from 'node:path';
import { parseSync, type Statement } from 'oxc-parser';
import { isSafeComponentName } from '../../common/components/component-names.ts';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { updateFile } from '../files/atomic-file.ts';
import { isBelow, isWithin } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { publicComponentExports } from './public-component-exports.ts';

interface Span {
  start: number;
  end: number;
}

const STAR_EXPORT = /^export\s+\*\s+from\s+(?:'([^']*)'|"([^"]*)")\s*;?$/;

export function publicBarrelPath(libraryDir: string): string {
  return indexFileIn(join(libraryDir, 'src'));
}

/** All that may name a component: the library's own, and those of the folders that it lies in. */
export function barrelsAround(componentsDir: string, directory: string, libraryDir: string): string[] {
  const homes = [componentsDir];
  for (let home = dirname(directory); isBelow(componentsDir, home); home = dirname(home)) homes.push(home);
  return homes.map(indexFileIn).concat(publicBarrelPath(libraryDir));
}

/**
 * Whether an index hands on a component, in whatever form and over however many files. `source` is the component's own.
 */
export async function exportsComponent(indexPath: string, source: string): Promise<boolean> {
  const exported = await publicComponentExports(indexPath).catch(() => []);
  return exported.some((one) => one.source === source);
}

/** Has a component's own index hand on what `statement` does. Whatever else people have put there stays. */
export async function addToIndex(path: string, statement: string): Promise<void> {
  await updateFile(path, (text) => {
    if (text === null || text.trim() === '') return statement;
    const added = statement.trim();
    const module = exportedPath(added);
    const names = exportedNames(path, added);
    const isThere =
      module === null
        ? names.length > 0 && names.every((name) => exportedNames(path, text).includes(name))
        : exportsFrom(path, text, module);
    return isThere || text.includes(added) ? null : withLineAtEnd(text, added);
  });
}

/** A barrel of nothing but exports stays sorted; one that people have arranged only gets a line at its end. */
export async function addComponentToBarrel(barrelPath: string, name: string, importPath: string): Promise<void> {
  if (isSafeComponentName(name)) {
    await updateFile(barrelPath, (stored) => withExport(barrelPath, stored ?? '', importPath));
  }
}

/** A barrel's text with everything that a module exports; null when it has that already. */
export function withExport(path: string, text: string, importPath: string): string | null {
  const added = `export * from '${importPath}';`;
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  if (text.includes(added) || exportsFrom(path, text, importPath)) return null;

  const comments = lines.filter((line) => line.startsWith('//'));
  const exports = lines.filter((line) => exportedPath(line) !== null);
  const others = lines.filter((line) => line !== '' && line !== 'export {};');
  const firstExport = lines.findIndex((line) => exportedPath(line) !== null);
  const hasHeadings = firstExport !== -1 && lines.findLastIndex((line) => line.startsWith('//')) > firstExport;
  if (others.length > comments.length + exports.length || hasHeadings) {
    return withLineAtEnd(text, added);
  }
  // The locale is the same everywhere, so that two machines write the same.
  const sorted = [...new Set([...exports, added])].sort((one, other) =>
    (exportedPath(one) as string).localeCompare(exportedPath(other) as string, 'en'),
  );
  return inLineEndsOf(text, `${[...comments, ...sorted].join('\n')}\n`);
}

/**
 * Drops what a barrel says of a component, given in each of its spellings, and nothing that it says of others. Something
 * else of that name may lie elsewhere: with the folders that are `gone`, only what leads there goes.
 */
export async function removeComponentFromBarrel(
  barrelPath: string,
  names: readonly string[],
  gone?: readonly string[],
): Promise<void> {
  const spellings = names.filter(isSafeComponentName);
  if (spellings.length === 0) return;
  // "Icon" must not take "Icon-Button" or "IconButton" along.
  const pattern = new RegExp(`(?<![\\w-])(?:${spellings.join('|')})(?![\\w-])`);
  await updateFile(barrelPath, (text) => {
    const leadsElsewhere = (module: string) => {
      const path = resolve(dirname(barrelPath), module);
      const isRelated = gone?.some((folder) => isWithin(folder, path) || isWithin(path, folder));
      return module.startsWith('.') && isRelated === false;
    };
    const cuts = text === null ? [] : cutsFor(barrelPath, text, (part) => pattern.test(part), leadsElsewhere);
    return text === null || cuts.length === 0 ? null : cutOut(text, cuts);
  });
}

/** As for a barrel that people have arranged. */
export function withLineAtEnd(text: string, line: string): string {
  return inLineEndsOf(text, `${text}${text.endsWith('\n') ? '' : '\n'}${line}\n`);
}

function exportedNames(path: string, text: string): (string | null)[] {
  const { staticExports } = parseSync(path, text).module;
  return staticExports.flatMap(({ entries }) => entries.map(({ exportName }) => exportName.name));
}

/** Whether it hands on anything of a module, or of a file in that folder. */
function exportsFrom(path: string, text: string, module: string): boolean {
  return parseSync(path, text).module.staticExports.some(({ entries }) =>
    entries.some(({ moduleRequest }) => {
      const from = moduleRequest?.value ?? '';
      return from === module || from.startsWith(`${module}/`) || from.startsWith(`${module}.`);
    }),
  );
}

function exportedPath(line: string): string | null {
  const found = line.match(STAR_EXPORT);
  return found ? (found[1] ?? found[2] ?? '') : null;
}

function cutsFor(
  path: string,
  text: string,
  isNamed: (part: string) => boolean,
  leadsElsewhere: (module: string) => boolean,
): Span[] {
  const { program, comments } = parseSync(path, text);
  const textOf = ({ start, end }: Span) => text.slice(start, end);
  const isOneLine = (span: Span) => !textOf(span).includes('\n');
  const outside = comments.filter(
    ({ start }) => !program.body.some((statement) => statement.start <= start && start < statement.end),
  );
  return [
    ...outside.filter((comment) => isNamed(textOf(comment)) && isOneLine(comment)).map((span) => withLine(text, span)),
    ...program.body
      .filter((statement) => isNamed(textOf(statement)))
      .flatMap((statement) => {
        const whole = [withLine(text, statement)];
        const list = moduleList(statement);
        if (list === null) return isOneLine(statement) && !declaresExport(statement) ? whole : [];
        if (list.module !== null && leadsElsewhere(list.module)) return [];
        if (list.module !== null && isNamed(list.module)) return whole;
        // `import Button, { Card } from './ui'` has no list to drop a default import from.
        if (new Set(list.entries.map(({ type }) => type)).size > 1) return [];
        const kept = list.entries.filter((entry) => !isNamed(textOf(entry)));
        return kept.length === 0 ? whole : entryCuts(list.entries, kept);
      }),
  ];
}

/** What a statement takes from or hands to other modules, or collects by name; null for any other statement. */
function moduleList(statement: Statement): { module: string | null; entries: (Span & { type: string })[] } | null {
  const collected = collection(statement);
  if (collected) return { module: null, entries: collected };
  switch (statement.type) {
    case 'ExportAllDeclaration':
      return { module: statement.source.value, entries: [] };
    case 'ImportDeclaration':
      return { module: statement.source.value, entries: statement.specifiers };
    case 'ExportNamedDeclaration':
      return statement.declaration ? null : { module: statement.source?.value ?? null, entries: statement.specifiers };
    default:
      return null;
  }
}

/** The entries of `const all = { Icon, Card };`, as long as there are several. */
function collection(statement: Statement): (Span & { type: string })[] | null {
  const declaration = 'declaration' in statement ? statement.declaration : statement;
  const isVariable = declaration?.type === 'VariableDeclaration' && declaration.declarations.length === 1;
  const value = isVariable ? declaration.declarations[0]?.init : declaration;
  if (value?.type !== 'ObjectExpression' || value.properties.length < 2) return null;
  const isList = value.properties.every((entry) => entry.type === 'Property' && entry.value.type === 'Identifier');
  return isList ? value.properties : null;
}

/** Such a statement may hand out other components too. Left alone, it makes the next build name what is missing. */
function declaresExport(statement: Statement): boolean {
  return (
    statement.type === 'ExportNamedDeclaration' ||
    (statement.type === 'ExportDefaultDeclaration' && statement.declaration.type !== 'Identifier')
  );
}

/** Each entry goes with the comma that parts it from the next, the last ones with the comma before them. */
function entryCuts(entries: readonly Span[], kept: readonly Span[]): Span[] {
  const lastKept = kept.at(-1) as Span;
  return entries.flatMap((entry, index) => {
    if (kept.includes(entry)) return [];
    const next = entries[index + 1];
    return entry.start < lastKept.start && next
      ? { start: entry.start, end: next.start }
      : { start: lastKept.end, end: entry.end };
  });
}

/** The span with its whole line when nothing but a comment on it stands there. */
function withLine(text: string, { start, end }: Span): Span {
  const lineStart = text.lastIndexOf('\n', start - 1) + 1;
  const rest = text.slice(end).match(/^[^\S\n]*(?:\/\/[^\n]*)?(?:\n|$)/)?.[0];
  if (rest === undefined || text.slice(lineStart, start).trim() !== '') return { start, end };
  return { start: lineStart, end: end + rest.length };
}

function cutOut(text: string, cuts: readonly Span[]): string {
  let result = '';
  let position = 0;
  for (const { start, end } of cuts.toSorted((one, other) => one.start - other.start)) {
    result += text.slice(position, Math.max(position, start));
    position = Math.max(position, end);
  }
  return result + text.slice(position);
}
