/*
 * Draws a conversation with an agent as one landmark: heading with item count and status, optional
 * activity log, the feed, and the composer with the auto-approve switch. Items and the draft
 * belong to the host or to the composer; the auto-approve setting is the only state that this
 * component handles itself. What the reader does in the feed comes back as an item's id through
 * the four handlers wrapped by `useSteadyHandler`, while sending, stopping and draft changes go
 * from the composer straight to the host. The status is used twice, for the text in the header and
 * for the composer.
 */
import './agent-panel.css';
import { ChevronRight } from 'lucide-react';
import { type ComponentProps, type ReactNode, useCallback, useId, useLayoutEffect, useRef } from 'react';
import { ArcBurst } from '../arc-burst/arc-burst.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Icon } from '../icon/icon.tsx';
import { PromptComposer } from '../prompt-composer/prompt-composer.tsx';
import { Toggle } from '../toggle/toggle.tsx';
import { AgentFeed, type AgentPanelItem } from './agent-feed.tsx';

export type { AgentPanelItem } from './agent-feed.tsx';

/**
 * The native `title` and `children` are left out because the heading takes a plain string and the
 * content is built from `items`.
 */
export interface AgentPanelProps extends Omit<ComponentProps<'aside'>, 'title' | 'children'> {
  /** Oldest first. */
  items: AgentPanelItem[];
  title?: string;
  activity?: ReactNode;
  /**
   * Shown only together with `activity`. A count of 0 is still drawn, since the check is for
   * undefined.
   */
  activityCount?: number;
  contextLabel?: ReactNode;
  /** Above the field: what travels with the next message. */
  composerContext?: ReactNode;
  placeholder?: string;
  /**
   * Passed on with `defaultDraft` and `onDraftChange` to the composer untouched, so the panel
   * itself never knows what has been typed.
   */
  draft?: string;
  defaultDraft?: string;
  onDraftChange?: (draft: string) => void;
  status?: 'idle' | 'sending' | 'error';
  errorMessage?: string;
  size?: 'sm' | 'md' | 'lg';
  density?: 'comfortable' | 'compact';
  inverted?: boolean;
  onSend?: (text: string) => void;
  onStop?: () => void;
  onApproveCommand?: (id: string) => void;
  onRejectCommand?: (id: string) => void;
  /**
   * The panel shows this setting and reports its changes but approves nothing by itself: acting on
   * it is up to the host.
   */
  autoApproveCommands?: boolean;
  defaultAutoApproveCommands?: boolean;
  onAutoApproveCommandsChange?: (autoApprove: boolean) => void;
  onRetry?: (id: string) => void;
  onDismiss?: (id: string) => void;
}

/**
 * Needs one entry for each value of `status`, because the header looks its text up here without a
 * fallback.
 */
const STATUS_TEXTS = { idle: 'Ready', sending: 'Updating', error: 'Needs attention' };

/** The conversation with the agent: what was said, planned and asked for, and the field for what comes next. */
export function AgentPanel({
  items,
  title = 'Chat',
  activity,
  activityCount,
  contextLabel,
  composerContext,
  placeholder = 'What would you like changed?',
  draft,
  defaultDraft,
  onDraftChange,
  status = 'idle',
  errorMessage,
  size = 'md',
  density = 'comfortable',
  inverted = true,
  onSend,
  onStop,
  onApproveCommand,
  onRejectCommand,
  autoApproveCommands,
  defaultAutoApproveCommands = false,
  onAutoApproveCommandsChange,
  onRetry,
  onDismiss,
  className,
  ...rest
}: AgentPanelProps) {
  // One generated id serves two elements by suffix, the heading and the approval help, so several
  // panels on a page don't share ids.
  const id = useId();
  const [autoApprove, setAutoApprove] = useControlled(
    autoApproveCommands,
    defaultAutoApproveCommands,
    onAutoApproveCommandsChange,
  );
  // `rest` is spread first, so the panel's own class list and `aria-labelledby` win over the
  // host's; a host's `className` is merged instead. The `useSteadyHandler` calls inside this
  // markup are hooks: they have to stay outside conditional parts such as the activity log, or
  // their order would change between renders.
  return (
    <aside
      {...rest}
      className={memberClass('agent-panel', [size, density, inverted && 'inverted'], className)}
      aria-labelledby={`${id}-title`}
    >
      <ArcBurst className="agent-panel__artwork" variant="spectrum" orientation="top-right" />
      <header className="agent-panel__header">
        <div>
          <h2 className="agent-panel__title" id={`${id}-title`}>
            {title} <span className="agent-panel__count">({items.length})</span>
          </h2>
          <p className="agent-panel__subtitle">Agent workspace</p>
        </div>
        <p className={memberClass('agent-panel__status', [status])} role="status">
          {STATUS_TEXTS[status]}
        </p>
      </header>
      {activity != null && (
        <details className="agent-panel__activity">
          <summary className="agent-panel__activity-summary">
            <Icon icon={ChevronRight} size="small" className="agent-panel__chevron" />
            Activity log
            {activityCount !== undefined && <span className="agent-panel__activity-count">{activityCount}</span>}
          </summary>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to reach a log that scrolls. */}
          <div className="agent-panel__activity-content" tabIndex={0}>
            {activity}
          </div>
        </details>
      )}
      <AgentFeed
        items={items}
        size={size}
        density={density}
        inverted={inverted}
        onApproveCommand={useSteadyHandler(onApproveCommand)}
        onRejectCommand={useSteadyHandler(onRejectCommand)}
        onRetry={useSteadyHandler(onRetry)}
        onDismiss={useSteadyHandler(onDismiss)}
      />
      <footer className="agent-panel__footer">
        {composerContext}
        <PromptComposer
          text={draft}
          defaultText={defaultDraft}
          onTextChange={onDraftChange}
          onSend={onSend}
          onStop={onStop}
          contextLabel={contextLabel}
          status={status}
          errorMessage={errorMessage}
          size={size}
          density={density}
          inverted={inverted}
          label="Reply to agent"
          placeholder={placeholder}
        />
        <div className="agent-panel__approval">
          <Toggle
            size="small"
            inverted={inverted}
            checked={autoApprove}
            onChange={(event) => setAutoApprove(event.currentTarget.checked)}
            aria-describedby={`${id}-approval`}
          >
            Auto-approve commands
          </Toggle>
          <p className="agent-panel__approval-help" id={`${id}-approval`}>
            Runs every command the agent asks for, until you close Corvalen.
          </p>
        </div>
      </footer>
    </aside>
  );
}
AgentPanel.displayName = 'AgentPanel';

/** The same function for as long as there is a handler: hosts often pass a new one each time, and the feed is long. */
function useSteadyHandler(handler: ((id: string) => void) | undefined) {
  // Holds the host's newest handler, which `steady` looks up at the moment of the call.
  const latest = useRef(handler);
  // Without a dependency list this runs after every commit, before the browser paints, so an event
  // can't meet an outdated handler. Writing the ref during render could store the handler of a
  // render that React then drops.
  useLayoutEffect(() => {
    latest.current = handler;
  });
  // The empty list keeps one function for the life of the component. If the host goes from handler
  // A to handler B, the feed gets the same function as before, and the next press calls B.
  const steady = useCallback((id: string) => latest.current?.(id), []);
  // Without a handler the result is undefined, not a function that does nothing, so the feed can
  // still tell that the host offers no such action.
  return handler && steady;
}
