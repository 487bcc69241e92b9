/** What zooms and pans: wheel, keys, drags, and the studio. */
import { find, isTyped, ROOT_ID } from './dom.ts';
import type { StartTool } from './tool.ts';
import {
  fit,
  fitBoard,
  isZoomed,
  keepInSight,
  panBy,
  reset,
  resized,
  scale,
  settle,
  setViewportHandlers,
  step,
  zoomTo,
} from './viewport.ts';

const WHEEL_FACTOR = 0.01;
/** A mouse wheel moves by so much at once, and a pinch by a few pixels many times. */
const NOTCH = 100;
const LEAST_OF_NOTCH = 70;
const NOTCH_ZOOM = 1.2;
const PIXELS_OF_A_LINE = 16;

function installViewportControls(inspected: () => Element | null): void {
  const page = document.documentElement;
  let isSpaceHeld = false;
  let isDragging = false;
  const take = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const show = () => {
    page.classList.toggle('corvalen-panning', isSpaceHeld || isDragging);
    page.classList.toggle('corvalen-dragging', isDragging);
  };
  const listen = <Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: false });

  const keys: Record<string, () => void> = {
    'Shift+Digit0': reset,
    'Shift+Digit1': () => fit(),
    'Shift+Digit2': () => fit(inspected()),
    '+': () => step(1),
    '=': () => step(1),
    '-': () => step(-1),
    _: () => step(-1),
    ' ': () => {
      isSpaceHeld = true;
      show();
    },
  };

  listen('resize', resized);
  listen('wheel', (event) => {
    if (event.ctrlKey || event.metaKey) {
      event.preventDefault();
      const units = event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_OF_A_LINE : 1);
      const notches = Math.sign(units) * Math.max(1, Math.floor(Math.abs(units) / NOTCH));
      const factor = Math.abs(units) < LEAST_OF_NOTCH ? Math.exp(-WHEEL_FACTOR * units) : NOTCH_ZOOM ** -notches;
      zoomTo(scale() * factor, { x: event.clientX, y: event.clientY });
    } else if (isZoomed()) {
      event.preventDefault();
      panBy(-event.deltaX, -event.deltaY);
    }
  });
  listen('keydown', (event) => {
    if (event.metaKey || event.ctrlKey || event.altKey || isTyped(event)) return;
    // By their place: with Shift these keys give other characters on every keyboard.
    const act = keys[`${event.shiftKey ? 'Shift+' : ''}${event.code}`] ?? keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  });
  listen('keyup', (event) => {
    if (event.key !== ' ') return;
    isSpaceHeld = false;
    show();
  });
  const startsDrag = ({ button }: MouseEvent) => button === 1 || (button === 0 && isSpaceHeld);
  listen('pointerdown', (event) => {
    if (startsDrag(event)) event.stopPropagation();
  });
  listen('mousedown', (event) => {
    if (!startsDrag(event)) return;
    take(event);
    isDragging = true;
    show();
  });
  listen('mousemove', (event) => {
    if (isDragging) panBy(event.movementX, event.movementY);
  });
  listen('pointerup', (event) => {
    if (isDragging) event.stopPropagation();
  });
  listen('mouseup', (event) => {
    if (!isDragging) return;
    take(event);
    isDragging = false;
    show();
  });
  // A drag ends in a click, which is none for the story.
  listen('click', (event) => {
    if (isSpaceHeld) take(event);
  });
  listen('blur', (event) => {
    // Elements lose it too, and tell the window on the way.
    if (event.target !== window) return;
    isSpaceHeld = false;
    isDragging = false;
    show();
  });
}

export const viewport: StartTool = (canvas) => {
  setViewportHandlers((level, isFit) => canvas.post({ type: 'viewport', zoom: level, isFit }), canvas.move);
  installViewportControls(() => find(canvas.inspected));
  /** Asked for before there was a story to zoom. */
  let awaited: (() => void) | null = null;
  let selected: string | null = null;
  let shown: string | null = null;
  return {
    messages: {
      select: ({ storyId }) => {
        selected = storyId;
      },
      zoom: ({ zoom: level }) => {
        const act = level === 'fit' ? () => fit() : () => zoomTo(level);
        // Not by what can be seen: the studio may hide the frame meanwhile.
        if (document.getElementById(ROOT_ID)?.hasChildNodes()) act();
        else awaited = act;
      },
    },
    rendered: () => {
      awaited?.();
      awaited = null;
      fitBoard();
      // Where the designer has moved a story to, another one may have only an edge.
      if (selected === shown) keepInSight();
      else settle();
      shown = selected;
    },
  };
};
