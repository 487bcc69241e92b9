import type { ComponentConflict, UnitTexts } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName, unitSpecFile } from '../../../common/sync/unit-names.ts';
import { fetchComponentFiles, readUnitFiles } from '../../bridge/sync.ts';

export type VersionFiles = [file: string, text: string][];

/** As the dialog shows a version: the spec first, which says most to a designer and can be all that has changed. */
function inOrder(name: string, texts: UnitTexts): VersionFiles {
  const spec = unitSpecFile(name);
  const rank = ([file]: [string, string]) => (file === spec ? '' : file);
  return Object.entries(texts)
    .filter(([, text]) => text !== '')
    .sort((one, other) => (rank(one) < rank(other) ? -1 : 1));
}

/** This user's version. That of a build file, which can be a whole folder, isn't shown. */
export async function readConflictUnitFiles({ name, platform }: ComponentConflict): Promise<VersionFiles> {
  return isInfrastructureSyncName(name) ? [] : inOrder(name, await readUnitFiles(name, platform));
}

/** The teammate's version, with its spec: that can be all that they have changed. */
export async function fetchTheirFiles({ name, conflict }: ComponentConflict): Promise<VersionFiles> {
  const { currentManifest: manifest, currentSpecSha: specSha } = conflict;
  const spec = specSha === null ? {} : { [unitSpecFile(name)]: specSha };
  return inOrder(name, await fetchComponentFiles({ ...manifest, ...spec }));
}
