/*
 * Hands the skill operations on to the installed skills; only installing may need the desktop, to
 * let the user pick an archive.
 */
import { skills } from '../common/contract/skills.ts';
import {
  aggregateEnabledSkills,
  installSkillFromZip,
  listSkills,
  reloadSkills,
  setSkillEnabled,
} from '../lib/plugins/installed-skills.ts';
import { pickArchive } from './pick-archive.ts';
import { type Desktop, serve } from './serve.ts';

export const registerSkillHandlers = (desktop: Desktop) =>
  serve(skills, {
    listSkills,
    listEnabledSkills: aggregateEnabledSkills,
    setSkillEnabled: ({ id, enabled }) => setSkillEnabled(id, enabled),
    reloadSkills,
    installSkillFromZip: async ({ path, consent } = {}) => {
      // A path in the request spares the dialog. Without an archive nothing is installed and the
      // reply is null.
      const archive = path ?? (await pickArchive('Skill', desktop));
      return archive ? installSkillFromZip(archive, consent) : null;
    },
  });
