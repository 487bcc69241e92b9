/*
 * Draws the conversation with the agent and, through the chat's notices slot, whatever else the
 * run has to tell: plan, platform job, questions and failures. Everything shown is read from the
 * agentRun, artifact and platformJob stores; answers go back through the submit functions and
 * sendRequest, so the pane holds no state of its own. The larger parts are loaded lazily.
 */
import {
  agentRun,
  isAsking,
  setAutoApproveCommands,
  submitQuestionnaire,
  submitScriptPermission,
  useActivity,
  useAgentRunning,
} from '../../agent/run.ts';
import { PlatformJobLog } from '../../jobs/platform-job-log.tsx';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { usePanelInSight } from '../../studio/studio-context.ts';
import { artifact } from '../../workspace/artifact.ts';
import { platformJob } from '../../workspace/platform-job.ts';
import { hasAgentSpoken, sendRequest } from '../flows/change-requests.ts';
import { CanvasContextChips } from './canvas-context-chips.ts';

const AgentChat = lazily(async () => (await import('../../agent/conversation.tsx')).AgentChat);
const CutOffNotice = lazily(async () => (await import('../../agent/cut-off-notice.tsx')).CutOffNotice);
const ErrorNotice = lazily(async () => (await import('../../agent/error-notice.tsx')).ErrorNotice);
const PlanProgress = lazily(async () => (await import('../../agent/conversation.tsx')).PlanProgress);
const Questionnaire = lazily(async () => (await import('../../agent/questionnaire.tsx')).Questionnaire);

/**
 * Imported only when the plan is asked for; nothing of the plan review is loaded with the pane.
 */
const viewPlan = async () => (await import('../../agent/plan-review.tsx')).viewPlan();

export function AgentPane() {
  // Gives the name only while there is a component, and otherwise the component's own null, which
  // the next line tests for.
  const inHand = useStore(artifact, (now) => now.component && now.componentName);
  // Both must hold: the agent hasn't spoken and nothing is in hand. With Card in hand and a silent
  // agent this is false, so the chat is in 'iterate' mode and shows the canvas chips.
  const isFirst = !useStore(agentRun, hasAgentSpoken) && inHand === null;
  usePanelInSight('agent', useStore(agentRun, isAsking));
  return (
    <div className="app__agent-panel" data-tour="chat-pane">
      <AgentChat
        messages={useStore(agentRun, (now) => now.chatMessages)}
        isAnswering={useStore(agentRun, (now) => now.answer.trim() !== '')}
        commandRequests={useStore(agentRun, (now) => now.commandRequests)}
        commandAwaitingApproval={useStore(agentRun, (now) => now.pendingScriptPermission !== null)}
        activity={useActivity()}
        mode={isFirst ? 'generate' : 'iterate'}
        notices={<Notices />}
        context={!isFirst && <CanvasContextChips />}
        onSend={sendRequest}
        onResolveCommand={submitScriptPermission}
        autoApproveCommands={useStore(agentRun, (now) => now.autoApproveCommands)}
        onAutoApproveCommandsChange={setAutoApproveCommands}
      />
    </div>
  );
}

/**
 * Each notice has its own condition, so several can stand together, in the order written here.
 */
function Notices() {
  const plan = useStore(agentRun, (now) => now.activePlan);
  const job = useStore(platformJob, (now) => now.job);
  const questionnaire = useStore(agentRun, (now) => now.pendingQuestionnaire);
  const hindrance = useStore(agentRun, (now) => now.hindrance);
  const retryAt = useStore(agentRun, (now) => now.retryAt);
  const error = useStore(agentRun, (now) => now.error);
  const cutOff = useStore(agentRun, (now) => now.cutOff);
  const isAgentRunning = useAgentRunning();
  // A hindrance shows during a run too, with the time of the next try, whereas cutOff and error
  // wait until the run is over. When a run with a plan in phase 'running' ends in an error, the
  // progress goes and the error appears in the same change of isAgentRunning. Skipping the
  // questionnaire is an answer as well: it submits null.
  return (
    <>
      {isAgentRunning && plan?.phase === 'running' && <PlanProgress plan={plan} onView={() => void viewPlan()} />}
      {job && <PlatformJobLog job={job} />}
      {questionnaire && (
        <Questionnaire
          questionnaire={questionnaire}
          onSubmit={submitQuestionnaire}
          onSkip={() => submitQuestionnaire(null)}
        />
      )}
      {hindrance && <ErrorNotice raw={hindrance} retryAt={retryAt} />}
      {cutOff && !isAgentRunning && <CutOffNotice cutOff={cutOff} />}
      {error && !isAgentRunning && (
        <div className="app__error">
          <ErrorNotice raw={error} />
        </div>
      )}
    </>
  );
}
