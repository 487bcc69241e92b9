/*
 * Shows one step of the intake at a time, as the state of an `Intake` that lives as long as the
 * panel says. The way leads from the mode to the component, for a change also to its focus, then
 * to questions if there are any, and last to the reason. There `startWork` joins that state with
 * the attachments and hands the request to `onStart`. Images and a DESIGN.md are held beside the
 * intake, so they stay while the steps change. From outside, `start` and `round` can open the
 * intake anew at any step.
 */
import './intake/intake.css';
import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { AttachedImage } from '../inspiration/attached-images.ts';
import { Badge, Button, Icon, isFocusFree } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { usePanelInSight } from '../studio/studio-context.ts';
import type { OpenDoc } from '../workspace/documents.ts';
import { useFigmaPluginStatus } from './chat/figma-selection.ts';
import { Attachments, useReferences } from './intake/attachments.tsx';
import { ArtifactStep, FocusStep } from './intake/change-steps.tsx';
import { type ArtifactKind, createIntake, type Intake, type IntakeStart } from './intake/intake-model.ts';
import { IntakeThinking } from './intake/intake-thinking.tsx';
import { ModeStep } from './intake/mode-step.tsx';
import { NewComponentStep, RecipeStep } from './intake/new-work-step.tsx';
import { WhyStep } from './intake/why-step.tsx';
import { buildIntakePrompt, type IntakeMode, intakeWords } from './intake-prompt.ts';
import { Questionnaire } from './questionnaire.tsx';
import type { WordedRequest } from './request-change.ts';

export type { IntakeStart } from './intake/intake-model.ts';

export interface IntakePanelProps {
  existingComponents: readonly string[];
  existingRecipes?: readonly string[];
  /** The text of an artifact's spec, if there is one. */
  readSpec: (name: string, kind: ArtifactKind) => Promise<string | null | undefined>;
  /** What the system is for, in short. */
  systemPurpose?: string | undefined;
  /**
   * Called when the reason is given or skipped. `subject` names the artifact even if it is still
   * to be built, and `images` is a copy of the attached ones.
   */
  onStart: (request: WordedRequest, mode: IntakeMode, images: AttachedImage[], subject: OpenDoc) => void;
  /** An artifact whose change the intake begins with. */
  start?: IntakeStart | null;
  /** Another number begins anew with the first question. */
  round?: number;
  /** The designer doesn't want to change the artifact of `start`. */
  onDismiss: () => void;
  /** What else travels with the request. */
  context?: ReactNode;
  /**
   * Reaches the attachments and the steps other than the questions. Back and Cancel stay usable.
   */
  disabled?: boolean;
}

/** Settles in a few short steps what the agent shall work on. */
export function IntakePanel({
  existingComponents,
  existingRecipes = [],
  readSpec,
  systemPurpose,
  onStart,
  start = null,
  round = 0,
  onDismiss,
  context,
  disabled = false,
}: IntakePanelProps) {
  // The initializer runs once per mount, so the same intake serves every render. Half-typed work
  // is resumed only without a `start`, as it would otherwise take the place of the artifact that
  // was asked for.
  const [intake] = useState(() => {
    const own = createIntake();
    own.open(start);
    if (!start) own.resume();
    return own;
  });
  const references = useReferences();
  const { step, mode, subject } = useStore(intake.state, (now) => now);
  const figmaNode = useFigmaSelection();
  const body = useRef<HTMLDivElement>(null);
  useStart(intake, start, round, references.removeDesignMd);
  useFocusOnNewStep(body, step);
  // Nothing happens on mount: the effect only returns `cancel` as its cleanup, which runs when the
  // panel goes away.
  useEffect(() => intake.cancel, [intake]);

  const startWork = (why: string) => {
    // Read at the moment of the press, so the request holds what the state says then and not what
    // the last render saw.
    const { kind, focus, detail, description, questionnaire, answers, figmaSelection } = intake.state.get();
    if (!mode) return;
    const { images } = references.images;
    // A change is described in `detail`, new work in `description`; only the one that fits the
    // mode goes along, so text left over from the other path stays out. Both the prompt and the
    // words are built from this object and can't disagree. The answers and the Figma selection go
    // into the prompt alone.
    const given = { artifactKind: kind, focus, detail: mode === 'change' ? detail : description, why };
    const text = buildIntakePrompt(mode, subject, {
      ...given,
      questionnaire,
      answers,
      figmaSelection,
      imageCount: images.length,
      designMd: references.designMd,
    });
    // A new recipe is a recipe whatever `kind` says. In the other modes `kind` decides, so a
    // change of the recipe `Checkout` is passed on as a recipe.
    onStart({ text, words: intakeWords(mode, subject, given) }, mode, [...images], {
      name: subject,
      kind: mode === 'recipe' ? 'recipe' : kind,
    });
    // Comes last: if `onStart` throws, this isn't reached and the intake isn't marked as sent.
    intake.sent();
  };
  // With a `start` the focus is the first step, so there is nothing to go back to and the button
  // declines the change instead. From the later steps it still leads back.
  const isOnArtifact = step === 'focus' && start !== null;
  const common = { intake, components: existingComponents, figmaNode, disabled };
  const { images } = references;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pictures and a DESIGN.md may be dropped and pasted anywhere on it
    <div
      className={['intake', step !== 'mode' && 'intake--top', images.isDragOver && 'intake--dragover']
        .filter(Boolean)
        .join(' ')}
      onPaste={images.handlePaste}
      onDrop={references.handleDrop}
      onDragOver={images.handleDragOver}
      onDragLeave={images.handleDragLeave}
    >
      {step !== 'mode' && (
        <div className="intake__bar">
          <Button
            variant="tertiary"
            size="small"
            leadingIcon={<Icon icon={ArrowLeft} size="small" />}
            onClick={isOnArtifact ? onDismiss : intake.back}
          >
            {isOnArtifact ? 'Cancel' : 'Back'}
          </Button>
          {step !== 'component' && subject && (
            <Badge className="intake__subject" size="extra-small" variant="info">
              {subject}
            </Badge>
          )}
        </div>
      )}
      <div className="intake__body" ref={body} tabIndex={-1}>
        {step === 'mode' && (
          <ModeStep
            componentCount={existingComponents.length}
            recipeCount={existingRecipes.length}
            disabled={disabled}
            onChoose={(chosen) => intake.chooseMode(chosen, { components: existingComponents, purpose: systemPurpose })}
          />
        )}
        {step === 'component' && mode === 'new' && <NewComponentStep {...common} />}
        {step === 'component' && mode === 'recipe' && <RecipeStep {...common} />}
        {step === 'component' && mode === 'change' && (
          <ArtifactStep
            components={existingComponents}
            recipes={existingRecipes}
            disabled={disabled}
            onChoose={intake.takeArtifact}
          />
        )}
        {step === 'focus' && <FocusStep {...common} onNext={() => void intake.takeFocus(readSpec)} />}
        {step === 'questions' && <QuestionsStep intake={intake} />}
        {step === 'why' && <WhyStep intake={intake} disabled={disabled} onStart={startWork} />}
      </div>
      <Attachments references={references} context={mode === 'change' && context} disabled={disabled} />
    </div>
  );
}
IntakePanel.displayName = 'IntakePanel';

/**
 * Shows that the model is thinking, then its questionnaire. Skipping goes the same way as
 * submitting, with null in place of the answers.
 */
function QuestionsStep({ intake }: { intake: Intake }) {
  const { subject, isThinking, questionnaire } = useStore(intake.state, (now) => now);
  usePanelInSight('agent', questionnaire !== null);
  return (
    <div className="intake__step intake__step--form">
      {isThinking && (
        <IntakeThinking
          title={`Thinking about ${subject}`}
          note="Working out whether we need to know anything else. This usually takes a few seconds."
        />
      )}
      {questionnaire && (
        <Questionnaire
          questionnaire={questionnaire}
          onSubmit={intake.takeAnswers}
          onSkip={() => intake.takeAnswers(null)}
        />
      )}
    </div>
  );
}

/**
 * The name of the first selected node. It is undefined while the plugin isn't connected or nothing
 * is selected; with several nodes selected the others are ignored.
 */
function useFigmaSelection(): string | undefined {
  const plugin = useFigmaPluginStatus();
  return plugin?.connected ? plugin.selection[0]?.name : undefined;
}

/** Begins anew whenever it is asked to, and when there is another artifact to begin with, or none any more. */
function useStart(intake: Intake, start: IntakeStart | null, round: number, removeDesignMd: () => void): void {
  // Compared as text, so a new `start` object with the same content doesn't begin anew. `Card` in
  // round 1 gives `1 change component Card`; round 2 gives another key, which is how the same
  // artifact can be opened again.
  const key = `${round} ${start ? `${start.mode} ${start.kind} ${start.component}` : ''}`;
  // Starts with the key of the first render, which the panel has already opened. Otherwise the
  // first effect would open the intake again, over what was just resumed.
  const opened = useRef(key);
  // Runs after every render, so it always has the current `start` and `removeDesignMd`. The
  // comparison ends it early unless the key has changed.
  useEffect(() => {
    if (opened.current === key) return;
    opened.current = key;
    intake.open(start);
    // The DESIGN.md was meant for the work that the artifact now replaces. Without a `start` it
    // stays attached.
    if (start) removeDesignMd();
  });
}

/** What was pressed to get there is gone. */
function useFocusOnNewStep(body: React.RefObject<HTMLDivElement | null>, step: string): void {
  // Holds the step of the first render, so mounting the panel doesn't move the focus.
  const shown = useRef(step);
  useEffect(() => {
    if (shown.current === step) return;
    // Noted before the focus is checked: a step that came while the focus was elsewhere is done
    // with, and doesn't take it later.
    shown.current = step;
    // A component that is chosen in the library leads on too, and leaves the focus there.
    if (!isFocusFree()) return;
    // The first field of a brief form comes first. Steps without one focus the body, which can
    // take it because of its `tabIndex` of -1.
    (body.current?.querySelector<HTMLElement>('.intake__brief-form input') ?? body.current)?.focus();
  }, [body, step]);
}
