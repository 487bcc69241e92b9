/** Instructions for the agent that a user has installed. */
interface Skill {
  id: string;
  name: string;
  version?: string;
  description?: string;
}

export interface SkillSummary extends Skill {
  enabled: boolean;
  /** The folder that the skill lies in. */
  path: string;
}

/** As the agent gets it. */
export interface EnabledSkill extends Skill {
  content: string;
}

export interface SkillInstallation {
  installed: { id: string; name: string };
  skills: SkillSummary[];
}
