/*
 * Checks how the text of a skill file is parsed, then how skills are listed, switched on and
 * installed in a fresh home folder on disk. The parsing cases call `skillOf` with plain text. The
 * others lay files or pack a zip, go through the exported functions and compare both their answers
 * and the folder's contents. The skills read last stay in the module's registry, so a test has to
 * reload or install before it can expect its own files in a list.
 */
import { symlink } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { SkillReplacement } from '../../common/extensions/skills.ts';
import { freshHome, type Project } from '../../e2e/harness/project.ts';
import { zipOf } from '../../e2e/harness/zip.ts';
import {
  aggregateEnabledSkills,
  installSkillFromZip,
  listSkills,
  reloadSkills,
  setSkillEnabled,
} from './installed-skills.ts';
import { skillOf } from './skill-file.ts';

const VOICE = '.loom-desk/skills/voice/SKILL.md';
/**
 * 300 characters, well over the 220 at which a description is cut. The cut falls after 44 words
 * and their blanks, so the expected description ends in a blank.
 */
const long = 'word '.repeat(60);

// Rows hold a label, the file's text and the fields to find. `toMatchObject` passes over fields
// that a row leaves out. An id comes from the head or else from the name, reduced to plain Latin
// letters: "Brand Voice!" gives "brand-voice", "ünï" gives "n", and "声", of which nothing is left,
// gives "skill".
test.each([
  ['no head', 'Do it.', { id: 'my-skill', name: 'My Skill', description: 'Do it.', content: 'Do it.' }],
  [
    'texts in its head',
    '---\r\nid: Brand Voice!\r\nname: Voice\r\nversion: "1.0"\r\ndescription: Speak\r\n---\r\nKindly.\r\n',
    { id: 'brand-voice', name: 'Voice', version: '1.0', description: 'Speak', content: 'Kindly.' },
  ],
  [
    'a number and a blank in its head',
    '---\nversion: 1.0\nid: ""\nname: ünï\n---\n\n## Use\n\nFirst\n  line\n\nSecond',
    { id: 'n', name: 'ünï', description: 'First line', content: '## Use\n\nFirst\n  line\n\nSecond' },
  ],
  [
    'a heading and a long paragraph',
    `# Buttons \n\n${long}`,
    { id: 'my-skill', name: 'Buttons', description: long.slice(0, 220), content: `# Buttons \n\n${long.trim()}` },
  ],
  ['a head alone', '---\nname: 声\n---\n', { id: 'skill', name: '声', content: '---\nname: 声\n---\n' }],
  [
    'a list as its head',
    '---\n- a\n---\nText',
    { id: 'my-skill', name: 'My Skill', description: 'Text', content: 'Text' },
  ],
  [
    'a head without end',
    '---\nname: x\n',
    { id: 'my-skill', name: 'My Skill', description: '--- name: x', content: '---\nname: x' },
  ],
  [
    'colons in its description',
    '---\nname: Voice\ndescription: Use it when: you write\n  for "people": always\nmetadata:\n  a: b\n---\nText',
    { name: 'Voice', description: 'Use it when: you write for "people": always', content: 'Text' },
  ],
  ['a head that is no YAML', '---\na: b: c\n---\nText', { name: 'My Skill', content: '---\na: b: c\n---\nText' }],
])('a skill file with %s', (_, text, expected) => {
  // "My Skill" stands in where the text gives no name, which is why "my-skill" turns up in rows
  // without a usable head.
  expect(skillOf(text, 'My Skill')).toMatchObject(expected);
});

// The saved flags are a list where a map by id belongs. That must count as nothing switched on,
// and must not keep a later switch from being saved.
test('the agent gets the skills that are switched on, as the files were when they were last read', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const home = await freshHome({
    '.loom-desk/settings.json': { skillsEnabled: ['no map'] },
    '.loom-desk/skills/voice/SKILL.md': 'Speak kindly.',
    '.loom-desk/skills/linked/notes.md': 'Secret',
    '.loom-desk/skills/empty/notes.md': '',
  });
  // The target is read from the link's own folder, so it leads to an existing file. The skill must
  // be left out because SKILL.md is a link, not because nothing is there.
  await symlink('notes.md', home.at('.loom-desk/skills/linked/SKILL.md'));
  const voice = { id: 'voice', name: 'voice', description: 'Speak kindly.' };
  expect(await reloadSkills()).toEqual([{ ...voice, enabled: false, path: home.at('.loom-desk/skills/voice') }]);
  // Just the link is worth a warning: the folder `empty`, which has no SKILL.md at all, is passed
  // over silently.
  expect(warn.mock.calls).toEqual([
    [expect.stringContaining('linked'), 'SKILL.md must be a regular (non-symlink) file.'],
  ]);
  expect(await aggregateEnabledSkills()).toEqual([]);
  expect(await setSkillEnabled('voice', true)).toMatchObject([{ enabled: true }]);
  expect(await aggregateEnabledSkills()).toEqual([{ ...voice, content: 'Speak kindly.' }]);
  await expect(setSkillEnabled('other', true)).rejects.toThrow('Unknown skill "other"');
});

test('an archive replaces the skill of its id, and no other one', async () => {
  const home = await freshHome({ '.loom-desk/settings.json': { skillsEnabled: { voice: true } } });
  const install = async (name: string, files: Record<string, string>) =>
    installSkillFromZip(await zipOf(home.at(name), files));
  const headed = (head: string, text: string) => ({ 'SKILL.md': `---\n${head}\n---\n${text}` });
  // Without an id in its head the skill is called after the archive, here `voice`. In the next
  // archive the name comes from the single folder inside, although the file is called any.zip.
  await install('voice.zip', { ...headed('description: Speak kindly', 'One'), 'old.md': '' });
  expect(
    await install('any.zip', { 'voice/SKILL.md': headed('description: Speak kindly', 'Two')['SKILL.md'] }),
  ).toEqual({
    installed: { id: 'voice', name: 'voice' },
    skills: [expect.objectContaining({ enabled: true, description: 'Speak kindly' })],
  });
  // The folder is replaced as a whole: `old.md` from the first archive is gone, not mixed with the
  // new files.
  expect(await home.files('.loom-desk/skills')).toEqual(['voice/.installed', 'voice/SKILL.md']);

  // The descriptions differ here, "Calm" and "Calmer", so the version alone decides. 1.10 is later
  // than 1.9 because its parts are compared as numbers; the way back to 1.9 needs consent.
  await install('tone.zip', headed('version: "1.9"', 'Calm'));
  expect(await install('tone.zip', headed('version: "1.10"', 'Calmer'))).toHaveProperty('installed');
  expect(await install('tone.zip', headed('version: "1.9"', 'Calm'))).toHaveProperty('consent');

  // Neither name leaves a letter for an id, so both skills would land on the same fallback id. The
  // same name again passes as an update, a different one is refused outright, without a question
  // to consent to.
  const named = (name: string) => ({ 'SKILL.md': `---\nname: ${name}\n---\nText` });
  await install('a.zip', named('声'));
  await install('a.zip', named('声'));
  await expect(install('b.zip', named('Голос'))).rejects.toThrow('"Голос" would replace the skill "声". Give it an id');
  await expect(install('none.zip', { 'readme.md': '' })).rejects.toThrow('Zip does not contain a valid SKILL.md');
  expect((await listSkills()).map(({ name }) => name)).toEqual(['声', 'tone', 'voice']);
});

// `change` runs between the first installation and the second. In the first row the description
// differs; in the other two it stays "Speak", so what brings up the question is the user's edit or
// extra file.
test.each([
  ['another skill of its name', 'Shout', async () => {}],
  ['a skill that the user has changed', 'Speak', (home: Project) => home.lay({ [VOICE]: 'Speak\n\nAnd smile.' })],
  ['a skill that the user has added to', 'Speak', (home: Project) => home.lay({ [`${VOICE}.notes`]: 'Mine' })],
])('an archive asks before it replaces %s', async (_, text, change) => {
  const home = await freshHome({});
  const zip = async (text: string) => zipOf(home.at('voice.zip'), { 'SKILL.md': text });
  await installSkillFromZip(await zip('Speak'));
  await change(home);
  const before = await home.text(VOICE);
  const archive = await zip(`${text}\n\nNew.`);
  const question = (await installSkillFromZip(archive)) as SkillReplacement;
  expect(question).toMatchObject({
    replaces: { name: 'voice' },
    by: { name: 'voice' },
    isEnabled: false,
    path: archive,
  });
  // Asking must leave the installed file as it was.
  expect(await home.text(VOICE)).toBe(before);
  // Consent belongs to the exact contents that were asked about. Other contents bring a new
  // question, while the same text packed once more is accepted with the earlier consent.
  expect(await installSkillFromZip(await zip('Something else'), question.consent)).toHaveProperty('consent');
  expect(await installSkillFromZip(await zip(`${text}\n\nNew.`), question.consent)).toHaveProperty('installed');
  expect(await home.text(VOICE)).toBe(`${text}\n\nNew.`);
});
