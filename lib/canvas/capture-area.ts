import type { Rectangle, ShellWindow } from '../../common/desktop/desktop-shell.ts';

/** A part of the window's page as a PNG in a data address; null when there is nothing to take a picture of. */
export async function captureArea(window: ShellWindow, area: Rectangle): Promise<string | null> {
  const { x, y, width, height } = area ?? {};
  const isArea = [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
  if (!isArea || window.isClosed) return null;
  const image = await window.capture({ x, y, width, height });
  return image.length > 0 ? `data:image/png;base64,${Buffer.from(image).toString('base64')}` : null;
}
