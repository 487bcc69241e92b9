import { isTyped } from './dom.ts';
import type { CanvasPointerMode, CanvasRuntimeMessage } from './protocol.ts';

const BODY_CLASSES = { inspect: 'corvalen-inspecting', annotate: 'corvalen-annotating' };
type PickingMode = keyof typeof BODY_CLASSES;

/** All that a story could take a click for. */
const CLICK_EVENTS = [
  'pointerdown',
  'mousedown',
  'pointerup',
  'mouseup',
  'click',
  'dblclick',
  'touchstart',
  'touchend',
];

/** The modes in which a click means the element and not what it does. Answers how to set the mode. */
export function installPointerModes(pick: (mode: PickingMode, element: Element) => void) {
  let mode: CanvasPointerMode = 'none';
  for (const type of CLICK_EVENTS) {
    window.addEventListener(
      type,
      (event) => {
        const { target } = event;
        // The canvas's own markings can be clicked in every mode.
        if (mode === 'none' || !(target instanceof Element) || target.closest('button[class^="corvalen-"]')) return;
        event.preventDefault();
        event.stopPropagation();
        // Disabled controls get no clicks, nor does what is in them.
        if (type === (target.closest(':disabled') ? 'pointerup' : 'click')) pick(mode, target);
      },
      { capture: true, passive: false },
    );
  }
  return (next: CanvasPointerMode) => {
    mode = next;
    for (const [one, name] of Object.entries(BODY_CLASSES)) document.body.classList.toggle(name, one === mode);
  };
}

/** They take back what was typed by themselves. */
const TEXT_FIELDS = 'textarea, input:not([type="checkbox"], [type="radio"], [type="range"])';

/** The studio's keys, for the times when the canvas has the focus. The studio decides what they do. */
export function installKeys(post: (message: CanvasRuntimeMessage) => void): void {
  const messages: Record<string, CanvasRuntimeMessage> = {
    i: { type: 'toggle-pointer', mode: 'inspect' },
    c: { type: 'toggle-pointer', mode: 'annotate' },
    escape: { type: 'escape' },
  };
  window.addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, metaKey, ctrlKey, altKey, shiftKey } = event;
      const message = messages[key.toLowerCase()];
      if (message && !repeat && !metaKey && !ctrlKey && !altKey && !shiftKey && !isTyped(event)) post(message);
    },
    { capture: true },
  );
  // After the story, which may have something of its own to take back.
  window.addEventListener('keydown', (event) => {
    const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
    const isUndo = key.toLowerCase() === 'z' && (metaKey || ctrlKey) && !altKey && !shiftKey;
    if (!isUndo || event.defaultPrevented || isTyped(event, TEXT_FIELDS)) return;
    event.preventDefault();
    post({ type: 'undo' });
  });
}
