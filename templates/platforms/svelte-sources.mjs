/**
 * Puts the components of a Svelte library into its package as they are written: compiled, they would fit only the
 * browser, and only the version of Svelte that compiled them. What they import goes along as plain modules. The
 * configuration of the package's build uses it. Corvalen replaces this file, so changes made here are lost.
 */
import { posix, resolve } from 'node:path';
import { loadSvelteConfig } from '@sveltejs/vite-plugin-svelte';
import { parse, preprocess } from 'svelte/compiler';

const COMPONENT = /\.svelte$/;
const SCRIPT = /\.[cm]?[jt]sx?$/;
const STYLES = /\.(?:css|less|s[ac]ss|styl|stylus|pcss|postcss)$/;

export function svelteSources() {
  const root = resolve('src').replaceAll('\\', '/');
  const isOwn = (id) => id.startsWith(`${root}/`);
  /** The text of each component by its file. */
  const components = new Map();
  /** The text of every module of the library, with the places where it names others. */
  const modules = new Map();
  let preprocessors;

  return {
    name: 'corvalen-svelte-sources',
    enforce: 'pre',

    async buildStart() {
      preprocessors = (await loadSvelteConfig())?.preprocess;
    },

    /** Packages are installed along with this one. Their stylesheets become part of its own. */
    async resolveId(name, importer, options) {
      if (!importer || /^[./\0]/.test(name)) return null;
      const found = await this.resolve(name, importer, { ...options, skipSelf: true });
      return found && !isOwn(found.id) && !STYLES.test(found.id) ? { id: name, external: true } : found;
    },

    async transform(code, id) {
      if (!COMPONENT.test(id)) return null;
      const text = preprocessors ? await processed(code, id, preprocessors) : code;
      components.set(id, text);
      return { code: outline(parse(text, { modern: true })), map: null };
    },

    async moduleParsed({ id, code }) {
      if (!isOwn(id)) return;
      const text = components.get(id) ?? code;
      const tree = components.has(id) ? parse(text, { modern: true }) : this.parse(code);
      const links = namedModules(tree).map(async (link) => ({ ...link, target: await this.resolve(link.name, id, { skipSelf: false }) }));
      modules.set(id, { text, links: await Promise.all(links) });
    },

    generateBundle: {
      // Vite takes the styles from the modules that it has put together.
      order: 'post',
      handler(_, bundle) {
        const files = Object.values(bundle).filter(({ type }) => type === 'chunk');
        const entry = files.find(({ isEntry }) => isEntry).facadeModuleId;
        for (const { fileName } of files) delete bundle[fileName];
        const placeOf = (id) => (id === entry ? 'index.js' : pathOf(posix.relative(root, id)));

        const needed = new Set([entry]);
        for (const id of needed) {
          const { text, links } = modules.get(id);
          let source = text;
          for (const { start, end, statement, target } of links.toReversed()) {
            if (!target || target.external) continue;
            if (STYLES.test(target.id) && statement.specifiers?.length === 0) {
              // The package has one stylesheet for all.
              source = source.slice(0, statement.start) + source.slice(statement.end);
            } else {
              needed.add(target.id);
              const way = posix.relative(posix.dirname(placeOf(id)), placeOf(target.id));
              source = `${source.slice(0, start)}'${way.startsWith('.') ? way : `./${way}`}'${source.slice(end)}`;
            }
          }
          this.emitFile({ type: 'asset', fileName: placeOf(id), source });
        }
      },
    },
  };
}

/** A module's file in the package. Pictures and the like have become modules as well. */
function pathOf(source) {
  if (COMPONENT.test(source)) return source;
  return SCRIPT.test(source) ? source.replace(SCRIPT, '.js') : `${source.replace(/[^\w/.-]/g, '-')}.js`;
}

/** Styles in another language become CSS, which is all that an application's own build has to understand. */
async function processed(code, filename, preprocessors) {
  const { code: text } = await preprocess(code, preprocessors, { filename });
  return text.replace(/(<style\b[^>]*?)\s+lang=(["']?)[\w-]+\2/g, '$1');
}

/** A component as the build sees it: what it exports, and what it uses, whose styles belong to the package as well. */
function outline(tree) {
  const links = namedModules(tree).map(({ name, statement }, index) => {
    const isLoaded = statement.specifiers?.length === 0;
    return { from: JSON.stringify(name), variable: isLoaded ? null : `module${index}` };
  });
  const imports = links.map(({ from, variable }) => (variable ? `import * as ${variable} from ${from};` : `import ${from};`));
  const used = links.flatMap(({ variable }) => variable ?? []);
  const exported = (tree.module?.content.body ?? []).flatMap(({ type, exportKind, declaration, specifiers }) => {
    if (type !== 'ExportNamedDeclaration' || exportKind === 'type') return [];
    const names = declaration ? (declaration.declarations ?? [declaration]).map(({ id }) => id) : specifiers;
    return names.map((one) => (one.exported ?? one).name);
  });
  return `${imports.join('\n')}
const component = [${used.join(', ')}];
export { ${['default', ...exported].map((name) => `component as ${name}`).join(', ')} };`;
}

/** Where a text names other modules, in their order. Those that only lend their types are gone once it is compiled. */
function namedModules(tree) {
  const found = [];
  const walk = (node) => {
    if (typeof node !== 'object' || node === null) return;
    const { type, source, importKind, exportKind } = node;
    if (/^(?:Import|Export)/.test(type) && typeof source?.value === 'string') {
      const isType = importKind === 'type' || exportKind === 'type';
      if (!isType) found.push({ name: source.value, start: source.start, end: source.end, statement: node });
    } else {
      Object.values(node).forEach(walk);
    }
  };
  walk(tree);
  return found.sort((one, other) => one.start - other.start);
}
