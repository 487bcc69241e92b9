import { gitFields, type Repository } from '../git-command.ts';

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
  const compare = ['diff', '--raw', '--no-abbrev', '--no-renames', '-z', here, there, '--'];
  const fields = await gitFields(repository, compare);
  const files = new Map<string, FileVersions>();
  // ":100644 100644 <here> <there> M", then the path.
  for (let index = 0; index < fields.length; index += 2) {
    const [modeHere = '', modeThere = '', ...hashes] = (fields[index] as string).slice(1).split(' ');
    const [blobHere, blobThere] = hashes.map((hash) => (/^0+$/.test(hash) ? null : hash));
    const mode = blobThere ? modeThere : modeHere;
    files.set(fields[index + 1] as string, { here: blobHere ?? null, there: blobThere ?? null, mode });
  }
  return files;
}
