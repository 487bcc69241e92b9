/**
 * A long order is megabytes of events. In a file that we have laid out ourselves they can be passed over as text, which
 * takes a tenth of the time of reading and writing them as JSON.
 */
import { isRecord } from '../../common/records.ts';
import type { WorkOrder } from '../../common/work-orders.ts';
import { formatJson } from '../files/json-file.ts';

export interface OpenedOrder {
  /** What is added to its lists joins those of the file. */
  order: WorkOrder;
  /** The text between the brackets of each list that was passed over. Null when the order holds the lists itself. */
  passedOver: Record<'messages' | 'events', string> | null;
}

/** Null for a text that holds no such order. */
export function parseOrder(id: string, text: string | null): WorkOrder | null {
  try {
    const order: unknown = JSON.parse(text ?? '');
    const isOrder =
      isRecord(order) &&
      // A copy that a sync program left beside the order is not a second one.
      order.id === id &&
      [order.title, order.status, order.createdAt, order.updatedAt].every((value) => typeof value === 'string') &&
      Array.isArray(order.messages) &&
      Array.isArray(order.events);
    return isOrder ? (order as unknown as WorkOrder) : null;
  } catch {
    return null;
  }
}

export function openOrder(id: string, text: string | null): OpenedOrder | null {
  const messages = text?.startsWith('{\n  "') ? findList(text, 'messages') : null;
  const events = text && messages && findList(text, 'events', messages.end);
  if (text && messages && events) {
    const rest = text.slice(0, messages.start) + text.slice(messages.end, events.start) + text.slice(events.end);
    const order = parseOrder(id, rest);
    const passedOver = {
      messages: text.slice(messages.start, messages.end),
      events: text.slice(events.start, events.end),
    };
    if (order) return { order, passedOver };
  }
  const order = parseOrder(id, text);
  return order && { order, passedOver: null };
}

export function formatOrder({ order, passedOver }: OpenedOrder): string {
  if (!passedOver) return formatJson(order);
  let text = formatJson({ ...order, messages: [], events: [] });
  for (const name of ['messages', 'events'] as const) {
    const added = order[name].map((item) => `\n    ${JSON.stringify(item, null, 2).replaceAll('\n', '\n    ')}`);
    const before = passedOver[name].trimEnd();
    const items = [...(before ? [before] : []), ...added].join(',');
    const place = text.indexOf(opening(name)) + opening(name).length;
    text = `${text.slice(0, place)}${items && `${items}\n  `}${text.slice(place)}`;
  }
  return text;
}

/** Within a text of JSON a line never breaks, so a line with this indentation is the order's own. */
const opening = (name: string) => `\n  "${name}": [`;

function findList(text: string, name: string, from = 0): { start: number; end: number } | null {
  const found = text.indexOf(opening(name), from);
  if (found === -1) return null;
  const start = found + opening(name).length;
  if (text[start] === ']') return { start, end: start };
  const end = text.indexOf('\n  ]', start);
  return text.startsWith('\n    {', start) && end !== -1 ? { start, end: end + '\n  '.length } : null;
}
