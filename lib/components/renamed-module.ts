/** The names in a module of a component that is called otherwise from now on. */
import { type Node, parseSync, visitorKeys } from 'oxc-parser';
import { isScript } from '../../common/components/file-kinds.ts';
import { parseModule } from './public-component-exports.ts';

export interface ModuleNaming {
  rename: (name: string) => string;
  /** Whether a way leads to another file of the component. What lies elsewhere keeps its names. */
  isOwn: (way: string) => boolean;
}

type Named = { start: number; end: number; name?: string };
type Visited = Node & Record<string, unknown>;

/** What such files hand on bears names that nobody changes: stories are known by theirs, and stylesheets by their classes. */
const KEEPS_NAMES = /\.(?:stories|story|vue|svelte|css|s[ac]ss|less|json)(?:\?.*)?$/;

const MEMBER_NAMES: Readonly<Record<string, string[]>> = { JSXAttribute: ['name'], TSEnumMember: ['id'] };

/**
 * What the module declares for all of itself, and takes from the component's other files, gets its new name. Members, and
 * so a component's properties, are known to others. With `isBorder`, only what others hand on is called by its new name.
 */
export function renamedModule(path: string, text: string, { rename, isOwn }: ModuleNaming, isBorder = false): string {
  const { program } = parseModule(isScript(path) ? path : `${path}.ts`, text);
  const isPublic = !isBorder && !KEEPS_NAMES.test(path.replace(/\.[^.]+$/, ''));
  const given = (way: string) => (isOwn(way) && !KEEPS_NAMES.test(way) ? rename : same);
  const names = new Set<string>();
  const spaces = new Set<string>();
  for (const statement of isBorder ? [] : program.body) {
    if (statement.type === 'ImportDeclaration') {
      if (!isOwn(statement.source.value)) continue;
      for (const { type, local } of statement.specifiers) {
        names.add(local.name);
        if (type === 'ImportNamespaceSpecifier' && given(statement.source.value) === rename) spaces.add(local.name);
      }
    } else if (isPublic || !statement.type.startsWith('Export')) {
      for (const name of declaredNames(statement as Visited)) names.add(name);
    }
  }

  const edits: { start: number; end: number; text: string }[] = [];
  const local = (name: string) => (names.has(name) ? rename(name) : name);
  const pair = (one: Named, other: Named, next: [string, string]) => {
    if (next[0] === one.name && next[1] === other.name) return;
    edits.push({ start: one.start, end: other.end, text: next[0] === next[1] ? next[0] : next.join(' as ') });
  };
  const visitAll = (node: Visited, but: readonly string[] = []) => {
    for (const key of visitorKeys[node.type] ?? []) {
      for (const child of but.includes(key) ? [] : [node[key]].flat()) if (child) visit(child as Visited);
    }
  };
  const visitMember = (node: Visited, object: string, property: string) => {
    const [owner, member] = [node[object], node[property]] as [Visited & Named, Visited & Named];
    visit(owner);
    if (member.name && spaces.has(owner.name ?? '')) edits.push({ ...member, text: rename(member.name) });
  };
  /** As in "import('./DrawerBody').then((all) => all.DrawerBody)". */
  const noteLazy = (node: Visited) => {
    if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return;
    const { object } = node.callee;
    const [then] = node.arguments;
    if (object.type !== 'ImportExpression' || then?.type !== 'ArrowFunctionExpression') return;
    const way = 'value' in object.source ? String(object.source.value) : '';
    const [all] = then.params;
    if (all?.type === 'Identifier' && given(way) === rename) spaces.add(all.name);
  };
  const visit = (node: Visited): void => {
    noteLazy(node);
    if (node.type === 'ImportDeclaration') {
      for (const one of node.specifiers) {
        if (one.type !== 'ImportSpecifier') visit(one.local as Visited);
        else if ('name' in one.imported) {
          pair(one.imported, one.local, [given(node.source.value)(one.imported.name), local(one.local.name)]);
        }
      }
    } else if (node.type === 'ExportNamedDeclaration' && !node.declaration) {
      const taken = node.source ? given(node.source.value) : local;
      for (const one of node.specifiers) {
        if (!('name' in one.local && 'name' in one.exported)) continue;
        pair(one.local, one.exported, [taken(one.local.name), (isPublic ? rename : same)(one.exported.name)]);
      }
    } else if (node.type === 'MemberExpression' && !node.computed) {
      visitMember(node, 'object', 'property');
    } else if (node.type === 'JSXMemberExpression') {
      visitMember(node, 'object', 'property');
    } else if (node.type === 'TSQualifiedName') {
      visitMember(node, 'left', 'right');
    } else if (node.type === 'Identifier' || node.type === 'JSXIdentifier') {
      const { start, name } = node;
      if (local(name) !== name) edits.push({ start, end: start + name.length, text: local(name) });
      visitAll(node);
    } else {
      // Of "{ size }", only the value is the module's own.
      const short = node.type === 'Property' && node.shorthand ? (node.key as Named).name : undefined;
      if (short && local(short) !== short) edits.push({ start: node.start, end: node.start, text: `${short}: ` });
      const isMember = 'key' in node && !node.computed;
      visitAll(node, isMember ? ['key'] : (MEMBER_NAMES[node.type] ?? []));
    }
  };
  visit(program as unknown as Visited);

  let [result, position] = ['', 0];
  for (const edit of edits.sort((one, other) => one.start - other.start || one.end - other.end)) {
    result += text.slice(position, edit.start) + edit.text;
    position = edit.end;
  }
  return result + text.slice(position);
}

/** As where a name is both imported and declared. */
export const declaresTwice = (path: string, text: string): boolean =>
  parseSync(path, text, { sourceType: 'module', showSemanticErrors: true }).errors.length > 0;

const same = (name: string) => name;

function declaredNames(statement: Visited): string[] {
  const declaration = ('declaration' in statement ? statement.declaration : statement) as Visited | null;
  const declared = declaration?.type === 'VariableDeclaration' ? declaration.declarations : [declaration];
  return (declared as (Visited & { id?: Named | null })[]).flatMap((one) => one?.id?.name ?? []);
}
