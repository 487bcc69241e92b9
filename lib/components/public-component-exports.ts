/** Which components a library's package exports, told without running any of its code or opening its dependencies. */
import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { type Node, type ParseResult, parseSync } from 'oxc-parser';
import { isModule, isSingleFile } from '../../common/components/file-kinds.ts';
import { collectLocals, componentSource, compoundParts, type SourceFile } from './component-syntax.ts';

export interface PublicComponentExport {
  /** "Card", "Card.Header" for a part that hangs on it, or "default". */
  name: string;
  /** The absolute path of the file that defines it. */
  source: string;
}

/** The file that defines each exported component, by exported name. */
type ExportTable = Map<string, string>;
type Scan = Map<string, ExportTable>;

type Statement = SourceFile['statements'][number];

/** What a module's name may leave out. */
const ENDINGS = ['.ts', '.tsx', '.js', '.jsx', '/index.ts', '/index.tsx', '/index.js', '/index.jsx'];

/** Where components are markup, the functions that make it stand for them. */
const WITHOUT_FRAMEWORK = /^(?:create|init)?[A-Z]/;

/** In order of their names. Fails when a file can't be read; one that doesn't parse exports nothing. */
export async function publicComponentExports(entryFile: string, framework?: string): Promise<PublicComponentExport[]> {
  const table = await inspect(resolve(entryFile), new Map());
  const isComponent = framework === 'vanilla' ? WITHOUT_FRAMEWORK : /^[A-Z]/;
  return [...table]
    .filter(([name]) => isComponent.test(name) || name === 'default')
    .map(([name, source]) => ({ name, source }))
    .sort((one, other) => one.name.localeCompare(other.name));
}

async function inspect(path: string, scan: Scan): Promise<ExportTable> {
  const known = scan.get(path);
  if (known) return known;
  const table: ExportTable = new Map();
  // Known from here on, so that barrels that name each other come to an end.
  scan.set(path, table);
  if (isSingleFile(path)) return table.set('default', path);

  const text = await readFile(path, 'utf8');
  const statements = parseModule(path, text).program.body;
  const file = { path, text, statements, locals: collectLocals(statements), imports: new Map() };
  for (const statement of statements) await bindImports(file, statement, scan);
  for (const statement of statements) await addExports(file, statement, table, scan);
  return table;
}

async function bindImports(file: SourceFile, statement: Statement, scan: Scan): Promise<void> {
  if (statement.type !== 'ImportDeclaration' || statement.importKind === 'type') return;
  const target = await inspectModule(file, statement.source.value, scan);
  for (const specifier of statement.specifiers) {
    if (specifier.type === 'ImportNamespaceSpecifier') continue;
    if (specifier.type === 'ImportSpecifier' && specifier.importKind === 'type') continue;
    const source = target.get(specifier.type === 'ImportSpecifier' ? nameOf(specifier.imported) : 'default');
    if (source) file.imports.set(specifier.local.name, source);
  }
}

async function addExports(file: SourceFile, statement: Statement, table: ExportTable, scan: Scan): Promise<void> {
  const add = (name: string, node: Node) => {
    const source = componentSource(file, node);
    if (source === null) return;
    table.set(name, source);
    for (const [part, partSource] of compoundParts(file, node)) table.set(`${name}.${part}`, partSource);
  };
  switch (statement.type) {
    case 'ExportAllDeclaration':
      if (statement.exported || statement.exportKind === 'type') return;
      for (const [name, source] of await inspectModule(file, statement.source.value, scan)) {
        if (name !== 'default') table.set(name, source);
      }
      return;
    case 'ExportDefaultDeclaration': {
      const { declaration } = statement;
      // Under its own name it may have parts.
      add('default', ('id' in declaration && declaration.id) || declaration);
      return;
    }
    case 'ExportNamedDeclaration': {
      if (statement.exportKind === 'type') return;
      const { declaration, source } = statement;
      if (declaration?.type === 'VariableDeclaration') {
        for (const { id, init } of declaration.declarations) if (id.type === 'Identifier' && init) add(id.name, id);
      } else if (declaration?.type === 'FunctionDeclaration' || declaration?.type === 'ClassDeclaration') {
        if (declaration.id) add(declaration.id.name, declaration.id);
      }
      const target = source && (await inspectModule(file, source.value, scan));
      for (const { local, exported, exportKind } of statement.specifiers) {
        if (exportKind === 'type') continue;
        if (target) copyRenamed(target, nameOf(local), table, nameOf(exported));
        else add(nameOf(exported), local);
      }
    }
  }
}

/** A component's parts follow it to its new name. */
function copyRenamed(from: ExportTable, name: string, to: ExportTable, newName: string): void {
  for (const [key, source] of [...from]) {
    if (key === name || key.startsWith(`${name}.`)) to.set(newName + key.slice(name.length), source);
  }
}

/** Empty for a package and for a module that isn't there. */
async function inspectModule(file: SourceFile, module: string, scan: Scan): Promise<ExportTable> {
  const path = resolveModule(file.path, module);
  return path === null ? new Map() : inspect(path, scan);
}

/** The source file that a relative import means; null for a package, for anything else and for what isn't there. */
export function resolveModule(importer: string, module: string): string | null {
  if (!module.startsWith('.')) return null;
  const base = resolve(dirname(importer), module);
  const stem = base.replace(/\.[cm]?js$/, '');
  const candidates = [base, ...ENDINGS.map((ending) => resolve(stem + ending))];
  return candidates.find((path) => isModule(path) && statSync(path, { throwIfNoEntry: false })?.isFile()) ?? null;
}

/** Plain JavaScript may hold JSX; plain TypeScript may not. */
export function parseModule(path: string, text: string): ParseResult {
  const lang = path.endsWith('.tsx') ? 'tsx' : path.endsWith('ts') ? 'ts' : 'jsx';
  return parseSync(path, text, { lang, sourceType: 'module' });
}

function nameOf(name: { name: string } | { value: string }): string {
  return 'name' in name ? name.name : name.value;
}
