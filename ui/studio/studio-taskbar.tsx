import './studio-taskbar.css';
import { ArrowUp, Sparkle, Square } from 'lucide-react';
import { type FormEvent, type ReactNode, useRef } from 'react';
import { ImageAttachments } from '../inspiration/image-attachments.tsx';
import { Button, Icon, onEscape, TextInput } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { type RequestDraft, requestDraft } from '../workspace/request-draft.ts';

const TASKBAR_INPUT_ID = 'studio-taskbar-input';

/** Takes the designer to where the agent is asked, once the current event is over: it may move the focus itself. */
export function focusTaskbar(): void {
  setTimeout(() => document.getElementById(TASKBAR_INPUT_ID)?.focus());
}

/** The field has one line. What was written in the agent's panel may have more. */
const inOneLine = (text: string) => text.replace(/\s*\n\s*/g, ' ');

const NO_IMAGES: RequestDraft['images'] = [];

export interface StudioTaskbarProps {
  /** Above the field: what travels with the message. */
  context?: ReactNode;
  placeholder: string;
  /** The label of the submit button. */
  action: string;
  /** What the agent does now, or null while it is free. */
  activity?: string | null;
  disabled?: boolean;
  /** Sends what is written. */
  onSubmit: () => void;
  onStop: () => void;
}

/** The bar over the stage in which one asks the agent. */
export function StudioTaskbar({
  context,
  placeholder,
  action,
  activity = null,
  disabled = false,
  onSubmit,
  onStop,
}: StudioTaskbarProps) {
  const draft = useStore(requestDraft, (now) => (now.place === 'bar' ? inOneLine(now.text) : ''));
  const images = useStore(requestDraft, (now) => (now.place === 'bar' ? now.images : NO_IMAGES));
  const field = useRef<HTMLInputElement>(null);
  const isBusy = activity !== null;
  const hasText = draft.trim() !== '';

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!hasText || isBusy || disabled) return;
    // The button may have it, and is about to change.
    field.current?.focus();
    onSubmit();
  };
  const stop = () => {
    field.current?.focus();
    onStop();
  };

  return (
    <form className="studio-taskbar" aria-label="Ask the agent" data-tour="taskbar" onSubmit={submit}>
      {context && <div className="studio-taskbar__context">{context}</div>}
      {images.length > 0 && (
        <ImageAttachments
          images={images}
          onRemove={(index) => requestDraft.set({ images: images.filter((_, at) => at !== index) })}
        />
      )}
      <div className="studio-taskbar__row">
        <Icon icon={Sparkle} size="small" className="studio-taskbar__icon" />
        <TextInput
          ref={field}
          id={TASKBAR_INPUT_ID}
          className="studio-taskbar__input"
          size="small"
          autoComplete="off"
          placeholder={activity ?? placeholder}
          aria-label={placeholder}
          disabled={disabled}
          value={draft}
          onFocus={() => requestDraft.set({ place: 'bar' })}
          onChange={(event) => requestDraft.set({ text: event.target.value, place: 'bar' })}
          // Where the keys of the canvas count.
          onKeyDown={onEscape((input) => input.closest<HTMLElement>('.studio__stage')?.focus())}
        />
        {isBusy ? (
          <Button key="stop" variant="secondary" size="small" leadingIcon={<Icon icon={Square} />} onClick={stop}>
            Stop
          </Button>
        ) : (
          <Button
            key="send"
            type="submit"
            size="small"
            leadingIcon={<Icon icon={ArrowUp} />}
            disabled={!hasText || disabled}
          >
            {action}
          </Button>
        )}
      </div>
    </form>
  );
}
StudioTaskbar.displayName = 'StudioTaskbar';
