import { Document, isScalar, type Scalar, visit, type YAMLMap } from 'yaml';
import type { ProposedConfig, TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { DEFAULT_BRAND, type TokenBuildCommand } from '../../../common/tokens/token-layout.ts';
import { layerNameOf, TOKEN_FILE_SUFFIX } from './scan-token-trees.ts';

/** Brands that usually own a shared palette. */
const DEFAULT_BRAND_HINTS = ['default', 'base', 'core', 'brand', 'light'];

type Tokens = ProposedConfig['tokens'];

interface Extras {
  cssPrefix?: string;
  builtCss?: string[];
  build?: TokenBuildCommand;
  modes?: Tokens['modes'];
  /** By file, where a layer isn't called like its file. */
  layerIds?: Record<string, string>;
}

/** The `tokens:` block that would address a candidate, with only the keys that differ from their default. */
export function proposeConfigForCandidate(candidate: TokenTreeCandidate, extras: Extras = {}): ProposedConfig {
  const { dir, brands, layerFiles, hasResolver } = candidate;
  const defaultBrand = candidate.sharedOwner ?? (brands.length > 0 ? pickDefaultBrand(brands) : DEFAULT_BRAND);
  const layers = layerFiles.map((file) => ({
    ...layerNames(file, extras.layerIds?.[file]),
    ...(candidate.sharedFiles.includes(file) && { shared: true as const }),
  }));
  return {
    tokens: {
      // An empty `dir` would read as the default, and without any the brands' folders would be Corvalen's own to delete.
      ...((dir !== 'tokens' || candidate.shape === 'brand-per-directory') && { dir: dir || '.' }),
      ...(candidate.shape === 'flat' && !hasResolver && { brandDir: '' }),
      ...(defaultBrand !== DEFAULT_BRAND && { defaultBrand }),
      // Listed layers would win over the resolver.
      ...(!hasResolver && layers.length > 0 && { layers }),
      ...(extras.modes && { modes: extras.modes }),
      ...(extras.cssPrefix && { cssPrefix: extras.cssPrefix }),
      ...(extras.builtCss?.length && { builtCss: extras.builtCss }),
      ...(extras.build && { build: extras.build }),
    },
  };
}

function layerNames(file: string, id = layerNameOf(file)): { id: string; file?: string } {
  return file === id + TOKEN_FILE_SUFFIX ? { id } : { id, file };
}

export function pickDefaultBrand(brands: string[]): string {
  const hinted = DEFAULT_BRAND_HINTS.flatMap((hint) => brands.find((brand) => brand.toLowerCase() === hint) ?? []);
  return hinted[0] ?? brands[0] ?? DEFAULT_BRAND;
}

const HEAD = `Corvalen project configuration.
Written by Corvalen from the token tree it found in this repo. Edit freely —
every key is optional, and omitting one restores its default.`;

const NO_BUILD = `How this project turns its token JSON into stylesheets. Corvalen could not work
this out, and a wrong guess is a build that fails on first use — so it is left
for you to fill in. Without it, Corvalen runs its own Style Dictionary build,
which a repo owning its pipeline does not have.
build:
  command: npm
  args: ["run", "build:tokens"]
  cwd: packages/ui`;

/** What stands above each key. */
const remarks = ({ brandDir, cssPrefix }: Tokens): Record<keyof Tokens, string> => ({
  dir: 'Where the token tree lives, relative to the project root.',
  brandDir:
    brandDir === ''
      ? 'A flat tree: the layer files sit directly in `dir` rather than in a directory per brand.'
      : 'How a brand name maps to a directory under `dir`.',
  defaultBrand: 'The brand that owns shared layers.',
  layers: `The layers, in cascade order. \`shared: true\` marks one document that every
brand reads — a palette, typically.`,
  modes: `Documents that give the same tokens other values. The first mode is the layers
themselves; \`file\` names the others.`,
  cssPrefix: `The prefix your token build puts on every CSS custom property, without dashes:
\`${cssPrefix}\` yields \`--${cssPrefix}-color-background-brand\`.`,
  builtCss: `The stylesheets your token build emits. These are what Corvalen checks a
\`var(--x)\` reference against.`,
  build: `How this project turns its token JSON into stylesheets — a script this repo
already declares, not a command Corvalen invented. Without it, Corvalen would
run its own Style Dictionary build, which a repo owning its pipeline does not
have. Check it is the right one.`,
});

/** The text of a new `corvalen.yml`, which explains itself. */
export function renderCorvalenYaml({ tokens }: ProposedConfig, docsUrl?: string): string {
  const document = new Document({ tokens });
  document.commentBefore = comment(docsUrl ? `${HEAD}\nReference: ${docsUrl}` : HEAD);
  const block = document.get('tokens') as YAMLMap<Scalar<keyof Tokens>>;
  for (const [index, { key }] of block.items.entries()) {
    key.commentBefore = comment(remarks(tokens)[key.value]);
    key.spaceBefore = index > 0;
  }
  if (!tokens.build) block.comment = `\n${comment(NO_BUILD)}`;
  visit(document, {
    Scalar(_, scalar) {
      // Without quotes a list in one line would lose its line breaks.
      if (/[\r\n]/.test(String(scalar.value))) scalar.type = 'QUOTE_DOUBLE';
    },
    Seq(_, list, path) {
      // A stylesheet's path takes a line of its own.
      list.flow = list.items.every(isScalar) && path.at(-1) !== block.items.find(({ key }) => key.value === 'builtCss');
    },
  });
  const text = document.toString({
    lineWidth: 0,
    doubleQuotedMinMultiLineLength: Number.POSITIVE_INFINITY,
    flowCollectionPadding: false,
  });
  // Beside an empty mapping, the build that somebody fills in would be no YAML.
  return text.replace(/^ {2}\{\}\n\n/m, '');
}

const comment = (text: string) => text.replace(/^/gm, ' ');
