/*
 * Shows what has been recorded in a work order, as a chat transcript and as an audit log. The
 * transcript starts with the latest messages and reveals earlier ones in steps, while the log
 * hands its events to a `LongList` with a fixed row height. Both are memoized and redraw only when
 * their props or own state change, so an order must come with a new array when something is added;
 * pushing to the old one would go unnoticed.
 */
import { memo, useMemo, useState } from 'react';
import type { WorkOrder } from '../../../common/project/work-orders.ts';
import { ChatMarkdown, SentMessage } from '../../agent/said-text.tsx';
import { AgentMessage, Badge, Button, Card, LongList } from '../../kit/kit.ts';
import { auditEventSummary, countToolCalls } from './audit-summary.ts';
import { formatDateTime } from './order-texts.ts';

/** As many messages as a designer looks through at once; each costs the page about as much as ten events. */
const MESSAGES_AT_ONCE = 100;

export const Transcript = memo(({ messages, isBound }: { messages: WorkOrder['messages']; isBound: boolean }) => {
  const [shown, setShown] = useState(MESSAGES_AT_ONCE);
  // Index of the first message on view. With 250 messages it is 150, after one click 50, and after
  // the next `Math.max` holds it at 0 and the button goes away. Adding `first` to the position
  // gives each message its index in the whole array as key, which stays the same when earlier ones
  // are put in front.
  const first = Math.max(0, messages.length - shown);
  return (
    <Card surface="inverted" padding="compact">
      <h3 className="work-orders__card-title">{`Chat transcript (${messages.length})`}</h3>
      {messages.length === 0 ? (
        <p className="work-orders__none">
          No recorded messages yet.{' '}
          {isBound
            ? 'Start a turn on the Components page — it will be captured here.'
            : 'Make this order active, then work from the Components page.'}
        </p>
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it
        <div className="work-orders__transcript" role="log" aria-label="Chat transcript" tabIndex={0}>
          {first > 0 && (
            <Button variant="ghost" size="small" onClick={() => setShown(shown + MESSAGES_AT_ONCE)}>
              {`Show earlier messages (${first})`}
            </Button>
          )}
          {messages.slice(first).map(({ role, text, at }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: messages only ever join at the end
            <AgentMessage key={first + place} author={role === 'user' ? 'user' : 'agent'} size="sm" density="compact">
              <time className="work-orders__message-time" dateTime={at}>
                {formatDateTime(at)}
              </time>
              {role === 'user' ? <SentMessage text={text} /> : <ChatMarkdown text={text} />}
            </AgentMessage>
          ))}
        </div>
      )}
    </Card>
  );
});
// The component is an arrow function passed straight to `memo`, so it has no name of its own for
// React's developer tools.
Transcript.displayName = 'Transcript';

export const AuditLog = memo(({ events }: { events: WorkOrder['events'] }) => {
  // Counting walks the entire log, so it is done again only for a new `events` array. Names are
  // unique in the result, which lets them serve as keys for the badges.
  const tools = useMemo(() => countToolCalls(events), [events]);
  return (
    <Card surface="inverted" padding="compact">
      <h3 className="work-orders__card-title">{`Audit log (${events.length} events)`}</h3>
      {tools.length > 0 && (
        <div className="work-orders__tools">
          {tools.map(([name, count]) => (
            <Badge key={name} size="extra-small">{`${name} ×${count}`}</Badge>
          ))}
        </div>
      )}
      {events.length === 0 ? <p className="work-orders__none">No events recorded.</p> : <EventList events={events} />}
    </Card>
  );
});
AuditLog.displayName = 'AuditLog';

function EventList({ events }: { events: WorkOrder['events'] }) {
  return (
    // The keyboard has to be able to scroll it.
    <LongList className="work-orders__events" aria-label="Audit log" tabIndex={0} rows={events} rowHeight={28}>
      {(event, index) => {
        // Worked out inside the row function and used twice, as the visible text and as the
        // tooltip. Texts that `auditEventSummary` has shortened are shortened in the tooltip too.
        const summary = auditEventSummary(event);
        return (
          // Events only ever join at the end.
          <li key={index} className="work-orders__event" data-kind={event.kind}>
            <time dateTime={event.at}>{formatDateTime(event.at)}</time>
            <span className="work-orders__event-kind">{event.kind}</span>
            <span className="work-orders__event-summary" title={summary}>
              {summary}
            </span>
          </li>
        );
      }}
    </LongList>
  );
}
