import './terms-modal.css';
import { X } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { Button, Icon } from '../kit/kit.ts';
import { Markdown } from '../markdown/markdown.tsx';
import { PRIVACY_POLICY_URL, TERMS_VERSION } from './terms-version.ts';
import { TERMS_OF_SERVICE } from './text/terms-of-service.ts';

export interface TermsModalProps {
  /** What a failure means is the caller's to decide. */
  onAccept?: () => void | Promise<void>;
  /** Given where the user has agreed already and only reads the terms again. */
  onClose?: () => void;
}

export function TermsModal({ onAccept, onClose }: TermsModalProps) {
  const dialog = useSoleFocus();
  return createPortal(
    <div
      className="terms-modal__overlay"
      // Not at a click: text selected in the terms may end beside them.
      onPointerDown={(event) => {
        if (event.target === event.currentTarget) onClose?.();
      }}
    >
      <div
        className="terms-modal"
        role="dialog"
        aria-modal="true"
        aria-label="Terms of Service"
        tabIndex={-1}
        ref={dialog}
        // The dialog keeps the focus for as long as it is open.
        onKeyDown={({ key }) => {
          if (key === 'Escape') onClose?.();
        }}
      >
        <header className="terms-modal__header">
          <div>
            <h1 className="terms-modal__title">Terms of Service</h1>
            <p className="terms-modal__subtitle">
              {onClose
                ? 'The Corvalen terms you have agreed to.'
                : 'Please review and accept the Corvalen terms to continue.'}{' '}
              How we handle your data is set out in our{' '}
              <a href={PRIVACY_POLICY_URL} target="_blank" rel="noreferrer">
                privacy policy
              </a>
              .
            </p>
          </div>
          {onClose && (
            <Button
              className="terms-modal__close"
              variant="secondary"
              size="small"
              aria-label="Close"
              leadingIcon={<Icon icon={X} size="small" />}
              onClick={onClose}
            />
          )}
        </header>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
        <section className="terms-modal__body" tabIndex={0} aria-label="The terms">
          <Markdown text={TERMS_OF_SERVICE} />
        </section>
        {!onClose && (
          <footer className="terms-modal__footer">
            <p>Version {TERMS_VERSION} — by clicking “I agree” you accept these Terms.</p>
            <AcceptButton onAccept={onAccept} />
          </footer>
        )}
      </div>
    </div>,
    document.body,
  );
}

function AcceptButton({ onAccept }: Pick<TermsModalProps, 'onAccept'>) {
  const [isSaving, setIsSaving] = useState(false);
  const accept = async () => {
    if (!onAccept) return;
    setIsSaving(true);
    try {
      await onAccept();
    } catch {
      // The caller has the failure too.
    } finally {
      setIsSaving(false);
    }
  };
  return (
    <Button className="terms-modal__accept" variant="secondary" size="small" loading={isSaving} onClick={accept}>
      {isSaving ? 'Saving…' : 'I agree'}
    </Button>
  );
}

/** Takes the focus, keeps the page behind out of reach while the dialog stands, and gives the focus back. */
function useSoleFocus() {
  const dialog = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const page = document.getElementById('root');
    const before = document.activeElement;
    dialog.current?.focus();
    page?.toggleAttribute('inert', true);
    return () => {
      page?.toggleAttribute('inert', false);
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);
  return dialog;
}
