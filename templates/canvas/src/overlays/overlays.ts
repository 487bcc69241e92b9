/** Draws over the story what the designer points at, has chosen, measures and has written notes on. */
import { find, isContent } from '../dom.ts';
import { forgetElements } from '../inspector/declarations.ts';
import { styledAt } from '../inspector/inspect.ts';
import type { CanvasPin, CanvasPointerMode } from '../protocol.ts';
import type { StartTool } from '../tool.ts';
import { boxModel, insideOf } from './box-model.ts';
import { spread } from './labels.ts';
import { measuringKeys } from './measuring-keys.ts';
import { type Box, type Piece, sizeLabel } from './pieces.ts';
import { Pins, place } from './pins.ts';
import { isFilled, redlines } from './redlines.ts';
import { invalidateSpacing, setSpacingTokens } from './spacing-scale.ts';

/** With the space between it and its element. */
const OUTLINE = 3;
const SMALL = { width: 320, height: 72 };

export const overlays: StartTool = (canvas) => {
  const layers = createLayers();
  const markers = new Pins(layers.pins, (id) => canvas.post({ type: 'pin-click', id }));
  let mode: CanvasPointerMode = 'none';
  let pins: CanvasPin[] = [];
  /** Under the pointer. */
  let pointed: Element | null = null;
  /** What a click there would choose: finding it takes too long for every frame. */
  let chosen: Element | null = null;
  /** What the studio points at. */
  let named: Element | null = null;
  /** The elements that something was drawn on, and where they were. */
  let marked: Element[] = [];
  let known: number[] = [];

  const hovered = (): Element | null => {
    const element = named ?? (mode !== 'none' || keys.measures() ? pointed : null);
    if (!element?.isConnected) return null;
    if (mode !== 'inspect' || named) return element;
    chosen ??= styledAt(element);
    return chosen;
  };

  const draw = () => {
    const origin = layers.all.getBoundingClientRect();
    const onLayer = ({ left, top, right, bottom }: Box): Box => ({
      left: left - origin.left,
      right: right - origin.left,
      top: top - origin.top,
      bottom: bottom - origin.top,
    });
    const boxOf = (element: Element) => onLayer(element.getBoundingClientRect());

    const hover = hovered();
    const selected = find(canvas.inspected);
    const reference = keys.measures() === 'distance' && hover ? referenceFor(hover, selected) : null;
    const boxes = [
      [layers.hover, hover],
      [layers.selected, selected],
      [layers.reference, reference],
    ] as const;
    const places = boxes.map(([, element]) => element && inSight(boxOf(element), origin));
    const pieces = measure(hover, selected, reference);
    const small = [hover ?? selected].flatMap((element) => smallBox(element) ?? []);
    const drawPins = markers.prepare(pins, boxOf);
    // From here on nothing of the page is read.
    for (const [index, [element]] of boxes.entries()) {
      const box = places[index];
      element.hidden = !box;
      if (box) place(element, box);
    }
    drawPins();
    drawPieces(layers.measures, pieces, onLayer, small);
    marked = [hover, selected, reference, ...markers.elements].filter((element) => element !== null);
    known = placesOf(marked, layers.all);
    follow();
  };

  const measure = (hover: Element | null, selected: Element | null, reference: Element | null): Piece[] => {
    const sizeOf = (element: Element): Piece => ({ label: sizeLabel(element.getBoundingClientRect()) });
    // What lies inside an element begins behind its border.
    const edgesOf = (element: Element, other: Element) =>
      element.contains(other) ? insideOf(element) : element.getBoundingClientRect();
    const distances = (from: Element, to: Element) =>
      redlines(edgesOf(from, to), edgesOf(to, from), (line) => isFilled(line, from, to));
    const measured = keys.measures();
    if (hover && measured === 'spacing') return [...boxModel(hover), sizeOf(hover)];
    if (hover && measured === 'distance') return [...(reference ? distances(reference, hover) : []), sizeOf(hover)];
    if (mode !== 'inspect') return [];
    const shown = hover ?? selected;
    return [
      ...(shown ? boxModel(shown) : []),
      ...(selected ? [sizeOf(selected)] : []),
      ...(selected && hover && hover !== selected ? distances(selected, hover) : []),
    ];
  };

  /** Nothing tells of an element that an animation moves, or a picture above it that has loaded. */
  let frame = 0;
  const follow = () => {
    cancelAnimationFrame(frame);
    if (marked.length === 0) return;
    frame = requestAnimationFrame(() => {
      const places = placesOf(marked, layers.all);
      if (places.every((length, index) => Math.abs(length - (known[index] ?? 0)) < 0.01)) follow();
      else draw();
    });
  };
  const redraw = () => {
    forgetElements();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(draw);
  };
  const keys = measuringKeys(() => pointed !== null || named !== null, redraw);

  const point = (element: unknown) => {
    const next = element instanceof Element && isContent(element) ? element : null;
    if (next === pointed) return;
    pointed = next;
    chosen = null;
    redraw();
  };
  window.addEventListener('pointerover', ({ target }) => point(target), { capture: true, passive: true });
  document.documentElement.addEventListener('pointerleave', () => point(null));
  // Who moves the pointer looks there, also while a row of the layers keeps the focus.
  const lookHere = () => {
    if (!named) return;
    named = null;
    redraw();
  };
  window.addEventListener('pointermove', lookHere, { capture: true, passive: true });

  return {
    messages: {
      'pointer-mode': (message) => {
        mode = message.mode;
        redraw();
      },
      pins: (message) => {
        pins = message.pins;
        redraw();
      },
      hover: ({ selector }) => {
        named = find(selector);
        redraw();
      },
      'spacing-tokens': ({ tokens }) => {
        setSpacingTokens(tokens);
        redraw();
      },
      modifiers: ({ alt, shift }) => keys.set(alt, shift),
    },
    rendered: redraw,
    moved: () => {
      forgetElements();
      fitToPage(layers.all);
      draw();
    },
    restyled: invalidateSpacing,
  };
};

function createLayers() {
  const create = (name: string, ...children: HTMLElement[]) => {
    const element = document.createElement('div');
    element.className = `corvalen-${name}`;
    element.append(...children);
    return element;
  };
  const measures = create('measure-layer');
  const hover = create('hover-box');
  const selected = create('selected-box');
  const reference = create('ref-box');
  const pins = create('pin-layer');
  const all = create('overlays', measures, hover, selected, reference, pins);
  // Only there it can lie above dialogs, and only above those that opened before.
  all.popover = 'manual';
  document.body.append(all);
  all.showPopover();
  const raise = ({ target }: Event) => {
    if (target === all) return;
    all.hidePopover();
    all.showPopover();
  };
  window.addEventListener('toggle', raise, { capture: true });
  return { all, measures, hover, selected, reference, pins };
}

/** Covers the page, so that what is drawn scrolls with it, and never makes it larger. */
function fitToPage({ style }: HTMLElement): void {
  const page = document.documentElement;
  style.width = '0';
  style.height = '0';
  const { scrollWidth, scrollHeight } = page;
  style.width = `${scrollWidth}px`;
  style.height = `${scrollHeight}px`;
}

/** Scrolling the page changes none of them. */
function placesOf(elements: Element[], layer: Element): number[] {
  const origin = layer.getBoundingClientRect();
  return elements.flatMap((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return [left - origin.left, top - origin.top, width, height];
  });
}

/** An outline lies around its element, and nobody would see it around one that is as wide as the page. */
function inSight({ left, top, right, bottom }: Box, page: DOMRect): Box {
  const off = (edge: number, end: number, inwards: number) => (Math.abs(edge - end) < OUTLINE ? end + inwards : edge);
  return {
    left: off(left, 0, OUTLINE),
    top: off(top, 0, OUTLINE),
    right: off(right, page.width, -OUTLINE),
    bottom: off(bottom, page.height, -OUTLINE),
  };
}

/** What the distance to an element is measured from: the chosen one, or else the box around it. */
function referenceFor(hovered: Element, selected: Element | null): Element | null {
  if (selected && selected !== hovered) return selected;
  const box = hovered.getBoundingClientRect();
  for (let at = hovered.parentElement; at && isContent(at); at = at.parentElement) {
    const { width, height } = at.getBoundingClientRect();
    if (width > 0 && (width !== box.width || height !== box.height)) return at;
  }
  return null;
}

/** Labels would hide all of it. */
function smallBox(element: Element | null): Box | null {
  const box = element?.getBoundingClientRect();
  return box && (box.width < SMALL.width || box.height < SMALL.height) ? box : null;
}

function drawPieces(layer: HTMLElement, pieces: Piece[], onLayer: (box: Box) => Box, taken: Box[]): void {
  const bands = pieces.flatMap(({ kind, box }) => {
    if (!kind || !box) return [];
    const element = document.createElement('div');
    element.className = `corvalen-measure-${kind}`;
    place(element, onLayer(box));
    return element;
  });
  const labels = pieces.flatMap(({ label }) => {
    if (!label) return [];
    const element = document.createElement('div');
    element.className = label.classes.map((name) => `corvalen-measure-${name}`).join(' ');
    element.textContent = label.text;
    return { ...label, element };
  });
  layer.replaceChildren(...bands, ...labels.map(({ element }) => element));
  if (labels.length === 0) return;
  // Most stories stand at the left, so a label that has to give way finds room at the right.
  labels.sort((one, other) => one.x - other.x);
  const boxes = labels.map(({ element, x, y, side }) => {
    const { offsetWidth: width, offsetHeight: height } = element;
    const box = { left: x - width / 2, right: x + width / 2, top: y - height / 2, bottom: y + height / 2 };
    return { box, side };
  });
  const room = { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight };
  for (const [index, box] of spread(boxes, room, taken).entries()) {
    const { left, top } = onLayer(box);
    const { style } = (labels[index] as (typeof labels)[number]).element;
    style.left = `${left}px`;
    style.top = `${top}px`;
  }
}
