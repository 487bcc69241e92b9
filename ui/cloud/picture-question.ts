/** Two branches that are merged have both changed a picture: nobody can combine them, so the designer chooses. */
import type { ConflictVersion } from '../../common/contract/sync.ts';
import type { ComparedFile, FileChoice } from '../../common/sync/components.ts';
import { unitLabel } from '../../common/sync/unit-names.ts';
import { createStore } from '../store/store.ts';
import { eitherOr, mayHoldPictures, readBothVersions } from './conflicts/both-versions.ts';

export interface UnitPictures {
  /** What a designer calls the unit. */
  label: string;
  files: readonly ComparedFile[];
}

/** The question that is asked; no units while there is none. */
export const pictureQuestion = createStore<{ units: readonly UnitPictures[] }>({ units: [] });

let answer: (choices: readonly FileChoice[] | null) => void = () => {};

/** Whose pictures stay in each of the units. Asks only where both sides have changed some; null when that is broken off. */
export async function choosePictures(conflicts: readonly ConflictVersion[]): Promise<readonly FileChoice[] | null> {
  const units: UnitPictures[] = [];
  for (const conflict of conflicts) {
    const files = mayHoldPictures(Object.keys(conflict.manifest)) ? eitherOr(await readBothVersions(conflict)) : [];
    units.push({ label: unitLabel(conflict.name), files });
  }
  if (units.every(({ files }) => files.length === 0)) return [];
  answer(null);
  const { promise, resolve } = Promise.withResolvers<readonly FileChoice[] | null>();
  answer = resolve;
  pictureQuestion.set({ units });
  return promise;
}

export function answerPictures(choices: readonly FileChoice[] | null): void {
  pictureQuestion.set({ units: [] });
  answer(choices);
}
