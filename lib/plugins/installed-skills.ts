import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { EnabledSkill, SkillInstallation, SkillSummary } from '../../common/extensions/skills.ts';
import { inTurn } from '../files/atomic-file.ts';
import { isFolder } from '../files/folders.ts';
import { userFolder } from '../settings/settings-store.ts';
import { type Installable, installArchive, recoverInstalls } from './archive-install.ts';
import { readFlags, setFlag } from './extension-flags.ts';
import { NAMELESS, readSkill, type Skill } from './skill-file.ts';

interface SkillEntry {
  skill: Skill;
  folder: string;
}

/** The installed skills by id. */
let registry = new Map<string, SkillEntry>();

const skillsFolder = () => join(userFolder(), 'skills');

/** Reads the skills folder. */
export function initializeSkills(): Promise<void> {
  return inTurn(skillsFolder(), async () => {
    await mkdir(skillsFolder(), { recursive: true, mode: 0o700 });
    await recoverInstalls(skillsFolder()).catch((error) => console.error('[skills] interrupted install:', error));
    const found = new Map<string, SkillEntry>();
    for (const name of await readdir(skillsFolder()).catch(() => [])) {
      const folder = join(skillsFolder(), name);
      const skill = (await isFolder(folder)) && (await readSkill(folder, name));
      if (skill) found.set(skill.id, { skill, folder });
    }
    registry = found;
  });
}

export async function reloadSkills(): Promise<SkillSummary[]> {
  await initializeSkills();
  return listSkills();
}

export async function listSkills(): Promise<SkillSummary[]> {
  const isEnabled = await readFlags('skillsEnabled');
  return [...registry.values()].map(({ skill: { content: _, ...skill }, folder }) => ({
    ...skill,
    enabled: isEnabled(skill.id),
    path: folder,
  }));
}

/** What the agent is to know in its next run. */
export async function aggregateEnabledSkills(): Promise<EnabledSkill[]> {
  const isEnabled = await readFlags('skillsEnabled');
  return [...registry.values()].map(({ skill }) => skill).filter(({ id }) => isEnabled(id));
}

export async function setSkillEnabled(id: string, enabled: boolean): Promise<SkillSummary[]> {
  if (!registry.has(id)) throw new Error(`Unknown skill "${id}"`);
  await setFlag('skillsEnabled', id, enabled);
  return listSkills();
}

export async function installSkillFromZip(archive: string): Promise<SkillInstallation> {
  const skills: Installable<Skill> = {
    kind: 'skill',
    home: skillsFolder(),
    read: readSkill,
    identify: (skill) => skill,
    refusal: 'Zip does not contain a valid SKILL.md at the root or inside a single folder.',
    checkSuccession: (skill, earlier) => {
      if (skill.id !== NAMELESS || skill.name === earlier.name) return;
      throw new Error(
        `"${skill.name}" would replace the skill "${earlier.name}". Give it an id of its own: a line such as "id: my-skill" in the front matter of its SKILL.md.`,
      );
    },
  };
  const { id, name } = await installArchive(archive, skills);
  return { installed: { id, name }, skills: await reloadSkills() };
}
