/*
 * Lists the outcome of each validation of a component, and from there a check can be started or
 * one found issue handed to the agent. The outcomes aren't kept here: they are worked out anew
 * from the run's events and the files whenever either changes. Local state holds just whether the
 * list is open and which checks were started from it and haven't ended yet. AuditChecklist lays
 * the second over the derived outcomes, leaves out checks that aren't offered, and gives one row's
 * data to Item, which draws it.
 */
import './checks/audit-checklist.css';
import { ChevronDown, ChevronRight, CircleAlert, CircleCheck, CircleDashed } from 'lucide-react';
import { useId, useMemo, useState } from 'react';
import type { AgentEvent } from '../../common/agent/agent-events.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../common/checks/platform-audits.ts';
import { Badge, Button, Icon, Spinner } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { noticeFailure } from '../workspace/notice.ts';
import { platforms } from '../workspace/platforms.ts';
import { type AuditItem, auditItems, RUNNING } from './checks/audit-items.ts';
import type { CheckedFiles } from './checks/checked-files.ts';
import { offeredChecks, runCheck } from './checks/studio-checks.ts';

/**
 * Without `onFixIssue` the issues are still listed, but have no Fix button. Without
 * `accessibility` that audit goes through `runCheck` like the others, and its row shows only if
 * the platform offers it.
 */
export interface AuditChecklistProps {
  /** The events of the current run, after what the checks of earlier ones have found. */
  events: readonly AgentEvent[];
  /** What the files hold; null while a run may change them. */
  files: CheckedFiles | null;
  /** Has the agent mend one issue that a tool has found. */
  onFixIssue?: (toolName: string, issue: string) => void;
  /** The agent is at work. */
  isDisabled?: boolean;
  /** On the canvas the stories are there already. */
  accessibility?: { isRunning: boolean; run: () => void } | null;
}

/**
 * Item looks its display up by status, so each AuditStatus needs an entry here. `as const` keeps
 * the variants as literal types rather than plain strings. "outdated" and "pending" differ in
 * their label alone.
 */
const AUDIT_STATUS_DISPLAY = {
  passed: { label: 'Passed', variant: 'success', icon: <Icon icon={CircleCheck} size="small" tone="success" /> },
  failed: { label: 'Failed', variant: 'error', icon: <Icon icon={CircleAlert} size="small" tone="error" /> },
  outdated: {
    label: 'before the last change',
    variant: 'neutral',
    icon: <Icon icon={CircleDashed} size="small" tone="muted" />,
  },
  pending: { label: 'Not run', variant: 'neutral', icon: <Icon icon={CircleDashed} size="small" tone="muted" /> },
  running: { label: 'Running', variant: 'info', icon: <Spinner size="small" label="Audit running" /> },
} as const;

/** How the validations went, whoever asked for them. */
export function AuditChecklist({
  events,
  files,
  onFixIssue,
  isDisabled = false,
  accessibility = null,
}: AuditChecklistProps) {
  // The panel has nothing else in it.
  const [isOpen, setIsOpen] = useState(true);
  // Compared by identity: an event pushed into the same array wouldn't show up. While `files` is
  // null, outcomes aren't compared with the files, so a started check counts as running.
  const items = useMemo(() => auditItems(events, files), [events, files]);
  // Tool names, not item ids. It is a list because several checks may run side by side.
  const [running, setRunning] = useState<readonly string[]>([]);
  // `offeredChecks` takes no argument, so the conventions are subscribed to here just to have it
  // asked again when they change.
  const conventions = useStore(platforms, (now) => now.conventions);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they say which there are
  const offered = useMemo(offeredChecks, [conventions]);
  const run = async (name: string) => {
    // This audit reports its progress through `accessibility.isRunning`, so its name isn't added
    // to `running`.
    if (name === ACCESSIBILITY_AUDIT_ID && accessibility) return accessibility.run();
    setRunning((now) => [...now, name]);
    // The failure is caught before the name is removed. A rejection that got through would skip
    // the next step and leave the row on "Running", with its button disabled.
    await runCheck(name).catch(noticeFailure('The check couldn’t be run'));
    // Updates from the current list, since other checks may have started or ended during the wait.
    setRunning((now) => now.filter((other) => other !== name));
  };
  // Ties the toggle to its list. The list is only in the page while open, so `aria-controls` is
  // left out when closed.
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
          {items.map((item) => {
            const { id, toolName } = item;
            const isAccessibility = toolName === ACCESSIBILITY_AUDIT_ID;
            // With only `check_accessibility` offered, two of the three items are dropped here. A
            // given `accessibility` brings its row in even if the platform doesn't offer that
            // check.
            if (!offered.includes(toolName) && !(isAccessibility && accessibility)) return null;
            const isRunning = running.includes(toolName) || (isAccessibility && accessibility?.isRunning === true);
            // RUNNING holds nothing but a status, so the spread replaces only that: a row that
            // failed with "2 issues found" shows the spinner and keeps its reason and issues until
            // a new outcome comes.
            return (
              <Item
                key={id}
                item={isRunning ? { ...item, ...RUNNING } : item}
                onFixIssue={onFixIssue}
                isDisabled={isDisabled}
                onRun={() => run(toolName)}
              />
            );
          })}
        </ul>
      )}
    </section>
  );
}
AuditChecklist.displayName = 'AuditChecklist';

interface ItemProps {
  item: AuditItem;
  onFixIssue: AuditChecklistProps['onFixIssue'];
  isDisabled: boolean;
  onRun: () => void;
}

/**
 * Outcomes such as "passed" carry no `issues`, hence the empty default. The buttons' `aria-label`
 * names the check or the issue, because their visible text is the same in each row.
 */
function Item({ item: { label, toolName, status, reason, issues = [] }, onFixIssue, isDisabled, onRun }: ItemProps) {
  const display = AUDIT_STATUS_DISPLAY[status];
  return (
    <li className={`audit-checklist__item audit-checklist__item--${status}`}>
      <span className="audit-checklist__icon">{display.icon}</span>
      <div className="audit-checklist__body">
        <span className="audit-checklist__label">{label}</span>
        <Button
          variant="secondary"
          size="small"
          className="audit-checklist__run"
          disabled={isDisabled || status === 'running'}
          aria-label={`Run: ${label}`}
          onClick={onRun}
        >
          Run
        </Button>
        <p className="audit-checklist__reason">
          <Badge size="extra-small" variant={display.variant}>
            {display.label}
          </Badge>
          {reason}
        </p>
        {issues.length > 0 && (
          <ul className="audit-checklist__issues">
            {issues.map((issue, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a validator may find the same fault twice
              <li key={index} className="audit-checklist__issue">
                <span className="audit-checklist__issue-text">{issue}</span>
                {onFixIssue && (
                  <Button
                    variant="secondary"
                    size="small"
                    disabled={isDisabled}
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
