/*
 * Renders a message field with an optional header, attachment, tools and voice button, and a
 * submit button that turns into Stop while sending. The draft goes through `useControlled`, and
 * its trimmed form decides whether sending is possible and is what the host receives. Enter and
 * the Send button meet in `send`, which notes whether the field had the focus before it calls the
 * host. The host then reports progress through `status`; once the composer is no longer busy,
 * `useFocusAfterSending` may put the cursor back.
 */
import './prompt-composer.css';
import { ArrowUp, Mic, Paperclip, Square, Wrench, X } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import { Badge } from '../badge/badge.tsx';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { isFocusFree } from '../foundation/lost-focus.ts';
import { Icon } from '../icon/icon.tsx';
import { TextArea } from '../text-area/text-area.tsx';

export interface PromptComposerProps extends Omit<ComponentProps<'section'>, 'children'> {
  text?: string | undefined;
  defaultText?: string | undefined;
  onTextChange?: ((text: string) => void) | undefined;
  /** Hears the trimmed text. The field keeps its text: a host that wants it empty controls `text`. */
  onSend?: ((text: string) => void) | undefined;
  /**
   * Without it the Stop button still replaces Send during sending, but is disabled.
   */
  onStop?: (() => void) | undefined;
  onTools?: () => void;
  /**
   * Rendered only while the tools are open, so state inside it is lost on closing. The region
   * around it stays in the document, hidden, which keeps the target of `aria-controls` in place.
   */
  toolsContent?: ReactNode;
  toolsOpen?: boolean;
  defaultToolsOpen?: boolean;
  onToolsOpenChange?: (open: boolean) => void;
  onVoice?: () => void;
  /** The name of an attached file. */
  attachment?: string;
  onRemoveAttachment?: () => void;
  contextLabel?: ReactNode;
  headerActions?: ReactNode;
  /**
   * Set by the host alone: the composer doesn't switch to `sending` by itself after `onSend`.
   */
  status?: 'idle' | 'sending' | 'error';
  /**
   * Shown only together with the status `error`; a message left over in another status is ignored.
   */
  errorMessage?: string | undefined;
  disabled?: boolean;
  inverted?: boolean;
  size?: 'sm' | 'md' | 'lg';
  density?: 'comfortable' | 'compact';
  label?: string;
  placeholder?: string;
}

/**
 * Translates the composer's sizes into those of `TextArea`.
 */
const FIELD_SIZES = { sm: 'small', md: 'medium', lg: 'large' } as const;

export function PromptComposer({
  text,
  defaultText = '',
  onTextChange,
  onSend,
  onStop,
  onTools,
  toolsContent,
  toolsOpen,
  defaultToolsOpen = false,
  onToolsOpenChange,
  onVoice,
  attachment,
  onRemoveAttachment,
  contextLabel,
  headerActions,
  status = 'idle',
  errorMessage,
  disabled = false,
  inverted = false,
  size = 'md',
  density = 'comfortable',
  label = 'Message',
  placeholder = 'Write a message…',
  'aria-label': name = 'Prompt composer',
  className,
  ...rest
}: PromptComposerProps) {
  const id = useId();
  const [draft, setDraft] = useControlled(text, defaultText, onTextChange);
  const [open, setOpen] = useControlled(toolsOpen, defaultToolsOpen, onToolsOpenChange);
  const sending = status === 'sending';
  // Locks the field and the tool, voice and remove buttons. Stop is the exception: it looks at
  // `disabled` and `onStop`, as it has to work while sending.
  const busy = disabled || sending;
  // The status and a message that isn't empty are both needed; everything about errors below
  // depends on this one value.
  const error = status === 'error' && errorMessage ? errorMessage : undefined;
  // Undefined without an error, so the field never refers to a paragraph that isn't rendered.
  const errorId = error && `${id}-error`;
  const message = draft.trim();
  // Without `onSend` the button stays disabled even with text in the field.
  const canSend = !busy && message !== '' && onSend !== undefined;
  const [field, rememberFocus] = useFocusAfterSending(busy);

  // Checks `canSend` itself because Enter gets here without passing the button's `disabled`. The
  // focus is noted before `onSend`, since the host may start sending in there, which disables the
  // field and takes its focus.
  const send = () => {
    if (!canSend) return;
    rememberFocus();
    onSend(message);
  };

  const sendOnEnter = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Some input methods end a composition with an Enter that is marked by its key code alone.
    const composing = event.nativeEvent.isComposing || event.keyCode === 229;
    // Shift and Enter, and an Enter that ends a composition, return before `preventDefault`, so
    // the browser or the input method handles them as usual.
    if (event.key !== 'Enter' || event.shiftKey || composing) return;
    // Comes before the check in `send`, so a plain Enter adds no line break even if nothing can be
    // sent: two blanks stay two blanks.
    event.preventDefault();
    send();
  };

  const modifiers = [size, density, inverted && 'inverted', disabled && 'disabled', error !== undefined && 'error'];
  return (
    <section {...rest} className={memberClass('prompt-composer', modifiers, className)} aria-label={name}>
      {(contextLabel != null || headerActions != null) && (
        <div className="prompt-composer__header">
          {contextLabel != null && (
            <Badge className="prompt-composer__context" variant="info" size="medium" inverted={inverted}>
              {contextLabel}
            </Badge>
          )}
          {headerActions != null && <div className="prompt-composer__header-actions">{headerActions}</div>}
        </div>
      )}
      <div className="prompt-composer__frame">
        <TextArea
          ref={field}
          className="prompt-composer__field"
          autoGrow
          rows={density === 'compact' ? 2 : size === 'lg' ? 4 : 3}
          size={FIELD_SIZES[size]}
          inverted={inverted}
          disabled={busy}
          invalid={error !== undefined}
          aria-label={label}
          aria-describedby={errorId}
          aria-errormessage={errorId}
          placeholder={placeholder}
          value={draft}
          onChange={(event) => setDraft(event.currentTarget.value)}
          onKeyDown={sendOnEnter}
        />
        {attachment && (
          <div className="prompt-composer__attachment">
            <Icon icon={Paperclip} size="small" tone="muted" />
            <span className="prompt-composer__attachment-name">{attachment}</span>
            {onRemoveAttachment && (
              <Button
                variant="tertiary"
                size="small"
                inverted={inverted}
                disabled={busy}
                aria-label={`Remove ${attachment}`}
                leadingIcon={<Icon icon={X} size="small" />}
                onClick={() => onRemoveAttachment()}
              />
            )}
          </div>
        )}
        <div className="prompt-composer__toolbar">
          {(onTools || toolsContent != null) && (
            <Button
              variant="secondary"
              size="small"
              inverted={inverted}
              disabled={busy}
              leadingIcon={<Icon icon={Wrench} size="small" />}
              {...(toolsContent != null && { 'aria-expanded': open, 'aria-controls': `${id}-tools` })}
              onClick={() => {
                // The region opens and closes only if there is content for it, whereas `onTools`
                // hears each click, including the one that closes.
                if (toolsContent != null) setOpen(!open);
                onTools?.();
              }}
            >
              Tools
            </Button>
          )}
          {onVoice && (
            <Button
              variant="secondary"
              size="small"
              inverted={inverted}
              disabled={busy}
              leadingIcon={<Icon icon={Mic} size="small" />}
              onClick={() => onVoice()}
            >
              Voice
            </Button>
          )}
          {sending && (
            <p className="prompt-composer__status" role="status">
              Sending message
            </p>
          )}
          {sending ? (
            <Button
              className="prompt-composer__submit"
              variant="danger"
              inverted={inverted}
              disabled={disabled || !onStop}
              leadingIcon={<Icon icon={Square} />}
              onClick={() => onStop?.()}
            >
              Stop
            </Button>
          ) : (
            <Button
              className="prompt-composer__submit"
              inverted={inverted}
              disabled={!canSend}
              leadingIcon={<Icon icon={ArrowUp} />}
              onClick={send}
            >
              Send
            </Button>
          )}
        </div>
      </div>
      {toolsContent != null && (
        <section className="prompt-composer__tools" id={`${id}-tools`} aria-label="Available tools" hidden={!open}>
          {open && toolsContent}
        </section>
      )}
      {error && (
        <p className="prompt-composer__error" id={errorId} role="alert">
          {error}
        </p>
      )}
    </section>
  );
}
PromptComposer.displayName = 'PromptComposer';

/** The field is disabled while a message is sent and loses the focus with that; it gets it back unless the user has moved on. */
function useFocusAfterSending(busy: boolean) {
  const field = useRef<HTMLTextAreaElement>(null);
  // A ref rather than state, because noting the focus needn't cause a render.
  const hadFocus = useRef(false);
  useEffect(() => {
    // Runs when `busy` changes. After an Enter the flag is true; the change to busy returns here
    // and keeps it, and the change back goes on to restore the focus. A composer that was merely
    // disabled for a while has no flag set and doesn't grab the cursor.
    if (busy || !hadFocus.current) return;
    // Cleared even if the focus isn't taken back below, so that one sending restores it at most
    // once.
    hadFocus.current = false;
    if (isFocusFree()) field.current?.focus();
  }, [busy]);
  const rememberFocus = () => {
    // Assigns false as well, so sending with the focus elsewhere, such as on the Send button,
    // wipes an older true.
    hadFocus.current = document.activeElement === field.current;
  };
  // `as const` makes this a tuple; otherwise both elements would get the union of the two types.
  return [field, rememberFocus] as const;
}
