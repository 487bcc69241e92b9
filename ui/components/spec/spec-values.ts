/** People write a spec by hand, in several forms: here each part of it gets the one form that the document shows. */

import { toDisplayText } from '../../../common/specs/value-text.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import type { BadgeVariant } from '../../kit/kit.ts';

/**
 * A lookup with a status outside these four, such as `beta`, yields undefined, so whoever reads a
 * badge from here needs a fallback of its own.
 */
export const SPEC_STATUS_BADGES: Readonly<Record<string, BadgeVariant>> = {
  draft: 'neutral',
  experimental: 'warning',
  stable: 'success',
  deprecated: 'error',
};

/** The document has a place for each of them; every other key gets a section of its own. */
export const KNOWN_SPEC_KEYS: readonly string[] = [
  'specVersion',
  'name',
  'status',
  'description',
  'intent',
  'usage',
  'decisions',
  'composition',
  'api',
  'structure',
  'behaviour',
  'behavior',
  'keyboard',
  'accessibility',
];

/** Every other key of such an entry is an attribute. */
export const ARIA_ENTRY_KEYS: readonly string[] = ['element', 'role', 'attributes', 'rationale'];

/** Every other key of the section is a note. */
export const ACCESSIBILITY_KEYS: readonly string[] = [
  'aria',
  'focus',
  'announcements',
  'reducedMotion',
  'contrast',
  'notes',
];

export interface DecisionView {
  decision: string;
  rationale: string;
}

/**
 * An entry may fill just some of these fields. One with none of them set is dropped by
 * `normalizeUsage`, so undefined has to mean "not written".
 */
export interface AvoidView {
  situation?: string;
  instead?: string;
  why?: string;
}

export interface UsageView {
  do: string[];
  avoid: AvoidView[];
}

export interface AriaView {
  element?: string;
  role?: string;
  /** As they would stand in a tag. */
  attributes?: string;
  rationale?: string;
}

export interface AnnouncementView {
  trigger?: string;
  message?: string;
  politeness?: string;
}

export interface AccessibilityView {
  aria: AriaView[];
  focus: string[];
  announcements: AnnouncementView[];
  reducedMotion?: string;
  contrast?: string;
  notes: string[];
}

/** Undefined when there is nothing to read. */
export function toText(value: unknown): string | undefined {
  // The `||` turns a text of blanks into undefined as well. That lets callers chain `??` to
  // another field and lets `hasContent` judge by undefined alone.
  return toDisplayText(value).trim() || undefined;
}

/**
 * A single value counts as a list of one, and items with nothing to read drop out: both `'a'` and
 * `['a', ' ']` give `['a']`.
 */
export function toTextList(value: unknown): string[] {
  return asList(value).flatMap((item) => toText(item) ?? []);
}

/**
 * Unlike the other forms, this one always has both texts: what is absent or no string becomes an
 * empty string, and nothing is trimmed. A bare string is the decision itself, without a rationale.
 */
export function normalizeDecision(entry: unknown): DecisionView {
  if (typeof entry === 'string') return { decision: entry, rationale: '' };
  const { decision, rationale } = fieldsOf(entry);
  return {
    decision: typeof decision === 'string' ? decision : '',
    rationale: typeof rationale === 'string' ? rationale : '',
  };
}

/**
 * A bare value is read as the situation. In a mapping, `description` stands in for `situation` and
 * `rationale` for `why`, but only where the first has nothing to read, blanks included.
 */
export function normalizeAvoidEntry(entry: unknown): AvoidView {
  if (!isRecord(entry)) return { situation: toText(entry) };
  return {
    situation: toText(entry.situation) ?? toText(entry.description),
    instead: toText(entry.instead),
    why: toText(entry.why) ?? toText(entry.rationale),
  };
}

export function normalizeAnnouncement(entry: unknown): AnnouncementView {
  // A bare value is the message, so `announcements: Saved` needs neither trigger nor politeness.
  if (!isRecord(entry)) return { message: toText(entry) };
  return {
    trigger: toText(entry.trigger),
    message: toText(entry.message),
    politeness: toText(entry.politeness),
  };
}

export function normalizeAriaEntry(entry: unknown): AriaView {
  if (!isRecord(entry)) return { attributes: toText(entry) };
  // Keys that the view has no field for join those under `attributes`: `{ attributes: {
  // 'aria-level': 2 }, 'aria-selected': true }` becomes `aria-level="2" aria-selected`. With no
  // such keys the second text is undefined and is filtered out before the join.
  const further = Object.entries(entry).filter(([key]) => !ARIA_ENTRY_KEYS.includes(key));
  const attributes = [attributesText(entry.attributes), attributesText(Object.fromEntries(further))];
  return {
    element: toText(entry.element),
    role: toText(entry.role),
    attributes: attributes.filter(Boolean).join(' ') || undefined,
    rationale: toText(entry.rationale),
  };
}

/**
 * Lists are read item by item through the same function, so texts and mappings may be mixed. In a
 * mapping, true, null and an empty string give the bare name; false is not among them and keeps a
 * quoted value.
 */
export function attributesText(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.flatMap((item) => attributesText(item) ?? []).join(' ') || undefined;
  if (!isRecord(value)) return toText(value);
  const attributes = Object.entries(value).map(([key, content]) =>
    content === true || content === null || content === undefined || content === ''
      ? key
      : `${key}="${toText(content) ?? ''}"`,
  );
  return attributes.join(' ') || undefined;
}

export function normalizeUsage(value: unknown): UsageView | undefined {
  if (!isRecord(value)) {
    // A bare list is taken as the things to do. Any other value that is no mapping, a single
    // string too, yields no usage at all.
    const recommended = Array.isArray(value) ? toTextList(value) : [];
    return recommended.length > 0 ? { do: recommended, avoid: [] } : undefined;
  }
  const usage = { do: toTextList(value.do), avoid: asList(value.avoid).map(normalizeAvoidEntry).filter(hasContent) };
  return hasContent(usage) ? usage : undefined;
}

export function normalizeAccessibility(value: unknown): AccessibilityView | undefined {
  // Anything that is no mapping is treated as the notes, so the code below handles one shape. An
  // absent section passes through as empty lists and ends as undefined.
  const fields: Record<string, unknown> = isRecord(value) ? value : { notes: value };
  const others = Object.entries(fields).filter(([key]) => !ACCESSIBILITY_KEYS.includes(key));
  const view = {
    aria: asList(fields.aria).map(normalizeAriaEntry).filter(hasContent),
    focus: toTextList(fields.focus),
    announcements: asList(fields.announcements).map(normalizeAnnouncement).filter(hasContent),
    reducedMotion: toText(fields.reducedMotion),
    contrast: toText(fields.contrast),
    notes: [
      ...toTextList(fields.notes),
      ...others.flatMap(([key, content]) => {
        // An unknown key stays visible as a note with its name in front, after the written notes;
        // a key without readable content is left out.
        const text = toText(content);
        return text ? `${key}: ${text}` : [];
      }),
    ],
  };
  // Every list above is filtered first, so a section made up of empty entries counts as empty
  // here.
  return hasContent(view) ? view : undefined;
}

/** `kind` names what has no name of its own, by its position from 0. */
export function entryName(entry: unknown, position: number, kind: 'region' | 'state'): string {
  if (typeof entry === 'string') return entry;
  const { name } = fieldsOf(entry);
  return typeof name === 'string' ? name : `${kind}-${position}`;
}

/** Only a list with entries is worth a section. */
export function filledList(value: unknown): unknown[] | undefined {
  return Array.isArray(value) && value.length > 0 ? value : undefined;
}

/**
 * Only undefined and null mean an empty list. Zero, false and an empty string are wrapped like any
 * other value and left for the caller to filter.
 */
function asList(value: unknown): unknown[] {
  if (value === undefined || value === null) return [];
  return Array.isArray(value) ? value : [value];
}

/**
 * A list counts when it has items, any other field when it isn't undefined. A null or an empty
 * string would count as content, so views passed here must use undefined for what is absent.
 */
function hasContent(view: object): boolean {
  return Object.values(view).some((field) => (Array.isArray(field) ? field.length > 0 : field !== undefined));
}
