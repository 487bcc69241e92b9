import { registerAgentProxyHandlers } from '../ipc-handlers/agent-streams.ts';
import { registerAuditHandlers } from '../ipc-handlers/audits.ts';
import { registerBranchHandlers } from '../ipc-handlers/branches.ts';
import { registerBrandHandlers } from '../ipc-handlers/brands.ts';
import { registerCanvasHandlers } from '../ipc-handlers/canvas.ts';
import { registerChangeRequestHandlers } from '../ipc-handlers/change-requests.ts';
import { registerCloudProjectHandlers } from '../ipc-handlers/cloud-projects.ts';
import { registerComponentHandlers } from '../ipc-handlers/components.ts';
import { registerProductMetrics } from '../ipc-handlers/diagnostics.ts';
import { registerCrashReporting } from '../ipc-handlers/error-reports.ts';
import { registerFeedbackHandlers } from '../ipc-handlers/feedback.ts';
import { registerFigmaHandlers } from '../ipc-handlers/figma.ts';
import { registerGitHandlers } from '../ipc-handlers/git.ts';
import { registerGuidanceHandlers } from '../ipc-handlers/guidance.ts';
import { registerStorybookPublishHandlers } from '../ipc-handlers/hosted-storybook.ts';
import { registerPlatformHandlers } from '../ipc-handlers/platforms.ts';
import { registerPluginHandlers } from '../ipc-handlers/plugins.ts';
import { registerPreviewMetrics } from '../ipc-handlers/preview-readiness.ts';
import { registerFileHandlers } from '../ipc-handlers/project-files.ts';
import { registerProjectScaffoldHandlers } from '../ipc-handlers/project-scaffold.ts';
import { registerRealtimeHandlers } from '../ipc-handlers/realtime.ts';
import { registerReleaseHandlers } from '../ipc-handlers/releases.ts';
import { registerScriptHandlers } from '../ipc-handlers/scripts.ts';
import type { Desktop, Service } from '../ipc-handlers/serve.ts';
import { registerSettingsHandlers } from '../ipc-handlers/settings.ts';
import { registerSkillHandlers } from '../ipc-handlers/skills.ts';
import { registerStorybookHandlers } from '../ipc-handlers/storybook.ts';
import { registerComponentSyncHandlers } from '../ipc-handlers/sync.ts';
import { registerTeamHandlers } from '../ipc-handlers/teams.ts';
import { registerTermsHandlers } from '../ipc-handlers/terms.ts';
import { registerTokenHandlers } from '../ipc-handlers/tokens.ts';
import { registerUpdaterHandlers } from '../ipc-handlers/updater.ts';
import { registerVisualTestHandlers } from '../ipc-handlers/visual-tests.ts';
import { registerWorkOrderHandlers } from '../ipc-handlers/work-orders.ts';

/** Every service family, in the order of registration. A new one joins by a line here and one in the contract. */
export const serviceFamilies: ((desktop: Desktop) => Service[])[] = [
  registerSettingsHandlers,
  registerComponentHandlers,
  registerTokenHandlers,
  registerBrandHandlers,
  registerFileHandlers,
  registerAuditHandlers,
  registerScriptHandlers,
  registerVisualTestHandlers,
  registerPlatformHandlers,
  registerAgentProxyHandlers,
  registerProjectScaffoldHandlers,
  registerFigmaHandlers,
  registerGitHandlers,
  registerGuidanceHandlers,
  registerPluginHandlers,
  registerSkillHandlers,
  registerWorkOrderHandlers,
  registerUpdaterHandlers,
  registerStorybookHandlers,
  registerCanvasHandlers,
  registerStorybookPublishHandlers,
  registerComponentSyncHandlers,
  registerRealtimeHandlers,
  registerBranchHandlers,
  registerChangeRequestHandlers,
  registerReleaseHandlers,
  registerTeamHandlers,
  registerTermsHandlers,
  registerFeedbackHandlers,
  registerCrashReporting,
  registerProductMetrics,
  registerPreviewMetrics,
  registerCloudProjectHandlers,
];
