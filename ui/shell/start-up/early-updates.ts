import type { UpdaterEvent } from '../../../common/desktop/updates.ts';
import { getBridge, isDesktopShell } from '../../bridge/shell.ts';

const early: UpdaterEvent[] = [];
let stop = () => {};

/** The check of the start answers after seconds, while a first user may still read the terms. */
export function keepEarlyUpdates(): void {
  if (isDesktopShell()) stop = getBridge().onUpdaterEvent((event) => early.push(event));
}

/** For the banner, once there is one: from then on it listens itself. */
export function takeEarlyUpdates(): UpdaterEvent[] {
  stop();
  return early.splice(0);
}
