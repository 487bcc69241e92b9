/*
 * Lists, enables, reloads and installs skills through their operations.
 */
import { skills } from '../../common/contract/skills.ts';
import { client } from './client.ts';

export const listSkills = client(skills.listSkills);
export const listEnabledSkills = client(skills.listEnabledSkills);
export const setSkillEnabled = client(skills.setSkillEnabled, (id: string, enabled: boolean) => ({ id, enabled }));
export const reloadSkills = client(skills.reloadSkills);
/**
 * An empty or missing path makes the whole request undefined, so a consent is sent only along with
 * a path.
 */
export const installSkillFromZip = client(skills.installSkillFromZip, (path?: string, consent?: string) =>
  path ? { path, consent } : undefined,
);
