/*
 * Frames each part of a spec with an icon, a title, an optional count and room for actions, and
 * can add a way to hand the part to the agent. Whether the prompt is open is not kept here: it
 * comes in with `aiEdit`, and the button and prompt only call back. The owner then changes
 * `isEditing`, which shows or removes the prompt above the content.
 */
import './spec-section.css';
import { Sparkles } from 'lucide-react';
import { type ReactNode, type RefObject, useRef } from 'react';
import { Button, Heading, Icon, type IconComponent } from '../../kit/kit.ts';
import { SpecAiPrompt } from './spec-ai-prompt.tsx';

/** What a section needs to let the agent rework it. */
export interface SectionAiEdit {
  /** The section's title. */
  scope: string;
  isEditing: boolean;
  onToggleEdit: () => void;
  onSubmit: (request: string) => void;
  onCancel: () => void;
  /**
   * Reaches both the button and the prompt, so a prompt that is already open stays in sight and
   * can be cancelled, but cannot submit.
   */
  disabled: boolean;
}

export interface SpecSectionProps {
  icon: IconComponent;
  title: string;
  /**
   * A count of 0 is shown; only a missing one leaves the number out.
   */
  count?: number;
  actions?: ReactNode;
  children: ReactNode;
}

export function SpecSection({ icon, title, count, actions, children }: SpecSectionProps) {
  return (
    <section className="spec-section">
      <header className="spec-section__header">
        <Icon icon={icon} size="small" className="spec-section__icon" />
        <Heading level="h3" className="spec-section__title">
          {title}
        </Heading>
        {count !== undefined && <span className="spec-section__count">{count}</span>}
        {actions && <div className="spec-section__actions">{actions}</div>}
      </header>
      {children}
    </section>
  );
}
SpecSection.displayName = 'SpecSection';

/**
 * `actions` is left out because the button for the agent takes that place.
 */
interface SectionWithAiProps extends Omit<SpecSectionProps, 'actions'> {
  aiEdit?: SectionAiEdit;
}

/** A section that the agent can rework when `aiEdit` is given. */
export function SectionWithAi({ aiEdit, children, ...rest }: SectionWithAiProps) {
  // One ref serves both sides: it is attached to the button and passed to the prompt as its
  // `trigger`, which the prompt hands to `useFocusReturn`. Without `aiEdit` no button is drawn and
  // the ref stays null.
  const button = useRef<HTMLButtonElement>(null);
  return (
    <SpecSection
      {...rest}
      actions={
        aiEdit && (
          <EditWithAiButton
            ref={button}
            scope={aiEdit.scope}
            onClick={aiEdit.onToggleEdit}
            active={aiEdit.isEditing}
            disabled={aiEdit.disabled}
          />
        )
      }
    >
      {aiEdit?.isEditing && (
        <SpecAiPrompt
          scope={aiEdit.scope}
          onSubmit={aiEdit.onSubmit}
          onCancel={aiEdit.onCancel}
          disabled={aiEdit.disabled}
          trigger={button}
        />
      )}
      {children}
    </SpecSection>
  );
}

export interface EditWithAiButtonProps {
  /** The section's title. */
  scope: string;
  onClick: () => void;
  disabled?: boolean;
  active?: boolean;
  ref?: RefObject<HTMLButtonElement | null>;
}

/**
 * The visible words are the same in every section, so the accessible label adds the scope, as in
 * "Edit with AI: Props". `active` sets both the class and `aria-expanded`, so look and
 * announcement agree.
 */
export function EditWithAiButton({ scope, onClick, disabled, active = false, ref }: EditWithAiButtonProps) {
  return (
    <Button
      ref={ref}
      variant="secondary"
      size="small"
      inverted
      className={`spec-section__ai ${active ? 'spec-section__ai--active' : ''}`.trim()}
      title="Edit with AI"
      aria-label={`Edit with AI: ${scope}`}
      aria-expanded={active}
      disabled={disabled}
      leadingIcon={<Icon icon={Sparkles} />}
      onClick={onClick}
    >
      Edit with AI
    </Button>
  );
}
EditWithAiButton.displayName = 'EditWithAiButton';
