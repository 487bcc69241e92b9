import type { OpenRequest } from '../page-protocol.ts';

/**
 * Takes the place of `window.open` in every frame, before its own scripts: asks the frame's watch, which lives out of
 * their reach, whether the browser may open the address itself.
 */
export function askBeforeOpening(eventName: string): void {
  const openInside = window.open.bind(window);
  window.open = (address = '', target = '_blank', features) => {
    const request: OpenRequest = { address: String(address), target: String(target) };
    const mayOpen = window.dispatchEvent(new CustomEvent(eventName, { cancelable: true, detail: request }));
    return mayOpen ? openInside(address, target, features) : null;
  };
}
