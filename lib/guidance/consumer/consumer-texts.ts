/** The sentences of the consumer guidance. */
import { isRecord } from '../../../common/values/records.ts';
import { block, type OfferedComponent } from '../../components/package-example.ts';
import { managedSectionOf } from '../managed-sections.ts';
import { type ReleasedPackage, releasedText } from '../released-packages.ts';
import { frameworkOf, type IndexedPlatform } from './component-index.ts';
import { roadText } from './consumer-road.ts';
import { firstPageText } from './first-page.ts';

/**
 * Brackets and line breaks leave the label, where they could end it early. The target stands in
 * angle brackets, so spaces and parentheses in a path do no harm and only ">" is escaped: "a
 * b>.md" becomes "a b%3E.md".
 */
export function link(label: string, target: string): string {
  return `[${label.replace(/[[\]\r\n]/g, '')}](<${target.replaceAll('>', '%3E')}>)`;
}

/**
 * Sets a blank line between the texts, so each argument is a Markdown block of its own. Callers
 * leave a part out by spreading an empty array; an empty string would still add its blank lines.
 */
const paragraphs = (...texts: string[]) => texts.join('\n\n');

/** `guidance` is the file with what the owner of the design system has laid down, if there is one. */
export function agentsText(
  project: string,
  {
    guidance,
    resources,
    modes,
    setup,
    notes,
  }: Record<'resources' | 'modes' | 'setup' | 'notes', string[]> & { guidance: string | null },
): string {
  // The heading has to stay first and keep its wording, because namedIn reads the project's name
  // back from it.
  return paragraphs(
    `# Using ${project}`,
    `Read ${link('llms.txt', 'llms.txt')} to discover verified public components and canonical YAML. Read ${link('CLAUDE.md', 'CLAUDE.md')} for maintenance guidance.`,
    ...(guidance
      ? [
          `Before composing anything, read the ${link('system guidance', guidance)}: the owner’s principles and conventions, and the accessibility floor that every page has to reach.`,
        ]
      : []),
    '## Sources of truth',
    ...(resources.length > 0 ? [resources.join('\n')] : []),
    'Read the component YAML and exported implementation before choosing props. Report disagreements instead of inventing APIs or tokens. Component YAML remains the canonical per-component documentation.',
    ...setup,
    ...modes,
    ...notes,
  );
}

/** The project that an earlier text for agents names. */
export function namedIn(agentsFile: string): string | null {
  // The pattern is tied to the start of the section, so a "# Using" further down doesn't count. A
  // file without our markers gives an empty section and so null, as does a name of nothing but
  // spaces.
  return (
    managedSectionOf(agentsFile)
      .match(/^\s*# Using (.+)/)?.[1]
      ?.trim() || null
  );
}

/**
 * Both links are relative and resolve only from a file that lies beside AGENTS.md and llms.txt.
 */
export const NOTES_TEXT = paragraphs(
  '## Consumer guidance',
  `For composing interfaces with this system, read ${link('AGENTS.md', 'AGENTS.md')} and ${link('llms.txt', 'llms.txt')}.`,
);

export function skillOpening(name: string, project: string): string {
  // JSON's quoted form is also a valid YAML string, so a colon or a quote in the project's name
  // can't break the front matter. The skill's name is written bare and has to be a plain YAML
  // word.
  const description = `Build or update interfaces consuming ${project} components and canonical YAML contracts. Use for product UI composition with this project's design system.`;
  return `---\nname: ${name}\ndescription: ${JSON.stringify(description)}\n---\n`;
}

/**
 * The links climb three directories, so they hold only for a file exactly that deep, such as
 * a/b/c/SKILL.md.
 */
export function skillText(project: string): string {
  return paragraphs(
    `# Build with ${project}`,
    'Use this skill when composing interfaces with this design system’s existing components. Paths in the linked root guidance refer to the checkout root, three directories above this skill.',
    `Start with ${link('consumer setup', '../../../AGENTS.md')} and ${link('component discovery', '../../../llms.txt')}. Select the target platform and load its declared stylesheets. Read the component’s YAML intent, usage, composition, api, keyboard and decisions when present; use the exported source to resolve ambiguity and report mismatches. Verify named and dotted compound APIs in source before using them.`,
    'Use the linked emitted CSS for real token names. Read platform conventions before styling around components, and keep component-owned classes and tokens within their contracts. Check each component’s dark-surface behavior rather than assuming a universal theme provider or prop.',
    'A product screen composes components; change library components only when the task calls for it. Keep per-component documentation in YAML. Validate the consuming app’s normal build/typecheck and relevant keyboard interactions; distinguish checks run from checks unavailable.',
  );
}

export function llmsText(index: {
  project: string;
  /** Null when the user's own skill stands in its place. */
  skillPath: string | null;
  /**
   * Finished list items, which continue the list under "Start here".
   */
  resources: string[];
  /**
   * Blocks, each set off from the next by a blank line.
   */
  inventory: string[];
  /**
   * Lines of a single block. With none, the section says "None." instead of ending on a bare
   * heading.
   */
  unimplemented: string[];
}): string {
  const { project, skillPath, resources, inventory, unimplemented } = index;
  return paragraphs(
    `# ${project}`,
    '> Checkout index of verified public component exports and their canonical specifications. Verified named and statically assigned dotted compound parts are listed alongside their source. Dynamic APIs require inspection of the linked public source.',
    '## Start here',
    [
      `- ${link('Consumer guidance', 'AGENTS.md')}`,
      ...(skillPath ? [`- ${link('Consumer skill', skillPath)}`] : []),
      ...resources,
    ].join('\n'),
    ...inventory,
    '## Specs without a verified public implementation',
    unimplemented.join('\n') || 'None.',
  );
}

/** How one platform's package is used, as far as its manifest says. */
export async function setupText(
  platform: IndexedPlatform,
  /** `directory` is the library's, from the project's root. */
  {
    directory,
    components,
    released,
  }: { directory: string; components: readonly OfferedComponent[]; released?: ReleasedPackage | undefined },
): Promise<string> {
  const { id, name, conventions, manifest } = platform;
  // An empty name or one that isn't a string counts as none, and the text then sends the reader to
  // the manifest.
  const packageName = typeof manifest.name === 'string' && manifest.name ? manifest.name : null;
  const exported = exportsOf(manifest.exports);
  const stylesheets = stylesheetsIn(exported);
  const subpaths = stylesheets.map((key) => packageName + key.slice(1));
  const framework = frameworkOf(id, conventions);
  // The parameter hides the outer packageName, which may be null, with one that is surely a
  // string. A library that roadText answers with null, such as one without a "build:lib" script,
  // simply gets no such paragraphs.
  const road = async (packageName: string) => {
    const firstPage = await firstPageText(platform, { packageName, framework, stylesheets: subpaths, components });
    return roadText({ directory, manifest, packageName, firstPage }) ?? [];
  };
  // A release outranks the manifest's private flag, which speaks only of the checkout. The import
  // advice and the road both need a name and a "." entry; a package that exports only subpaths
  // gets neither.
  return paragraphs(
    `### ${name}`,
    [
      packageName ? `Package: \`${packageName}\`.` : 'Read the package manifest for the package name.',
      `Platform: ${framework}.`,
      released
        ? `Released as \`${released.packageName}\`, and imported by that name wherever that is installed.`
        : manifest.private
          ? 'This checkout marks the package private; do not assume it can be installed from a registry.'
          : 'Registry publication has not been verified; use the project’s documented distribution method.',
    ].join(' '),
    packageName && exported['.']
      ? `Import only names listed in the public index from \`${packageName}\`. Check the manifest’s peer dependencies in the consuming app.`
      : 'A public package entry has not been declared in exports. Read the manifest and public source before choosing an import path; do not assume a registry import is available.',
    ...(packageName && stylesheets.length > 0
      ? [
          'Load the declared stylesheets in the consuming app:',
          block('js', ...subpaths.map((path) => `import ${JSON.stringify(path)};`)),
        ]
      : [
          'No CSS subpath exports are declared. Check the project’s styling setup; Storybook global styles do not establish consumer stylesheet loading.',
        ]),
    ...(id === 'lit'
      ? [
          'Read the source for registered custom-element names and property bindings; a JavaScript class export is not an HTML tag name.',
        ]
      : []),
    ...(framework === 'react'
      ? []
      : [
          'An `example` in a component’s YAML may be written for another framework, mostly React: take the props from it, not the syntax.',
        ]),
    ...(released ? releasedText(released, packageName) : []),
    ...(packageName && exported['.'] ? await road(packageName) : []),
  );
}

/** What an application has to load, by subpath. */
function stylesheetsIn(exported: Record<string, unknown>): string[] {
  // A key with "*" is a pattern and no path that can be imported. Sorting keeps the text the same
  // when the manifest's order changes.
  const found = Object.keys(exported)
    .filter((key) => key.startsWith('./') && key.endsWith('.css') && !key.includes('*'))
    .sort();
  // The package that the studio builds: this one brings the variables and the fonts, which would be loaded twice.
  const tokens = exported['./tokens.css'];
  // An export is either a path or an object of conditions, of which the default counts. With any
  // other target the package is taken for one of another build, and all its stylesheets are
  // listed.
  if ((isRecord(tokens) ? tokens.default : tokens) !== './dist/tokens/tokens.css') return found;
  // Of "./fonts.css", "./style.css", "./tokens.css" and "./variables.css" this leaves
  // "./tokens.css" and "./style.css", in that order, though sorting alone would put the style
  // first.
  const others = found.filter((key) => !['./tokens.css', './variables.css', './fonts.css'].includes(key));
  return ['./tokens.css', ...others];
}

/** By subpath. A manifest with one entry may leave out its name, ".". */
function exportsOf(declared: unknown): Record<string, unknown> {
  // A plain string and an object of conditions such as "import" and "types" both become the "."
  // entry. Missing exports give a "." without a value, which callers treat as no entry; an empty
  // object stays empty.
  const isBySubpath = isRecord(declared) && Object.keys(declared).every((key) => key.startsWith('.'));
  return isBySubpath ? declared : { '.': declared };
}
