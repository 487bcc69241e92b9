import './modal.css';
import { X } from 'lucide-react';
import {
  type ComponentProps,
  type ReactNode,
  type RefObject,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { focusableIn, trapTab } from '../foundation/focusable.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Heading } from '../heading/heading.tsx';
import { Icon } from '../icon/icon.tsx';
import { isTopmost, showAbovePage } from './shown-dialogs.ts';

export type ModalCloseReason = 'escape-key' | 'backdrop' | 'close-button';

export interface ModalProps extends Omit<ComponentProps<'dialog'>, 'open' | 'title'> {
  open: boolean;
  /** The dialog only asks: it stays until `open` turns false. */
  onOpenChange: (open: boolean, reason: ModalCloseReason) => void;
  title: ReactNode;
  footer?: ReactNode;
  size?: 'small' | 'medium' | 'large';
  dismissible?: boolean;
  closeLabel?: string;
  /** Takes the focus on opening. Without it, so does a field with `autoFocus`, else the first element that can. */
  initialFocusRef?: RefObject<HTMLElement | null>;
}

export function Modal({
  open,
  onOpenChange,
  title,
  footer,
  size = 'medium',
  dismissible = true,
  closeLabel = 'Close dialog',
  initialFocusRef,
  className,
  children,
  ref,
  ...rest
}: ModalProps) {
  const titleId = useId();
  const [dialog, setDialog] = useSharedRef(ref);
  const dismiss = (reason: ModalCloseReason) => dismissible && onOpenChange(false, reason);
  const stage = useModalDialog(dialog, { open, initialFocusRef, onEscape: () => dismiss('escape-key') });
  const backdropPress = useBackdropPress(() => dismiss('backdrop'));
  if (stage === 'none') return null;
  return createPortal(
    <dialog
      {...rest}
      {...backdropPress}
      ref={setDialog}
      className={memberClass('modal', [size, !dismissible && 'non-dismissible'], className)}
      aria-labelledby={titleId}
      tabIndex={-1}
      onCancel={(event) => {
        // A file field inside reports its own cancelled choice by an event of the same name.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        dismiss('escape-key');
      }}
      onKeyDown={(event) => {
        if (event.currentTarget.contains(event.target as Node)) trapTab(event, event.currentTarget);
      }}
    >
      {stage === 'filled' && (
        <div className="modal__surface">
          <header className="modal__header">
            <Heading level="h2" size="subsection" className="modal__title" id={titleId}>
              {title}
            </Heading>
            {dismissible && (
              <Button
                variant="tertiary"
                size="small"
                className="modal__close"
                aria-label={closeLabel}
                leadingIcon={<Icon icon={X} size="small" />}
                onClick={() => dismiss('close-button')}
              />
            )}
          </header>
          <div className="modal__body">{children}</div>
          {footer && <footer className="modal__footer">{footer}</footer>}
        </div>
      )}
    </dialog>,
    document.body,
  );
}
Modal.displayName = 'Modal';

interface ModalDialogState {
  open: boolean;
  initialFocusRef: RefObject<HTMLElement | null> | undefined;
  onEscape: () => void;
}

/**
 * Shows and closes the native dialog. It is drawn empty and filled once it had its chance to be shown: only in a shown
 * dialog can a field with `autoFocus` take the focus.
 */
function useModalDialog(
  ref: RefObject<HTMLDialogElement | null>,
  { open, initialFocusRef, onEscape }: ModalDialogState,
) {
  const [stage, setStage] = useState<'none' | 'empty' | 'filled'>('none');
  const drawn = stage !== 'none';
  const reportEscape = useEffectEvent(onEscape);

  useLayoutEffect(() => {
    const dialog = ref.current;
    if (!drawn || !open || !dialog) return;
    const close = showAbovePage(dialog);
    const frame = requestAnimationFrame(() => focusInside(dialog, initialFocusRef?.current));
    // The browser asks a dialog only once whether Escape may close it; a second press closes it unasked.
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !isTopmost(dialog)) return;
      event.preventDefault();
      reportEscape();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      cancelAnimationFrame(frame);
      close();
    };
  }, [drawn, open, initialFocusRef, ref]);

  useLayoutEffect(() => setStage(drawn ? 'filled' : 'empty'), [drawn]);
  return stage;
}

function focusInside(dialog: HTMLDialogElement, wanted: HTMLElement | null | undefined) {
  const { activeElement } = document;
  if (wanted && dialog.contains(wanted)) wanted.focus();
  else if (activeElement === dialog || !dialog.contains(activeElement)) (focusableIn(dialog)[0] ?? dialog).focus();
}

/** A press that both begins and ends on the backdrop, which belongs to the dialog element itself. */
function useBackdropPress(onPress: () => void) {
  const began = useRef(false);
  return {
    onPointerDown: (event: React.PointerEvent) => {
      began.current = event.target === event.currentTarget;
    },
    onPointerUp: (event: React.PointerEvent) => {
      // The click that follows is sent to the common parent, so it doesn't tell where the press ended.
      if (event.target !== event.currentTarget) began.current = false;
    },
    onClick: (event: React.MouseEvent) => {
      const pressed = began.current && event.target === event.currentTarget;
      began.current = false;
      if (pressed) onPress();
    },
  };
}
