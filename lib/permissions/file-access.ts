/** The way of every file that somebody else than the designer names: the agent, and what it has read. */
import { existsSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { readRefusal, writeRefusal } from '../../common/project/file-rule.ts';
import { isWithin } from '../files/portable-path.ts';
import { whereItLies } from '../files/resolve-inside.ts';

/** Fails with what the designer can do when the file stays closed. `path` is what the sentence calls it. */
export async function requireReadable(projectRoot: string, file: string, path: string): Promise<void> {
  const place = relative(projectRoot, file);
  const [root, real] = await Promise.all([projectRoot, file].map((one) => realpath(one).catch(() => null)));
  refuseIf(readRefusal(place, path));
  // What isn't there fails by itself.
  if (!root || !real) return;
  refuseIf(readRefusal(real, path));
  if (!isWithin(root, real) && !(await isOfInstalledPackage(projectRoot, place, real))) {
    throw new Error(
      `${path} is a link to a place outside of the project. The designer can copy what is needed into it.`,
    );
  }
}

/** As `requireReadable`, for a file that is to be written. */
export async function requireWritable(projectRoot: string, file: string, path: string): Promise<void> {
  refuseIf(writeRefusal(relative(projectRoot, file), path));
  const [root, real] = await Promise.all([whereItLies(projectRoot), whereItLies(file)]);
  if (root === null || real === null || !isWithin(root, real)) {
    throw new Error(`${path} leads out of the project over a link. The designer can put a folder in the link's place.`);
  }
  refuseIf(writeRefusal(relative(root, real), path));
}

/** Workspaces are built from links to their packages. A link to any other folder gives nothing away. */
async function isOfInstalledPackage(projectRoot: string, place: string, real: string): Promise<boolean> {
  const [way] = /^(?:.*\/)?node_modules\/(?:@[^/]+\/)?[^/]+/.exec(place.split(sep).join('/')) ?? [];
  if (!way) return false;
  const folder = await realpath(join(projectRoot, way)).catch(() => null);
  return folder !== null && existsSync(join(folder, 'package.json')) && isWithin(folder, real);
}

function refuseIf(refusal: string | null): void {
  if (refusal !== null) throw new Error(refusal);
}
