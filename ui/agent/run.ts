/**
 * The agent's work, for the whole studio: what it does now stands in `agentRun`, what it works on in `artifact`. What
 * drives a run is read at the first one.
 */
import { trackUsageEvent } from '../bridge/usage-events.ts';
import { createStore, useStore } from '../store/store.ts';
import { requestPanel } from '../studio/panel-request.ts';
import { type Artifact, artifact } from '../workspace/artifact.ts';
import { departures } from '../workspace/project.ts';
import { createAgentSession } from './session/agent-session.ts';
import type { RunImages, RunManner } from './session/current-run.ts';
import { type AgentRun, IDLE } from './session/session-state.ts';
import { type RunFollowers, studioOptions } from './session/studio-options.ts';

export type { AgentRunRecorder } from './session/session-options.ts';
export type { AgentRun, SessionSnapshot } from './session/session-state.ts';
export { THINKING } from './session/session-state.ts';

export const agentRun = createStore<AgentRun>({ ...IDLE, autoApproveCommands: false });

/** The agent is at work, also while it waits for an answer. Nothing else may then begin what it would break off. */
export const useAgentRunning = (): boolean => useStore(agentRun, (now) => now.isRunning);

/** Waits for the designer. */
export const isAsking = ({ pendingQuestionnaire, pendingScriptPermission, activePlan }: AgentRun): boolean =>
  pendingQuestionnaire !== null || pendingScriptPermission !== null || activePlan?.phase === 'review';

let followers: RunFollowers = {};

/** Joins what happens along with every run. From the next run on, it takes the place of what was there under its name. */
export function followRuns(more: RunFollowers): void {
  followers = { ...followers, ...more };
}

/** Who joins the runs from now on. */
export const followersNow = (): RunFollowers => followers;

const readConductor = async () => (await import('./session/studio-conductor.ts')).conductor;

const session = createAgentSession({
  state: agentRun,
  artifact,
  options: () => studioOptions(followers),
  conduct: async (run) => (await readConductor()).conduct(run),
  trackUsageEvent,
  now: Date.now,
});

departures.subscribe(session.stop);

/** Once, when the studio opens. */
export async function prepareAgent(): Promise<void> {
  await (await readConductor()).prepare();
}

/**
 * Begins a conversation, and makes something new unless there is something that it is about. Answers, when the run is
 * over, whether it went well, as the next one does.
 */
export function generate(text: string, images?: RunImages, about?: Artifact): Promise<boolean> {
  requestPanel('agent');
  return session.generate(text, images, about);
}

/** Changes what is in hand, and goes on with the conversation. A quiet run brings nothing else up on the screen. */
export function iterate(text: string, images?: RunImages, manner: RunManner = {}): Promise<boolean> {
  if (!manner.isQuiet) requestPanel('agent');
  return session.iterate(text, images, manner);
}

export const {
  hold,
  stop,
  reset,
  restoreSession,
  submitQuestionnaire,
  submitPlan,
  submitScriptPermission,
  setAutoApproveCommands,
} = session;
