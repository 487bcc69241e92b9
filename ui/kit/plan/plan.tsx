/*
 * Renders a plan as a section with a heading, a state badge, overall progress, the list of steps,
 * optional feedback and the approve and reject buttons. `state` decides most of what is offered:
 * feedback can be edited and the plan judged only in `ready`, while the other states mark the
 * section as busy. The comment text and the attached file are held at this level through
 * `useControlled`, and `PlanAttachment` hands back both file changes and messages to speak.
 * Progress is worked out once and feeds both the bar and a hidden live region; a second hidden
 * region, an alert, carries the failure text derived from the steps.
 */
import './plan.css';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import { Badge } from '../badge/badge.tsx';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Heading, type HeadingProps } from '../heading/heading.tsx';
import { Label } from '../label/label.tsx';
import { ProgressBar } from '../progress-bar/progress-bar.tsx';
import { Spinner } from '../spinner/spinner.tsx';
import { TextArea } from '../text-area/text-area.tsx';
import { PlanAttachment } from './plan-attachment.tsx';
import { type PlanState, planFailureText, planProgress, planStatusText } from './plan-progress.ts';
import { PlanStep, type PlanStepProps } from './plan-step.tsx';

/**
 * Density and inversion are left out because the plan sets them for all its steps alike; in the
 * render they follow the spread of the record, so they would win even over stray values.
 */
export interface PlanStepRecord extends Omit<PlanStepProps, 'id' | 'density' | 'inverted'> {
  /**
   * Serves as the React key and is taken off before the rest reaches `PlanStep`, so it must be
   * unique within `steps` and stay with its step when the list changes.
   */
  id: string;
}

/**
 * The section's own `title` is a plain string attribute and its children are composed here, so
 * both are dropped from the native props.
 */
export interface PlanProps extends Omit<ComponentProps<'section'>, 'title' | 'children'> {
  title?: ReactNode;
  state?: PlanState;
  /**
   * An empty list shows a spinner with a waiting text while `generating`; in the other states it
   * gives a list without entries.
   */
  steps: PlanStepRecord[];
  /** In per cent; left out, the share of completed steps. */
  progress?: number;
  density?: 'comfortable' | 'compact';
  inverted?: boolean;
  /**
   * Covers the image as well as the comment. Both values live in `Plan` itself, outside the
   * conditional fieldset, so hiding the feedback doesn't by itself discard them.
   */
  showComment?: boolean;
  comment?: string;
  defaultComment?: string;
  onCommentChange?: (comment: string) => void;
  commentLabel?: string;
  commentPlaceholder?: string;
  maxCommentLength?: number;
  /** null is a controlled plan without an image. */
  attachment?: File | null;
  defaultAttachment?: File | null;
  onAttachmentChange?: (file: File | null) => void;
  attachmentLabel?: string;
  attachmentAccept?: string;
  removeAttachmentLabel?: string;
  approveLabel?: string;
  rejectLabel?: string;
  /**
   * The button appears only if this handler is given and the state is `ready`. It is called
   * without arguments, so the click event doesn't reach the host; `onReject` works the same way.
   */
  onApprove?: () => void;
  onReject?: () => void;
  headingLevel?: HeadingProps['level'];
}

/**
 * Needs an entry for each `PlanState`, since the badge reads `STATES[state]` without a fallback.
 * `as const` keeps the variants as literal types that `Badge` can check.
 */
const STATES = {
  ready: { variant: 'neutral', text: 'Ready for review' },
  generating: { variant: 'info', text: 'Generating' },
  running: { variant: 'info', text: 'Running' },
} as const;

/** What the agent means to do, step by step, for the designer to judge and to follow. */
export function Plan({
  title,
  state = 'ready',
  steps,
  progress,
  density = 'comfortable',
  inverted = false,
  showComment = false,
  comment,
  defaultComment = '',
  onCommentChange,
  commentLabel = 'Comment on this plan',
  commentPlaceholder = 'Add context or requested changes…',
  maxCommentLength = 1000,
  attachment,
  defaultAttachment = null,
  onAttachmentChange,
  attachmentLabel = 'Attach an image',
  attachmentAccept = 'image/*',
  removeAttachmentLabel = 'Remove image',
  approveLabel = 'Approve plan',
  rejectLabel = 'Reject plan',
  onApprove,
  onReject,
  headingLevel = 'h2',
  className,
  ...rest
}: PlanProps) {
  // Prefix for the ids of the title and the comment field, so that several plans on one page keep
  // their labels apart.
  const id = useId();
  const [text, setText] = useControlled(comment, defaultComment, onCommentChange);
  // `undefined` and null differ here: without `attachment` the plan starts from
  // `defaultAttachment`, whereas null is a value given by the host. Turning null into `undefined`
  // on the way would change who owns the file.
  const [file, setFile] = useControlled(attachment, defaultAttachment, onAttachmentChange);
  // `PlanAttachment` gets the setter, and its message is appended to the plan's status in one
  // polite live region. The joined text is trimmed, so a missing message leaves no trailing space.
  const [announcement, announce] = useState('');
  // Shared by the bar and the spoken status so that the two can't disagree.
  const shownProgress = planProgress(steps, progress);
  // One flag for three effects: it lifts `aria-busy`, enables the feedback fieldset and lets the
  // action buttons appear.
  const ready = state === 'ready';
  return (
    <section
      {...rest}
      className={memberClass('plan', [state, density, inverted && 'inverted'], className)}
      aria-labelledby={`${id}-title`}
      aria-busy={ready ? undefined : true}
    >
      <header className="plan__header">
        <div className="plan__heading">
          <p className="plan__kicker">AI plan</p>
          <Heading className="plan__title" id={`${id}-title`} level={headingLevel} size="subsection">
            {title}
          </Heading>
        </div>
        <Badge
          className="plan__state"
          size="small"
          variant={STATES[state].variant}
          inverted={inverted}
          leadingIcon={state === 'generating' && <Spinner size="small" label="" announce={false} inverted={inverted} />}
        >
          {STATES[state].text}
        </Badge>
      </header>

      <div className="plan__progress">
        <span className="plan__progress-label">Overall progress</span>
        <ProgressBar size="large" value={shownProgress} label="Overall plan progress" inverted={inverted} />
      </div>

      {state === 'generating' && steps.length === 0 ? (
        <div className="plan__generating">
          <Spinner label="Generating plan steps" announce={false} inverted={inverted} />
          Structuring the approach and checking dependencies…
        </div>
      ) : (
        <ol className="plan__steps">
          {steps.map(({ id: stepId, ...step }) => (
            <PlanStep key={stepId} {...step} density={density} inverted={inverted} />
          ))}
        </ol>
      )}

      {showComment && (
        <fieldset className="plan__feedback" disabled={!ready}>
          <legend className="plan__legend">Plan feedback</legend>
          <div className="plan__field">
            <Label htmlFor={`${id}-comment`} size="small" inverted={inverted}>
              {commentLabel}
            </Label>
            <TextArea
              id={`${id}-comment`}
              size="small"
              rows={3}
              resize="vertical"
              showCharacterCount
              maxLength={maxCommentLength}
              placeholder={commentPlaceholder}
              inverted={inverted}
              value={text}
              onChange={(event) => setText(event.currentTarget.value)}
            />
          </div>
          <PlanAttachment
            file={file}
            onChange={setFile}
            announce={announce}
            label={attachmentLabel}
            accept={attachmentAccept}
            removeLabel={removeAttachmentLabel}
            disabled={!ready}
            inverted={inverted}
          />
        </fieldset>
      )}

      {ready && (onApprove || onReject) && (
        <div className="plan__actions">
          {onReject && (
            <Button variant="danger" size="small" inverted={inverted} onClick={() => onReject()}>
              {rejectLabel}
            </Button>
          )}
          {onApprove && (
            <Button size="small" inverted={inverted} onClick={() => onApprove()}>
              {approveLabel}
            </Button>
          )}
        </div>
      )}

      <p className="plan__status visually-hidden" role="status" aria-live="polite">
        {`${planStatusText(state, shownProgress, steps)} ${announcement}`.trim()}
      </p>
      <p className="plan__failure visually-hidden" role="alert">
        {planFailureText(steps)}
      </p>
    </section>
  );
}
// Set by hand so that developer tools show this name whatever a bundler does to the function's
// own.
Plan.displayName = 'Plan';
