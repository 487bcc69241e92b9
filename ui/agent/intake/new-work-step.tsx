/*
 * Draws the two ways to begin something new, a component or a recipe, around one shared form. What
 * is typed goes straight into the intake's store and is read back from there, so nothing here
 * holds state of its own. Submitting the form, picking a suggestion or taking the Figma selection
 * calls the intake, which moves to the next step itself. The suggestions are fetched by the intake
 * too and only shown here.
 */
import { Frame } from 'lucide-react';
import type { FormEvent, ReactNode } from 'react';
import { Button, Heading, Icon, TextArea, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { Intake } from './intake-model.ts';
import { IntakeThinking } from './intake-thinking.tsx';

interface NewWorkStepProps {
  intake: Intake;
  /**
   * The names of what exists already. They are not shown, but passed on so that the model knows
   * them when it writes its questions.
   */
  components: readonly string[];
  /** The name of what is selected in Figma. */
  figmaNode: string | undefined;
  disabled: boolean;
}

/** Which component: one that the library lacks, one from Figma, or any. */
export function NewComponentStep({ intake, components, figmaNode, disabled }: NewWorkStepProps) {
  // Null, for not asked yet, is drawn like an empty list. The fallback stands outside the
  // selector, which therefore returns the stored value itself and not a new array on each read.
  const suggestions = useStore(intake.state, (now) => now.suggestions) ?? [];
  const isSuggesting = useStore(intake.state, (now) => now.isSuggesting);
  // An empty answer shows neither the line about gaps nor the box below it, unless something is
  // selected in Figma, which keeps the box.
  const hasSuggestions = suggestions.length > 0;
  return (
    <div className="intake__step">
      <Heading level="h2" size="subsection" className="intake__title">
        What should we build?
      </Heading>
      <p className="intake__lede">Name the component you want.</p>
      <BriefForm
        intake={intake}
        components={components}
        disabled={disabled}
        namePlaceholder="Component name… e.g. Tooltip"
        nameLabel="Component name"
        descriptionPlaceholder="Describe it (optional)… what it's for, what it shows, how it behaves"
        descriptionLabel="Describe this component"
      />
      {/* What arrives late stands below, where it moves nothing that is in use. */}
      {isSuggesting ? (
        <IntakeThinking title="Reading your library" note="Working out which components you are missing." />
      ) : (
        hasSuggestions && <p className="intake__lede">Gaps we spotted in your library:</p>
      )}
      {(figmaNode || hasSuggestions) && (
        <div className="intake__suggestions">
          {figmaNode && (
            <FigmaSuggestion
              name={`Your Figma selection — “${figmaNode}”`}
              reason="Build it from the design; skips the questions the frame already answers"
              disabled={disabled}
              onClick={() => intake.takeFigmaSelection(figmaNode)}
            />
          )}
          {suggestions.map(({ name, reason }) => (
            <Suggestion
              key={name}
              name={name}
              reason={reason}
              disabled={disabled}
              onClick={() => void intake.takeSuggestion(name, components)}
            />
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Offers no suggestions, unlike NewComponentStep, and puts the Figma button inside the form, above
 * Next. In recipe mode takeFigmaSelection prefers a typed name to the node's, so a name entered
 * before that click stays the subject.
 */
export function RecipeStep({ intake, components, figmaNode, disabled }: NewWorkStepProps) {
  return (
    <div className="intake__step intake__step--form">
      <Heading level="h2" size="subsection" className="intake__title">
        What should it show?
      </Heading>
      <p className="intake__lede intake__lede--wide">
        A recipe puts your existing components together — a settings page, a checkout, a dashboard. Name it, then say
        what goes in it.
      </p>
      <BriefForm
        intake={intake}
        components={components}
        disabled={disabled}
        namePlaceholder="Recipe name… e.g. SettingsPage"
        nameLabel="Recipe name"
        descriptionPlaceholder="What it shows and which components it uses… e.g. 'A settings page with a sidebar of nav links, a Card per section and a Button to save'"
        descriptionLabel="Describe this recipe"
      >
        {figmaNode && (
          <FigmaSuggestion
            name={`Compose it from your Figma selection — “${figmaNode}”`}
            reason="Lays it out from the design; skips the questions the frame already answers"
            disabled={disabled}
            onClick={() => intake.takeFigmaSelection(figmaNode)}
          />
        )}
      </BriefForm>
    </div>
  );
}

interface SuggestionProps {
  /**
   * Takes more than text, so that FigmaSuggestion can put an icon in front.
   */
  name: ReactNode;
  reason: string;
  disabled: boolean;
  onClick: () => void;
  className?: string;
}

/**
 * The explicit button type matters: in RecipeStep this stands inside the form, where a button
 * without a type would submit it.
 */
function Suggestion({ name, reason, disabled, onClick, className = '' }: SuggestionProps) {
  return (
    <button type="button" className={`intake__suggestion ${className}`.trim()} disabled={disabled} onClick={onClick}>
      <span className="intake__suggestion-name">{name}</span>
      <span className="intake__suggestion-reason">{reason}</span>
    </button>
  );
}

/**
 * The spread comes first, so that the class and the name with its icon are set last and can't be
 * overridden by the caller's props.
 */
function FigmaSuggestion({ name, ...rest }: Omit<SuggestionProps, 'className'>) {
  return (
    <Suggestion
      {...rest}
      className="intake__suggestion--figma"
      name={
        <>
          <Icon icon={Frame} size="small" /> {name}
        </>
      }
    />
  );
}

interface BriefFormProps {
  intake: Intake;
  components: readonly string[];
  disabled: boolean;
  namePlaceholder: string;
  nameLabel: string;
  descriptionPlaceholder: string;
  descriptionLabel: string;
  /** Before the button. */
  children?: ReactNode;
}

/** A name, and what it is in the designer's words. */
function BriefForm({ intake, components, disabled, children, ...texts }: BriefFormProps) {
  // Comes from the store, so words kept from an earlier, unsent intake are back in the field once
  // open has restored them.
  const name = useStore(intake.state, (now) => now.name);
  const description = useStore(intake.state, (now) => now.description);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The same test as on the button: a name of spaces alone goes nowhere. takeName trims for
    // itself, so " Tooltip " is asked about as "Tooltip" while the field keeps what was typed. The
    // promise is not awaited, as progress shows through the store.
    if (name.trim()) void intake.takeName(components);
  };
  return (
    <form className="intake__brief-form" onSubmit={submit}>
      <TextInput
        size="small"
        autoComplete="off"
        placeholder={texts.namePlaceholder}
        aria-label={texts.nameLabel}
        disabled={disabled}
        value={name}
        onChange={(event) => intake.state.set({ name: event.currentTarget.value })}
      />
      <TextArea
        size="small"
        rows={3}
        placeholder={texts.descriptionPlaceholder}
        aria-label={texts.descriptionLabel}
        disabled={disabled}
        value={description}
        onChange={(event) => intake.state.set({ description: event.currentTarget.value })}
      />
      {children}
      <div className="intake__actions">
        <Button type="submit" size="small" disabled={disabled || !name.trim()}>
          Next
        </Button>
      </div>
    </form>
  );
}
