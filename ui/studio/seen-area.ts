/** What can be seen of an element on the stage, in the window's coordinates: the dock may float over its end. */
export function seenArea(element: Element): { x: number; y: number; width: number; height: number } {
  const { x, y, width, height } = element.getBoundingClientRect();
  const dock = element.closest('.studio')?.querySelector('.studio__dock');
  return { x, y, width: dock ? Math.min(width, dock.getBoundingClientRect().x - x) : width, height };
}
