/*
 * Lays a shell command before the user with its directory, the files it runs and the changes to
 * expect, and offers the answer buttons while the request is pending. It keeps no state: a press
 * hands the request's id to the caller, and the buttons stay until the caller changes the props.
 * The command, the directory and the contents of the files pass through `readableCommand`, so that
 * characters which hide or reorder text are seen written out.
 */
import './agent-command-confirmation.css';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Badge } from '../badge/badge.tsx';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { readableCommand } from './command-text.ts';

export interface AgentCommandConfirmationProps extends Omit<ComponentProps<'section'>, 'children'> {
  /**
   * Not drawn, but handed back with the answer, so one handler can serve many requests.
   */
  requestId: string;
  command: string;
  summary?: ReactNode;
  /** In the words of whoever asks, and marked as theirs. */
  reason?: string | undefined;
  /**
   * Shown as text and used for nothing else, so a label such as "Project root" will do.
   */
  workingDirectory: string;
  /** What runs of all that the asking agent has written itself. */
  files?: readonly { path: string; content: string }[] | undefined;
  /**
   * An empty list still draws its heading, unlike empty `files`.
   */
  expectedChanges: string[];
  /**
   * Any other status than pending removes the buttons, even if the handlers are still given.
   */
  status?: 'pending' | 'approved' | 'rejected';
  size?: 'sm' | 'md' | 'lg';
  density?: 'comfortable' | 'compact';
  inverted?: boolean;
  /**
   * Without a handler its button is left out; without both the whole row goes, which leaves a
   * pending request that can just be read.
   */
  onApprove?: ((requestId: string) => void) | undefined;
  onReject?: ((requestId: string) => void) | undefined;
}

/**
 * Indexed by the `status` prop, so a status added there needs its entry here to pass the type
 * check.
 */
const STATUSES = {
  pending: { variant: 'warning', text: 'Needs approval' },
  approved: { variant: 'success', text: 'Approved' },
  rejected: { variant: 'error', text: 'Rejected' },
} as const;

/**
 * The files are keyed by path, so a path should come once in the list.
 */
export function AgentCommandConfirmation({
  requestId,
  command,
  summary,
  reason,
  workingDirectory,
  files = [],
  expectedChanges,
  status = 'pending',
  size = 'md',
  density = 'comfortable',
  inverted = false,
  onApprove,
  onReject,
  className,
  ...rest
}: AgentCommandConfirmationProps) {
  // Generated, since several requests can stand in one conversation and each needs its own heading
  // id.
  const titleId = useId();
  const modifiers = [status, size, density, inverted && 'inverted'];
  // `aria-labelledby` comes after `rest`, so the section is named by its own heading whatever the
  // caller passes.
  return (
    <section
      {...rest}
      className={memberClass('agent-command-confirmation', modifiers, className)}
      aria-labelledby={titleId}
    >
      <header className="agent-command-confirmation__header">
        <h3 className="agent-command-confirmation__title" id={titleId}>
          Shell command approval
        </h3>
        <Badge size="small" variant={STATUSES[status].variant} inverted={inverted}>
          {STATUSES[status].text}
        </Badge>
      </header>
      {summary != null && <p className="agent-command-confirmation__summary">{summary}</p>}
      <dl className="agent-command-confirmation__fields">
        <div>
          <dt>Full command</dt>
          <dd>
            <figure className="agent-command-confirmation__command" aria-label="Full shell command">
              <pre>
                <code>{readableCommand(command)}</code>
              </pre>
            </figure>
          </dd>
        </div>
        <div>
          <dt>Working directory</dt>
          <dd>
            <code>{readableCommand(workingDirectory)}</code>
          </dd>
        </div>
        {files.length > 0 && (
          <div>
            <dt>Files that it runs, written by the agent</dt>
            {files.map(({ path, content }) => (
              <dd key={path}>
                <figure className="agent-command-confirmation__file" aria-label={path}>
                  <figcaption>{readableCommand(path)}</figcaption>
                  {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
                  <pre tabIndex={0}>
                    <code>{readableCommand(content)}</code>
                  </pre>
                </figure>
              </dd>
            ))}
          </div>
        )}
        {reason && (
          <div>
            <dt>The agent’s reason</dt>
            <dd className="agent-command-confirmation__reason">{reason}</dd>
          </div>
        )}
        <div>
          <dt>Expected changes</dt>
          <dd>
            <ul className="agent-command-confirmation__changes">
              {expectedChanges.map((change, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the texts come from outside and may repeat.
                <li key={index}>{change}</li>
              ))}
            </ul>
          </dd>
        </div>
      </dl>
      {status === 'pending' && (onReject || onApprove) && (
        <div className="agent-command-confirmation__actions">
          {onReject && (
            <Button size="small" inverted={inverted} onClick={() => onReject(requestId)}>
              Reject
            </Button>
          )}
          {onApprove && (
            <Button variant="secondary" size="small" inverted={inverted} onClick={() => onApprove(requestId)}>
              Allow command
            </Button>
          )}
        </div>
      )}
    </section>
  );
}
AgentCommandConfirmation.displayName = 'AgentCommandConfirmation';
