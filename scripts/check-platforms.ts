/**
 * Sets up the library of every platform with the packages that the registry offers today, looks at a story, and installs
 * its package into applications; then creates whole projects with every starter and runs their commands. Takes a while:
 * `npm run check:platforms [-- react lit projects]`. Screenshots go to test-results/.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { chromium } from 'playwright-core';
import { BUILTIN_PLATFORM_IDS, type BuiltinPlatformId, isBuiltinPlatform } from '../common/platforms/platform-ids.ts';
import type { PlatformJobEvent } from '../common/platforms/platform-job.ts';
import { STARTER_COMPONENT_PACKS, type StarterComponentPack } from '../common/project/project-scaffold.ts';
import { installCommand } from '../common/releases/package-installing.ts';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { startCompanyRegistry } from '../e2e/harness/company-registry.ts';
import { showInApplication } from '../e2e/harness/consumer-application.ts';
import { loadedBytes, renderOnServer } from '../e2e/harness/consumer-builds.ts';
import { buildLocalRelease } from '../e2e/harness/local-release.ts';
import { createProject, undefinedProperties } from '../e2e/harness/new-project.ts';
import { inspectLibrary, PROJECT_FILES, SOUND_LIBRARY, setUpPlatform } from '../e2e/harness/platform-project.ts';
import { Project } from '../e2e/harness/project.ts';
import { NEEDY_COMPONENT, NEEDY_SPEC, showReadmeExample } from '../e2e/harness/readme-example.ts';
import { SAMPLE_COMPONENTS } from '../e2e/harness/sample-component.ts';
import { writeFileAtomic } from '../lib/files/atomic-file.ts';
import { setResourcesFolder } from '../lib/process/node-paths.ts';
import { execNpm } from '../lib/process/spawn-utils.ts';
import { ensureNodeRuntime, root } from './prepare.ts';

ensureNodeRuntime();
setResourcesFolder(join(root, 'resources'));
const results = join(root, 'test-results');
mkdirSync(results, { recursive: true });
/**
 * One project for all platforms, each in its own subfolder of `platforms/`. The quote, brackets,
 * spaces and accent in the name reach every command that runs in it.
 */
const project = mkdtempSync(join(tmpdir(), "corvalen-platforms (d'Été) "));
/** How much larger the second component of a package is. */
const OTHER_BYTES = 30_000;
/**
 * Stays undefined until the first package is published, and is then shared by the platforms that
 * follow. A run with `projects` alone never starts it.
 */
let registry: Awaited<ReturnType<typeof startCompanyRegistry>> | undefined;
const browser = await chromium.launch({ executablePath: browserOrExplain() });

const asked = process.argv.slice(2);
// Without arguments, every platform and then the new projects. An error is caught for each name,
// so one that fails doesn't keep the others from being checked, but the exit code remains 1.
for (const id of asked.length > 0 ? asked : [...BUILTIN_PLATFORM_IDS, 'projects']) {
  console.log(`\n${id} …`);
  try {
    if (id !== 'projects' && !isBuiltinPlatform(id)) throw new Error('There is no such platform.');
    await (id === 'projects' ? checkNewProjects() : check(id));
  } catch (error) {
    console.error(`${id}: ${(error as Error).message}`);
    process.exitCode = 1;
  }
}
await browser.close();
await registry?.close();
rmSync(project, { recursive: true, force: true });
// Ends the process even if something still holds it open, with the code set above.
process.exit();

/**
 * Sets the platform up, looks at its library in the browser, and goes on to the package only if
 * both were in order.
 */
async function check(id: BuiltinPlatformId): Promise<void> {
  // Written again for each platform, because the one before has worked in the same folder.
  for (const [path, text] of Object.entries(PROJECT_FILES)) await writeFileAtomic(join(project, path), text);
  const startedAt = Date.now();
  const events = await setUpPlatform(project, id, {
    onEvent: (event) => console.log(`${((event.ts - startedAt) / 1000).toFixed(1).padStart(6)} s  ${lineOf(event)}`),
  });
  // A set-up that fails says so in its last event, so the list has to be looked at even when the
  // call returns.
  const last = events.at(-1);
  if (last?.type === 'error') throw new Error(last.message);
  // A warning is no error to the set-up, which goes on to its end; here it counts as a failure.
  if (events.some((event) => event.type === 'log' && event.message.startsWith('Warning:'))) {
    throw new Error('the set-up warned');
  }

  const library = join(project, 'platforms', id, 'ds-lib');
  const found = await inspectLibrary(library, id, browser, join(results, `platform-${id}.png`));
  console.log(`         package: ${found.offers.join(', ')}; story in dark mode: ${found.darkColors.join(' / ')}`);
  // Compares the whole object, so a property too many fails just as a wrong value does.
  if (!isDeepStrictEqual(found, SOUND_LIBRARY)) throw new Error(`expected ${JSON.stringify(SOUND_LIBRARY)}`);
  await checkPackage(id);
}

/** A released package, from a company's own registry, in an application of its framework. */
async function checkPackage(id: BuiltinPlatformId): Promise<void> {
  const library = join(project, 'platforms', id, 'ds-lib');
  // Makes the package large, and needs another one. An application that shows the sample alone must not notice.
  const other = Object.entries(SAMPLE_COMPONENTS[id]).map(([name, text]) => {
    // Puts a title of 30,000 letters behind the class: `class="sample"` becomes `class="sample"
    // title="xxx…"`. Text that is part of the markup can't be dropped by a bundler that keeps the
    // component, which makes its presence measurable below.
    const large = text.replace(/(class(?:Name)?="sample")/, `$1 title="${'x'.repeat(OTHER_BYTES)}"`);
    // Only the component's own file gets the import, not for example `Sample.test.tsx`. If the
    // file opens with a script tag, the import goes behind that line, otherwise to the very top,
    // where the optional group matches nothing.
    const needy = /^Sample\.(?:tsx?|vue|svelte)$/.test(name)
      ? large.replace(/^(?:<script.*\n)?/, "$&import 'clsx';\n")
      : large;
    // `Sample.tsx` becomes `Other.tsx`, and the names inside follow, so that both can be in one
    // package. The class `sample` is in lower case and stays.
    return [name.replace('Sample', 'Other'), needy.replaceAll('Sample', 'Other').replace('ds-sample', 'ds-other')];
  });
  for (const [name = '', text = ''] of other) {
    await writeFileAtomic(join(library, 'src/components/Other', name), text);
  }
  for (const [name, text] of Object.entries(NEEDY_COMPONENT[id])) {
    await writeFileAtomic(join(library, 'src/components/Chip', name), text);
  }
  await writeFileAtomic(join(project, 'specs/chip.spec.yaml'), NEEDY_SPEC);
  // Both added components have to be in place, and the import of `clsx` resolvable, before the
  // package is built.
  await execNpm(['install', 'clsx'], { cwd: library });
  const packageName = `@northwind/${id}`;
  const { result, tarball } = await buildLocalRelease(project, id, packageName);
  if (!result.ok || !tarball) throw new Error(`the package was not built: ${JSON.stringify(result)}`);
  const folder = join(project, 'applications', id);
  const path = join(folder, 'package.tgz');
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, tarball);
  // Started once; later platforms publish to the same registry.
  registry ??= await startCompanyRegistry(join(project, 'registry'));
  await registry.publish(path);

  const target = { kind: 'npm', packageName, registryUrl: registry.address } as const;
  const install = installCommand(target, '1.0.0') ?? '';
  const shown = await showInApplication(folder, id, { install, packageName }, browser);
  const app = new Project(join(folder, 'app'));
  const server = await renderOnServer(app, id, packageName);
  // Two pages are measured: one that uses a single component and one that uses all of them.
  const { one, all } = await loadedBytes(app, packageName);
  console.log(`         ${install}`);
  console.log(`         in an application: ${shown.light}, in dark mode ${shown.dark}; on a server: ${server}`);
  const example = await showReadmeExample(app, id, packageName, browser);
  console.log(`         the README's first example: ${example}`);
  console.log(`         a page with one component loads ${one} bytes, one with all ${all}`);
  // If a page with one component takes 150,000 bytes and one with all 185,000, the difference of
  // 35,000 shows that the large one was left out. With 185,000 for both, the difference is 0, so
  // the single page already carried it.
  const found = { ...shown, server, example, loadsOthers: all - one < OTHER_BYTES };
  // `server` is null for the platforms whose components are not expected to render there.
  // `typeErrors` comes with what the application showed, and has to be empty.
  const expected = {
    typeErrors: [],
    light: 'rgb(37, 99, 235)',
    dark: 'rgb(191, 219, 254)',
    example: 'rgb(37, 99, 235)',
    server: ['react', 'vue', 'svelte'].includes(id) ? 'Save changes' : null,
    // Elements register themselves.
    loadsOthers: id === 'lit',
  };
  if (!isDeepStrictEqual(found, expected))
    throw new Error(`expected ${JSON.stringify(expected)}, not ${JSON.stringify(found)}`);
  if (id === 'react') await checkOnReact18(install, packageName);
}

async function checkOnReact18(install: string, packageName: string): Promise<void> {
  const former = ['react', 'react-dom', '@types/react', '@types/react-dom'].map((name) => `${name}@18`).join(' ');
  // The older versions are in place before the package arrives, and if they can't be installed, it
  // isn't either.
  const both = `npm install ${former} && ${install}`;
  const { typeErrors, light } = await showInApplication(
    join(project, 'applications', 'react-18'),
    'react',
    { install: both, packageName },
    browser,
  );
  console.log(`         with React 18: ${light}`);
  if (typeErrors.length > 0 || light !== 'rgb(37, 99, 235)') throw new Error(`React 18 fails: ${typeErrors}`);
}

async function checkNewProjects(): Promise<void> {
  // A project that has been created opens: the settings that say so are not to be the user's own.
  process.env.npm_config_cache ??= join(homedir(), '.npm');
  // Has to come after the line above: `homedir()` follows HOME, so the other way round npm's cache
  // would lie in the new, empty home and everything would be downloaded again. HOME is not put
  // back, so it also holds for whatever is checked later in the same run.
  process.env.HOME = join(project, 'home');
  const starterComponents = Object.keys(STARTER_COMPONENT_PACKS) as StarterComponentPack[];
  // The first project takes the defaults for styling and prefix, the second has Sass and an empty
  // prefix. The presence of `styling` also picks the folder's name, which keeps the two apart.
  for (const options of [{ starterComponents }, { starterComponents, styling: 'scss', cssPrefix: '' }] as const) {
    const made = new Project(join(project, `My ${'styling' in options ? 'Sass' : 'Design'} System`));
    const startedAt = Date.now();
    const say = (text: string) => console.log(`${((Date.now() - startedAt) / 1000).toFixed(1).padStart(6)} s  ${text}`);
    await createProject(made.root, options, (event) => say(lineOf(event)));
    for (const command of ['build:tokens', 'build-storybook', 'build:lib', 'build', 'lint']) {
      const { stdout, stderr } = await execNpm(['run', command], { cwd: made.at('platforms/react/ds-lib') });
      say(command);
      // Looks through both streams, since tools differ in where they write such notes. The pattern
      // takes the whole line, in upper or lower case, so the error quotes the complaint itself.
      const complaint = /^.*deprecat.*$/im.exec(stdout + stderr);
      if (complaint) throw new Error(`${command} complains: ${complaint[0]}`);
    }
    // Looked at last, when the commands above have written their results.
    const missing = await undefinedProperties(made);
    if (missing.length > 0) throw new Error(`undefined custom properties: ${missing.join(', ')}`);
  }
}

/**
 * Log and error events share the last case.
 */
function lineOf(event: PlatformJobEvent): string {
  switch (event.type) {
    case 'step':
      return `> ${event.step}`;
    case 'status':
      return `[${event.status}] ${event.message}`;
    default:
      // Ten spaces are the width of the time in front of a line: six for the number, four for " s
      // ". Further lines of a message so stand below its first.
      return event.message.replaceAll('\n', '\n          ');
  }
}
