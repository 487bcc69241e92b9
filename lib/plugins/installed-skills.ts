import { join } from 'node:path';
import type {
  EnabledSkill,
  SkillInstallation,
  SkillReplacement,
  SkillSummary,
} from '../../common/extensions/skills.ts';
import { inTurn } from '../files/atomic-file.ts';
import { blobSha } from '../files/content.ts';
import { userFolder } from '../settings/settings-store.ts';
import { type Installable, installArchive, readHome, Unasked } from './archive-install.ts';
import { readFlags, setFlag } from './extension-flags.ts';
import { isNewer } from './extension-version.ts';
import { NAMELESS, readSkill, type Skill } from './skill-file.ts';
import { contentsOf, isAsInstalled, noteContents } from './skill-origin.ts';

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
    const installed = await readHome(skillsFolder(), readSkill);
    registry = new Map(installed.map(({ found: skill, folder }) => [skill.id, { skill, folder }]));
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

/**
 * Installs a skill, or an update in the place of its earlier version. Where that would take the place of another skill, or
 * of the user's own work, it answers with a question instead, whose `consent` means yes.
 */
export async function installSkillFromZip(
  archive: string,
  consent?: string,
): Promise<SkillInstallation | SkillReplacement> {
  const skills: Installable<Skill> = {
    kind: 'skill',
    home: skillsFolder(),
    read: readSkill,
    refusal: 'Zip does not contain a valid SKILL.md at the root or inside a single folder.',
    checkSuccession: (skill, earlier) => {
      if (skill.id !== NAMELESS || skill.name === earlier.name) return;
      throw new Error(
        `"${skill.name}" would replace the skill "${earlier.name}". Give it an id of its own: a line such as "id: my-skill" in the front matter of its SKILL.md.`,
      );
    },
  };
  try {
    const { id, name } = await installArchive(archive, skills, async (by, { arriving, earlier }) => {
      const replaces = await readSkill(earlier, by.id);
      if (replaces && !(await isUpdate(by, replaces, earlier))) {
        const asked = blobSha((await contentsOf(earlier)) + (await contentsOf(arriving)));
        const isEnabled = (await readFlags('skillsEnabled'))(by.id);
        const both = { replaces: identityOf(replaces), by: identityOf(by) };
        if (consent !== asked)
          throw new Unasked<SkillReplacement>({ ...both, isEnabled, consent: asked, path: archive });
      }
      await noteContents(arriving);
    });
    return { installed: { id, name }, skills: await reloadSkills() };
  } catch (error) {
    if (error instanceof Unasked) return error.question;
    throw error;
  }
}

/** Nobody signs a skill: what calls itself a later version, or says the same of itself, is taken for the same one. */
const isUpdate = async (by: Skill, { description, version }: Skill, earlier: string) =>
  (isNewer(by.version, version) || by.description === description) && (await isAsInstalled(earlier));

const identityOf = ({ name, version }: Skill) => ({ name, ...(version !== undefined && { version }) });
