import { askAboutPrograms, getProgramsState, onProgramsState } from '../bridge/scripts.ts';
import { createStore } from '../store/store.ts';

/** Whether the project's programs wait, since the designer has only looked at its folder so far. */
export const programs = createStore({ areWaiting: false });

export function followPrograms(): () => void {
  let isFollowing = true;
  const unsubscribe = onProgramsState((state) => {
    isFollowing = false;
    programs.set(state);
  });
  // An answer to the question is newer than this one.
  getProgramsState().then(
    (state) => isFollowing && programs.set(state),
    () => {},
  );
  return () => {
    isFollowing = false;
    unsubscribe();
  };
}

/** Shows the question again. */
export async function askToRunPrograms(): Promise<void> {
  programs.set(await askAboutPrograms());
}
