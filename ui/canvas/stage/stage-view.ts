import { createStore, type Store } from '../../store/store.ts';

export const STAGE_WIDTHS = [
  { value: 'fill', label: 'Fill' },
  { value: '375', label: 'Mobile · 375' },
  { value: '768', label: 'Tablet · 768' },
  { value: '1280', label: 'Desktop · 1280' },
] as const;

/** How the designer looks at the stories, as long as the canvas is on the stage. */
export interface StageView {
  width: (typeof STAGE_WIDTHS)[number]['value'];
  isBoard: boolean;
  /** The board has a column for each state. */
  hasStates: boolean;
  /** The arg whose values make the board's rows. A story that lacks it has each story as a row. */
  axis: string | null;
}

export const createStageView = (): Store<StageView> =>
  createStore<StageView>({ width: 'fill', isBoard: false, hasStates: false, axis: null });
