import './studio-taskbar.css';
import { ArrowUp, Sparkle, Square } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, type ReactNode, useRef } from 'react';
import { Button, Icon, TextInput } from '../kit/kit.ts';
import { createStore, useStore } from '../store/store.ts';

const TASKBAR_INPUT_ID = 'studio-taskbar-input';

/** Takes the designer to where the agent is asked, once the current event is over: it may move the focus itself. */
export function focusTaskbar(): void {
  setTimeout(() => document.getElementById(TASKBAR_INPUT_ID)?.focus());
}

/** Outlives the bar: the designer may look something up on another page. */
const typed = createStore({ draft: '' });
const setDraft = (draft: string) => typed.set({ draft });

export interface StudioTaskbarProps {
  /** Above the field: what travels with the message. */
  context?: ReactNode;
  placeholder: string;
  /** The label of the submit button. */
  action: string;
  busy?: boolean;
  disabled?: boolean;
  onSubmit: (text: string) => void;
  onStop: () => void;
}

/** The bar over the stage in which one asks the agent. */
export function StudioTaskbar({
  context,
  placeholder,
  action,
  busy = false,
  disabled = false,
  onSubmit,
  onStop,
}: StudioTaskbarProps) {
  const draft = useStore(typed, (now) => now.draft);
  const field = useRef<HTMLInputElement>(null);
  const text = draft.trim();

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!text || busy || disabled) return;
    setDraft('');
    // The button may have it, and is about to change.
    field.current?.focus();
    onSubmit(text);
  };
  const stop = () => {
    field.current?.focus();
    onStop();
  };
  const leaveOnEscape = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.currentTarget.blur();
  };

  return (
    <form className="studio-taskbar" aria-label="Ask the agent" data-tour="taskbar" onSubmit={submit}>
      {context && <div className="studio-taskbar__context">{context}</div>}
      <div className="studio-taskbar__row">
        <Icon icon={Sparkle} size="small" className="studio-taskbar__icon" />
        <TextInput
          ref={field}
          id={TASKBAR_INPUT_ID}
          className="studio-taskbar__input"
          size="small"
          autoComplete="off"
          placeholder={busy ? 'The agent is working…' : placeholder}
          aria-label={placeholder}
          disabled={disabled}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={leaveOnEscape}
        />
        {busy ? (
          <Button key="stop" variant="secondary" size="small" leadingIcon={<Icon icon={Square} />} onClick={stop}>
            Stop
          </Button>
        ) : (
          <Button
            key="send"
            type="submit"
            size="small"
            leadingIcon={<Icon icon={ArrowUp} />}
            disabled={!text || disabled}
          >
            {action}
          </Button>
        )}
      </div>
    </form>
  );
}
StudioTaskbar.displayName = 'StudioTaskbar';
