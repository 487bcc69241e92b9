/*
 * Sums up the draft before the project is created and lets the user go back to change it. The rows
 * read from the draft, and their Edit buttons call wizard.edit with the step that asks for the
 * value. The runtime toggle is set here directly, through wizard.chooseSystemNode. When creating
 * fails, createError appears below, headed by the refused folder if there is one.
 */
import { type ReactNode, useId } from 'react';
import { Alert, Badge, Button, Toggle } from '../../kit/kit.ts';
import { Step } from './step.tsx';
import type { Wizard } from './use-wizard.ts';
import {
  type Choice,
  PLATFORM_CHOICES,
  STARTER_COMPONENTS,
  STYLING_CHOICES,
  TOKEN_START_LABELS,
} from './wizard-choices.ts';
import { isThemed, lookSummary } from './wizard-draft.ts';

/**
 * The alert's ref is a function kept outside the component on purpose: React calls it when the
 * alert appears, and with null when it goes. Written inline it would be a new function on each
 * render and scroll the page again each time.
 */
export function ReviewStep({ wizard }: { wizard: Wizard }) {
  const { draft, attachments, steps, edit, useSystemNode, isCreating, createError, refusedDirectory } = wizard;
  const { platform, styling, starterTokens, starterComponents, cssPrefix } = draft.options;
  // The images live in attachments, not in the draft, so their number has to be passed along with
  // the draft and the brief.
  const imageCount = attachments.images.length;
  // Starts with its own comma because it is appended to the label of the tokens: the row reads as
  // label, then ', themed to match: ' and the summary. When the draft isn't themed it is empty and
  // the label stands alone.
  const look = isThemed(draft, imageCount) ? `, themed to match: ${lookSummary(draft.brief, imageCount)}` : '';
  return (
    <Step title="You're all set" subtitle="Here's what we'll create. You'll pick a save location next.">
      <dl className="onboarding__summary">
        <SummaryRow label="Project name" value={draft.name || '—'} onEdit={() => edit('name')} />
        <SummaryRow
          label="CSS prefix"
          value={cssPrefix ? <code>--{cssPrefix}-…</code> : 'None'}
          onEdit={() => edit('name')}
        />
        <SummaryRow label="Framework" value={labelOf(PLATFORM_CHOICES, platform)} onEdit={() => edit('platform')} />
        <SummaryRow label="Styling" value={labelOf(STYLING_CHOICES, styling)} onEdit={() => edit('styling')} />
        <SummaryRow
          label="Tokens"
          value={`${TOKEN_START_LABELS[starterTokens]}${look}`}
          onEdit={() => edit('inspiration')}
        />
        {steps.includes('components') && (
          <SummaryRow
            label="Starter components"
            value={starterComponents.map((pack) => labelOf(STARTER_COMPONENTS, pack)).join(', ') || 'None'}
            onEdit={() => edit('components')}
          />
        )}
      </dl>
      <section className="onboarding__runtime">
        <h2 className="onboarding__runtime-title">
          Project runtime
          <Badge size="extra-small">{useSystemNode ? 'System Node.js' : 'Bundled Node.js'}</Badge>
        </h2>
        <p className="onboarding__hint">
          Corvalen ships its own Node.js runtime so scaffolding and Storybook just work. Turn this on if you'd rather
          use your installed Node.js 18+.
        </p>
        <Toggle
          size="small"
          checked={useSystemNode}
          disabled={isCreating}
          onChange={(event) => wizard.chooseSystemNode(event.target.checked)}
        >
          Use this computer's Node.js and npm
        </Toggle>
      </section>
      {createError && (
        <Alert variant="error" className="onboarding__error" heading={refusedDirectory} ref={intoView}>
          {createError}
        </Alert>
      )}
    </Step>
  );
}
ReviewStep.displayName = 'ReviewStep';

/** On a small window it would stand below the fold. */
const intoView = (alert: HTMLElement | null) => alert?.scrollIntoView({ block: 'center' });

/**
 * Falls back to the raw value, so a value that isn't among the choices still shows up in the
 * summary instead of leaving a gap.
 */
const labelOf = (choices: readonly Choice[], value: string) =>
  choices.find((choice) => choice.value === value)?.label ?? value;

interface SummaryRowProps {
  label: string;
  /**
   * A node rather than a string, since the prefix row passes a code element.
   */
  value: ReactNode;
  onEdit: () => void;
}

/**
 * The buttons all read 'Edit', so each is described by its row's term to tell a screen reader
 * which value it changes.
 */
function SummaryRow({ label, value, onEdit }: SummaryRowProps) {
  const id = useId();
  return (
    <div className="onboarding__summary-row">
      <dt id={id}>{label}</dt>
      <dd>{value}</dd>
      <dd className="onboarding__summary-edit">
        <Button variant="ghost" size="small" aria-describedby={id} onClick={onEdit}>
          Edit
        </Button>
      </dd>
    </div>
  );
}
SummaryRow.displayName = 'SummaryRow';
