import type { ShellWindow } from '../../common/desktop/desktop-shell.ts';

/** The interface can't read this itself: Storybook's frame is of another origin. */
export function shownStory(window: ShellWindow): string | null {
  const paths = window.frames().map(({ url }) => URL.parse(url)?.searchParams.get('path'));
  return paths.find((path) => path?.startsWith('/')) ?? null;
}
