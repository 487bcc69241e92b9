import type { ShellWindow } from '../../common/desktop-shell.ts';
import { storybookRoot } from '../../common/storybook-address.ts';

/** The interface can't read this itself: Storybook's frame is of another origin. */
export function shownStory(window: ShellWindow, address: string): string | null {
  const root = `${storybookRoot(address)}/?`;
  const pages = window.frames().filter(({ url }) => url.startsWith(root));
  return pages.map(({ url }) => new URL(url).searchParams.get('path')).find((path) => path !== null) ?? null;
}
