/** Which changes of the agent wait for the designer: all but those that can neither run nor make something run. */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { runsWhenCompiled } from '../../common/project/compiled-texts.ts';
import { isManifest, isOpenToAgent, isToolFile, type OpenPlaces } from '../../common/project/file-rule.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { isWithin, portableRelative } from '../files/portable-path.ts';
import { whereItLies } from '../files/resolve-inside.ts';
import { getActivePlatformContext, type PlatformContext } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { noteFilesOfAgent } from './agent-files.ts';
import { mayWriteTests } from './approved-commands.ts';
import { changedLines } from './changed-lines.ts';
import { leadsToOther, onlyDescribes } from './manifest-change.ts';
import { runsInNode, startedByChange } from './node-files.ts';
import { isPermitted, type Permit } from './permission.ts';
import { doTestsRun, isTest } from './test-runs.ts';

interface Change {
  before: string;
  after: string;
  signal?: AbortSignal | undefined;
}

/** Asks the user before any change that might run, or make something run, and answers whether it had to. */
export async function requireConsent(projectRoot: string, file: string, change: Change): Promise<boolean> {
  if (change.before === change.after) return false;
  const platform = await getActivePlatformContext(projectRoot);
  return requireConsentToTexts(projectRoot, platform, [{ file, ...change }], await openPlaces(projectRoot, platform));
}

/** As `requireConsent`. Without `places`, the platform's settings say where the texts lie: only what is in them can do harm. */
export async function requireConsentToTexts(
  projectRoot: string,
  platform: PlatformContext,
  texts: readonly (Change & { file: string })[],
  places: OpenPlaces | null = null,
): Promise<boolean> {
  const changed = texts.filter(({ before, after }) => before !== after);
  const signal = changed[0]?.signal;
  const areFree = await Promise.all(changed.map((one) => isFree(projectRoot, platform, one, places)));
  const asking = changed.filter((_, index) => !areFree[index]);
  if (asking.length > 0) {
    const permits = await Promise.all(asking.map((one) => permitsFor(projectRoot, platform, one)));
    await requirePermits(projectRoot, permits.flat(), signal);
  }
  const free = changed.filter((_, index) => areFree[index]).map(({ file }) => file);
  await requireTests(projectRoot, free, signal);
  await noteFilesOfAgent(
    projectRoot,
    changed.map(({ file }) => portableRelative(projectRoot, file)),
  );
  return asking.length > 0;
}

async function isFree(
  projectRoot: string,
  platform: PlatformContext,
  { file, before, after }: Change & { file: string },
  places: OpenPlaces | null,
): Promise<boolean> {
  const [root, real] = await Promise.all([whereItLies(projectRoot), whereItLies(file)]);
  // A link in the sources may lead to a file that runs.
  const ways = [portableRelative(projectRoot, file), portableRelative(root ?? projectRoot, real ?? file)];
  if (ways.every(isManifest)) return onlyDescribes(file, before, after);
  if (ways.some(isTypeScriptConfig) && leadsToOther(file, before, after)) return false;
  const isOpen = (way: string) => (places ? isOpenToAgent(way, places) : !isToolFile(way));
  if (!ways.every(isOpen) || runsWhenCompiled(file, before, after)) return false;
  // Git runs such a file as a hook.
  const isProgram = process.platform !== 'win32' && ((await stat(file).catch(() => null))?.mode ?? 0) & 0o111;
  return !isProgram && !(await runsInNode(platform, file));
}

const isTypeScriptConfig = (path: string) => /(^|\/)tsconfig[^/]*\.json$/i.test(path);

async function openPlaces(projectRoot: string, platform: PlatformContext): Promise<OpenPlaces> {
  const { dsLibDir, componentsDir, recipesDir } = platform;
  const sources = [componentsDir, recipesDir].flatMap((folder) => sourceFolder(folder, [projectRoot, dsLibDir]) ?? []);
  // In a package of its own, tools find their settings.
  const documents = [specsFolder(projectRoot), resolveTokenLayout(projectRoot).baseDir].filter(
    (folder) => !existsSync(join(folder, 'package.json')),
  );
  const inProject = (folder: string) => portableRelative(projectRoot, folder);
  const assets = [join(dsLibDir, 'public')];
  return { sources: sources.map(inProject), documents: documents.map(inProject), assets: assets.map(inProject) };
}

/** The outermost folder around the components that is no package of its own; null when they lie in such a one directly. */
function sourceFolder(folder: string, roots: readonly string[]): string | null {
  if (roots.some((root) => isWithin(folder, root)) || existsSync(join(folder, 'package.json'))) return null;
  return sourceFolder(dirname(folder), roots) ?? folder;
}

/** For the change, and for the files that run from then on: what they hold counts as much as who starts them. */
async function permitsFor(
  projectRoot: string,
  platform: PlatformContext,
  { file, before, after }: Change & { file: string },
): Promise<Permit[]> {
  const started = (await startedByChange(platform, file, after)).map(async (path) => {
    const content = await readTextLeniently(path);
    return { ...permitFor(projectRoot, path, '', content), isStarted: true };
  });
  return [permitFor(projectRoot, file, before, after), ...(await Promise.all(started))];
}

function permitFor(projectRoot: string, path: string, before: string, after: string) {
  const file = portableRelative(projectRoot, path);
  const content = createHash('sha256').update(after).digest('hex');
  return { kind: 'change', file, change: changedLines(before, after), approval: { file, content } } as const;
}

/** A test is a program that runs with the others. */
async function requireTests(projectRoot: string, files: readonly string[], signal?: AbortSignal): Promise<void> {
  const tests = files.filter(isTest).map((file) => portableRelative(projectRoot, file));
  if (tests.length === 0 || !(await doTestsRun(projectRoot)) || (await mayWriteTests(projectRoot, signal))) return;
  throw new Error(
    `The designer wants no tests from you in this project, so ${tests.join(', ')} was not written. Go on without tests.`,
  );
}

async function requirePermits(projectRoot: string, permits: Permit[], signal?: AbortSignal): Promise<void> {
  if (await isPermitted(projectRoot, permits, signal)) return;
  const files = permits
    .flatMap((permit) => (permit.kind === 'change' && !permit.isStarted ? permit.file : []))
    .join(', ');
  throw new Error(
    `The designer did not allow this change to ${files}. Go on without it, and tell them what it was for.`,
  );
}
