/** Puts a project of the team onto a machine that doesn't have it: all of its files, as "main" has them by now. */
import { join, resolve } from 'node:path';
import type { CheckedOutProject } from '../../common/project/cloud-projects.ts';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import type { ControlPlaneAccess } from '../account/control-plane.ts';
import { joinCloudProject } from '../cloud/folder-project.ts';
import { projectUuid } from '../cloud/project-link.ts';
import { downloadSnapshotBlob, fetchProjectSnapshot } from '../cloud/snapshots.ts';
import { rm } from '../files/held-files.ts';
import { portableRelative } from '../files/portable-path.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { ensureCorvalenIgnored } from '../layout/ignored-folders.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { installQuietly } from '../platforms/background-install.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { isFile } from '../process/search-path.ts';
import { NPM_GRACE_MS } from '../process/spawn-utils.ts';
import { NewProjectFolder } from '../projects/new-project-folder.ts';
import { recordRecentProject } from '../settings/recent-projects.ts';
import { updateSettings } from '../settings/settings-store.ts';
import { checkOutBranch } from './checkout.ts';
import { openCopy } from './copy.ts';
import { snapshotFingerprint, writePublicationNote } from './snapshot/last-published.ts';
import { materializeProjectSnapshot, NOT_EMPTY, PASSED_OVER } from './snapshot-checkout.ts';
import { rebuildStylesheets } from './undertaking.ts';

const MOST_OUTPUT = 20 * 1024 * 1024;

interface WantedProject {
  /** The project's id, or the slug of one that has none. */
  key: string;
  slug?: string | undefined;
  directory: string;
}

/**
 * Opens the project in the end, if the window still waits for it and hasn't gone over to another one. A checkout that breaks
 * off, also with the application, leaves nothing and can be tried again.
 */
export async function checkOutProject(
  access: ControlPlaneAccess,
  { key, slug, directory }: WantedProject,
  isAwaited = () => true,
): Promise<CheckedOutProject> {
  const destination = resolve(directory);
  const folder = await NewProjectFolder.open(destination, { besides: PASSED_OVER, refusal: NOT_EMPTY });
  const ended = new AbortController();
  const { signal } = ended;
  const work = async () => {
    try {
      const { project, files, warnings } = await checkOutInto(folder.staging, until(signal, access), key);
      warnings.push(...(await installDependencies(folder.staging, signal)));
      signal.throwIfAborted();
      await folder.finish();
      const cloudSlug = project.slug ?? slug ?? (project.uuid ? undefined : key);
      await recordRecentProject(destination, {
        ...(cloudSlug && { cloudSlug }),
        ...(project.uuid && { cloudProject: project.uuid }),
      });
      // Both name the folder: the user is asked about its own build, and the guidance tells its name.
      await rebuildStylesheets(destination);
      await refreshConsumerGuidanceIfEnabled(destination);
      // Last, since the window may still show another project, whose saves would end up in this one.
      await updateSettings(({ projectRoot: open }) => (isAwaited() || !open ? { projectRoot: destination } : {}));
      return { directory: destination, files, warnings };
    } catch (error) {
      await folder.discard();
      throw error;
    }
  };
  const checkout = work();
  const isOver = closeAtQuit(async () => {
    ended.abort();
    await checkout.catch(() => {});
  });
  return checkout.finally(isOver);
}

async function checkOutInto(root: string, access: ControlPlaneAccess, key: string) {
  const config = { ...access, projectKey: key };
  const { manifest, project } = await fetchProjectSnapshot(config);
  const download = (sha: string) => downloadSnapshotBlob(config, sha);
  const { written, warnings } = await materializeProjectSnapshot(root, manifest, download);
  const uuid = projectUuid(project.uuid) ?? projectUuid(key);
  await joinCloudProject(root, access, uuid ?? key);
  await ensureCorvalenIgnored(root);
  await checkOutBranch(await openCopy(root, { ...config, projectKey: uuid ?? key, branch: DEFAULT_BRANCH }));
  // The snapshot was the cloud's, and nobody has worked on it here.
  await rm(join(root, '.corvalen', 'replaced'), { recursive: true, force: true });
  // Of what the cloud has. The link and the ignored folders are new, and so go up with the next publication.
  const fingerprint = snapshotFingerprint(written);
  await writePublicationNote(root, { files: written, changes: {}, older: {}, fingerprint, gitHead: null });
  return { project: { ...project, uuid }, files: Object.keys(manifest).length, warnings };
}

/** The active platform's. Others are installed once the user chooses them. */
async function installDependencies(root: string, signal: AbortSignal): Promise<string[]> {
  const hasPackage = (folder: string) => isFile(join(folder, 'package.json'));
  const folder = hasPackage(root) ? root : (await getActivePlatformContext(root)).dsLibDir;
  if (!hasPackage(folder)) return [];
  const env = {
    ...process.env,
    CI: '1',
    PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: '1',
    STORYBOOK_DISABLE_TELEMETRY: '1',
  };
  const options = { env, maxBuffer: MOST_OUTPUT, grace: NPM_GRACE_MS, signal };
  try {
    await installQuietly(folder, ['--include=optional'], options);
    return [];
  } catch (error) {
    return [`Dependency install failed in ${portableRelative(root, folder) || '.'}: ${(error as Error).message}`];
  }
}

/** Whatever is asked so is given up with the signal. */
function until(signal: AbortSignal, { http = globalThis, ...access }: ControlPlaneAccess): ControlPlaneAccess {
  const given = ({ signal: own }: RequestInit) => AbortSignal.any([signal, ...(own ? [own] : [])]);
  return { ...access, http: { fetch: (address, init) => http.fetch(address, { ...init, signal: given(init) }) } };
}
