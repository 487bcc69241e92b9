import { useState } from 'react';

/**
 * State that the caller may own: while `value` is present it alone decides, otherwise the member keeps the state.
 * `onChange` hears of every change in both cases, with whatever else the member reports (a reason, an event).
 */
export function useControlled<Value, Details extends unknown[] = []>(
  value: Value | undefined,
  initial: Value | (() => Value),
  onChange?: (value: Value, ...details: Details) => void,
): [Value, (next: Value, ...details: Details) => void] {
  const [kept, keep] = useState(initial);
  const change = (next: Value, ...details: Details) => {
    if (value === undefined) keep(() => next);
    onChange?.(next, ...details);
  };
  return [value === undefined ? kept : value, change];
}
