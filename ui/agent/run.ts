/**
 * The agent's work, for the whole studio: what it does now stands in `agentRun`, what it works on in `artifact`. What
 * drives a run is read at the first one.
 */
import type { AgentEvent } from '../../common/agent/agent-events.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../common/checks/platform-audits.ts';
import { trackUsageEvent } from '../bridge/usage-events.ts';
import { createStore, useStore } from '../store/store.ts';
import { requestPanel } from '../studio/panel-request.ts';
import { type Artifact, artifact } from '../workspace/artifact.ts';
import { documents, hasTab, keyOf } from '../workspace/documents.ts';
import { endsWithPage } from '../workspace/leaving.ts';
import { departures } from '../workspace/project.ts';
import { giveBackDraft, type RequestDraft } from '../workspace/request-draft.ts';
import { changeRequest } from '../workspace/unsent-requests.ts';
import { CHANGED_SINCE, lastChecks } from './checks/audit-items.ts';
import { noteFiles } from './checks/checked-files.ts';
import { createAgentSession, type KeptConversation } from './session/agent-session.ts';
import type { RunEnd } from './session/conversation.ts';
import type { RunImages, RunManner } from './session/current-run.ts';
import { type AgentRun, IDLE, type SessionSnapshot, THINKING } from './session/session-state.ts';
import { type RunFollowers, studioOptions } from './session/studio-options.ts';

export { failedChecks } from './checks/audit-items.ts';
export type { RunEnd } from './session/conversation.ts';
export type { AgentRunRecorder } from './session/session-options.ts';
export type { AgentRun, SessionSnapshot } from './session/session-state.ts';

export const agentRun = createStore<AgentRun>({ ...IDLE, autoApproveCommands: false });

/** The agent is at work, also while it waits for an answer. Nothing else may then begin what it would break off. */
export const useAgentRunning = (): boolean => useStore(agentRun, (now) => now.isRunning);

/** What the agent does now, in a designer's words; null while it is free. */
export const useActivity = (): string | null =>
  useStore(agentRun, (now) => (now.isRunning ? (now.activityLabel ?? THINKING) : null));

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

endsWithPage(() => agentRun.get().isRunning);

/** The studio's own checks bear the time at which they began. */
const OWN_CHECK = 'studio ';

/** What the studio has found out by itself stands among the agent's checks, as that of the same tool. */
export function noteCheck(
  name: string,
  result: string,
  is_error = false,
  at = Date.now(),
  files = artifact.get().component,
): void {
  const event: AgentEvent = { type: 'tool_result', id: `${OWN_CHECK}${at}`, name, result, is_error };
  noteFiles(event, files);
  agentRun.set({ events: [...agentRun.get().events, event] });
}

/**
 * What a component looks like also changes with others' files, so the studio's own look at its accessibility is out of date
 * then. What the agent has checked it may have written later.
 */
export function noteChange(at: number): void {
  const last = lastChecks(agentRun.get().events).find(({ name }) => name === ACCESSIBILITY_AUDIT_ID);
  if (!last?.id.startsWith(OWN_CHECK) || last.result === CHANGED_SINCE) return;
  if (Number(last.id.slice(OWN_CHECK.length)) < at) noteCheck(last.name, CHANGED_SINCE);
}

/** Once, when the studio opens. */
export async function prepareAgent(): Promise<void> {
  await (await readConductor()).prepare();
}

/**
 * Begins a conversation, and makes something new unless there is something that it is about. Answers, when the run is
 * over, how it ended, as the next one does.
 */
export function generate(text: string, images?: RunImages, about?: Artifact, manner?: RunManner): Promise<RunEnd> {
  requestPanel('agent');
  return session.generate(text, images, about, manner);
}

/** Changes what is in hand, and goes on with the conversation. A quiet run brings nothing else up on the screen. */
export function iterate(text: string, images?: RunImages, manner: RunManner = {}): Promise<RunEnd> {
  if (!manner.isQuiet) requestPanel('agent');
  return session.iterate(text, images, manner);
}

/** By open document, as long as it has its tab. What is said with nothing in hand stands under the empty name. */
const kept = new Map<string, KeptConversation>();

function keepConversation(): void {
  const { current } = documents.get();
  if (!current || hasTab(current)) kept.set(keyOf(current), session.conversationNow());
}

departures.subscribe(() => kept.clear());
documents.subscribe(() => {
  const open = new Set(documents.get().open.map(keyOf)).add('');
  for (const key of kept.keys()) if (!open.has(key)) kept.delete(key);
});

/**
 * Takes another artifact in hand. Each open document has a conversation and a half-written request of its own; a
 * snapshot that brings its messages along begins from those.
 */
export function restoreSession(snapshot: SessionSnapshot): void {
  const { componentName: name, artifactKind: kind, chatMessages } = snapshot;
  const { current } = documents.get();
  const isEmptyHanded = current === null && agentRun.get().chatMessages.length === 0;
  keepConversation();
  const before = chatMessages.length === 0 ? kept.get(keyOf({ name, kind })) : undefined;
  session.restoreSession(snapshot, before);
  // What was written before anything was opened may well be about this.
  changeRequest(current, { carriesOver: isEmptyHanded && !before });
}

/** Back to nothing in hand and nothing said. */
export function reset(): void {
  const { current } = documents.get();
  underWay = null;
  keepConversation();
  session.reset();
  if (current) changeRequest(current);
}

/** What the designer has sent, until the agent is done with it. */
let underWay: RequestDraft | null = null;

/** What was stopped, or has failed, stands in its field again, ready to be sent once more. */
export async function keepUnlessDone(written: RequestDraft, run: Promise<RunEnd>): Promise<void> {
  underWay = written;
  const { how } = await run;
  // A tool may have taken its time to end after the run was stopped.
  if (underWay !== written) return;
  underWay = null;
  if (how === 'failed') giveBackDraft(written);
}

export function stop(): void {
  session.stop();
  if (underWay) giveBackDraft(underWay);
  underWay = null;
}

departures.subscribe(stop);

export const { hold, submitQuestionnaire, submitPlan, submitScriptPermission, setAutoApproveCommands } = session;
