/**
 * A long order is megabytes of events. In a file that we have laid out ourselves they can be passed over as they are,
 * which takes a tenth of the time of reading and writing them as JSON. Texts here have a character for each byte.
 */

import type { WorkOrder } from '../../common/project/work-orders.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { formatJson } from '../files/json-file.ts';

export interface OpenedOrder {
  /** What is added to its lists joins those of the file. */
  order: WorkOrder;
  /** The text between the brackets of each list that was passed over. Null when the order holds the lists itself. */
  passedOver: Record<'messages' | 'events', string> | null;
}

/** Null for a file that isn't there or holds no such order. */
export function parseOrder(id: string, bytes: Buffer | null): WorkOrder | null {
  const order = jsonRecord(String(bytes));
  const isOrder =
    // A copy that a sync program left beside the order is not a second one.
    order?.id === id &&
    [order.title, order.status, order.createdAt, order.updatedAt].every((value) => typeof value === 'string') &&
    Array.isArray(order.messages) &&
    Array.isArray(order.events);
  return isOrder ? (order as unknown as WorkOrder) : null;
}

export function openOrder(id: string, bytes: Buffer | null): OpenedOrder | null {
  const text = bytes?.toString('latin1');
  const messages = text?.startsWith('{\n  "') ? findList(text, 'messages') : null;
  const events = text && messages && findList(text, 'events', messages.end);
  if (text && messages && events) {
    const rest = text.slice(0, messages.start) + text.slice(messages.end, events.start) + text.slice(events.end);
    const order = parseOrder(id, Buffer.from(rest, 'latin1'));
    const passedOver = {
      messages: text.slice(messages.start, messages.end),
      events: text.slice(events.start, events.end),
    };
    if (order) return { order, passedOver };
  }
  const order = parseOrder(id, bytes);
  return order && { order, passedOver: null };
}

export function formatOrder({ order, passedOver }: OpenedOrder): Buffer {
  if (!passedOver) return Buffer.from(formatJson(order));
  let text = inBytes(formatJson({ ...order, messages: [], events: [] }));
  for (const name of ['messages', 'events'] as const) {
    const added = order[name].map((item) =>
      inBytes(`\n    ${JSON.stringify(item, null, 2).replaceAll('\n', '\n    ')}`),
    );
    const before = passedOver[name].trimEnd();
    const items = [...(before ? [before] : []), ...added].join(',');
    const place = text.indexOf(opening(name)) + opening(name).length;
    text = `${text.slice(0, place)}${items && `${items}\n  `}${text.slice(place)}`;
  }
  return Buffer.from(text, 'latin1');
}

function inBytes(text: string): string {
  return Buffer.from(text).toString('latin1');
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
