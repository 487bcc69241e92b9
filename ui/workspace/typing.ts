/** Somebody who looks up from a half-written sentence is still at it. */
const PAUSE_MS = 10_000;
const LOOK_AGAIN_MS = 500;

let typedAt = Number.NEGATIVE_INFINITY;

const noteTyping = () => {
  typedAt = performance.now();
};
// Dictated text comes without keys.
for (const kind of ['keydown', 'input']) globalThis.addEventListener?.(kind, noteTyping, true);

/** For what would take the focus away, and can wait: at once, unless somebody is writing into a field. */
export function onceNobodyTypes(work: () => void): void {
  if (isTyping()) setTimeout(() => onceNobodyTypes(work), LOOK_AGAIN_MS);
  else work();
}

function isTyping(): boolean {
  const focused = globalThis.document?.activeElement;
  const isField = focused?.matches('input, textarea, select, [contenteditable]:not([contenteditable="false"])');
  return isField === true && performance.now() - typedAt < PAUSE_MS;
}
