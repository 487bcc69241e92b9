/*
 * A form for the step of an intake that asks for the reason behind the request. The text lives in
 * the intake's shared state, not in the component: each keystroke writes it there, and the store
 * hands it back as the value of the field. Submitting passes that text to onStart, while Skip
 * passes an empty string and leaves what was typed in the state.
 */
import type { FormEvent } from 'react';
import { Button, Heading, TextArea } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { Intake } from './intake-model.ts';

interface WhyStepProps {
  intake: Intake;
  disabled: boolean;
  onStart: (why: string) => void;
}

export function WhyStep({ intake, disabled, onStart }: WhyStepProps) {
  const why = useStore(intake.state, (now) => now.why);
  // Either the mode or the kind is enough. It only chooses one word of the paragraph below.
  const isRecipe = useStore(intake.state, (now) => now.mode === 'recipe' || now.kind === 'recipe');
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault();
    onStart(why);
  };
  return (
    <form className="intake__step intake__step--form" onSubmit={submit}>
      <Heading level="h2" size="subsection" className="intake__title">
        Why do you want this?
      </Heading>
      <p className="intake__lede intake__lede--wide">
        {`This goes into the spec as the reasoning behind the decision — the part that explains the ${
          isRecipe ? 'recipe' : 'component'
        } to whoever reads it next, and the part the code itself can never say.`}
      </p>
      <TextArea
        size="small"
        rows={3}
        autoFocus
        placeholder="e.g. Support teams need to flag urgent tickets without reading the status text"
        aria-label="Why do you want this?"
        disabled={disabled}
        value={why}
        onChange={(event) => intake.state.set({ why: event.currentTarget.value })}
      />
      <div className="intake__actions">
        <Button type="submit" size="small" disabled={disabled}>
          Start work
        </Button>
        <Button variant="tertiary" size="small" disabled={disabled} onClick={() => onStart('')}>
          Skip
        </Button>
      </div>
    </form>
  );
}
