import { readRefusal } from '../../common/project/file-rule.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { listSkills } from '../plugins/installed-skills.ts';

/** The absolute path of a file beside a skill's instructions, for "skill:<id>/<path>"; null for any other path. */
export async function skillFile(path: string): Promise<string | null> {
  const [, id, inside = ''] = /^skill:([^/\\]+)[/\\]?(.*)$/s.exec(path) ?? [];
  if (!id) return null;
  const skill = (await listSkills()).find((one) => one.id === id && one.enabled);
  if (!skill) throw new Error(`No skill "${id}" is switched on. The designer can do so in Settings.`);
  const refusal = readRefusal(inside);
  if (refusal) throw new Error(refusal);
  const file = await resolveInsideThroughLinks(inside, skill.path);
  if (file === null) throw new Error(`${path} leads out of the skill's folder.`);
  return file;
}
