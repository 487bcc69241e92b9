/*
 * Calls the platform operations and follows platform jobs. Job events come over the bridge in the
 * desktop shell and as server-sent events in an ordinary browser, behind one function that returns
 * the way to stop listening.
 */
import { platforms } from '../../common/contract/platforms.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';

export const listPlatforms = client(platforms.listPlatforms);
export const setEnabledPlatforms = client(platforms.setEnabledPlatforms, (ids: string[]) => ({ ids }));
export const switchPlatform = client(platforms.switchPlatform, (id: string) => ({ id }));
export const createPlatform = client(platforms.createPlatform, (id: string, customElementPrefix?: string) => ({
  id,
  customElementPrefix,
}));
/**
 * The folder is left out only when it is undefined; an empty string is still sent, since the test
 * isn't for truth.
 */
export const findLibrary = client(platforms.findLibrary, (id: string, componentsFolder?: string) => ({
  id,
  ...(componentsFolder !== undefined && { componentsFolder }),
}));
/**
 * Unlike in `findLibrary`, the folder must be given.
 */
export const adoptLibrary = client(platforms.adoptLibrary, (id: string, componentsFolder: string) => ({
  id,
  componentsFolder,
}));
export const getPlatformConventions = client(platforms.getPlatformConventions);

/**
 * Follows a job from now on. Subscribe as soon as the operation that started the job has answered, before anything
 * else is awaited: then no event is missed.
 */
export function onPlatformJobEvent(jobId: string, listener: (event: PlatformJobEvent) => void): Unsubscribe {
  if (isDesktopShell()) return getBridge().onPlatformJobEvent(jobId, listener);
  // An `EventSource` reconnects on its own when the connection ends, so the returned function has
  // to be called even after the job's last event.
  const source = new EventSource(`/api/platforms/jobs/${jobId}/stream`);
  source.onmessage = ({ data }) => listener(JSON.parse(data));
  return () => source.close();
}
