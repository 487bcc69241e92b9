import { gitFields, type Repository } from '../git-command.ts';

/** The kind of a file that is a commit of another repository. */
export const SUBMODULE = '160000';

/** What two commits hold in one place, by the names that git gives to contents; null for nothing. */
export interface FileVersions {
  here: string | null;
  there: string | null;
  /** The kind of the file, there or else here. */
  mode: string;
}

/** The files that differ between two commits, by their paths in the repository. */
export async function differingFiles(
  repository: Repository,
  here: string,
  there: string,
): Promise<Map<string, FileVersions>> {
  return new Map(await listChanges(repository, ['diff', here, there, '--']));
}

/** As `diff` or `log` tells them, one after the other. */
export async function listChanges(
  repository: Repository,
  [command = '', ...range]: string[],
): Promise<[path: string, versions: FileVersions][]> {
  const format = command === 'log' ? ['--format='] : [];
  const list = [command, '--raw', '--no-abbrev', '--no-renames', '-z', ...format, ...range];
  const fields = await gitFields(repository, list);
  const changes: [string, FileVersions][] = [];
  // ":100644 100644 <here> <there> M", then the path.
  for (let index = 0; index < fields.length; index += 2) {
    const [modeHere = '', modeThere = '', ...hashes] = (fields[index] as string).slice(1).split(' ');
    const [blobHere, blobThere] = hashes.map((hash) => (/^0+$/.test(hash) ? null : hash));
    const mode = blobThere ? modeThere : modeHere;
    changes.push([fields[index + 1] as string, { here: blobHere ?? null, there: blobThere ?? null, mode }]);
  }
  return changes;
}
