/*
 * Frames the wizard: a header with the position, the current step, and a footer whose buttons go
 * back, go on or create. useWizard owns the state and the actions; the frame reads the current
 * step from it and calls the matching function in STEPS with the whole wizard. Steps report input
 * through wizard.change and are drawn again from the draft. On the review step the forward button
 * calls wizard.create instead of goOn.
 */
import './new-project-wizard.css';
import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, Icon, Logo, ProgressBar } from '../../kit/kit.ts';
import { ComponentSketch } from '../sketches/component-sketch.tsx';
import { FileMark } from '../sketches/file-mark.tsx';
import { LookStep } from './look-step.tsx';
import { NameStep } from './name-step.tsx';
import type { CreateProject } from './new-project.ts';
import { ReviewStep } from './review-step.tsx';
import { MultiChoiceStep, SingleChoiceStep } from './step.tsx';
import { useWizard, type Wizard } from './use-wizard.ts';
import { FILE_ENDINGS, PLATFORM_CHOICES, STARTER_COMPONENTS, STYLING_CHOICES } from './wizard-choices.ts';
import { type WizardStep, withComponentToggled, withOptions, withPlatform } from './wizard-draft.ts';

export interface NewProjectWizardProps {
  /**
   * Called by the Cancel button of the first step; on later steps the same button calls
   * wizard.goBack.
   */
  onBack: () => void;
  onCreate: CreateProject;
}

/** Asks, step by step, what a new design system is to start with. */
export function NewProjectWizard({ onBack, onCreate }: NewProjectWizardProps) {
  const wizard = useWizard(onCreate);
  // While the inspiration step is open, its status paragraph in the footer stays mounted and
  // merely goes empty once canContinue is true. Screen readers announce a live region reliably
  // when its text changes, less so when it appears together with its text.
  const { step, steps, isCreating } = wizard;
  // Counts from 1, so the third of six steps reads 'Step 3 of 6'. A position of 1 also turns the
  // Back button into Cancel.
  const position = steps.indexOf(step) + 1;
  return (
    <main className="onboarding app__gate app__appear">
      <div className="onboarding__wizard">
        <header className="onboarding__top">
          <Logo mark="icon" surface="dark" />
          <span className="onboarding__wordmark" aria-hidden="true">
            Corvalen
          </span>
          <span className="onboarding__position" aria-live="polite">
            {`Step ${position} of ${steps.length}`}
          </span>
          <ProgressBar size="small" label="Steps" completed={position} total={steps.length} />
        </header>
        {STEPS[step](wizard)}
        <footer className="onboarding__actions">
          <Button variant="ghost" disabled={isCreating} onClick={position === 1 ? onBack : wizard.goBack}>
            {position === 1 ? 'Cancel' : 'Back'}
          </Button>
          {step === 'inspiration' && (
            <p className="onboarding__hint onboarding__missing" role="status">
              {!wizard.canContinue && 'Add at least one detail to continue, or pick Default or Bare tokens.'}
            </p>
          )}
          {step === 'review' ? (
            <Button disabled={isCreating} onClick={wizard.create}>
              {isCreating ? 'Creating…' : 'Choose location & create'}
            </Button>
          ) : (
            <Button disabled={!wizard.canContinue} trailingIcon={<Icon icon={ArrowRight} />} onClick={wizard.goOn}>
              Continue
            </Button>
          )}
        </footer>
      </div>
    </main>
  );
}
NewProjectWizard.displayName = 'NewProjectWizard';

/**
 * These are plain functions, not components, so what they return sits in the same place in the
 * tree from step to step. The keys make React mount a step afresh: platform and styling both draw
 * a SingleChoiceStep, and without different keys React would keep the first one and Step's effect,
 * which moves the focus and scrolls to the top, wouldn't run again. The Record type makes the
 * compiler ask for an entry for each WizardStep.
 */
const STEPS: Record<WizardStep, (wizard: Wizard) => ReactNode> = {
  name: (wizard) => <NameStep key="name" wizard={wizard} />,
  inspiration: (wizard) => <LookStep key="inspiration" wizard={wizard} />,
  // A platform without an entry in FILE_ENDINGS gets a mark with an empty ending.
  platform: ({ draft, change }) => (
    <SingleChoiceStep
      key="platform"
      title="Pick your component framework"
      subtitle="Corvalen generates components in this framework. Specs and tokens stay framework-agnostic, so you can add other platforms later."
      options={PLATFORM_CHOICES}
      picture={(platform) => <FileMark ending={FILE_ENDINGS[platform] ?? ''} />}
      value={draft.options.platform}
      onSelect={(platform) => change(withPlatform, platform)}
    />
  ),
  // The styling value itself serves as the ending on the file mark.
  styling: ({ draft, change }) => (
    <SingleChoiceStep
      key="styling"
      title="How will you write styles?"
      subtitle="Both options use design tokens for every value — no hardcoded colors or sizes. Pick whichever fits your team."
      options={STYLING_CHOICES}
      picture={(styling) => <FileMark ending={styling} />}
      value={draft.options.styling}
      onSelect={(styling) => change(withOptions, { styling })}
    />
  ),
  // ReviewStep lists this choice only if steps includes 'components', so don't count on the step
  // being part of the wizard.
  components: ({ draft, change }) => (
    <MultiChoiceStep
      key="components"
      title="Add starter components"
      subtitle="Optional, production-ready components built on the default token pack — each with a spec, styles, stories, and component tokens. Pick any you want, or none and start clean."
      options={STARTER_COMPONENTS}
      picture={(pack) => <ComponentSketch pack={pack} />}
      selected={draft.options.starterComponents}
      onToggle={(pack) => change(withComponentToggled, pack)}
    />
  ),
  review: (wizard) => <ReviewStep key="review" wizard={wizard} />,
};
