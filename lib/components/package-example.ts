/** What a page of each framework shows first of a package. It works as it stands. */
import { namesMatch } from '../../common/components/component-names.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import type { PlatformContext } from '../layout/platform-context.ts';
import { reactPage, shortestExample } from './examples/react-example.ts';
import { type OfferedComponent, type SimpleElement, simpleElement, WELL_KNOWN } from './examples/simple-element.ts';
import { componentsIn } from './library-components.ts';
import { renderingFiles } from './rendering-files.ts';

export { withSpecs } from './examples/offered-components.ts';
export type { OfferedComponent } from './examples/simple-element.ts';

export interface PackageExample {
  /** In blocks of code. */
  text: string;
  /** It shows a component. Otherwise it only imports one. */
  isWhole: boolean;
}

interface Package {
  name: string;
  framework: string;
  library: Pick<PlatformContext, 'conventions' | 'componentsDir'>;
  components: readonly OfferedComponent[];
}

/** Null for a package that has nothing to import. `stylesheets` is what a page imports that stands by itself. */
export async function packageExample(
  { name, framework, library, components }: Package,
  stylesheets: readonly string[] = [],
): Promise<PackageExample | null> {
  // A path that holds a single quote goes through JSON.stringify, which puts it in double quotes:
  // it's.css becomes import "it's.css";
  const styles = stylesheets.map((path) => `import ${path.includes("'") ? JSON.stringify(path) : `'${path}'`};`);
  const whole = (text: string) => ({ text, isWhole: true });
  // False for any other framework. Where React has no such example, it goes on to the ranking
  // below like the rest.
  const written = framework === 'react' && shortestExample(components);
  if (written) return whole(block('tsx', ...reactPage(name, styles, written)));

  const known = Object.keys(WELL_KNOWN);
  // Names later in WELL_KNOWN come first. With five keys the last one scores 4, the first 0 and an
  // unlisted name -1, so unlisted components end up last, in their given order because the sort is
  // stable.
  const ranked = components.toSorted((one, other) => known.indexOf(other.name) - known.indexOf(one.name));
  const { conventions, componentsDir } = library;
  const found = componentsIn(conventions, componentsDir);
  const files = ranked.map((one) => renderingFiles(conventions, componentsDir, one.name, found));
  if (framework === 'vanilla') {
    const markups = await Promise.all(
      files.map(async ({ template }) => firstMarkup(await readTextLeniently(template))),
    );
    // The best ranked component with any markup wins, since an empty string is passed over. When
    // all are empty, at most an import is left to show, as PAGES has no entry for vanilla.
    const markup = markups.find(Boolean);
    if (markup) return whole(markupPage(markup, styles));
  }
  const sources = await Promise.all(files.map(({ source }) => readTextLeniently(source)));
  // Sources are matched to components by position, so both must keep the ranked order. Components
  // without an element drop out here.
  const elements = ranked.flatMap((one, index) => simpleElement(framework, one, sources[index] ?? '') ?? []);
  // A filled element goes before a better ranked one that is not filled.
  const shown = elements.find(({ isFilled }) => isFilled) ?? elements[0];
  const page = shown && PAGES[framework];
  // The export named like its component, or else its first one. A component without exports adds
  // nothing, so the next in rank supplies the name.
  const first = ranked.flatMap(({ name, exports }) => exports.find((one) => namesMatch(one, name)) ?? exports)[0];
  // Braces of an import can't hold a dotted name, so "Card.Header" is imported as "Card".
  const imported = shown ? shown.name : first?.split('.')[0];
  // Lit's import names nothing, so it goes ahead without an export.
  if (!imported && framework !== 'lit') return null;
  const from = framework === 'lit' ? `import '${name}';` : `import { ${imported} } from '${name}';`;
  const imports = [from, ...styles];
  return page ? whole(page(imports, shown, styles.length > 0)) : { text: block('ts', ...imports), isWhole: false };
}

export function block(language: string, ...lines: string[]): string {
  return [`\`\`\`${language}`, ...lines, '```'].join('\n');
}

type Page = (imports: readonly string[], shown: SimpleElement, standsByItself: boolean) => string;

const PAGES: Readonly<Record<string, Page | undefined>> = {
  react: (imports, { element }) =>
    block('tsx', ...imports, '', 'export default function Page() {', `  return ${element};`, '}'),
  vue: (imports, { element }) =>
    block('vue', '<script setup lang="ts">', ...imports, '</script>', '', `<template>${element}</template>`),
  svelte: (imports, { element }) =>
    block('svelte', '<script lang="ts">', ...imports.map((line) => `  ${line}`), '</script>', '', element),
  lit: (imports, { element }, standsByItself) =>
    standsByItself
      ? block('ts', ...litPage(imports, element))
      : [block('ts', ...imports), block('html', element)].join('\n\n'),
};

/** In a page of a new Vite application, which brings Lit along and has a place for this element. */
const litPage = (imports: readonly string[], element: string) => [
  "import { html, LitElement } from 'lit';",
  "import { customElement } from 'lit/decorators.js';",
  ...imports,
  '',
  "@customElement('my-element')",
  'export class MyElement extends LitElement {',
  '  render() {',
  `    return html\`${element}\`;`,
  '  }',
  '}',
];

/** Up to a blank line, which stands between variants, and sometimes within an element. */
function firstMarkup(template: string): string | undefined {
  const markup = template.replace(/<!--.*?-->/gs, '').trim();
  const blocks = markup.split(/\n\s*\n/);
  const [, tag] = /^<([\w-]+)/.exec(markup) ?? [];
  // Compares how often the first tag opens and closes. The lookahead keeps <card-title> from
  // counting as <card>.
  const isClosed = (text: string) =>
    text.split(new RegExp(`<${tag}(?=[\\s>])`)).length === text.split(`</${tag}>`).length;
  // Adds blocks until the count is even. In a div with a blank line after its opening tag, the
  // first block has one opening and no closing, so the next is joined to it. An element that never
  // closes, such as <input>, falls back to the first block.
  return blocks.map((_, index) => blocks.slice(0, index + 1).join('\n\n')).find(isClosed) ?? blocks[0];
}

function markupPage(markup: string, stylesheets: readonly string[]): string {
  if (stylesheets.length === 0) return block('html', markup);
  // Backslashes, backticks and the start of a placeholder would change or end the template
  // literal. A dollar sign without a brace, as in $5, stays as it is.
  const shown = markup.replace(/[\\`]|\$(?=\{)/g, '\\$&');
  return block('ts', ...stylesheets, '', `document.body.innerHTML = \`${shown}\`;`);
}
