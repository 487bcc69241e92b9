/*
 * Draws one step of a plan as a list item with a marker, a title, a status badge and a panel that
 * folds. `status` chooses the badge, the sign in the marker and a class. The button and its panel
 * exist only when the error, the result or the details have content, and `useControlled` supplies
 * whether the panel is open.
 */
import './plan-step.css';
import { Check, ChevronDown, X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Badge, type BadgeVariant } from '../badge/badge.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { hasContent } from '../foundation/content.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Icon } from '../icon/icon.tsx';

/**
 * `planProgress` counts the steps that are "completed", and the spoken texts look for "running"
 * and "error". Each value also goes into the item's class names.
 */
export type PlanStepStatus = 'pending' | 'running' | 'completed' | 'error';

export interface PlanStepProps extends Omit<ComponentProps<'li'>, 'title' | 'children'> {
  title: ReactNode;
  status?: PlanStepStatus;
  details?: ReactNode;
  result?: ReactNode;
  /**
   * Shown whenever it has content, whatever `status` says: a pending step with an error still
   * lists it, but gets neither the sign nor the badge of a failure.
   */
  error?: ReactNode;
  expanded?: boolean;
  defaultExpanded?: boolean;
  onExpandedChange?: (expanded: boolean) => void;
  density?: 'comfortable' | 'compact';
  inverted?: boolean;
}

/**
 * The `Record` type demands an entry for each status, so a new one doesn't compile until it has a
 * badge.
 */
const STATUSES: Record<PlanStepStatus, { variant: BadgeVariant; text: string }> = {
  pending: { variant: 'neutral', text: 'Pending' },
  running: { variant: 'info', text: 'Running' },
  completed: { variant: 'success', text: 'Completed' },
  error: { variant: 'error', text: 'Error' },
};

export function PlanStep({
  title,
  status = 'pending',
  details,
  result,
  error,
  expanded,
  defaultExpanded = false,
  onExpandedChange,
  density = 'comfortable',
  inverted = false,
  className,
  ...rest
}: PlanStepProps) {
  // Keeps the ids of several steps apart; the button's label and `aria-controls` must point into
  // their own step.
  const id = useId();
  const panelId = `plan-step-panel-${id}`;
  // A closed panel is only hidden, not removed, so the target of `aria-controls` stays in the
  // document and the content keeps its state.
  const [open, setOpen] = useControlled(expanded, defaultExpanded, onExpandedChange);
  // The order here is the order on the page, with the error first. An error and a result without
  // details leave two parts. The heading also serves as the key and, for "Error", selects the
  // class, so a change of wording must be made there too.
  const parts = [
    { heading: 'Error', content: error },
    { heading: 'Result', content: result },
    { heading: 'Details', content: details },
  ].filter(({ content }) => hasContent(content));
  return (
    <li {...rest} className={memberClass('plan-step', [status, density, inverted && 'inverted'], className)}>
      <span className="plan-step__rail" aria-hidden="true">
        <span className="plan-step__marker">
          {status === 'completed' && <Check className="plan-step__sign" />}
          {status === 'error' && <X className="plan-step__sign" />}
        </span>
      </span>
      <div className="plan-step__content">
        <div className="plan-step__header">
          <span id={`${id}-title`} className="plan-step__title">
            {title}
          </span>
          <Badge size="extra-small" variant={STATUSES[status].variant} inverted={inverted}>
            {STATUSES[status].text}
          </Badge>
        </div>
        {parts.length > 0 && (
          <>
            <button
              id={`${id}-disclosure`}
              type="button"
              className="plan-step__disclosure"
              // Its own words are those of every other step.
              aria-labelledby={`${id}-disclosure ${id}-title`}
              aria-expanded={open}
              aria-controls={panelId}
              onClick={() => setOpen(!open)}
            >
              {open ? 'Hide details' : 'Show details'}
              <Icon icon={ChevronDown} size="small" className="plan-step__chevron" />
            </button>
            <div className="plan-step__panel" id={panelId} hidden={!open}>
              {parts.map(({ heading, content }) => (
                <div key={heading} className={memberClass('plan-step__part', [heading === 'Error' && 'error'])}>
                  <strong className="plan-step__part-heading">{heading}</strong>
                  <div className="plan-step__part-content">{content}</div>
                </div>
              ))}
            </div>
          </>
        )}
      </div>
    </li>
  );
}
PlanStep.displayName = 'PlanStep';
