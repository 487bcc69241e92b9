import type { SyntheticEvent } from 'react';

/** Runs the caller's handler first, and the member's own only when the caller did not prevent the event's default. */
export function chainHandlers<Event extends SyntheticEvent>(
  callers: ((event: Event) => void) | undefined,
  own: (event: Event) => void,
): (event: Event) => void {
  return (event) => {
    callers?.(event);
    if (!event.defaultPrevented) own(event);
  };
}
