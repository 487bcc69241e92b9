import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { PLAN_IN_THE_MAKING } from './agent-plan.ts';
import { cutOffBy } from './cut-off.ts';
import { type AgentRun, failedWith } from './session-state.ts';

/** What an event of a run changes on the screens, but for the events themselves, the conversation and the activity. */
export function progressAfter(event: AgentEvent): Partial<AgentRun> {
  switch (event.type) {
    case 'tool_use_start':
      return event.name === 'present_plan' ? { activePlan: PLAN_IN_THE_MAKING } : {};
    case 'tool_result':
      if (event.name === 'present_questionnaire') return { pendingQuestionnaire: null };
      return event.name === 'present_plan' && event.is_error ? { activePlan: null } : {};
    case 'rate_limit':
    case 'retry':
      return { isRunning: true, error: null };
    case 'turn_complete':
      return { isRunning: false, activityLabel: null, cutOff: cutOffBy(event.stop_reason) };
    case 'error':
      return failedWith(event.error);
    default:
      return {};
  }
}
