import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import { NOTICE_NAME } from '../loop/course.ts';
import { doneLabel } from '../tools/catalogue.ts';
import type { RunKind } from '../tools/tool.ts';
import { PLAN_IN_THE_MAKING } from './agent-plan.ts';
import { type AgentRun, failedWith } from './session-state.ts';

/** What an event of a run changes on the screens, but for the events themselves and the conversation. */
export function progressAfter(event: AgentEvent, kind: RunKind): Partial<AgentRun> {
  switch (event.type) {
    case 'text_delta':
      return { activityLabel: kind === 'generation' ? 'Writing response...' : 'Writing update...' };
    case 'tool_use_start':
      return startOf(event.name, kind);
    case 'tool_result':
      return event.name === NOTICE_NAME ? {} : resultOf(event, kind);
    case 'rate_limit':
      return waiting(event.message, `Rate limited. Retrying in ${event.retryAfterSeconds}s...`);
    case 'retry':
      return waiting(
        event.message,
        `Connection problem (${event.message}). Retrying in ${event.retryAfterSeconds}s...`,
      );
    case 'turn_complete':
      return { isRunning: false, activityLabel: null };
    case 'error':
      return failedWith(event.error);
    default:
      return {};
  }
}

const waiting = (hindrance: string, activityLabel: string) => ({
  hindrance,
  activityLabel,
  isRunning: true,
  error: null,
});

function startOf(tool: string, kind: RunKind): Partial<AgentRun> {
  if (tool === 'present_plan') return { activityLabel: 'Preparing plan...', activePlan: PLAN_IN_THE_MAKING };
  const isForm = tool === 'present_questionnaire' && kind === 'generation';
  return { activityLabel: isForm ? 'Preparing questionnaire...' : `Calling ${tool}...` };
}

function resultOf({ name, result, is_error }: ToolResultEvent, kind: RunKind): Partial<AgentRun> {
  const closed = {
    ...(name === 'present_questionnaire' && { pendingQuestionnaire: null }),
    ...(name === 'present_plan' && is_error && { activePlan: null }),
  };
  return { ...closed, activityLabel: is_error ? 'Tool returned an error.' : labelOf(name, result, kind) };
}

function labelOf(tool: string, result: string, kind: RunKind): string {
  if (tool === 'present_plan') return result.includes('"cancelled"') ? 'Plan cancelled.' : 'Plan approved.';
  return doneLabel(tool, kind) ?? 'Reviewing result...';
}
