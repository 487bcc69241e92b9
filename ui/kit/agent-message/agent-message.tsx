/*
 * Draws one message under the name of whoever said it and marks a failed one in that line. Retry
 * appears when three things meet: the message failed, it is the agent's and there is a handler.
 */
import './agent-message.css';
import { RotateCw } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';

export interface AgentMessageProps extends ComponentProps<'article'> {
  author?: 'user' | 'agent';
  status?: 'normal' | 'error';
  size?: 'sm' | 'md' | 'lg';
  density?: 'comfortable' | 'compact';
  inverted?: boolean;
  /** Offered on a failed message of the agent only. */
  onRetry?: (() => void) | undefined;
}

export function AgentMessage({
  author = 'agent',
  status = 'normal',
  size = 'md',
  density = 'comfortable',
  inverted = false,
  onRetry,
  className,
  children,
  ...rest
}: AgentMessageProps) {
  const failed = status === 'error';
  // A normal status adds no modifier: the defaults give agent, md and comfortable.
  const modifiers = [author, failed && 'error', size, density, inverted && 'inverted'];
  // The alert role is on the content rather than on the article, which keeps the Retry button out
  // of the alert. `onRetry` is called without arguments, so the click event doesn't leak to the
  // caller.
  return (
    <article {...rest} className={memberClass('agent-message', modifiers, className)}>
      <div className="agent-message__content" role={failed ? 'alert' : undefined}>
        <p className="agent-message__author">
          {author === 'user' ? 'You' : 'Agent'}
          {failed && ' · Failed'}
        </p>
        <div className="agent-message__body">{children}</div>
      </div>
      {failed && author === 'agent' && onRetry && (
        <Button
          className="agent-message__retry"
          variant="secondary"
          size="small"
          inverted={inverted}
          leadingIcon={<Icon icon={RotateCw} size="small" />}
          onClick={() => onRetry()}
        >
          Retry
        </Button>
      )}
    </article>
  );
}
AgentMessage.displayName = 'AgentMessage';
