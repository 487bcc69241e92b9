import type { PendingInspiration } from '../../../common/project/project-scaffold.ts';
import { createStore } from '../../store/store.ts';
import type { FirstRunStage } from '../../tokens/tokens.tsx';

export const firstRun = createStore<{
  /** What the tokens of the project that was just created are to be themed after, until the agent has begun with it. */
  inspiration: PendingInspiration | null;
  stage: FirstRunStage;
}>({ inspiration: null, stage: 'over' });
