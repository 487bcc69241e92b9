import { find } from '../dom.ts';
import type { CanvasPin } from '../protocol.ts';
import type { Box } from './pieces.ts';

/** The distance from a marker's edge to its middle. */
const RADIUS = 11;
/** From one marker to the next on the same corner. */
const STEP = 18;

export interface DrawnPin {
  element: Element;
  halo: HTMLElement;
  marker: HTMLButtonElement;
}

/** Marks the elements that notes are pinned to. One whose element is gone stays away until it is back. */
export class Pins {
  readonly #layer: HTMLElement;
  readonly #open: (id: string) => void;
  #drawn = new Map<string, DrawnPin>();

  constructor(layer: HTMLElement, open: (id: string) => void) {
    this.#layer = layer;
    this.#open = open;
  }

  get elements(): Element[] {
    return [...this.#drawn.values()].map(({ element }) => element);
  }

  /** Finds the elements and answers what draws the markers, since reading places between changes is slow. */
  prepare(pins: readonly CanvasPin[], boxOf: (element: Element) => Box): () => void {
    const found = pins.flatMap((pin) => {
      const element = find(pin.selector);
      return element ? [{ pin, element, box: boxOf(element) }] : [];
    });
    return () => {
      const drawn = found.map(({ pin, element }): [string, DrawnPin] => {
        return [pin.id, { ...(this.#drawn.get(pin.id) ?? this.#create(pin.id)), element }];
      });
      this.#drawn = new Map(drawn);
      const halos = drawn.map(([, { halo }]) => halo);
      const markers = drawn.map(([, { marker }]) => marker);
      setChildren(this.#layer, [...halos, ...markers]);

      const corners = new Map<string, number>();
      for (const [index, { pin, box }] of found.entries()) {
        const [halo, marker] = [halos[index] as HTMLElement, markers[index] as HTMLElement];
        halo.classList.toggle('corvalen-pin-halo--active', pin.active);
        marker.classList.toggle('corvalen-pin--active', pin.active);
        place(halo, box);
        const corner = `${box.left} ${box.top}`;
        const before = corners.get(corner) ?? 0;
        corners.set(corner, before + 1);
        // At the page's edge it would be cut off.
        marker.style.left = `${Math.max(RADIUS, box.left) + before * STEP}px`;
        marker.style.top = `${Math.max(RADIUS, box.top)}px`;
        if (marker.textContent === String(pin.number)) continue;
        marker.textContent = String(pin.number);
        marker.ariaLabel = `Note ${pin.number}`;
      }
    };
  }

  #create(id: string): Omit<DrawnPin, 'element'> {
    const halo = document.createElement('div');
    halo.className = 'corvalen-pin-halo';
    const marker = document.createElement('button');
    marker.className = 'corvalen-pin';
    marker.type = 'button';
    marker.title = 'Open this note';
    // What happens on a marker isn't meant for the story, which may close what is open.
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
      marker.addEventListener(type, (event) => {
        event.preventDefault();
        event.stopPropagation();
        if (type === 'click') this.#open(id);
      });
    }
    return { halo, marker };
  }
}

/** A marker that moves in the document loses the focus, and a click that is under way. */
function setChildren(parent: Element, nodes: Element[]): void {
  const isSame = nodes.length === parent.childElementCount && nodes.every((node, at) => node === parent.children[at]);
  if (!isSame) parent.replaceChildren(...nodes);
}

export function place({ style }: HTMLElement, { left, top, right, bottom }: Box): void {
  style.left = `${left}px`;
  style.top = `${top}px`;
  style.width = `${right - left}px`;
  style.height = `${bottom - top}px`;
}
