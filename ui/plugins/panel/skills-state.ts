/*
 * Keeps the skills panel's state in one store and runs each request through `during`, together
 * with the field that marks it as busy. A request that succeeds brings the complete list of
 * skills, which takes the place of the stored one, so no entry is ever patched. An install may
 * stop halfway with `question` set and goes on once that is answered.
 */
import type { SkillInstallation, SkillReplacement, SkillSummary } from '../../../common/extensions/skills.ts';
import { installSkillFromZip, listSkills, reloadSkills, setSkillEnabled } from '../../bridge/skills.ts';
import { createStore } from '../../store/store.ts';
import { type Asked, installAgreed } from './agreement.ts';
import { during } from './during.ts';

interface SkillsState {
  /** Null until they were listed once. */
  skills: SkillSummary[] | null;
  isLoading: boolean;
  isInstalling: boolean;
  success: string;
  error: string;
  /** The skill that is being switched. */
  changing: string | null;
  /** An install that waits for a yes. */
  question: Asked<SkillReplacement>;
}

/** What the skills panel shows, from its opening until another section is opened. */
export function createSkillsPanel() {
  const state = createStore<SkillsState>({
    skills: null,
    isLoading: true,
    isInstalling: false,
    success: '',
    error: '',
    changing: null,
    question: null,
  });
  // Clears only the error: after an install, a rescan leaves its success message in sight.
  const list = (answer: () => Promise<SkillSummary[]>) => {
    state.set({ error: '' });
    return during(state, 'isLoading', true, false, async () => state.set({ skills: await answer() }));
  };
  return {
    state,
    dismiss: () => state.set({ success: '', error: '' }),
    load: () => list(listSkills),
    rescan: () => list(reloadSkills),

    installArchive: () => {
      state.set({ success: '', error: '' });
      return during(state, 'isInstalling', true, false, async () => {
        // The request can be made twice, first with nothing and then with the path and consent of
        // the replacement that was agreed to.
        const done = await installAgreed<SkillReplacement, SkillInstallation>(state, (agreed) =>
          installSkillFromZip(agreed?.path, agreed?.consent),
        );
        // Without a result, the list and the messages stay as they are.
        if (done) state.set({ skills: done.skills, success: `Installed ${done.installed.name}.` });
      });
    },

    setEnabled: (id: string, enabled: boolean) => {
      state.set({ error: '' });
      // Holds the id instead of a flag, so that only this skill's card is shown as busy.
      return during(state, 'changing', id, null, async () => state.set({ skills: await setSkillEnabled(id, enabled) }));
    },
  };
}
