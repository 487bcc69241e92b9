import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { REACT_RANGE } from './library-package.ts';

const STORYBOOK_OUTPUT = 'storybook-static';
/** `dist` is the package's. */
const DEMO_OUTPUT = 'dist-demo';
/** Version 7 tells programs nothing: Vue's compiler doesn't start with it, and the package's types lack the properties. */
const TYPESCRIPT_VERSION = '~6.0.3';

/**
 * What applications may have of the framework. Vite writes the newest version, which would keep out those that are some
 * months behind.
 */
const FRAMEWORK_RANGES = {
  react: REACT_RANGE,
  'react-dom': REACT_RANGE,
  vue: '^3.5.0',
  svelte: '^5.0.0',
  lit: '^3.0.0',
};

/** Makes of Vite's fresh demo project one that says what it is and keeps its built Storybook and its demo page to itself. */
export async function describeAsLibrary(directory: string, packageName: string): Promise<void> {
  const readme = await readFile(resolveTemplatePath('platforms', 'library-readme.md'), 'utf8');
  await writeFileAtomic(
    join(directory, 'README.md'),
    readme.replaceAll('{{packageName}}', () => packageName),
  );
  // The scaffolder names a package after its folder.
  await change('package.json', /^( {2}"name": ).*?(?=,?$)/m, `$1${JSON.stringify(packageName)}`);
  await change('.gitignore', /^dist$/m, `dist\n${DEMO_OUTPUT}\n${STORYBOOK_OUTPUT}`);
  await change('package.json', /vite (?:build|preview)(?=")/g, `$& --outDir ${DEMO_OUTPUT}`);
  for (const [name, range] of Object.entries(FRAMEWORK_RANGES)) {
    await change('package.json', new RegExp(`("${name}": ").*?"`), `$1${range}"`);
  }
  await change('package.json', /("typescript": ").*?"/, `$1${TYPESCRIPT_VERSION}"`);

  function change(file: string, what: string | RegExp, into: string): Promise<void> {
    return updateFile(join(directory, file), (text) => text?.replace(what, into) ?? null);
  }
}
