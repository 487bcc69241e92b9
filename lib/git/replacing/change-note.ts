/**
 * What git is doing to the project's files, noted before it begins: a crash or a full disk can leave half of it. The notes
 * lie in the user's own folder, where no project can bring one along.
 */
import { join } from 'node:path';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { readJsonLeniently, updateJson } from '../../files/json-file.ts';
import { userFolder } from '../../settings/settings-store.ts';
import type { Repository } from '../git-command.ts';

export interface ChangeNote {
  /** What the designer chose, such as the branch's name. */
  target: string;
  /** The commits whose files lie in the folder one after the other, from the first. */
  commits: string[];
  /** The newest stash entry before; a newer one holds the changes that were put aside for this. */
  stash: string;
  /** The entry that is brought back, where that is all. */
  returning?: string;
  /** Files that were changed before in the same places, relative to the repository's top. Git leaves them alone. */
  own: string[];
  /** As `own`, for files that git ignores and never puts aside. */
  ignored: string[];
}

export async function readNote({ folder }: Repository): Promise<ChangeNote | null> {
  const notes = await readJsonLeniently(notesFile());
  return isRecord(notes) && isRecord(notes[folder]) ? (notes[folder] as unknown as ChangeNote) : null;
}

export async function keepNote({ folder }: Repository, note: ChangeNote): Promise<void> {
  await updateJson(notesFile(), (notes) => ({ ...fieldsOf(notes), [folder]: note }));
}

export async function dropNote({ folder }: Repository): Promise<void> {
  await updateJson(notesFile(), (notes) => {
    if (!isRecord(notes) || !notes[folder]) return undefined;
    const { [folder]: _, ...others } = notes;
    return others;
  });
}

const notesFile = () => join(userFolder(), 'git-changes.json');
