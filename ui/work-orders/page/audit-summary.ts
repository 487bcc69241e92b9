/*
 * Turns recorded work order events into short display texts and tool calls into counts.
 * `auditEventSummary` picks the text by the event's kind and gives an empty one for a kind it
 * doesn't list, while `countToolCalls` goes through a whole log and counts its `tool_use` events
 * by name. Neither changes what it is given.
 */
import { usageFigures, type WorkOrderEvent } from '../../../common/project/work-orders.ts';
import { truncateText } from './order-texts.ts';

/** One line for each event of the log. */
export function auditEventSummary(event: WorkOrderEvent): string {
  switch (event.kind) {
    case 'turn_start': {
      const images = event.imageCount ? ` (+${event.imageCount} img)` : '';
      // A missing provider or model is dropped before joining, so no stray slash is left: `own`
      // and `large` give `own/large`, `large` alone gives `large`.
      const model = [event.provider, event.model].filter(Boolean).join('/');
      return `${model} — ${truncateText(event.text, 200)}${images}`;
    }
    case 'turn_end':
      return event.stopReason ? `stop: ${event.stopReason}` : '';
    case 'usage': {
      const { total, cached, seconds, tokensPerSecond } = usageFigures(event);
      return [
        `${total.toLocaleString()} tokens`,
        `${tokensPerSecond} tok/s`,
        `${seconds}s`,
        ...(cached > 0 ? [`${cached.toLocaleString()} cached`] : []),
      ].join(' · ');
    }
    case 'assistant_text':
      return truncateText(event.text, 200);
    case 'tool_use':
      return event.name;
    case 'tool_result':
      return `${event.name}${event.isError ? ' · ERROR' : ''} — ${truncateText(event.result, 160)}`;
    case 'questionnaire_presented':
      return `${event.questionCount} question(s)`;
    case 'questionnaire_answered':
      return event.status;
    case 'error':
      return event.message;
    case 'note':
      return event.text;
    default:
      return '';
  }
}

/** How often each tool was called: most first, equal ones in the order of their first call. */
export function countToolCalls(events: readonly WorkOrderEvent[]): [name: string, count: number][] {
  const counts = new Map<string, number>();
  for (const event of events) {
    if (event.kind === 'tool_use') counts.set(event.name, (counts.get(event.name) ?? 0) + 1);
  }
  // A Map lists its keys as they were first added and the sort is stable, which keeps equal counts
  // in that order.
  return [...counts].sort(([, one], [, other]) => other - one);
}
