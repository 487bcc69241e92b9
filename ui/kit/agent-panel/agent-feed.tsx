/*
 * Draws a conversation as a scrolling list and picks the kit part that fits each item's type.
 * Looks and handlers go down unchanged from the feed to the entries, and answers come back up with
 * the id of the entry they belong to. The feed itself holds just the two elements that
 * `useFollowingScroll` works on.
 */
import { X } from 'lucide-react';
import { memo, useRef } from 'react';
import {
  AgentCommandConfirmation,
  type AgentCommandConfirmationProps,
} from '../agent-command-confirmation/agent-command-confirmation.tsx';
import { AgentMessage, type AgentMessageProps } from '../agent-message/agent-message.tsx';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';
import { Plan, type PlanProps } from '../plan/plan.tsx';
import { useFollowingScroll } from './following-scroll.ts';

/** An entry of the conversation. One that stays the same object is not drawn again when others are added. */
export type AgentPanelItem =
  | { id: string; type: 'plan'; plan: PlanProps }
  /** A line that nobody has said, such as how the work ended. */
  | { id: string; type: 'note'; content: React.ReactNode }
  | {
      id: string;
      type: 'message';
      author: 'user' | 'agent';
      status?: 'normal' | 'error';
      content: React.ReactNode;
    }
  | {
      id: string;
      type: 'command_confirmation';
      request: Omit<AgentCommandConfirmationProps, 'requestId' | 'onApprove' | 'onReject'>;
    };

/**
 * An undefined handler takes its button away. The keys are not optional, so whoever passes them on
 * can't forget one unnoticed.
 */
export interface FeedEvents {
  onApproveCommand: ((id: string) => void) | undefined;
  onRejectCommand: ((id: string) => void) | undefined;
  onRetry: ((id: string) => void) | undefined;
  onDismiss: ((id: string) => void) | undefined;
}

/**
 * `size` reaches messages and command requests, but not plans or notes.
 */
interface Looks {
  size: NonNullable<AgentMessageProps['size']>;
  density: 'comfortable' | 'compact';
  inverted: boolean;
}

interface AgentFeedProps extends FeedEvents, Looks {
  items: AgentPanelItem[];
}

/** Drawn anew only when the conversation changes, not with every letter that is typed below it. */
export const AgentFeed = memo(function AgentFeed({ items, ...shared }: AgentFeedProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLOListElement>(null);
  // The last argument tells whether the newest item is a command request, which has to come into
  // sight from its beginning. For an empty conversation `at(-1)` is undefined and the flag false.
  const noteScroll = useFollowingScroll(
    scroller,
    list,
    items.map((item) => item.id),
    items.at(-1)?.type === 'command_confirmation',
  );
  // The live region asks for added entries to be read out, not for changes of text within an old
  // one.
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard can't scroll a conversation that has no buttons.
    <div className="agent-panel__feed" ref={scroller} onScroll={noteScroll} tabIndex={0}>
      <ol
        className="agent-panel__entries"
        ref={list}
        aria-label="Conversation"
        aria-live="polite"
        aria-relevant="additions"
      >
        {items.map((item) => (
          <Entry key={item.id} item={item} {...shared} />
        ))}
      </ol>
    </div>
  );
});

/**
 * Skipped only while the shared props are the same too: one new callback draws all entries again.
 */
const Entry = memo(function Entry({ item, ...shared }: FeedEvents & Looks & { item: AgentPanelItem }) {
  return (
    <li className={memberClass('agent-panel__entry', [item.type])}>
      <EntryContent item={item} {...shared} />
    </li>
  );
});

function EntryContent({
  item,
  size,
  density,
  inverted,
  onApproveCommand,
  onRejectCommand,
  onRetry,
  onDismiss,
}: FeedEvents & Looks & { item: AgentPanelItem }) {
  if (item.type === 'plan') {
    // Density and inversion come after the plan's own props and so win over them.
    return (
      <>
        <Plan {...item.plan} density={density} inverted={inverted} />
        {onDismiss && (
          <Button
            className="agent-panel__dismiss"
            variant="tertiary"
            size="small"
            inverted={inverted}
            leadingIcon={<Icon icon={X} size="small" />}
            onClick={() => onDismiss(item.id)}
          >
            Dismiss plan
          </Button>
        )}
      </>
    );
  }
  if (item.type === 'note') return <p className="agent-panel__note">{item.content}</p>;
  if (item.type === 'message') {
    // `onRetry` is wrapped only if there is one. An arrow function made in any case would count as
    // a handler and bring up a Retry button that does nothing.
    return (
      <AgentMessage
        author={item.author}
        status={item.status ?? 'normal'}
        size={size}
        density={density}
        inverted={inverted}
        onRetry={onRetry && (() => onRetry(item.id))}
      >
        {item.content}
      </AgentMessage>
    );
  }
  // Whatever is left here is a command request, so a new item type needs its branch above. The
  // handlers go through unwrapped, because the confirmation calls them with `requestId`, which is
  // the item's id.
  return (
    <AgentCommandConfirmation
      {...item.request}
      requestId={item.id}
      size={size}
      density={density}
      inverted={inverted}
      onApprove={onApproveCommand}
      onReject={onRejectCommand}
    />
  );
}
