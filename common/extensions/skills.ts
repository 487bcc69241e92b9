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

/** An install that has done nothing yet: another skill, or one that the user has changed, would be gone after it. */
export interface SkillReplacement {
  replaces: SkillIdentity;
  by: SkillIdentity;
  /** The agent reads the new one at once. */
  isEnabled: boolean;
  /** Given back with the same archive, it means yes, to this one in the place of that one alone. */
  consent: string;
  path: string;
}

type SkillIdentity = Pick<Skill, 'name' | 'version'>;

export interface SkillInstallation {
  installed: { id: string; name: string };
  skills: SkillSummary[];
}
