import { stringify } from 'yaml';
import type { ProposedConfig, TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { DEFAULT_BRAND, type TokenBuildCommand } from '../../../common/tokens/token-layout.ts';
import { layerNameOf, TOKEN_FILE_SUFFIX } from './scan-token-trees.ts';

/** Brands that usually own a shared palette. */
const DEFAULT_BRAND_HINTS = ['default', 'base', 'core', 'brand', 'light'];

interface Extras {
  cssPrefix?: string;
  builtCss?: string[];
  build?: TokenBuildCommand;
  modes?: ProposedConfig['tokens']['modes'];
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

/** The text of a new `corvalen.yml`, which explains itself. */
export function renderCorvalenYaml({ tokens }: ProposedConfig, docsUrl?: string): string {
  const blocks = [
    tokens.dir !== undefined && [
      '# Where the token tree lives, relative to the project root.',
      `dir: ${scalar(tokens.dir)}`,
    ],
    tokens.brandDir !== undefined && [
      tokens.brandDir === ''
        ? '# A flat tree: the layer files sit directly in `dir` rather than in a directory per brand.'
        : '# How a brand name maps to a directory under `dir`.',
      `brandDir: ${scalar(tokens.brandDir)}`,
    ],
    tokens.defaultBrand !== undefined && [
      '# The brand that owns shared layers.',
      `defaultBrand: ${scalar(tokens.defaultBrand)}`,
    ],
    tokens.layers?.length && [
      '# The layers, in cascade order. `shared: true` marks one document that every',
      '# brand reads — a palette, typically.',
      'layers:',
      ...tokens.layers.flatMap(({ id, file, shared }) => [
        `  - id: ${scalar(id)}`,
        ...(file ? [`    file: ${scalar(file)}`] : []),
        ...(shared ? ['    shared: true'] : []),
      ]),
    ],
    tokens.modes && [
      '# Documents that give the same tokens other values. The first mode is the layers',
      '# themselves; `file` names the others.',
      'modes:',
      `  contexts: ${flowList(tokens.modes.contexts)}`,
      `  layers: ${flowList(tokens.modes.layers)}`,
      `  file: ${scalar(tokens.modes.file)}`,
    ],
    tokens.cssPrefix !== undefined && [
      '# The prefix your token build puts on every CSS custom property, without dashes:',
      `# \`${tokens.cssPrefix}\` yields \`--${tokens.cssPrefix}-color-background-brand\`.`,
      `cssPrefix: ${scalar(tokens.cssPrefix)}`,
    ],
    tokens.builtCss?.length && [
      '# The stylesheets your token build emits. These are what Corvalen checks a',
      '# `var(--x)` reference against.',
      'builtCss:',
      ...tokens.builtCss.map((path) => `  - ${scalar(path)}`),
    ],
  ].filter((block) => Array.isArray(block));
  const body = [...blocks.flatMap((block) => [...block, '']), ...buildBlock(tokens.build)];
  return [
    '# Corvalen project configuration.',
    '# Written by Corvalen from the token tree it found in this repo. Edit freely —',
    '# every key is optional, and omitting one restores its default.',
    ...(docsUrl ? [`# Reference: ${docsUrl}`] : []),
    '',
    'tokens:',
    ...body.map((line) => (line === '' ? '' : `  ${line}`)),
    '',
  ].join('\n');
}

function buildBlock(build: TokenBuildCommand | undefined): string[] {
  if (!build) {
    return [
      '# How this project turns its token JSON into stylesheets. Corvalen could not work',
      '# this out, and a wrong guess is a build that fails on first use — so it is left',
      '# for you to fill in. Without it, Corvalen runs its own Style Dictionary build,',
      '# which a repo owning its pipeline does not have.',
      '# build:',
      '#   command: npm',
      '#   args: ["run", "build:tokens"]',
      '#   cwd: packages/ui',
    ];
  }
  return [
    '# How this project turns its token JSON into stylesheets — a script this repo',
    '# already declares, not a command Corvalen invented. Without it, Corvalen would',
    '# run its own Style Dictionary build, which a repo owning its pipeline does not',
    '# have. Check it is the right one.',
    'build:',
    `  command: ${scalar(build.command)}`,
    ...(build.args.length > 0 ? [`  args: ${flowList(build.args)}`] : []),
    ...(build.cwd ? [`  cwd: ${scalar(build.cwd)}`] : []),
  ];
}

/** Plain unless it needs quotes to read back as the same text. */
function scalar(text: string): string {
  return yamlLine(text, [text]);
}

function flowList(texts: string[]): string {
  return yamlLine(texts, texts);
}

function yamlLine(value: string | string[], texts: string[]): string {
  // The writer would spread a line break over lines that don't know their indentation here. JSON is YAML too.
  if (texts.some((text) => /[\r\n]/.test(text))) return JSON.stringify(value);
  return stringify(value, {
    lineWidth: 0,
    blockQuote: false,
    collectionStyle: 'flow',
    flowCollectionPadding: false,
  }).trimEnd();
}
