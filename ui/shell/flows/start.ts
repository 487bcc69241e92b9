import { isAiSetUp } from '../../../common/account/settings.ts';
import { takePendingInspiration } from '../../bridge/guidance.ts';
import { validateProjectDirectory } from '../../bridge/project-scaffold.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { TERMS_VERSION } from '../../terms/terms-version.ts';
import { openSettings, setPage } from '../../workspace/page.ts';
import { loadPlatforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { refreshSettings, settings } from '../../workspace/settings.ts';
import { bringBackRequests } from '../../workspace/unsent-requests.ts';
import { firstRun } from './first-run.ts';
import { gates } from './gates.ts';

/** Reads what the gates and the header need. Once per page load. */
export async function startStudio(): Promise<void> {
  const read = await refreshSettings();
  if (!read) {
    gates.set({ hasReadSettings: true, ...(isDesktopShell() && { hasProject: false }) });
    return;
  }
  if (!isAiSetUp(read) && read.aiSetupCompleted) openSettings('provider');
  gates.set({ hasReadSettings: true, hasAcceptedTerms: read.termsAcceptedVersion === TERMS_VERSION });
  if (!isDesktopShell()) {
    void loadPlatforms();
    return;
  }
  const root = read.projectRoot;
  if (!root) {
    gates.set({ hasProject: false });
    return;
  }
  project.set({ root });
  bringBackRequests();
  const folder = await validateProjectDirectory(root).catch(() => null);
  if (folder) project.set({ hasTokens: folder.hasBrandsJson, tokenLayers: folder.tokenLayers });
  const hasProject = folder?.exists !== false;
  // Not before: the services would create the folder anew, with a list of platforms in it. Nor later: the header would
  // show other pages at first, and the library another platform's components.
  if (hasProject) await loadPlatforms();
  if (folder?.hasBrandsJson) await beginFirstRun();
  gates.set({ hasProject });
}

/** The wizard left it behind for the page that opens the new project. It waits until there is a model to do it. */
async function beginFirstRun(): Promise<void> {
  const hasModel = () => isAiSetUp(settings.get()) && settings.get().model !== '';
  if (!hasModel()) {
    const stop = settings.subscribe(() => {
      if (!hasModel()) return;
      stop();
      void beginFirstRun();
    });
    return;
  }
  const inspiration = await takePendingInspiration().catch(() => null);
  if (!inspiration) return;
  firstRun.set({ inspiration });
  setPage('tokens');
}
