/** What those read who install a package. */
import { join } from 'node:path';
import { installCommand, installNote, registrySetting } from '../../../common/releases/package-installing.ts';
import type { DistributionTarget } from '../../../common/releases/releases.ts';
import { withLineFeeds } from '../../../common/text/line-ends.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { block, packageExample, withSpecs } from '../../components/package-example.ts';
import { readTextFile, writeFileAtomic } from '../../files/atomic-file.ts';
import { type PlatformContext, projectOf } from '../../layout/platform-context.ts';
import { specsFolder } from '../../layout/project-paths.ts';
import { modeMediaQuery, modeSelector } from '../../layout/token-paths.ts';
import { resolveTemplatePath } from '../../settings/template-path.ts';
import type { ReleasedComponent } from './package-entry.ts';

interface Package {
  name: string;
  /**
   * Needed for the file name of a packed package, when there is no command to install by.
   */
  version: string;
  target: DistributionTarget;
  framework: string;
  /**
   * Gives both the folder that the README is written to and the project whose specs are read.
   */
  platform: PlatformContext;
  /** Those that it exports. */
  components: readonly ReleasedComponent[];
  /**
   * Read for the section on dark mode, which is left out when the layout has no such mode.
   */
  layout: TokenLayout;
  /** Of several; null for the only one. */
  brand: string | null;
}

/** Explains the package in the README, unless the team has written one itself. */
export async function writePackageReadme(about: Package): Promise<void> {
  // A README that is missing is written, and one that isGenerated recognises is replaced. Any
  // other text is taken for the team's own and stays as it is.
  const path = join(about.platform.dsLibDir, 'README.md');
  const text = await readTextFile(path);
  if (text === null || (await isGenerated(text))) await writeFileAtomic(path, await packageReadme(about));
}

/**
 * Compares the README with what a scaffolder or the template would have produced. One changed
 * character above the heading Commands makes it the team's own, while changes below that heading
 * don't count.
 */
async function isGenerated(text: string): Promise<boolean> {
  // The patterns and the comparison below expect bare line feeds, so a README with Windows line
  // ends would otherwise pass for one written by hand.
  const plain = withLineFeeds(text);
  // Vite's scaffolder has a README of its own.
  if (/^# .+ \+ Vite\n/.test(plain)) return true;
  // The name comes from the README and not from the package, so a text that was generated under an
  // earlier name is still recognised after a rename.
  const name = /^import '(.+)\/tokens\.css';$/m.exec(plain)?.[1];
  if (name === undefined) return false;
  const template = await readTextFile(resolveTemplatePath('platforms', 'library-readme.md'));
  // The commands that follow are others in other versions, and mean nothing to those who install the package.
  const [introduction, own] = [template ?? '', plain].map((one) => one.split('\n## Commands\n')[0]);
  // The replacement is a function because a plain string would have its dollar signs read as
  // patterns by replaceAll.
  return own === introduction?.replaceAll('{{packageName}}', () => name);
}

/**
 * Each entry of the list becomes a paragraph with a blank line after it. A block of code is a
 * single entry, so its lines stay together, and a section that doesn't apply spreads an empty list
 * and leaves no gap.
 */
async function packageReadme(about: Package): Promise<string> {
  const { name, framework, platform, components, layout, brand } = about;
  // The specs are looked up in the project that the platform belongs to, and the example below is
  // then built from the components with what was found.
  const offered = await withSpecs(platform, specsFolder(projectOf(platform)), components);
  const example = await packageExample({ name, framework, library: platform, components: offered });
  const paragraphs = [
    `# ${name}`,
    `The components and design tokens of a design system${brand === null ? '' : `, in the brand \`${brand}\``}.`,
    '## Install',
    ...installing(about),
    '## Use',
    ...(framework === 'vanilla'
      ? inPlainPage(name)
      : ['Load the tokens and the styles once, where the application begins:']),
    block('js', `import '${name}/tokens.css';`, `import '${name}/style.css';`),
    ...(example ? [example.isWhole ? 'Then show a component:' : 'Then import what a page shows:', example.text] : []),
    ...(components.length > 0 ? [`The package has ${components.map((one) => `\`${one.name}\``).join(', ')}.`] : []),
    ...darkMode(layout),
  ];
  return `${paragraphs.join('\n\n')}\n`;
}

/** A browser by itself imports no stylesheets. */
const inPlainPage = (name: string) => [
  'Load the tokens and the styles in the head of a page that lies beside `node_modules`:',
  block(
    'html',
    `<link rel="stylesheet" href="node_modules/${name}/dist/tokens/tokens.css">`,
    `<link rel="stylesheet" href="node_modules/${name}/dist/style.css">`,
  ),
  'An application that is built, as with Vite, imports them once, where it begins:',
];

function installing({ name, version, target }: Package): string[] {
  const place = { ...target, packageName: name };
  const command = installCommand(place);
  if (command === null) {
    const file = `${name.replace(/^@/, '').replace('/', '-')}-${version}.tgz`;
    return ['Install the packed file that you were given:', block('sh', `npm install ./${file}`)];
  }
  const setting = registrySetting(place);
  const note = installNote(place);
  const [scope, rest] = name.split('/');
  // The cloud's own builds aren't told where the package goes.
  const isUnknown = target.registryUrl === null && rest !== undefined;
  return [
    block('sh', command),
    ...(setting
      ? [
          'With this line in the application’s `.npmrc`, later installs find it as well:',
          block('ini', setting),
          ...withYarn(scope as string, target),
        ]
      : []),
    ...(isUnknown
      ? [
          `Where it lies in your company’s own registry, the application’s \`.npmrc\` says so: \`${scope}:registry=\` and the address.`,
        ]
      : []),
    ...(note ? [note] : []),
  ];
}

/** Since its second version Yarn doesn't read `.npmrc`. What is younger than a day it holds back, whoever made it. */
const withYarn = (scope: string, { registryUrl }: DistributionTarget): string[] => [
  'Yarn 2 and newer read `.yarnrc.yml` in its place:',
  block('yml', 'npmScopes:', `  ${scope.slice(1)}:`, `    npmRegistryServer: '${registryUrl}'`),
  `Where Yarn calls a new version “quarantined”, this line there lets it through: \`npmPreapprovedPackages: ['${scope}/*']\`.`,
];

function darkMode(layout: TokenLayout): string[] {
  if (!layout.modes?.contexts.includes('dark')) return [];
  const selector = modeSelector(layout, 'dark');
  // A selector such as [data-theme="dark"] gives data-theme, so the reader sees the attribute to
  // set on the html element. Others, such as .dark, don't match and are quoted as they are. The
  // pattern is anchored at both ends, so a compound selector isn't shortened to a part of it.
  const attribute = /^\[\s*([\w-]+)\s*=\s*["']?dark["']?\s*\]$/.exec(selector)?.[1];
  const root = attribute ? `\`<html ${attribute}="dark">\`` : `a root element that matches \`${selector}\``;
  return [
    '## Dark mode',
    modeMediaQuery(layout, 'dark') === null
      ? `It is on with ${root}.`
      : `The colours follow the reader’s system. With ${root} they are always dark.`,
  ];
}
