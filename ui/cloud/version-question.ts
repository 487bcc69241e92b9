/** The agent couldn't combine what two copies have made of a unit, so the designer chooses. */
import type { ConflictVersion } from '../../common/contract/sync.ts';
import type { FileSide } from '../../common/sync/components.ts';
import { createQuestion } from '../store/question.ts';

export interface VersionQuestion {
  conflict: ConflictVersion;
  /** What the agent's end has to say. */
  why: string;
  /** What the two copies are called in the middle of a sentence. */
  copies: Record<FileSide, string>;
}

export const versionQuestion = createQuestion<VersionQuestion, FileSide>();
