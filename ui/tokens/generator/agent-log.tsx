/*
 * Renders the events of a run as a list that unfolds below a button. One filter decides which
 * events count, and both the number on the button and the entries come from its result. The type
 * of an event then gives its entry a class and a line of text.
 */
import './agent-log.css';
import { Check, ChevronDown, ChevronRight, CircleAlert } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import { Button, Icon } from '../../kit/kit.ts';

/**
 * A type added here needs a case in `lineOf` as well, or its entry stays empty.
 */
const LOGGED: readonly AgentEvent['type'][] = [
  'tool_use_start',
  'tool_result',
  'usage',
  'rate_limit',
  'turn_complete',
  'error',
];

export const loggedAgentEvents = (events: readonly AgentEvent[]): AgentEvent[] =>
  events.filter(({ type }) => LOGGED.includes(type));

/** What a run did, step by step, for whoever wants to know. */
export function AgentLog({ events }: { events: readonly AgentEvent[] }) {
  const [isOpen, setIsOpen] = useState(false);
  const id = useId();
  const logged = loggedAgentEvents(events);
  // This has to stay below the hooks, which React expects in the same order on every render.
  if (logged.length === 0) return null;
  // `aria-controls` is set only while the list is rendered, since the id exists nowhere before.
  return (
    <div className="agent-log">
      <Button
        variant="tertiary"
        size="small"
        leadingIcon={<Icon icon={isOpen ? ChevronDown : ChevronRight} size="small" />}
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        {`Activity log ${logged.length}`}
      </Button>
      {isOpen && (
        <ol className="agent-log__entries" id={id}>
          {logged.map((event, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows at its end
            <li key={index} className={`agent-log__entry ${modifierOf(event)}`.trim()}>
              {lineOf(event)}
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}

/**
 * A result counts as a success unless it is marked as an error; the start of a tool gets no
 * modifier.
 */
function modifierOf(event: AgentEvent): string {
  if (event.type === 'error' || (event.type === 'tool_result' && event.is_error)) return 'agent-log__entry--error';
  return event.type === 'tool_result' ? 'agent-log__entry--success' : '';
}

function lineOf(event: AgentEvent): ReactNode {
  switch (event.type) {
    case 'tool_use_start':
      return `→ ${event.name}`;
    case 'tool_result':
      // Compared with undefined, so that a duration of 0 is still shown.
      return `← ${event.name}: ${outcomeOf(event)}${event.durationMs === undefined ? '' : ` (${event.durationMs}ms)`}`;
    case 'usage': {
      const { inputTokens, outputTokens, cacheCreationInputTokens, cacheReadInputTokens, durationMs } = event;
      // Cached tokens count, too: 10 in, 20 out, 30 written to the cache and 40 read from it make
      // "100 tokens · 20 out".
      const total = inputTokens + outputTokens + cacheCreationInputTokens + cacheReadInputTokens;
      return `${total} tokens · ${outputTokens} out · ${(durationMs / 1000).toFixed(1)}s`;
    }
    case 'rate_limit':
      return `Rate limited · retrying in ${event.retryAfterSeconds}s · attempt ${event.attempt}`;
    case 'turn_complete':
      return (
        <>
          <Icon icon={Check} size="small" /> Done ({event.stop_reason})
        </>
      );
    case 'error':
      return (
        <>
          <Icon icon={CircleAlert} size="small" /> {event.error}
        </>
      );
    default:
      return null;
  }
}

const LONGEST_RESULT = 120;

function outcomeOf({ name, result }: ToolResultEvent): string {
  // The raw result would be the answers themselves, so only the quoted word is looked for in it.
  if (name === 'present_questionnaire') {
    return result.includes('"submitted"') ? 'Questionnaire answered' : 'Questionnaire skipped';
  }
  // A result of 121 characters loses its last one to the ellipsis; one of 120 stays whole.
  return result.length > LONGEST_RESULT ? `${result.slice(0, LONGEST_RESULT)}…` : result;
}
