/** Zooms and pans the story. Offsets and window points are in screen pixels. */
import { ROOT_ID } from './dom.ts';

const LOWEST = 0.25;
const HIGHEST = 4;
const STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 1, 1.25, 1.5, 2, 3, 4];
const FIT_MARGIN = 32;
/** What stays free around a story that is held in the window. */
const EDGE = 16;
const GRID_FROM = 2;
/** Looked at to fit everything. */
const MOST_MEASURED = 3000;

let zoom = 1;
let pan = { x: 0, y: 0 };
/** All of the story was fitted into the window, and nobody has moved it since: the next one is fitted as well. */
let isFit = false;
let room = { width: window.innerWidth, height: window.innerHeight };
let onChanged: (zoom: number, isFit: boolean) => void = () => {};
let onApplied: () => void = () => {};
let grid: HTMLElement | null = null;

/** The zoom: what is measured on the screen is that many times its size in CSS pixels. */
export const scale = (): number => zoom;

export function setViewportHandlers(changed: typeof onChanged, applied: () => void): void {
  onChanged = changed;
  onApplied = applied;
}

/** Keeps what is at the point where it is; without a point, the middle of the window, as long as that loses nothing. */
export function zoomTo(level: number, point?: { x: number; y: number }): void {
  const next = clamp(level);
  if (!Number.isFinite(next)) return;
  isFit = false;
  if (next === zoom) {
    onChanged(zoom, isFit);
    return;
  }
  const about = point ?? { x: window.innerWidth / 2, y: window.innerHeight / 2 };
  const { x, y } = offsets();
  const moved = (at: number, offset: number) => at - ((at - offset) / zoom) * next;
  const cell = document.elementFromPoint(about.x, about.y)?.closest('.corvalen-board__cell');
  const before = cell?.getBoundingClientRect();
  const wanted = before && { x: moved(about.x, before.left), y: moved(about.y, before.top) };
  pan = { x: moved(about.x, x), y: moved(about.y, y) };
  zoom = next;
  if (Math.abs(zoom - 1) <= 0.001 && Math.abs(pan.x) < 1 && Math.abs(pan.y) < 1) {
    zoom = 1;
    pan = { x: 0, y: 0 };
  }
  apply();
  if (cell && wanted) {
    // The headings keep their size, so the cells come to lie elsewhere.
    const { left, top } = cell.getBoundingClientRect();
    pan = { x: pan.x + wanted.x - left, y: pan.y + wanted.y - top };
    apply();
  }
  if (!point) settle();
  onChanged(zoom, isFit);
}

/**
 * Brings all of the story into the window, as far as it goes. A small component lies in a corner: about the middle it
 * would leave the window with the second step.
 */
export function settle(): void {
  if (isFit) {
    fit();
    return;
  }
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
  isFit = false;
  apply();
  onChanged(zoom, isFit);
}

export function panBy(right: number, down: number): void {
  const { x, y } = offsets();
  pan = { x: x + right, y: y + down };
  isFit = false;
  apply();
}

/** A page that scrolls by itself has been moved as well. */
function offsets() {
  return isZoomed() ? pan : { x: -window.scrollX, y: -window.scrollY };
}

export const isZoomed = () => document.documentElement.classList.contains('corvalen-zoomed');

/** Shows the element, or everything, as large as it goes. */
export function fit(element?: Element | null): void {
  // The headings of a board keep their size, so it is wider beside them at another zoom.
  for (let round = 0; round < (boardOf() ? BOARD_ROUNDS : 1); round += 1) fitOnce(element);
  isFit = !element;
  onChanged(zoom, isFit);
}

function fitOnce(element?: Element | null): void {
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
}

const BOARD_ROUNDS = 4;
const boardOf = () => document.querySelector<HTMLElement>(`#${ROOT_ID} > .corvalen-board`);

/** What a board was last fitted for, and the zoom that it got. */
let fitted = { board: '', zoom: 1 };

/** A board opens at the width that there is. Whoever zooms it keeps that, and a story by itself is as large as before. */
export function fitBoard(): void {
  const board = boardOf();
  const captions = board?.querySelectorAll('.corvalen-board__colhead, .corvalen-board__caption') ?? [];
  const shown = [...captions].map(({ textContent }) => textContent).join();
  if (shown === fitted.board) return;
  const isOwnZoom = isFit || (isZoomed() && zoom !== fitted.zoom);
  let wanted = 1;
  for (let round = 0; board && !isOwnZoom && round < BOARD_ROUNDS; round += 1) {
    keepHeadings(wanted);
    wanted = clamp(Math.min(1, window.innerWidth / board.offsetWidth));
  }
  fitted = { board: shown, zoom: wanted };
  if (isOwnZoom || wanted === zoom) {
    // A board has been moved to see its rows, where a story by itself would lie anywhere.
    if (isZoomed()) pan = { x: (window.innerWidth / 2) * (1 - zoom), y: (window.innerHeight / 2) * (1 - zoom) };
    settle();
    return;
  }
  zoom = wanted;
  pan = { x: 0, y: 0 };
  apply();
  onChanged(zoom, isFit);
}

/** They are as large on the screen at every zoom. */
const keepHeadings = (level: number) => document.documentElement.style.setProperty('--corvalen-zoom', String(level));

const clamp = (level: number) => Math.min(HIGHEST, Math.max(LOWEST, level));

/** All of the story that can be seen. */
function rendered(): Element[] {
  const all = document.getElementById(ROOT_ID)?.querySelectorAll(':not(.corvalen-story)') ?? [];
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

/** An edit may move the story to where nobody looks. */
export function keepInSight(): void {
  const box = around(inkBoxes());
  const { innerWidth, innerHeight } = window;
  if (box && (box.right <= 0 || box.bottom <= 0 || box.left >= innerWidth || box.top >= innerHeight)) settle();
}

/**
 * The studio has opened a panel beside the story, or closed one, or its window is another size. The middle stays the middle,
 * and what was all in sight stays so.
 */
export function resized(): void {
  const before = room;
  room = { width: window.innerWidth, height: window.innerHeight };
  if (isFit) fit();
  else if (isZoomed()) {
    const wasSeen = isWithin(before);
    pan.x += ((room.width - before.width) / 2) * (1 - zoom);
    pan.y += ((room.height - before.height) / 2) * (1 - zoom);
    apply();
    if (wasSeen && !isWithin(room)) settle();
    else keepInSight();
  }
}

function isWithin({ width, height }: typeof room): boolean {
  const box = around(inkBoxes());
  return !!box && Math.min(box.left, box.top) >= 0 && box.right <= width && box.bottom <= height;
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
  keepHeadings(zoom);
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
  // Where its lines are close they would colour everything.
  grid.style.opacity = String(Math.min(1, (zoom - 1) / (HIGHEST - 1)));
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
