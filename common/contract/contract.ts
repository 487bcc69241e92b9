import { agentStreams } from './agent-streams.ts';
import { audits } from './audits.ts';
import { branches } from './branches.ts';
import { brands } from './brands.ts';
import { canvas } from './canvas.ts';
import { changeRequests } from './change-requests.ts';
import { cloudProjects } from './cloud-projects.ts';
import { components } from './components.ts';
import { diagnostics } from './diagnostics.ts';
import { errorReports } from './error-reports.ts';
import { feedback } from './feedback.ts';
import { figma } from './figma.ts';
import { git } from './git.ts';
import { guidance } from './guidance.ts';
import { hostedStorybook } from './hosted-storybook.ts';
import type { Family } from './operation.ts';
import { platforms } from './platforms.ts';
import { plugins } from './plugins.ts';
import { previewReadiness } from './preview-readiness.ts';
import { projectFiles } from './project-files.ts';
import { projectScaffold } from './project-scaffold.ts';
import { realtime } from './realtime.ts';
import { releases } from './releases.ts';
import { scripts } from './scripts.ts';
import { settings } from './settings.ts';
import { skills } from './skills.ts';
import { storybook } from './storybook.ts';
import { sync } from './sync.ts';
import { teams } from './teams.ts';
import { terms } from './terms.ts';
import { tokens } from './tokens.ts';
import { updater } from './updater.ts';
import { visualTests } from './visual-tests.ts';
import { workOrders } from './work-orders.ts';

/** Every family that the services answer, in the order of their registration. A new family joins here. */
export const families: readonly Family[] = [
  settings,
  components,
  tokens,
  brands,
  projectFiles,
  audits,
  scripts,
  visualTests,
  platforms,
  agentStreams,
  projectScaffold,
  figma,
  git,
  guidance,
  plugins,
  skills,
  workOrders,
  updater,
  storybook,
  canvas,
  hostedStorybook,
  sync,
  realtime,
  branches,
  changeRequests,
  releases,
  teams,
  terms,
  feedback,
  errorReports,
  diagnostics,
  previewReadiness,
  cloudProjects,
];

/** The operations that the page may invoke. */
export const ALLOWED_CHANNELS: readonly string[] = families.flatMap((family) => Object.keys(family));
