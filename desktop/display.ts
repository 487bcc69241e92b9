/**
 * On Linux, refuses to go on when neither an X nor a Wayland display is set, and tells separately
 * whether X is there.
 */
export const NO_DISPLAY =
  'Corvalen needs a graphical desktop to show its windows. Start it from a desktop session. Without a screen, put xvfb-run before the command.';

export function displayOrExplain(): void {
  const { platform, env } = process;
  if (platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) throw new Error(NO_DISPLAY);
}

export const hasX = () => process.platform === 'linux' && Boolean(process.env.DISPLAY);
