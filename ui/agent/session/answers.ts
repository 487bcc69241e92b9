import type { PlanReviewResult, QuestionnaireAnswer, QuestionnaireValue } from '../tools/questions.ts';
import type { Conversation } from './conversation.ts';
import type { StateOf } from './current-run.ts';
import type { AgentRunRecorder } from './session-options.ts';
import type { AgentPlan, AgentRun, ChatMessage } from './session-state.ts';

/** What the designer answers to the questions of a run. */
export function designerAnswers(
  state: StateOf<AgentRun>,
  { questions, stop }: Pick<Conversation, 'questions' | 'stop'>,
  recorder: () => AgentRunRecorder | undefined,
) {
  return {
    /** Without answers the questions are skipped. */
    submitQuestionnaire(answers: Record<string, QuestionnaireValue> | null): void {
      const answer: QuestionnaireAnswer = answers ? { status: 'submitted', answers } : { status: 'skipped' };
      const wasAsked = questions.questionnaire.answer(answer);
      if (wasAsked) recorder()?.onQuestionnaire?.(answers ? 'answered' : 'skipped');
      state.set({ pendingQuestionnaire: null });
    },
    submitPlan(result: PlanReviewResult): void {
      if (!questions.plan.answer(result)) return;
      const { activePlan, chatMessages } = state.get();
      if (result.status === 'cancelled') {
        // The model gets no further turn: it could only go on without the designer's consent.
        stop();
        const said: ChatMessage[] = activePlan ? [{ role: 'assistant', text: rejectionOf(activePlan) }] : [];
        for (const message of said) recorder()?.onChatMessage?.(message);
        const over = { activePlan: null, isRunning: false, activityLabel: null };
        state.set({ ...over, chatMessages: [...chatMessages, ...said] });
      } else if (activePlan) {
        state.set({ activePlan: { ...activePlan, phase: 'running' } });
      }
    },
    submitScriptPermission(isAllowed: boolean): void {
      if (!questions.permission.answer({ status: isAllowed ? 'allowed' : 'denied' })) return;
      const { commandRequests } = state.get();
      const newest = commandRequests.findLast(({ status }) => status === 'pending');
      const status = isAllowed ? 'approved' : 'rejected';
      state.set({
        pendingScriptPermission: null,
        commandRequests: commandRequests.map((one) => (one === newest ? { ...one, status } : one)),
      });
    },
    /** A request that waits already still wants its answer. */
    setAutoApproveCommands: (autoApproveCommands: boolean): void => state.set({ autoApproveCommands }),
  };
}

/** Asks in the model's place, and tells it later what it had planned. */
function rejectionOf({ title, steps }: AgentPlan): string {
  const listed = steps.map((step, index) => `${index + 1}. ${step.title}`);
  return [`You rejected this plan: **${title}**`, '', ...listed, '', 'What should be different?'].join('\n');
}
