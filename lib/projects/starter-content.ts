/*
 * Fills a new project from bundled templates: token documents for the default brand, the styling
 * settings of a platform, and components with their specs, tokens and exports. Component tokens
 * are merged into whatever the brand's token file holds by then, so the starter tokens have to be
 * written first; copied later, they would replace the merged file. CSS variable references get the
 * project's prefix on the way, and for Sass the stylesheets and the paths that name them change
 * their ending.
 */
import { cp, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { StarterTokenPack, Styling } from '../../common/project/project-scaffold.ts';
import { prefixCssVarReferences } from '../../common/tokens/css-prefix.ts';
import { isRecord } from '../../common/values/records.ts';
import { publicBarrelPath } from '../components/library-barrel.ts';
import { updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { readJson, readJsonLeniently, writeJson } from '../files/json-file.ts';
import { setConfigValue } from '../layout/config-edit.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { FONT_CONFIG_FILENAME } from '../tokens/font-support.ts';

/**
 * Shared by the empty documents and the merge below, which builds new records and so leaves this
 * one unchanged.
 */
const EMPTY_TOKEN_DOCUMENT = { $schema: 'https://tr.designtokens.org/format/' };
const COMPONENT_TOKENS = 'component.tokens.json';

/** Gives the default brand its token documents. */
export async function seedStarterTokens(projectRoot: string, pack: StarterTokenPack): Promise<void> {
  const target = join(projectRoot, 'tokens', 'default');
  // No template is looked up for this pack; its documents are made here.
  if (pack === 'none') return writeEmptyTokenPack(target);
  const template = resolveTemplatePath('tokens', pack);
  try {
    await cp(template, target, { recursive: true });
  } catch (cause) {
    // The message names the template folder, and the original error stays attached as its cause.
    throw new Error(`Bundled starter tokens are missing or unreadable: ${template}`, { cause });
  }
}

async function writeEmptyTokenPack(directory: string): Promise<void> {
  const documents = ['primitive.tokens.json', 'semantic.tokens.json', COMPONENT_TOKENS];
  // The writes can run side by side because each goes to a file of its own.
  await Promise.all([
    ...documents.map((name) => writeJson(join(directory, name), EMPTY_TOKEN_DOCUMENT)),
    writeJson(join(directory, FONT_CONFIG_FILENAME), { imports: [], faces: [] }),
  ]);
}

/** The templates of the platforms are made for plain CSS. */
export async function configurePlatformStyling(projectRoot: string, platform: string, styling: Styling): Promise<void> {
  // Plain CSS leaves `platform.yml` untouched.
  if (styling === 'css') return;
  // Each edit works on the text that the one before it returned, so all three end up in a single
  // write. Editing text instead of parsed data is what keeps the notes in the file.
  await updateFile(join(projectRoot, 'platforms', platform, 'platform.yml'), (text) => {
    const withPattern = setConfigValue(text ?? '', 'output', 'stylePattern', '{ComponentName}.scss');
    const withApproach = setConfigValue(withPattern, 'styling', 'approach', 'scss-variables');
    return setConfigValue(withApproach, 'styling', 'preprocessor', 'sass');
  });
}

/**
 * Adds component templates to a new library and to what its package exports, their specs to the project and their tokens
 * to the default brand.
 */
export async function seedStarterComponents(
  projectRoot: string,
  { platform, styling, starterComponents, cssPrefix }: StarterChoice,
): Promise<void> {
  const library = platformLibraryDir(projectRoot, platform, {});
  const components = join(library, 'src', 'components');
  const tokensPath = join(projectRoot, 'tokens', 'default', COMPONENT_TOKENS);
  const stored = await readJsonLeniently(tokensPath);
  // Anything but a record in the token file counts as an empty document.
  let tokens: Record<string, unknown> = isRecord(stored) ? stored : EMPTY_TOKEN_DOCUMENT;

  for (const name of starterComponents) {
    const template = resolveTemplatePath('components', platform, name);
    // Only the files directly in the template's folder are taken, no subfolders.
    const files = (await readdir(template, { withFileTypes: true })).filter((entry) => entry.isFile());
    for (const { name: file } of files) {
      const source = join(template, file);
      // Tokens aren't copied beside the component; they are gathered over all the components.
      // Where two define the same value, the later one wins.
      if (file === 'tokens.json') {
        tokens = deepMerge(tokens, (await readJson(source)) as Record<string, unknown>);
        continue;
      }
      // Specs of all the components share one folder, so their file names have to differ. They get
      // the prefix like the sources, but keep their text otherwise, even for Sass.
      const isSpec = file.endsWith('.spec.yaml');
      const folder = isSpec ? join(projectRoot, 'specs') : join(components, name);
      const text = prefixCssVarReferences(await readFile(source, 'utf8'), cssPrefix);
      const written = styling === 'scss' && !isSpec ? inScss(file, text) : { file, text };
      await writeFileAtomic(join(folder, written.file), written.text);
    }
  }
  // Written once, after the loop: if a template can't be read, the token file and the barrel stay
  // as they were, though some component files may be there already.
  await writeJson(tokensPath, tokens);
  const lines = starterComponents.map((name) => `export * from './components/${name}';\n`);
  // An empty barrel holds `export {};`, which goes once there are real exports. The lines are
  // added without a look at those present, so this belongs to a library that doesn't export the
  // components yet.
  await updateFile(publicBarrelPath(library), (text) => (text ?? '').replace('export {};\n', '') + lines.join(''));
}

interface StarterChoice {
  platform: string;
  styling: Styling;
  starterComponents: readonly string[];
  cssPrefix: string;
}

function inScss(file: string, text: string) {
  return {
    file: file.replace(/\.css$/, '.scss'),
    text: text
      .replace(/\.css(?=['"])/g, '.scss')
      // Sass warns of every @import of its own files, and leaves those with url() to the browser.
      .replace(/@import (?:url\()?(['"][^'"]+\.scss['"])\)?/g, '@use $1'),
  };
}

/** Records merge, any other value of the source replaces the target's. */
function deepMerge(target: Record<string, unknown>, source: Record<string, unknown>): Record<string, unknown> {
  // Merging `{ button: { size: 1 } }` into `{ button: { own: 1 } }` keeps both fields. The check
  // for own keys stops a token called `constructor` from meeting what objects inherit.
  const merged = Object.entries(source).map(([key, value]) => {
    const current = Object.hasOwn(target, key) ? target[key] : undefined;
    return [key, isRecord(current) && isRecord(value) ? deepMerge(current, value) : value];
  });
  // Keys that only the target has stay, and neither argument is changed.
  return { ...target, ...Object.fromEntries(merged) };
}
