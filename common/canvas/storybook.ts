/** The dev server of the project's own Storybook, as the screens follow it. */

export type StorybookStatus = 'stopped' | 'starting' | 'running' | 'error';

export interface StorybookState {
  status: StorybookStatus;
  /** What the server's child was started for; null without one. */
  platformId: string | null;
  /** Where it serves since its last start. `platform.yml` may say otherwise by now, or another program had that port. */
  address?: string;
  /** Oldest first. An entry is what was read at once, so that it may hold several lines or a part of one. */
  logs: string[];
}

export interface StorybookReport extends StorybookState {
  /** What it shows in the window, as the `path` in its own address; null when it isn't there. */
  shownStory: string | null;
}

export type StorybookEvent =
  /** Only "running" names a platform. "stopped" also empties the log. */
  ({ type: 'status' } & Pick<StorybookState, 'status' | 'platformId' | 'address'>) | { type: 'log'; message: string };

export const MAX_STORYBOOK_LOGS = 500;

/** Why what answers at Storybook's address is none of the library's; null while nothing says so. */
export function strangerAtAddress({ status, logs }: StorybookState): string | null {
  const last = logs.at(-1) ?? '';
  return status === 'error' && /^(Port \d+ is taken|Storybook came up on port) /.test(last) ? last : null;
}

/** Begins the log's last sentence where the library's packages are missing, as in a fresh clone. */
export const STORYBOOK_MISSING = 'Storybook is not installed in ';

/** Begins the log's last sentence where another Node.js has to run the library's tools. */
export const NODE_UNFIT = "This library's tools need Node.js ";
