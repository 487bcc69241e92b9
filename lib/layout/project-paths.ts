import { resolve } from 'node:path';

/** What has the same place in every project. Where the tokens lie, `resolveTokenLayout` tells. */

export function specsFolder(projectRoot: string): string {
  return resolve(projectRoot, 'specs');
}

export function platformsFolder(projectRoot: string): string {
  return resolve(projectRoot, 'platforms');
}
