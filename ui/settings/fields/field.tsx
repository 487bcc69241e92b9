import './field.css';
import type { ReactNode } from 'react';
import { Badge, type BadgeVariant, Label } from '../../kit/kit.ts';

export interface FieldState {
  variant: BadgeVariant;
  text: string;
}

export interface FieldProps {
  label: string;
  /** The id of the control that the label belongs to. Without one the label is a heading. */
  controlId?: string;
  state?: FieldState;
  /** Small, at the end of the label's line. */
  labelAction?: ReactNode;
  /** Beside a field that is all words. */
  action?: ReactNode;
  children?: ReactNode;
}

/** One setting: its name, how it stands, its controls and what they mean. */
export function Field({ label, controlId, state, labelAction, action, children }: FieldProps) {
  return (
    <div className="settings-page__field">
      <div className="settings-page__field-head">
        {controlId ? (
          <Label className="settings-page__label" size="small" htmlFor={controlId}>
            {label}
          </Label>
        ) : (
          <h2 className="settings-page__label">{label}</h2>
        )}
        {state && (
          <Badge variant={state.variant} size="extra-small">
            {state.text}
          </Badge>
        )}
        {labelAction}
      </div>
      {children}
      {action && <div className="settings-page__field-action">{action}</div>}
    </div>
  );
}

export function Hint({ isError = false, children }: { isError?: boolean; children: ReactNode }) {
  return (
    <p
      className={`settings-page__hint ${isError ? 'settings-page__hint--error' : ''}`.trim()}
      role={isError ? 'alert' : undefined}
    >
      {children}
    </p>
  );
}

/** What went wrong in a section, in the words of the failed operation. */
export function FailureLine({ children }: { children: string | null }) {
  if (!children) return null;
  return (
    <p className="settings-page__error" role="alert">
      {children}
    </p>
  );
}

export function SuccessLine({ children }: { children: string }) {
  return (
    <p className="settings-page__success" role="status">
      {children}
    </p>
  );
}
