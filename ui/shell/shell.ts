/** What the frame offers to the screens that it holds. It never imports the root, which imports those screens. */
export type { PendingOpen, WelcomePhase } from './flows/gates.ts';
export { TERMS_VERSION } from './terms/terms-version.ts';
