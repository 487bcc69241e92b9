/** The studio's own. Apart from the session, since nobody needs it before the first run. */
import { readComponent, readRecipe, recordComponentConformance } from '../../bridge/components.ts';
import { figmaAuthStatus } from '../../bridge/figma.ts';
import { listPlugins, listPluginTools } from '../../bridge/plugins.ts';
import { readFile } from '../../bridge/project-files.ts';
import { listScripts } from '../../bridge/scripts.ts';
import { getSettings } from '../../bridge/settings.ts';
import { listEnabledSkills } from '../../bridge/skills.ts';
import { runAgent } from '../loop/run-agent.ts';
import { abortableSleep } from '../loop/waiting.ts';
import { tellingOfDownloads } from './browser-download.ts';
import { createConductor } from './conductor.ts';

/**
 * Made once, when this module is first loaded, and shared by whoever imports it. The `sleep`
 * handed over has to fail as soon as its signal aborts: refreshing a run's lists races it against
 * Figma's answer and aborts it afterwards, so the wait must not outlive the race.
 */
export const conductor = tellingOfDownloads(
  createConductor({
    figmaAuthStatus,
    getSettings,
    listEnabledSkills,
    listPlugins,
    listPluginTools,
    listScripts,
    readComponent,
    readFile,
    readRecipe,
    recordComponentConformance,
    runAgent,
    sleep: abortableSleep,
  }),
);
