import { execFile } from 'node:child_process';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import type { Browser } from 'playwright-core';
import { preview } from 'vite';
import type { BuiltinPlatformId } from '../../common/platforms/platform-ids.ts';
import { Project } from './project.ts';

const run = promisify(execFile);

/** In which an application is made, built and run. */
export const applicationEnvironment = () => ({
  ...process.env,
  // Vite's preview says "production", and npm would leave out what the application is built with.
  NODE_ENV: 'development',
  PATH: `${dirname(process.execPath)}:${process.env.PATH}`,
  npm_config_cache: process.env.npm_config_cache ?? join(homedir(), '.npm'),
  npm_config_prefer_offline: 'true',
});

/** How an application shows the sample component, by its framework. */
const MAIN: Record<BuiltinPlatformId, string> = {
  react: `import { createRoot } from 'react-dom/client';
createRoot(document.querySelector('#app')!).render(<Sample label="Save changes" />);`,
  vue: `import { createApp, h } from 'vue';
createApp(() => h(Sample, { label: 'Save changes' })).mount('#app');`,
  svelte: `import { mount } from 'svelte';
mount(Sample, { target: document.querySelector('#app')!, props: { label: 'Save changes' } });`,
  lit: `const element = Object.assign(document.createElement('ds-sample') as Sample, { label: 'Save changes' });
document.querySelector('#app')!.append(element);`,
  vanilla: "document.querySelector('#app')!.innerHTML = Sample({ label: 'Save changes' });",
};

/** Whoever wraps a component needs the type of its properties. */
const propertiesProbe = (packageName: string) => `import type { SampleProps } from '${packageName}';
export const properties: SampleProps = { label: 'Save changes' };
// @ts-expect-error
export const wrong: SampleProps = { label: 1 };
`;

export interface InstalledPackage {
  /** The command line that brings it into an application. */
  install: string;
  packageName: string;
}

/**
 * Installs a package with the sample component in an application that Vite's own scaffolder makes in the folder. Answers
 * what TypeScript says of it, also where it finds modules as Node.js does, and the component's background in each mode.
 */
export async function showInApplication(
  folder: string,
  platformId: BuiltinPlatformId,
  { install, packageName }: InstalledPackage,
  browser: Browser,
) {
  const env = applicationEnvironment();
  await mkdir(folder, { recursive: true });
  const template = `${platformId}-ts`;
  const create = ['create', '-y', 'vite@latest', 'app', '--', '--template', template, '--no-interactive'];
  await run('npm', create, { cwd: folder, env });
  const app = new Project(join(folder, 'app'));
  await run('bash', ['-ec', install], { cwd: app.root, env });
  for (const name of await readdir(app.at('src'))) await rm(app.at(`src/${name}`), { recursive: true });
  const main = platformId === 'react' ? 'src/main.tsx' : 'src/main.ts';
  // Without Vite's types, which declare every stylesheet.
  const probe = `import '${packageName}/tokens.css';
import '${packageName}/style.css';
import { Sample } from '${packageName}';
type IsUnknown<Type> = 0 extends 1 & Type ? true : false;
export const isUnknown: IsUnknown<typeof Sample> = false;
${platformId === 'vanilla' ? '' : propertiesProbe(packageName)}`;
  const compilerOptions = { noEmit: true, strict: true, target: 'es2022', lib: ['es2022', 'dom', 'dom.iterable'] };
  await app.lay({
    [main]: `import { Sample } from '${packageName}';
import '${packageName}/tokens.css';
import '${packageName}/style.css';
${MAIN[platformId]}
`,
    'src/vite-env.d.ts': '/// <reference types="vite/client" />\n',
    'index.html': `<div id="app"></div><script type="module" src="/${main}"></script>`,
    'probe.mts': probe,
    'tsconfig.bundler.json': {
      compilerOptions: { ...compilerOptions, module: 'esnext', moduleResolution: 'bundler', jsx: 'react-jsx' },
      files: [main, 'src/vite-env.d.ts'],
    },
    'tsconfig.node.json': {
      compilerOptions: { ...compilerOptions, module: 'nodenext', noUncheckedSideEffectImports: true, types: [] },
      files: ['probe.mts'],
    },
  });
  const typeErrors: string[] = [];
  for (const name of ['bundler', 'node']) {
    const check = run('npx', ['tsc', '-p', `tsconfig.${name}.json`], { cwd: app.root, env });
    await check.catch(({ stdout, message }) => typeErrors.push(stdout || message));
  }
  await run('npx', ['vite', 'build'], { cwd: app.root, env: { ...env, NODE_ENV: 'production' } });

  const server = await preview({ root: app.root, configFile: false, preview: { port: 0 } });
  const page = await browser.newPage({ colorScheme: 'light' });
  try {
    await page.goto(server.resolvedUrls?.local[0] ?? '');
    const button = page.getByRole('button', { name: 'Save changes' });
    const background = () => button.evaluate((element) => getComputedStyle(element).backgroundColor);
    const light = await background();
    await page.emulateMedia({ colorScheme: 'dark' });
    return { typeErrors, light, dark: await background() };
  } finally {
    await page.close();
    await server.close();
  }
}
