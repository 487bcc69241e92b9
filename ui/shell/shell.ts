/** What the frame offers to the screens that it holds. It never imports the root, which imports those screens. */

export { type FollowedJob, followJob, isUnderWay } from './flows/followed-job.ts';
export type { PendingOpen, WelcomePhase } from './flows/gates.ts';
export {
  commitProjectOpen,
  type OpenOutcome,
  openProjectDirectory,
  openValidatedProject,
} from './flows/open-project.ts';
export { JobLog } from './pickers/job-log.tsx';
export { TermsModal } from './terms/terms.ts';
export { PRIVACY_POLICY_URL, TERMS_VERSION } from './terms/terms-version.ts';
