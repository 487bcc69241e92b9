import './checks/audit-checklist.css';
import { ChevronDown, ChevronRight, CircleAlert, CircleCheck, CircleDashed } from 'lucide-react';
import { useId, useMemo, useState } from 'react';
import type { AgentEvent } from '../../common/agent/agent-events.ts';
import { Badge, Button, Icon, Spinner } from '../kit/kit.ts';
import { type AuditItem, auditItems } from './checks/audit-items.ts';

export interface AuditChecklistProps {
  /** The events of the current run, after what the checks of earlier ones have found. */
  events: readonly AgentEvent[];
  /** The run has ended. */
  isOver?: boolean;
  /** Has the agent mend one issue that a tool has found. */
  onFixIssue?: (toolName: string, issue: string) => void;
  isFixDisabled?: boolean;
}

const AUDIT_STATUS_DISPLAY = {
  passed: { label: 'Passed', variant: 'success', icon: <Icon icon={CircleCheck} size="small" tone="success" /> },
  failed: { label: 'Failed', variant: 'error', icon: <Icon icon={CircleAlert} size="small" tone="error" /> },
  pending: { label: 'Not run', variant: 'neutral', icon: <Icon icon={CircleDashed} size="small" tone="muted" /> },
  running: { label: 'Running', variant: 'info', icon: <Spinner size="small" label="Audit running" /> },
} as const;

/** How the validations of the agent's run went. */
export function AuditChecklist({ events, isOver, onFixIssue, isFixDisabled = false }: AuditChecklistProps) {
  // The panel has nothing else in it.
  const [isOpen, setIsOpen] = useState(true);
  const items = useMemo(() => auditItems(events, isOver), [events, isOver]);
  const listId = useId();
  return (
    <section className="audit-checklist" aria-label="Audit checklist">
      <header className="audit-checklist__header">
        <Button
          className="audit-checklist__toggle"
          variant="tertiary"
          size="small"
          leadingIcon={<Icon icon={isOpen ? ChevronDown : ChevronRight} size="small" />}
          aria-expanded={isOpen}
          aria-controls={isOpen ? listId : undefined}
          onClick={() => setIsOpen(!isOpen)}
        >
          Audit checklist
        </Button>
      </header>
      {isOpen && (
        <ul className="audit-checklist__items" id={listId}>
          {items.map((item) => (
            <Item key={item.id} item={item} onFixIssue={onFixIssue} isFixDisabled={isFixDisabled} />
          ))}
        </ul>
      )}
    </section>
  );
}
AuditChecklist.displayName = 'AuditChecklist';

interface ItemProps {
  item: AuditItem;
  onFixIssue: AuditChecklistProps['onFixIssue'];
  isFixDisabled: boolean;
}

function Item({ item: { label, toolName, status, reason, issues = [] }, onFixIssue, isFixDisabled }: ItemProps) {
  const display = AUDIT_STATUS_DISPLAY[status];
  return (
    <li className={`audit-checklist__item audit-checklist__item--${status}`}>
      <span className="audit-checklist__icon">{display.icon}</span>
      <div className="audit-checklist__body">
        <span className="audit-checklist__label">{label}</span>
        <Badge size="extra-small" variant={display.variant}>
          {display.label}
        </Badge>
        {reason && <p className="audit-checklist__reason">{reason}</p>}
        {issues.length > 0 && (
          <ul className="audit-checklist__issues">
            {issues.map((issue, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a validator may find the same fault twice
              <li key={index} className="audit-checklist__issue">
                <span className="audit-checklist__issue-text">{issue}</span>
                {onFixIssue && toolName && (
                  <Button
                    variant="secondary"
                    size="small"
                    disabled={isFixDisabled}
                    aria-label={`Fix: ${issue}`}
                    onClick={() => onFixIssue(toolName, issue)}
                  >
                    Fix
                  </Button>
                )}
              </li>
            ))}
          </ul>
        )}
      </div>
    </li>
  );
}
