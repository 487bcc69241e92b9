import type { AriaAttributes } from 'react';

/** A control is invalid by its own prop or by the caller's `aria-invalid`; a valid one carries no such attribute. */
export function isInvalid(invalid: boolean | undefined, ariaInvalid: AriaAttributes['aria-invalid']): boolean {
  return invalid === true || ariaInvalid === true || ariaInvalid === 'true';
}
