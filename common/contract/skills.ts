import type { EnabledSkill, SkillInstallation, SkillSummary } from '../extensions/skills.ts';
import { family, operation, outside } from './operation.ts';
import { flag, optional, record, text } from './shapes.ts';

export const skills = family({
  listSkills: operation<void, SkillSummary[]>(outside.answers([])),
  listEnabledSkills: operation<void, EnabledSkill[]>(outside.answers([])),
  setSkillEnabled: operation<{ id: string; enabled: boolean }, SkillSummary[]>(
    outside.bridgeOnly,
    record({ id: text, enabled: flag }),
  ),
  /** Reads the skills folder afresh. */
  reloadSkills: operation<void, SkillSummary[]>(outside.bridgeOnly),
  /** Without a path the user picks the archive; null when they pick none. */
  installSkillFromZip: operation<{ path?: string } | undefined, SkillInstallation | null>(
    outside.bridgeOnly,
    optional(record({ path: optional(text) })),
  ),
});
