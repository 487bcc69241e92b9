/*
 * Asks in plain words for a change to one part of a spec and hands the request to its owner. The
 * draft lives here only, while the owner decides whether the prompt is on screen, so submitting or
 * cancelling just calls back and relies on the owner to take it away. Buttons and keys lead to the
 * same two outcomes, and one readiness check guards both ways of submitting.
 */
import './spec-ai-prompt.css';
import { X } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { commandKey } from '../../bridge/shell.ts';
import { Button, Icon, Label, TextArea, useFocusReturn } from '../../kit/kit.ts';

export interface SpecAiPromptProps {
  scope: string;
  placeholder?: string;
  /** Called with a trimmed text, never an empty one. */
  onSubmit: (request: string) => void;
  onCancel: () => void;
  /**
   * Blocks submitting only; typing and cancelling still work.
   */
  disabled?: boolean;
  /** The button that opens the prompt. */
  trigger: RefObject<HTMLElement | null>;
}

export function SpecAiPrompt({
  scope,
  placeholder = 'Describe the change in plain language…',
  onSubmit,
  onCancel,
  disabled = false,
  trigger,
}: SpecAiPromptProps) {
  const [text, setText] = useState('');
  const prompt = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const id = useId();
  const request = text.trim();
  // Blanks alone do not count as a request. The button is disabled by this, and `submit` checks it
  // again because the keyboard shortcut does not pass through the button.
  const isReady = request !== '' && !disabled;

  // The empty list makes this run on mount only, so later renders do not pull the focus back into
  // the field.
  useEffect(() => field.current?.focus(), []);
  useFocusReturn(prompt, trigger);

  const submit = () => {
    if (!isReady) return;
    // Clears the field for a prompt that stays open; `request` is a constant of this render and
    // still holds the text for the next line.
    setText('');
    onSubmit(request);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a character, Enter and Escape belong to it; acting on them
    // would submit or cancel in the middle of a word.
    if (event.nativeEvent.isComposing) return;
    // Enter alone is left to the text area, where it starts a new line.
    const submits = event.key === 'Enter' && (event.metaKey || event.ctrlKey);
    if (!submits && event.key !== 'Escape') return;
    // Comes after the check above so that ordinary typing keeps its effect. It also keeps a
    // focused button from being pressed by the same Enter.
    event.preventDefault();
    if (submits) submit();
    else onCancel();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of its field and buttons arrive here.
    <div className="spec-ai-prompt" ref={prompt} onKeyDown={onKeyDown}>
      <div className="spec-ai-prompt__header">
        <Label htmlFor={id} size="small">
          {scope}
        </Label>
        <Button
          variant="ghost"
          size="small"
          inverted
          aria-label="Cancel"
          leadingIcon={<Icon icon={X} />}
          onClick={onCancel}
        />
      </div>
      <TextArea
        ref={field}
        id={id}
        size="small"
        inverted
        rows={2}
        placeholder={placeholder}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <div className="spec-ai-prompt__footer">
        <span className="spec-ai-prompt__hint">{commandKey()}↩ to submit · Esc to cancel</span>
        <Button size="small" inverted disabled={!isReady} onClick={submit}>
          Apply with AI
        </Button>
      </div>
    </div>
  );
}
SpecAiPrompt.displayName = 'SpecAiPrompt';
