/** Zooms and pans the story. Offsets and window points are in screen pixels. */
import { editable, find, ROOT_ID } from './dom.ts';
import type { StartTool } from './tool.ts';

const LOWEST = 0.25;
const HIGHEST = 4;
const STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 1, 1.25, 1.5, 2, 3, 4];
const FIT_MARGIN = 32;
/** What stays free around a story that is held in the window. */
const EDGE = 16;
const GRID_FROM = 2;
/** Looked at to fit everything. */
const MOST_MEASURED = 3000;
const WHEEL_FACTOR = 0.01;
const PIXELS_OF_A_LINE = 16;

let zoom = 1;
let pan = { x: 0, y: 0 };
let onChanged: (zoom: number) => void = () => {};
let onApplied: () => void = () => {};
let grid: HTMLElement | null = null;

/** The zoom: what is measured on the screen is that many times its size in CSS pixels. */
export const scale = (): number => zoom;

export function setViewportHandlers(changed: (zoom: number) => void, applied: () => void): void {
  onChanged = changed;
  onApplied = applied;
}

/** Keeps what is at the point where it is; without a point, the middle of the window, as long as that loses nothing. */
export function zoomTo(level: number, point?: { x: number; y: number }): void {
  const next = clamp(level);
  if (!Number.isFinite(next)) return;
  if (next === zoom) {
    onChanged(zoom);
    return;
  }
  const about = point ?? { x: window.innerWidth / 2, y: window.innerHeight / 2 };
  const { x, y } = offsets();
  const moved = (at: number, offset: number) => at - ((at - offset) / zoom) * next;
  pan = { x: moved(about.x, x), y: moved(about.y, y) };
  zoom = next;
  if (Math.abs(zoom - 1) <= 0.001 && Math.abs(pan.x) < 1 && Math.abs(pan.y) < 1) {
    zoom = 1;
    pan = { x: 0, y: 0 };
  }
  apply();
  if (!point) settle();
  onChanged(zoom);
}

/** A small component lies in a corner: about the middle it would leave the window with the second step. */
function settle(): void {
  const box = isZoomed() && around(inkBoxes());
  if (!box) return;
  const fits = box.right - box.left <= window.innerWidth && box.bottom - box.top <= window.innerHeight;
  if (zoom === 1 && fits) pan = { x: 0, y: 0 };
  else {
    pan.x += shift(box.left, box.right, window.innerWidth);
    pan.y += shift(box.top, box.bottom, window.innerHeight);
  }
  apply();
}

/** Brings all of a length into the window, or fills the window with it. */
function shift(start: number, end: number, size: number): number {
  const ends = [EDGE, size - EDGE - (end - start)].sort((one, other) => one - other) as [number, number];
  return Math.min(ends[1], Math.max(ends[0], start)) - start;
}

export function step(direction: 1 | -1): void {
  const next =
    direction > 0
      ? (STEPS.find((one) => one > zoom + 0.001) ?? HIGHEST)
      : (STEPS.findLast((one) => one < zoom - 0.001) ?? LOWEST);
  zoomTo(next);
}

export function reset(): void {
  zoom = 1;
  pan = { x: 0, y: 0 };
  apply();
  onChanged(zoom);
}

export function panBy(right: number, down: number): void {
  const { x, y } = offsets();
  pan = { x: x + right, y: y + down };
  apply();
}

/** A page that scrolls by itself has been moved as well. */
function offsets() {
  return isZoomed() ? pan : { x: -window.scrollX, y: -window.scrollY };
}

const isZoomed = () => document.documentElement.classList.contains('corvalen-zoomed');

/** Shows the element, or everything, as large as it goes. */
export function fit(element?: Element | null): void {
  const box = contentBox(element ? [element] : rendered());
  if (!box) return;
  const width = Math.max(1, box.right - box.left);
  const height = Math.max(1, box.bottom - box.top);
  const free = (length: number) => length - 2 * FIT_MARGIN;
  const next = clamp(Math.min(free(window.innerWidth) / width, free(window.innerHeight) / height));
  if (!Number.isFinite(next)) return;
  zoom = next;
  pan = {
    x: window.innerWidth / 2 - (box.left + width / 2) * zoom,
    y: window.innerHeight / 2 - (box.top + height / 2) * zoom,
  };
  apply();
  onChanged(zoom);
}

const clamp = (level: number) => Math.min(HIGHEST, Math.max(LOWEST, level));

/** All of the story that can be seen. */
function rendered(): Element[] {
  const all = document.getElementById(ROOT_ID)?.querySelectorAll('*') ?? [];
  return [...all].slice(0, MOST_MEASURED).filter((element) => {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 || height > 0;
  });
}

/** What there is to look at. Wrappers and paragraphs are as wide as the window, also around one short word. */
function inkBoxes(): DOMRect[] {
  const widest = (document.getElementById(ROOT_ID)?.getBoundingClientRect().width ?? 0) * 0.9;
  return rendered().flatMap((element) => {
    const box = element.getBoundingClientRect();
    if (box.width < widest) return box;
    if (element.childElementCount > 0) return [];
    if (!element.textContent?.trim()) return box;
    const text = document.createRange();
    text.selectNodeContents(element);
    return text.getBoundingClientRect();
  });
}

function around(boxes: DOMRect[]) {
  if (boxes.length === 0) return null;
  return {
    left: Math.min(...boxes.map((box) => box.left)),
    top: Math.min(...boxes.map((box) => box.top)),
    right: Math.max(...boxes.map((box) => box.right)),
    bottom: Math.max(...boxes.map((box) => box.bottom)),
  };
}

/** Around all the elements, as it is without zoom and pan. */
function contentBox(elements: Element[]) {
  const box = around(elements.map((element) => element.getBoundingClientRect()));
  if (!box) return null;
  const x = (at: number) => (at + window.scrollX - pan.x) / zoom;
  const y = (at: number) => (at + window.scrollY - pan.y) / zoom;
  return { left: x(box.left), top: y(box.top), right: x(box.right), bottom: y(box.bottom) };
}

function isInSight(): boolean {
  const box = around(inkBoxes());
  if (!box) return true;
  return box.right > 0 && box.bottom > 0 && box.left < window.innerWidth && box.top < window.innerHeight;
}

function apply(): void {
  const root = document.getElementById(ROOT_ID);
  if (!root) return;
  const isMoved = zoom !== 1 || pan.x !== 0 || pan.y !== 0;
  // The page stops scrolling, and points are reckoned from its corner.
  if (isMoved && !isZoomed()) window.scrollTo({ top: 0, left: 0, behavior: 'instant' });
  root.style.transformOrigin = isMoved ? '0 0' : '';
  root.style.transform = isMoved ? `translate(${pan.x}px, ${pan.y}px) scale(${zoom})` : '';
  document.documentElement.classList.toggle('corvalen-zoomed', isMoved);
  drawGrid();
  onApplied();
}

function drawGrid(): void {
  if (zoom < GRID_FROM) {
    grid?.remove();
    return;
  }
  if (!grid) {
    grid = document.createElement('div');
    grid.className = 'corvalen-pixel-grid';
  }
  grid.style.backgroundSize = `${zoom}px ${zoom}px`;
  grid.style.backgroundPosition = `${pan.x}px ${pan.y}px`;
  if (!grid.isConnected) document.body.append(grid);
}

/** Brings an element into the window by the shortest way. */
export function reveal(element: Element): void {
  if (!isZoomed()) {
    element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    return;
  }
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const distance = (start: number, end: number, size: number) => Math.max(-start, 0) || Math.min(size - end, 0);
  panBy(distance(left, right, window.innerWidth), distance(top, bottom, window.innerHeight));
}

/** Wheel, keys and drags. */
export function installViewportControls(inspected: () => Element | null): void {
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

  listen('wheel', (event) => {
    if (event.ctrlKey || event.metaKey) {
      event.preventDefault();
      const units = event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_OF_A_LINE : 1);
      zoomTo(zoom * Math.exp(-WHEEL_FACTOR * units), { x: event.clientX, y: event.clientY });
    } else if (isZoomed()) {
      event.preventDefault();
      panBy(-event.deltaX, -event.deltaY);
    }
  });
  listen('keydown', (event) => {
    if (event.metaKey || event.ctrlKey || event.altKey || editable(event.target)) return;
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
  setViewportHandlers((level) => canvas.post({ type: 'viewport', zoom: level }), canvas.move);
  installViewportControls(() => find(canvas.inspected));
  /** Asked for before there was a story to zoom. */
  let awaited: (() => void) | null = null;
  return {
    messages: {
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
      // Another story may lie where nobody looks any more.
      if (!isInSight()) settle();
    },
  };
};
