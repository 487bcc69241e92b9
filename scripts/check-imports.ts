/**
 * Keeps the walls between the rooms of this repository: who may import whom, and no circle of files or of rooms.
 * The compiler already keeps Node out of the interface and the DOM out of the services.
 */
import { readdirSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { portableRelative } from '../lib/files/portable-path.ts';
import { importSpecifiers } from './import-specifiers.ts';

/** Areas of `lib/`, each free to import those before it. */
const LIB_AREAS = [
  'files',
  'process',
  'settings',
  'account',
  'diagnostics',
  'updates',
  'plugins',
  'model',
  'layout',
  'permissions',
  'project-files',
  'tokens',
  'platforms',
  'components',
  'canvas',
  'checks',
  'guidance',
  'work-orders',
  'figma',
  'projects',
  'git',
  'library',
  'cloud',
  'sync',
  'branches',
  'releases',
];

const MAY_IMPORT: Record<string, string[]> = {
  common: [],
  desktop: ['common'],
  'ipc-handlers': ['common', 'lib'],
  main: ['common', 'desktop', 'lib', 'ipc-handlers'],
  headless: ['common', 'lib'],
  'stand-ins': ['common'],
  templates: [],
};

/** What every screen is built from. These rooms know only `common/`. */
const UI_TOOLS = ['ui/bridge', 'ui/kit', 'ui/store', 'ui/markdown'];

const FREE = ['e2e', 'bench', 'scripts'];

export interface Source {
  /** Relative to the root, with "/" on every system. */
  path: string;
  imports: string[];
}

export function findBreaches(sources: Source[]): string[] {
  return [
    ...sources.flatMap((source) => source.imports.flatMap((target) => breach(source.path, target))),
    ...cycles('import cycle', new Map(sources.map(({ path, imports }) => [path, imports]))),
    ...cycles('circle of rooms', roomGraph(sources.filter(({ path }) => !looksFromOutside(path)))),
  ];
}

/** Tests, and the rooms that only run the others, may import anything. */
const looksFromOutside = (path: string) => FREE.includes(room(path)) || /\.test\.tsx?$/.test(path);

function breach(from: string, to: string): string[] {
  const source = room(from);
  const target = room(to);
  if (source === target || looksFromOutside(from)) return [];
  const refused = [`${from} may not import ${to}`];
  if (source.startsWith('lib/')) {
    if (target === 'common') return [];
    const [own, other] = [source, target].map((name) => LIB_AREAS.indexOf(name.slice(4)));
    if (own === -1) return [`${source} is missing in the list of areas in scripts/check-imports.ts`];
    const isEarlier = target.startsWith('lib/') && other !== -1 && (other as number) < (own as number);
    return isEarlier && isDoor(to) ? [] : refused;
  }
  const allowed = MAY_IMPORT[source];
  if (allowed) {
    const isAllowed = target.startsWith('lib/') ? allowed.includes('lib') && isDoor(to) : allowed.includes(target);
    return isAllowed ? [] : refused;
  }
  if (source.startsWith('ui/')) {
    if (target === 'common') return [];
    return target.startsWith('ui/') && isDoor(to) && isBelow(target, source) ? [] : refused;
  }
  return [];
}

/** Files directly in a room of `lib/` or `ui/` are its doors, its subfolders are its own. */
const isDoor = (path: string) => path.split('/').length === 3;

/** From the tools over the shared state and the areas to the frame. Areas may meet, though not in a circle. */
function isBelow(target: string, source: string): boolean {
  const [own, other] = [source, target].map((name) => {
    if (UI_TOOLS.includes(name)) return 0;
    return name === 'ui/workspace' ? 1 : name === 'ui/shell' ? 3 : 2;
  }) as [number, number];
  return other < own || (own === 2 && other === 2);
}

function room(path: string): string {
  const [first = '', second = ''] = path.split('/');
  return (first === 'lib' || first === 'ui') && path.split('/').length > 2 ? `${first}/${second}` : first;
}

function roomGraph(sources: Source[]): Map<string, string[]> {
  const graph = new Map<string, string[]>();
  for (const { path, imports } of sources) {
    const own = room(path);
    const others = imports.map(room).filter((name) => name !== own);
    graph.set(own, [...new Set([...(graph.get(own) ?? []), ...others])]);
  }
  return graph;
}

function cycles(kind: string, graph: Map<string, string[]>): string[] {
  const done = new Set<string>();
  const found: string[] = [];
  const visit = (path: string, trail: string[]): void => {
    const start = trail.indexOf(path);
    if (start !== -1) {
      found.push(`${kind}: ${[...trail.slice(start), path].join(' -> ')}`);
      return;
    }
    if (done.has(path)) return;
    for (const next of graph.get(path) ?? []) visit(next, [...trail, path]);
    done.add(path);
  };
  for (const path of graph.keys()) visit(path, []);
  return found;
}

function readSources(root: string): Source[] {
  const rooms = [...Object.keys(MAY_IMPORT), 'lib', 'ui', ...FREE].filter((name) => !name.includes('/'));
  return rooms.flatMap((name) => {
    let files: string[];
    try {
      files = readdirSync(join(root, name), { recursive: true, encoding: 'utf8' });
    } catch {
      return [];
    }
    return files
      .filter((file) => /\.tsx?$/.test(file) && !file.split(sep).includes('node_modules'))
      .map((file) => readSource(root, join(root, name, file)));
  });
}

function readSource(root: string, file: string): Source {
  const local = importSpecifiers(file).filter((specifier) => specifier.startsWith('.'));
  return {
    path: portableRelative(root, file),
    imports: [
      ...new Set(
        local.map((specifier) => portableRelative(root, resolve(dirname(file), specifier.replace(/\?.*$/, '')))),
      ),
    ],
  };
}

if (import.meta.main) {
  const breaches = findBreaches(readSources(resolve(import.meta.dirname, '..')));
  for (const line of breaches) console.error(line);
  if (breaches.length > 0) process.exit(1);
}
