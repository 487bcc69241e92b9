import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { WorkOrderStep } from '../../../common/project/work-orders.ts';
import { type AgentRun, type AgentRunRecorder, agentRun } from '../../agent/run.ts';
import { artifact } from '../../workspace/artifact.ts';
import { platforms } from '../../workspace/platforms.ts';
import { settings } from '../../workspace/settings.ts';
import type { OrderOfRun } from './order-of-run.ts';

type ChatMessage = AgentRun['chatMessages'][number];

/** The orders that a message stands in. */
const ordersOf = new WeakMap<ChatMessage, Set<string>>();

/** For messages that come from the order. */
export function noteRecorded(orderId: string, messages: readonly ChatMessage[]): void {
  for (const message of messages) ordersOf.set(message, (ordersOf.get(message) ?? new Set()).add(orderId));
}

/** Writes one run of the agent down in a work order. */
export function recorderFor(order: OrderOfRun): AgentRunRecorder {
  const now = () => new Date().toISOString();
  const record = (step: WorkOrderStep) => order.recordEvent({ ...step, at: now() });
  const keep = (message: ChatMessage) => {
    if (order.id) noteRecorded(order.id, [message]);
    order.recordMessage({ role: message.role as 'user' | 'assistant', text: message.text, at: now() });
  };
  /** The calls of an answer that still comes. */
  let begun: WorkOrderStep[] = [];
  return {
    onUserTurn(turn) {
      // A conversation may have begun without this order, and the agent knows it all.
      const earlier = agentRun.get().chatMessages.slice(0, -1);
      for (const message of earlier) {
        if (order.id && message.role !== 'studio' && !ordersOf.get(message)?.has(order.id)) keep(message);
      }
      const { provider, model } = settings.get();
      record({ kind: 'turn_start', role: 'user', ...turn, provider, model });
    },
    onChatMessage(message) {
      const { role, text } = message;
      if (role === 'studio') return;
      keep(message);
      if (role === 'assistant') record({ kind: 'assistant_text', text });
    },
    onQuestionnaire(step, questionCount = 0) {
      if (step === 'presented') record({ kind: 'questionnaire_presented', questionCount });
      else record({ kind: 'questionnaire_answered', status: step });
    },
    onAgentEvent(event) {
      const step = stepOf(event);
      if (event.type === 'tool_use_start' && step) begun.push(step);
      if (!ENDS_OF_ANSWERS.has(event.type)) return;
      // An answer that is asked for again brings its calls once more.
      const isAskedAgain = ['retry', 'rate_limit', 'asked_again'].includes(event.type);
      for (const one of isAskedAgain ? [] : begun) record(one);
      begun = [];
      if (step) record(step);
    },
  };
}

/** All that is recorded but for the beginning of a call, which comes while the model still speaks. */
const ENDS_OF_ANSWERS: ReadonlySet<AgentEvent['type']> = new Set([
  'usage',
  'usage_unavailable',
  'tool_result',
  'turn_complete',
  'error',
  'retry',
  'rate_limit',
  'asked_again',
]);

function stepOf(event: AgentEvent): WorkOrderStep | null {
  switch (event.type) {
    case 'tool_use_start':
      return { kind: 'tool_use', id: event.id, name: event.name };
    case 'tool_result': {
      const { id, name, result, is_error, durationMs, images, input } = event;
      const kept = truncateToolInput(input);
      return {
        ...{ kind: 'tool_result', id, name, result, isError: Boolean(is_error), imageCount: images?.length ?? 0 },
        ...(durationMs !== undefined && { durationMs }),
        ...(kept && { input: kept }),
      };
    }
    case 'usage': {
      const { type, ...usage } = event;
      return settings.get().usageStatsEnabled ? { kind: type, ...usage } : null;
    }
    case 'turn_complete':
      return { kind: 'turn_end', stopReason: event.stop_reason };
    case 'error':
      return { kind: 'error', message: event.error };
    case 'rate_limit':
      return note('Rate limited', event);
    case 'retry':
      return note(`Connection problem (${event.message})`, event);
    case 'asked_again':
      return {
        kind: 'note',
        text: `The model refused the request (${event.message}); asked again without ${event.without}.`,
      };
    default:
      return null;
  }
}

const note = (what: string, wait: { retryAfterSeconds: number; attempt: number }): WorkOrderStep => ({
  kind: 'note',
  text: `${what}; retrying in ${wait.retryAfterSeconds}s (attempt ${wait.attempt}).`,
});

const MAX_TOOL_INPUT_CHARS = 4000;

/** A component's whole source would swell the order with each write. */
function truncateToolInput(input: Record<string, unknown> | undefined): Record<string, unknown> | undefined {
  if (!input || Object.keys(input).length === 0) return undefined;
  const text = JSON.stringify(input);
  return text.length > MAX_TOOL_INPUT_CHARS ? { truncated: `${text.slice(0, MAX_TOOL_INPUT_CHARS)}…` } : input;
}

/** Tells a run's order what the run has written; what is merely opened is none of its business. Answers how to end that. */
export function followWrittenArtifact(orderNow: () => OrderOfRun | null): () => void {
  let last = artifact.get().component;
  return artifact.subscribe(() => {
    const { artifactKind, componentName, component, componentWritten } = artifact.get();
    const isNew = component !== last;
    last = component;
    if (!isNew || !componentWritten || !agentRun.get().isRunning) return;
    orderNow()?.setArtifact({
      artifactKind,
      artifactName: componentName,
      componentName: artifactKind === 'component' ? componentName : '',
      platformId: platforms.get().active,
    });
  });
}
