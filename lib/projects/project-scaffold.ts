/*
 * Creates a project as a job that reports its steps. The options become a plan, `NewProjectFolder`
 * claims the folder, and everything is written to its staging folder; `finish` then puts it into
 * place, and only after that come the guidance, the settings and the preview. When the job's work
 * fails, staging is discarded and the error thrown on, but a failed token build or guidance only
 * leaves a warning in the job's log. What fails before the job starts, such as a folder that isn't
 * empty, rejects the call itself.
 */
import { cp } from 'node:fs/promises';
import { basename, isAbsolute, join, resolve } from 'node:path';
import type { EventWindow } from '../../common/desktop/desktop-shell.ts';
import { BUILTIN_PLATFORM_IDS } from '../../common/platforms/platform-ids.ts';
import { DEFAULT_BRAND } from '../../common/tokens/token-layout.ts';
import { recordComponentConformanceForPlatform } from '../components/platform-renderings.ts';
import { trackProductEvent } from '../diagnostics/product-metrics.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { refreshConsumerGuidance } from '../guidance/consumer-guidance.ts';
import { writeDesignMd, writePendingInspiration } from '../guidance/inspiration-store.ts';
import { writeBrandsManifest } from '../layout/brands-manifest.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';
import { ensureCorvalenIgnored, ignoreOutputAndSecrets } from '../layout/ignored-folders.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { writePlatformsManifest } from '../layout/platforms-manifest.ts';
import { platformsFolder, specsFolder } from '../layout/project-paths.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { knowFolder, knowWhileMaking } from '../permissions/known-folders.ts';
import { pushJobEvent, type RunningJob, setJobStatus, startPlatformJob } from '../platforms/platform-job.ts';
import { scaffoldPlatform } from '../platforms/scaffold-platform.ts';
import { recordRecentProject } from '../settings/recent-projects.ts';
import { updateSettings } from '../settings/settings-store.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { runStyleDictionaryBuild } from '../tokens/token-build.ts';
import { NewProjectFolder } from './new-project-folder.ts';
import { type ProjectPlan, planProject, renderProjectConfig } from './scaffold-options.ts';
import { configurePlatformStyling, seedStarterComponents, seedStarterTokens } from './starter-content.ts';

const workflow = 'project';

/**
 * Starts to create a project in an empty folder. Once it is whole, the settings name it, unless the window has gone over
 * to another one meanwhile, and `startPreview` is called.
 */
export async function scaffoldProject(
  directory: string,
  options: unknown,
  window: EventWindow,
  startPreview: () => Promise<void>,
): Promise<RunningJob> {
  // Has to come before `resolve`, which would complete a relative path with the process's working
  // directory.
  if (!isAbsolute(directory)) throw new Error('Choose a folder for the new project.');
  const projectRoot = resolve(directory);
  // Planned before the folder is opened, so an error in the plan leaves no staging folder behind.
  const plan = planProject(projectRoot, options);
  const folder = await NewProjectFolder.open(projectRoot);
  const startedAt = Date.now();
  // Copied now, since `window.pageNumber` is read again at the end to tell whether the page is
  // still the same.
  const { pageNumber } = window;
  trackProductEvent('project_started', { workflow });

  return startPlatformJob(plan.platform, window, (job) =>
    folder.make(async () => {
      try {
        await createProject(job, folder, plan);
        await folder.finish();
        await writeConsumerGuidance(job, projectRoot);
        await openProject(job, projectRoot, window.pageNumber === pageNumber);
        // Not awaited, so the job is done without waiting for the preview.
        void startPreview();
        trackProductEvent('project_created', { workflow, durationMs: Date.now() - startedAt });
        return 'Project created successfully';
      } catch (error) {
        // Runs too when a step after `finish` fails. The project stays then: staging is already
        // gone, and `rmdir` removes only empty folders.
        await folder.discard();
        trackProductEvent('project_failed', { workflow, durationMs: Date.now() - startedAt });
        throw error;
      }
    }),
  );
}

async function createProject(job: RunningJob, folder: NewProjectFolder, plan: ProjectPlan): Promise<void> {
  // All that follows is written below staging. The final folder is needed here for its name alone.
  const root = folder.staging;
  knowWhileMaking(root);
  const step = (name: string) => pushJobEvent(job, { type: 'step', step: name });
  const { platform } = plan;
  setJobStatus(job, 'running', 'Creating project structure');
  await writeFileAtomic(join(root, CORVALEN_CONFIG_FILENAME), renderProjectConfig(plan));
  await ensureCorvalenIgnored(root);
  await ignoreOutputAndSecrets(root);
  if (plan.designMd) await writeDesignMd(root, plan.designMd);
  if (plan.tokenRun) await writePendingInspiration(root, plan.tokenRun);

  step('copy_tokens');
  await seedStarterTokens(root, plan.starterTokens);
  // The layout depends on `corvalen.yml`, which therefore has to be written before this.
  await writeBrandsManifest(resolveTokenLayout(root), { active: DEFAULT_BRAND, brands: [DEFAULT_BRAND] });
  step('copy_specs');
  await cp(resolveTemplatePath('specs'), specsFolder(root), { recursive: true });
  step('create_platforms');
  await writePlatformsManifest(root, { active: platform, platforms: [...BUILTIN_PLATFORM_IDS] });
  // Each built-in platform gets its `platform.yml`, though only the chosen one is scaffolded
  // below.
  await Promise.all(
    BUILTIN_PLATFORM_IDS.map((id) =>
      cp(resolveTemplatePath('platforms', id, 'platform.yml'), join(platformsFolder(root), id, 'platform.yml')),
    ),
  );
  await configurePlatformStyling(root, platform, plan.styling);

  step(`scaffold_${platform}_platform`);
  // The name comes from the final folder, since staging's own is the same for every project: for
  // `/work/Acme` it is "Acme", not "new-project".
  await scaffoldPlatform(job, platform, root, undefined, basename(folder.directory));
  if (plan.starterComponents.length > 0) {
    step('seed_starter_components');
    await seedStarterComponents(root, plan);
    // Else the first change of a spec would bring its component's record along.
    for (const name of plan.starterComponents) await recordComponentConformanceForPlatform(root, platform, name);
  }
  step('rebuild_tokens');
  // A failed build is logged and swallowed. Thrown on, it would make the job discard the whole
  // project.
  await runStyleDictionaryBuild(root, undefined, platformLibraryDir(root, platform, {})).catch(() =>
    pushJobEvent(job, { type: 'log', stream: 'stderr', message: 'Warning: token rebuild failed' }),
  );
  await cp(resolveTemplatePath('CLAUDE.md'), join(root, 'CLAUDE.md'));
}

/** In the project's final place, whose name it tells. */
async function writeConsumerGuidance(job: RunningJob, projectRoot: string): Promise<void> {
  // The project is already in its place, so a failure here becomes a warning with a way to retry,
  // and the settings are still saved.
  await refreshConsumerGuidance(projectRoot).catch((error: Error) =>
    pushJobEvent(job, {
      type: 'log',
      stream: 'stderr',
      message: `Warning: consumer guidance could not be generated: ${error.message}. Retry from Settings → Project → Refresh consumer guidance.`,
    }),
  );
}

/**
 * The folder becomes known and a recent project in any case; `isAwaited` decides only about the
 * settings. If the page number was 3 at the start and is 4 now, a project that the settings
 * already name stays, and the new one is named only where there is none.
 */
async function openProject(job: RunningJob, projectRoot: string, isAwaited: boolean): Promise<void> {
  pushJobEvent(job, { type: 'step', step: 'save_settings' });
  await knowFolder(projectRoot);
  await recordRecentProject(projectRoot);
  // A page that was loaded since then shows the project that the settings name: its changes would end up in this one.
  await updateSettings(({ projectRoot: open }) => (isAwaited || !open ? { projectRoot } : {}));
}
