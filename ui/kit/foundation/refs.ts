/*
 * Hands one element to two refs, the member's own and the caller's, and undoes both in the cleanup
 * that React calls when the element goes.
 */
import { type Ref, type RefObject, useCallback, useRef } from 'react';

/** A member's own reference to its main element, shared with the caller's: `const [field, setField] = useSharedRef(ref)`. */
export function useSharedRef<Element>(callers: Ref<Element> | undefined) {
  const own = useRef<Element>(null);
  const attach = useCallback(
    (element: Element) => {
      own.current = element;
      const detach = assign(callers, element);
      return () => {
        own.current = null;
        detach();
      };
    },
    [callers],
  );
  return [own as RefObject<Element | null>, attach] as const;
}

function assign<Element>(ref: Ref<Element> | undefined, element: Element): () => void {
  if (typeof ref === 'function') {
    const cleanUp = ref(element);
    // A function that returns no cleanup of its own is called with null instead, as React does.
    return typeof cleanUp === 'function' ? cleanUp : () => ref(null);
  }
  if (ref) ref.current = element;
  return () => {
    if (ref) ref.current = null;
  };
}
