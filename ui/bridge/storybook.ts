/*
 * Starts, stops and follows the Storybook process and asks for its status.
 */
import type { StorybookEvent } from '../../common/canvas/storybook.ts';
import { storybook } from '../../common/contract/storybook.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import { client } from './client.ts';
import { getBridge } from './shell.ts';

export const getStorybookStatus = client(storybook.getStorybookStatus);
export const startStorybookProcess = client(storybook.startStorybookProcess);
export const stopStorybookProcess = client(storybook.stopStorybookProcess);

/**
 * Has no quiet fallback as `onRealtimeEvent` does: without the desktop bridge `getBridge` throws,
 * so callers have to know that they run in the shell.
 */
export function onStorybookEvent(listener: (event: StorybookEvent) => void): Unsubscribe {
  return getBridge().onStorybookEvent(listener);
}
