/*
 * Lets the user choose where the tokens start and, for the start 'match', describe the wanted
 * look. Choices and typed words go through wizard.change with withTokenStart or withBrief, and the
 * draft that comes back decides what is drawn. Files dropped or pasted on the step are first
 * checked for whether they call for 'match', then the event passes on to the attachment handlers.
 */
import './look-step.css';
import { type ClipboardEvent, type DragEvent, useId } from 'react';
import { isAcceptedImage } from '../../inspiration/attached-images.ts';
import { isMarkdownFile } from '../../inspiration/design-md.ts';
import { pastedImages } from '../../inspiration/use-image-attachments.ts';
import { Alert, Label, TextArea, TextInput } from '../../kit/kit.ts';
import { TokenSketch } from '../sketches/token-sketch.tsx';
import { SingleChoice } from './choice-cards.tsx';
import { LookReferences } from './look-references.tsx';
import { OptionChips } from './option-chips.tsx';
import { Step } from './step.tsx';
import type { Wizard } from './use-wizard.ts';
import { SYSTEM_MOODS, SYSTEM_PURPOSES, TOKEN_START_OPTIONS, type TokenStart } from './wizard-choices.ts';
import { toggled, withBrief, withTokenStart } from './wizard-draft.ts';

/** Where the tokens start. Files dropped or pasted anywhere on it are taken as a look to match. */
export function LookStep({ wizard }: { wizard: Wizard }) {
  const { draft, change, attachments, designMd } = wizard;
  // A markdown file takes precedence: the first one found goes to designMd.match, and change isn't
  // called here. Without one, a single accepted image is enough to set the start to 'match'. Drop
  // a.png and look.md together and look.md is matched, while handleDrop still gets the event, with
  // look.md as its second argument. With neither kind among the files the start stays as it is.
  const takeDrop = (event: DragEvent) => {
    // Spread into an array because a FileList has no find or some.
    const files = [...event.dataTransfer.files];
    const described = files.find(isMarkdownFile);
    if (described) void designMd.match(described);
    else if (files.some(isAcceptedImage)) change(withTokenStart, 'match');
    attachments.handleDrop(event, described);
  };
  // Text pasted into one of the fields bubbles up to this handler too, so the start changes only
  // if the clipboard holds images. handlePaste gets the event either way.
  const takePaste = (event: ClipboardEvent) => {
    if (pastedImages(event).length > 0) change(withTokenStart, 'match');
    attachments.handlePaste(event);
  };
  return (
    <Step
      className={`onboarding-look ${attachments.isDragOver ? 'onboarding-look--drag-over' : ''}`}
      title="What should it look like?"
      subtitle="Choose where your tokens start. You can change any of them later on the Tokens page."
      onDrop={takeDrop}
      onDragOver={attachments.handleDragOver}
      onDragLeave={attachments.handleDragLeave}
      onPaste={takePaste}
    >
      <TokenStartChoice value={draft.tokenStart} onChange={(start) => change(withTokenStart, start)} />
      {draft.tokenStart === 'match' && <LookBriefForm wizard={wizard} />}
    </Step>
  );
}
LookStep.displayName = 'LookStep';

function TokenStartChoice({ value, onChange }: { value: TokenStart; onChange: (start: TokenStart) => void }) {
  return (
    <SingleChoice
      label="Where your tokens start"
      options={TOKEN_START_OPTIONS}
      picture={(start) => <TokenSketch start={start} />}
      columns={3}
      value={value}
      onSelect={onChange}
    />
  );
}
TokenStartChoice.displayName = 'TokenStartChoice';

function LookBriefForm({ wizard }: { wizard: Wizard }) {
  // hasAi decides on the notice alone; the look can be described without a provider.
  const { draft, change, hasAi } = wizard;
  // Each control below sends a patch with just its own field. The chips pass the list from this
  // render to toggled, while the text fields send their whole new text.
  const { purposes, moods, references, description } = draft.brief;
  // One id serves both text fields, with a suffix for each. A label's htmlFor and its field's id
  // must keep the same suffix, or the label no longer names the field.
  const id = useId();
  return (
    <section className="onboarding-look__brief" aria-label="Describe the look">
      {!hasAi && (
        <Alert variant="info">
          There is no AI provider yet. The project opens with the default tokens, and takes on this look as soon as you
          have set one up in the settings.
        </Alert>
      )}
      <OptionChips
        label="What is it for?"
        options={SYSTEM_PURPOSES}
        selected={purposes}
        onToggle={(purpose) => change(withBrief, { purposes: toggled(purposes, purpose) })}
      />
      <OptionChips
        label="How should it feel?"
        options={SYSTEM_MOODS}
        selected={moods}
        onToggle={(mood) => change(withBrief, { moods: toggled(moods, mood) })}
      />
      <div className="onboarding__field">
        <Label size="small" htmlFor={`${id}-references`}>
          Brands or sites you like the look of
        </Label>
        <TextInput
          id={`${id}-references`}
          size="small"
          placeholder="e.g. your favourite news site, a museum, a bank"
          value={references}
          onChange={(event) => change(withBrief, { references: event.target.value })}
        />
      </div>
      <div className="onboarding__field">
        <Label size="small" htmlFor={`${id}-description`}>
          Anything else?
        </Label>
        <TextArea
          id={`${id}-description`}
          size="small"
          rows={3}
          resize="none"
          placeholder="e.g. Calm and trustworthy for finance teams. Deep navy with a single bright accent, generous spacing, soft corners."
          value={description}
          onChange={(event) => change(withBrief, { description: event.target.value })}
        />
      </div>
      <LookReferences wizard={wizard} />
    </section>
  );
}
