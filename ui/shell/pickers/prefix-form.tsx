/*
 * Asks for the tag prefix of a custom-element platform before it is created. The state holds the
 * text as typed; the prefix, its validity and the preview are worked out from it on each render.
 * The button and Enter both end in `create`, which hands on the normalised prefix and not the
 * typed text.
 */
import './prefix-form.css';
import { type KeyboardEvent, useId, useState } from 'react';
import {
  isValidCustomElementPrefix,
  normalizeCustomElementPrefix,
} from '../../../common/platforms/custom-element-prefix.ts';
import { Button, TextInput } from '../../kit/kit.ts';

export interface PrefixFormProps {
  platformName: string;
  declaredPrefix: string;
  isBusy: boolean;
  onCancel: () => void;
  onCreate: (prefix: string) => void;
}

export function PrefixForm({ platformName, declaredPrefix, isBusy, onCancel, onCreate }: PrefixFormProps) {
  // The declared prefix is a starting value: once the form is mounted, a change of the prop leaves
  // the field alone.
  const [typed, setTyped] = useState(declaredPrefix);
  const id = useId();
  // ' ACME-' becomes 'acme' and is previewed as 'acme-button'. The field keeps the raw text, or
  // the hyphen of 'my-' would vanish before 'my-app' could be typed.
  const prefix = normalizeCustomElementPrefix(typed);
  const isValid = isValidCustomElementPrefix(typed);
  const canCreate = isValid && !isBusy;
  const create = () => {
    // Enter calls this without regard to the disabled button, so the condition has to be checked
    // here too.
    if (canCreate) onCreate(prefix);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Other keys have returned by now and keep their usual effect in the field. The event still
    // bubbles to the menu around the form, marked as default-prevented.
    event.preventDefault();
    if (event.key === 'Enter') create();
    else onCancel();
  };
  return (
    <div className="prefix-form">
      <h2 className="prefix-form__label">{platformName} prefix</h2>
      <p className="prefix-form__hint" id={`${id}-hint`}>
        Every component registers a tag under this prefix, and the browser’s element registry is shared across the whole
        page. Pick something specific to your design system so it can’t collide with another library.
      </p>
      <div className="prefix-form__field">
        <TextInput
          size="small"
          aria-label="Custom element prefix"
          aria-describedby={`${id}-hint ${id}-preview`}
          autoFocus
          spellCheck={false}
          autoComplete="off"
          invalid={!isValid}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <span
          id={`${id}-preview`}
          className={`prefix-form__preview ${isValid ? '' : 'prefix-form__preview--invalid'}`.trim()}
        >
          {isValid ? `${prefix}-button` : 'lowercase letters, digits, hyphens'}
        </span>
      </div>
      <div className="prefix-form__actions">
        <Button variant="ghost" size="small" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="small" disabled={!canCreate} onClick={create}>
          Create
        </Button>
      </div>
    </div>
  );
}
