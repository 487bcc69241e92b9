/*
 * Picks where a library's Storybook is to serve: at its configured address if nothing holds the
 * port, else on a later free port if the conventions allow a move. Failing both, the caller gets a
 * sentence to show the user.
 */
import { mayMoveStorybook, storybookBaseUrl, storybookPort } from '../../common/canvas/storybook-address.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { freePortFrom } from './canvas-port.ts';
import { portHolder, runsIn } from './port-holder.ts';

export const localAddress = (port: number): string => `http://localhost:${port}`;

/** The address to serve a library's Storybook at, or why there is none. `settings` is the file that may name one. */
export async function findStorybookPlace(
  conventions: PlatformConventions,
  cwd: string,
  settings: string,
): Promise<{ address: string } | { problem: string }> {
  const port = storybookPort(conventions);
  const holder = await portHolder(port);
  if (!holder) return { address: storybookBaseUrl(conventions) };
  const { pid, program } = holder;
  // Comes before any move, or a second Storybook for this library would start beside the first. A
  // holder without a process id counts as a stranger.
  if (pid !== null && (await runsIn(pid, cwd))) {
    return {
      problem: `This library's Storybook runs already, started outside of the studio (process ${pid}). The preview shows that one. To have it run here, end it there, then press Restart.`,
    };
  }
  // Null means that it may not move or that no port was found.
  const other = mayMoveStorybook(conventions) ? await freePortFrom(port + 1) : null;
  if (other !== null) return { address: localAddress(other) };
  return {
    problem: `Port ${port} is taken by ${program}${pid ? ` (process ${pid})` : ''}. Close it, or name a free port in \`storybook.baseUrl\` in ${settings}. Then press Restart.`,
  };
}
