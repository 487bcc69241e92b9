/*
 * Keeps a project's system guidance in one YAML file at the project root. A read goes through the
 * permission check, the YAML parser and normalizeGuidance, and ends in a document, a fault or
 * neither. A write does its work inside the callback of updateFile: it parses the text found
 * there, merges the sent change into it and hands back the new text, or null to leave the file
 * alone. The sent, base and stored documents are normalized before they are compared, so blanks
 * and malformed fields don't count as changes.
 */
import { join } from 'node:path';
import { parse, stringify } from 'yaml';
import { SYSTEM_GUIDANCE_FILENAME, type SystemGuidance } from '../../common/project/system-guidance.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { yamlMistake } from '../../common/text/yaml-mistake.ts';
import { mergeChange } from '../../common/values/merge-change.ts';
import { fieldsOf } from '../../common/values/records.ts';
import type { Saved } from '../../common/values/saved.ts';
import { inTurn, readTextFile, updateFile } from '../files/atomic-file.ts';
import { rm } from '../files/held-files.ts';
import { requireReadable } from '../permissions/file-access.ts';

/**
 * A YAML comment, so the parser skips it and each write has to put it back. Other comments in the
 * file don't survive a write, because the text is built from the parsed values alone.
 */
const HEADING = '# System guidance — authored in Corvalen (Guidance page). Read by agents, never written by them.\n';

interface OpenedGuidance {
  /** Null when there is no usable file. */
  guidance: SystemGuidance | null;
  /** Why one that holds something can't be used, in sentences. */
  fault?: string;
}

/** Never fails: a file that somebody has edited by hand keeps what it got right. */
export function normalizeGuidance(value: unknown): SystemGuidance {
  const { specVersion, intent, principles, conventions, accessibility, decisions } = fieldsOf(value);
  const { sizes } = fieldsOf(conventions);
  const kept = Array.isArray(sizes) ? sizes.filter((size) => filledText(size) !== null) : [];
  // Absent fields are null up to this point and then dropped, so the file has no empty keys. Only
  // the fields named here are carried over; an unknown one is gone after the next write.
  return withoutAbsent({
    specVersion: typeof specVersion === 'number' && Number.isFinite(specVersion) ? specVersion : 1,
    intent: filledText(intent),
    principles: pairs(principles, 'principle', 'guidance'),
    conventions: filled({
      sizes: kept.length > 0 ? kept : null,
      ...texts(conventions, 'events', 'controlled', 'naming'),
    }),
    accessibility: filled(texts(accessibility, 'conformance', 'focus', 'announcements')),
    decisions: pairs(decisions, 'decision', 'rationale'),
  }) as unknown as SystemGuidance;
}

/** Null when there is no usable file. */
export async function readSystemGuidance(projectRoot: string): Promise<SystemGuidance | null> {
  return (await openGuidance(projectRoot)).guidance;
}

export async function openGuidance(projectRoot: string): Promise<OpenedGuidance> {
  const path = guidancePath(projectRoot);
  try {
    // The agent gets it unasked, and a cloned one may be a link to a private file.
    await requireReadable(projectRoot, path, SYSTEM_GUIDANCE_FILENAME);
  } catch (error) {
    // Refused access becomes a fault instead of an exception, so callers have one result to look
    // at.
    return { guidance: null, fault: (error as Error).message };
  }
  return parseGuidance(await readTextFile(path).catch(() => null));
}

function stringifyGuidance(guidance: SystemGuidance): string {
  // Folded lines would change a whole paragraph in the project's history for one word.
  return HEADING + stringify(guidance, { lineWidth: 0, aliasDuplicateObjects: false });
}

/**
 * With `base`, the document that `guidance` was made from, only the difference goes into the file. Where others have
 * changed the same, nothing is written.
 */
export async function writeSystemGuidance(
  projectRoot: string,
  guidance: unknown,
  base?: unknown,
): Promise<Saved<SystemGuidance | null>> {
  // The answer for a plain replacement. The callback below overwrites it when the write is refused
  // or when the file ends up with more than was sent.
  let saved: Saved<SystemGuidance | null> = { ok: true, now: guidance as SystemGuidance };
  await updateFile(guidancePath(projectRoot), (text) => {
    const sent = normalizeGuidance(guidance);
    const { guidance: stored, fault } = parseGuidance(text);
    const clashes: string[] = [];
    // A difference can't be merged into a file that doesn't parse. The empty list of clashes tells
    // this refusal from a real clash. Without a base, or with null, the faulty file is replaced.
    if (base && fault) {
      saved = { ok: false, clashes, now: stored };
      return null;
    }
    if (base === undefined || stored === null) return stringifyGuidance(sent);
    // A null base means that the sender started from no document. Taking over the sent specVersion
    // keeps the version from counting as a change, while the other sent fields count as additions.
    const before = base === null ? { specVersion: sent.specVersion } : normalizeGuidance(base);
    // The clashes are collected during this call, so the list can only be checked after it.
    const merged = normalizeGuidance(mergeChange(before, sent, stored, (place) => clashes.push(place)));
    if (clashes.length > 0) {
      saved = { ok: false, clashes, now: stored };
      return null;
    }
    const next = stringifyGuidance(merged);
    // `now` differs from what was sent only if the stored document contributed something, such as
    // a naming rule that somebody else added meanwhile.
    if (next !== stringifyGuidance(sent)) saved = { ok: true, now: merged };
    return next;
  });
  return saved;
}

export function deleteSystemGuidance(projectRoot: string): Promise<void> {
  const path = guidancePath(projectRoot);
  return inTurn(path, () => rm(path, { force: true }));
}

function guidancePath(projectRoot: string): string {
  return join(projectRoot, SYSTEM_GUIDANCE_FILENAME);
}

function parseGuidance(text: string | null): OpenedGuidance {
  try {
    const parsed: unknown = parse(text ?? '', { logLevel: 'error' });
    // An empty file, or one with nothing but comments, parses to null, whose typeof is also
    // 'object'. It therefore gives null guidance without a fault, whereas a bare word such as
    // `text` falls through to the next line.
    if (typeof parsed === 'object') return { guidance: parsed && normalizeGuidance(parsed) };
    return { guidance: null, fault: 'It has no fields.' };
  } catch (error) {
    const isMerging = /^<{7} /m.test(text ?? '');
    return {
      guidance: null,
      fault: isMerging
        ? 'A merge has left two versions in it, to be settled by hand.'
        : `It has ${yamlMistake(text ?? '', error)}`,
    };
  }
}

/**
 * A missing half becomes '', and an item goes only when both halves are empty: `{ decision: No
 * shadows }` stays with the rationale '', the item 7 is dropped. A list with nothing left is null,
 * so that its field disappears.
 */
function pairs(value: unknown, ...names: [string, string]): Record<string, string>[] | null {
  if (!Array.isArray(value)) return null;
  const items = value
    .map((item) => Object.fromEntries(names.map((name) => [name, filledText(fieldsOf(item)[name]) ?? ''])))
    .filter((item) => names.some((name) => item[name]));
  return items.length > 0 ? items : null;
}

function texts(value: unknown, ...names: string[]): Record<string, string | null> {
  return Object.fromEntries(names.map((name) => [name, filledText(fieldsOf(value)[name])]));
}

/**
 * Null instead of an empty object lets the outer withoutAbsent remove the whole group.
 */
function filled(members: Record<string, unknown>): Record<string, unknown> | null {
  const kept = withoutAbsent(members);
  return Object.keys(kept).length > 0 ? kept : null;
}

/**
 * Looks one level deep and drops null only; an empty string stays.
 */
function withoutAbsent(members: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(members).filter(([, value]) => value !== null));
}
