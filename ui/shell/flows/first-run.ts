import type { PendingInspiration } from '../../../common/project/project-scaffold.ts';
import { createStore } from '../../store/store.ts';

/** What the tokens of the project that was just created are to be themed after, until the agent has begun with it. */
export const firstRun = createStore<{ inspiration: PendingInspiration | null }>({ inspiration: null });
