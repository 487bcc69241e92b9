import type { Unsubscribe } from '../../common/bridge-object.ts';
import { storybook } from '../../common/contract/storybook.ts';
import type { StorybookEvent } from '../../common/storybook.ts';
import { client } from './client.ts';
import { getBridge } from './shell.ts';

export const getStorybookStatus = client(storybook.getStorybookStatus);
export const startStorybookProcess = client(storybook.startStorybookProcess);
export const stopStorybookProcess = client(storybook.stopStorybookProcess);

export function onStorybookEvent(listener: (event: StorybookEvent) => void): Unsubscribe {
  return getBridge().onStorybookEvent(listener);
}
