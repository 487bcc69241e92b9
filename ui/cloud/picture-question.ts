/** Two branches that are merged have both changed a picture: nobody can combine them, so the designer chooses. */
import type { ConflictVersion } from '../../common/contract/sync.ts';
import type { ComparedFile, FileChoice } from '../../common/sync/components.ts';
import { unitLabel } from '../../common/sync/unit-names.ts';
import { createQuestion } from '../store/question.ts';
import { eitherOr, mayHoldPictures, readBothVersions } from './conflicts/both-versions.ts';

export interface UnitPictures {
  /** What a designer calls the unit. */
  label: string;
  files: readonly ComparedFile[];
}

export const pictureQuestion = createQuestion<readonly UnitPictures[], readonly FileChoice[]>();

/** Whose pictures stay in each of the units. Asks only where both sides have changed some; null when that is broken off. */
export async function choosePictures(conflicts: readonly ConflictVersion[]): Promise<readonly FileChoice[] | null> {
  const units: UnitPictures[] = [];
  for (const conflict of conflicts) {
    const files = mayHoldPictures(Object.keys(conflict.manifest)) ? eitherOr(await readBothVersions(conflict)) : [];
    units.push({ label: unitLabel(conflict.name), files });
  }
  return units.every(({ files }) => files.length === 0) ? [] : pictureQuestion.ask(units);
}
