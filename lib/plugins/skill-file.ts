import { lstat, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parse } from 'yaml';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { passOver } from '../files/expected-failure.ts';

const DESCRIPTION_CHARS = 220;
/** The id of a skill whose name has no letter that an id can hold. */
export const NAMELESS = 'skill';

export interface Skill {
  id: string;
  name: string;
  version?: string;
  description?: string;
  /** What the agent reads. */
  content: string;
}

/** The skill of a folder, or null when it holds none; one that can't be read is logged. */
export async function readSkill(folder: string, fallbackId: string): Promise<Skill | null> {
  const path = join(folder, 'SKILL.md');
  try {
    const entry = await lstat(path).catch(passOver('ENOENT'));
    if (!entry) return null;
    if (!entry.isFile()) throw new Error('SKILL.md must be a regular (non-symlink) file.');
    return skillOf(await readFile(path, 'utf8'), fallbackId);
  } catch (error) {
    console.warn(`[skills] failed to read skill at ${path}:`, (error as Error).message);
    return null;
  }
}

export function skillOf(text: string, fallbackId: string): Skill {
  const { fields, body } = parseSkillMarkdown(text);
  const [id, name, version, description] = ['id', 'name', 'version', 'description'].map(
    (field) => filledText(fields[field]) ?? undefined,
  );
  return {
    id: slugify(id ?? name ?? fallbackId),
    name: name ?? (firstHeading(body) || fallbackId),
    version,
    description: description ?? firstParagraph(body),
    content: body.trim() || text,
  };
}

/** Splits off the YAML at the file's head. One that doesn't parse is text like the rest. */
function parseSkillMarkdown(text: string): { fields: Record<string, unknown>; body: string } {
  // Some editors begin a file with a byte order mark.
  const block = /^\uFEFF?---\r?\n((?:[^\n]*\n)*?)---(?:\r?\n)?/.exec(text);
  if (!block) return { fields: {}, body: text };
  const head = block[1] ?? '';
  const fields = parsed(head) ?? parsed(withQuotedTexts(head));
  return fields === undefined
    ? { fields: {}, body: text }
    : { fields: fieldsOf(fields), body: text.slice(block[0].length) };
}

/** Undefined for what is no YAML. */
function parsed(head: string): unknown {
  try {
    return parse(head, { logLevel: 'error' }) ?? null;
  } catch {
    return undefined;
  }
}

/** People write sentences there, and ": " in one that has no quotes makes the whole head invalid. */
function withQuotedTexts(head: string): string {
  return head.replace(
    /^(name|description):[ \t]+([^\s"'|>&*![{].*(?:\r?\n[ \t]+\S.*)*)/gm,
    (_, field: string, sentence: string) => `${field}: ${JSON.stringify(sentence.trim().replace(/\s*\n\s*/g, ' '))}`,
  );
}

/** Always a plain name for a folder. */
function slugify(text: string): string {
  const dashed = text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-');
  return dashed.replace(/^-+|-+$/g, '') || NAMELESS;
}

function firstHeading(body: string): string | undefined {
  return /^#[^\S\n]+(.*)/m.exec(body)?.[1]?.trim();
}

function firstParagraph(body: string): string | undefined {
  const paragraph = body
    .split(/(?:\r?\n){2,}/)
    .map((piece) => piece.trim())
    .find((piece) => piece && !piece.startsWith('#'));
  // By code points, so that no character is cut in two.
  return paragraph && [...paragraph.replace(/\s+/g, ' ')].slice(0, DESCRIPTION_CHARS).join('');
}
