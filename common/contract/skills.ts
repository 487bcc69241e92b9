import type { EnabledSkill, SkillInstallation, SkillReplacement, SkillSummary } from '../extensions/skills.ts';
import { family, operation, outside } from './operation.ts';
import { flag, optional, record, text } from './shapes.ts';

export const skills = family({
  listSkills: operation<SkillSummary[]>(outside.answers([])),
  listEnabledSkills: operation<EnabledSkill[]>(outside.answers([])),
  setSkillEnabled: operation<SkillSummary[]>(outside.bridgeOnly).taking(record({ id: text, enabled: flag })),
  /** Reads the skills folder afresh. */
  reloadSkills: operation<SkillSummary[]>(outside.bridgeOnly),
  /**
   * Without a path the user picks the archive; null when they pick none. What would replace another skill is answered with
   * a question, and installed once its `consent` comes back.
   */
  installSkillFromZip: operation<SkillInstallation | SkillReplacement | null>(outside.bridgeOnly).taking(
    optional(record({ path: optional(text), consent: optional(text) })),
  ),
});
