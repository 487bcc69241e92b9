/** Tells components from everything else in one source file, by its syntax alone. */
import { type CallExpression, type Node, type Program, visitorKeys } from 'oxc-parser';
import { isRecord } from '../../common/values/records.ts';

export interface SourceFile {
  path: string;
  text: string;
  statements: Program['body'];
  /** What the file's own top-level names stand for. */
  locals: Map<string, Node>;
  /** The files that define the components it imports, by local name. */
  imports: Map<string, string>;
}

/**
 * Functions and classes are stored as their declarations, variables as their initial values:
 * `export const Card = memo(Inner)` maps Card to the memo call. Destructured names, variables
 * without a value and unnamed default exports get no entry, so looking them up later finds
 * nothing.
 */
export function collectLocals(statements: Program['body']): Map<string, Node> {
  const locals = new Map<string, Node>();
  for (const statement of statements) {
    const declaration = 'declaration' in statement && statement.declaration ? statement.declaration : statement;
    if (declaration.type === 'FunctionDeclaration' || declaration.type === 'ClassDeclaration') {
      if (declaration.id) locals.set(declaration.id.name, declaration);
    } else if (declaration.type === 'VariableDeclaration') {
      for (const { id, init } of declaration.declarations)
        if (id.type === 'Identifier' && init) locals.set(id.name, init);
    }
  }
  return locals;
}

/** The file that defines the component that a piece of syntax stands for; null for anything else. */
export function componentSource(file: SourceFile, node: Node, seen: ReadonlySet<Node> = new Set()): string | null {
  // Stops circular names such as `const A = B; const B = A;`, which would otherwise recurse
  // without end.
  if (seen.has(node)) return null;
  // A fresh set for each path, so that one argument of a call can't make a sibling argument look
  // as if it had been visited already.
  const visited = new Set([...seen, node]);
  const inner = unwrapped(node);
  if (inner) return componentSource(file, inner, visited);
  switch (node.type) {
    case 'Identifier': {
      // An imported name answers with the file that defines it, so the result can be another path
      // than file.path.
      const imported = file.imports.get(node.name);
      if (imported) return imported;
      const local = file.locals.get(node.name);
      return local ? componentSource(file, local, visited) : null;
    }
    case 'CallExpression':
      return calledComponent(file, node, visited);
    case 'FunctionDeclaration':
    case 'FunctionExpression':
    case 'ArrowFunctionExpression':
    case 'ClassDeclaration':
      // Markup anywhere inside is enough, nested callbacks included. A function without any is
      // taken for a plain helper.
      return rendersMarkup(file, node) ? file.path : null;
    default:
      return null;
  }
}

/** The parts that hang on a component, as Header does on Card in `Card.Header`, with the files that define them. */
export function compoundParts(file: SourceFile, node: Node, seen: ReadonlySet<Node> = new Set()): Map<string, string> {
  if (seen.has(node)) return new Map();
  const visited = new Set([...seen, node]);
  const inner = unwrapped(node);
  if (inner) return compoundParts(file, inner, visited);
  if (node.type === 'Identifier') {
    const local = file.locals.get(node.name);
    // Assigned parts come last, so `Card.Header = Other` replaces a Header given through
    // Object.assign. An imported owner has no local, which leaves just the assignments made in
    // this file.
    return new Map([...(local ? compoundParts(file, local, visited) : []), ...assignedParts(file, node.name)]);
  }
  return node.type === 'CallExpression' && calleeOf(file, node) === 'Object.assign'
    ? mergedParts(file, node)
    : new Map();
}

/** Contexts, hooks and whatever else a call makes are no components. */
function calledComponent(file: SourceFile, call: CallExpression, visited: ReadonlySet<Node>): string | null {
  const callee = calleeOf(file, call);
  if (callee === 'Object.assign') {
    // The first argument is the component itself; the others merely add parts, which mergedParts
    // collects.
    return call.arguments[0] ? componentSource(file, call.arguments[0], visited) : null;
  }
  switch (lastName(callee)) {
    case 'defineComponent':
      return file.path;
    case 'forwardRef':
    case 'memo':
      // The wrapper is a new component made here, so `memo(Card)` answers this file even when Card
      // is imported. Without a component among the arguments the call is none either.
      return call.arguments.some((argument) => componentSource(file, argument, visited) !== null) ? file.path : null;
    default:
      return null;
  }
}

/** `Object.assign(Root, { Header, Body: CardBody })` */
function mergedParts(file: SourceFile, call: CallExpression): Map<string, string> {
  const parts = new Map<string, string>();
  for (const argument of call.arguments.slice(1)) {
    if (argument.type !== 'ObjectExpression') continue;
    for (const property of argument.properties) {
      // Spreads, computed keys, methods and accessors are passed over. Shorthand such as `{ Header
      // }` passes, its value being an identifier that componentSource resolves.
      if (property.type !== 'Property' || property.computed || property.method || property.kind !== 'init') continue;
      const source = componentSource(file, property.value);
      if (property.key.type === 'Identifier' && source) parts.set(property.key.name, source);
    }
  }
  return parts;
}

/** `Card.Footer = CardFooter;` */
function assignedParts(file: SourceFile, owner: string): Map<string, string> {
  const parts = new Map<string, string>();
  for (const statement of file.statements) {
    if (statement.type !== 'ExpressionStatement' || statement.expression.type !== 'AssignmentExpression') continue;
    const { operator, left, right } = statement.expression;
    if (operator !== '=' || left.type !== 'MemberExpression' || left.computed) continue;
    // One level only: in `Card.Footer.Title = X` the object is itself a member expression, so
    // nothing is recorded for Card.
    if (left.object.type !== 'Identifier' || left.object.name !== owner) continue;
    const source = componentSource(file, right);
    if (left.property.type === 'Identifier' && source) parts.set(left.property.name, source);
  }
  return parts;
}

/**
 * Takes off one layer; the callers recurse until none is left.
 */
function unwrapped(node: Node): Node | null {
  const isWrapper =
    node.type === 'TSAsExpression' || node.type === 'TSSatisfiesExpression' || node.type === 'ParenthesizedExpression';
  return isWrapper ? node.expression : null;
}

function rendersMarkup(file: SourceFile, node: Node): boolean {
  switch (node.type) {
    case 'JSXElement':
    case 'JSXFragment':
      return true;
    case 'CallExpression':
      if (lastName(calleeOf(file, node)) === 'createElement') return true;
      // Another call may still hold markup in its arguments, as in `items.map(() => <li />)`, so
      // the search goes on through its children.
      break;
    case 'TaggedTemplateExpression':
      if (lastName(textOf(file, node.tag)) === 'html') return true;
      break;
  }
  // A field may hold a node, a list of nodes or null. flatMap levels the lists, and isRecord below
  // drops what is no node.
  const children = (visitorKeys[node.type] ?? []).flatMap((key) => (node as unknown as Record<string, unknown>)[key]);
  return children.some((child) => isRecord(child) && rendersMarkup(file, child as unknown as Node));
}

function calleeOf(file: SourceFile, { callee }: CallExpression): string {
  return textOf(file, callee);
}

function textOf({ text }: SourceFile, { start, end }: Node): string {
  return text.slice(start, end);
}

/**
 * `React.memo` gives `memo`. Without a dot lastIndexOf is -1, so the slice starts at 0 and keeps
 * the whole name.
 */
function lastName(callee: string): string {
  return callee.slice(callee.lastIndexOf('.') + 1);
}
