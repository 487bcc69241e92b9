/*
 * Makes branch names in two ways. A suggestion is built from an intent in plain lower-case
 * letters, then shortened, then numbered until it is free. A typed name is only cleaned and may
 * keep letters of any script, and a separate check tells whether the result can be used.
 */
import { plainLetters } from '../../../common/text/plain-letters.ts';
import type { EditIntent } from '../work-gate.ts';

const LONGEST_SUGGESTION = 48;

/** They say nothing about what a request is about. */
const STOP_WORDS = new Set(
  `a an the and or of for to in on with into from by at is it its be that this these those as so than then please can could
would should you we i me my our us make create add build change update new component recipe some want need let lets just
also more bit little`.split(/\s+/),
);

/** A short name for the branch of some work, which no other branch has in any spelling. */
export function suggestBranchName({ kind, name = '', prompt = '' }: EditIntent, existing: readonly string[] = []) {
  // Camel case has to be split before lowering, which would wipe out the word borders:
  // "IconButton" becomes "icon-button".
  const slug = plainLetters(splitCamelCase(name, '-'))
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '');
  // Shortened first, so that the number which tells two names apart is never cut off.
  return uniqueName(shorten(candidateFor(kind, slug, prompt)), existing);
}

function candidateFor(kind: EditIntent['kind'], slug: string, prompt: string): string {
  // Without a usable name the prompt has to do, and without telling words in it a fixed text.
  if (!slug) return tellingWords(prompt, 4).join('-') || 'design-update';
  if (kind === 'new') return `add-${slug}`;
  if (kind === 'recipe') return `add-${slug}-recipe`;
  // The slug's own words are left out of the prompt's: "Card" with "Make the card shadow softer
  // please" gives "update-card-shadow-softer".
  return ['update', slug, ...tellingWords(prompt, 3, slug.split('-'))].join('-');
}

function tellingWords(prompt: string, most: number, excluded: string[] = []): string[] {
  const words = plainLetters(splitCamelCase(prompt, ' '))
    .toLowerCase()
    .replace(/[^a-z\d\s-]+/g, ' ')
    .split(/[\s-]+/)
    .filter((word) => word.length > 1 && !STOP_WORDS.has(word) && !excluded.includes(word));
  // The set drops repeated words before counting and keeps the order of their first use.
  return [...new Set(words)].slice(0, most);
}

/**
 * The first pass parts "iconButton", the second a run of capitals from the word after it:
 * "HTMLTable" becomes "HTML-Table" with a hyphen as separator.
 */
const splitCamelCase = (text: string, separator: string) =>
  text.replace(/([a-z\d])([A-Z])/g, `$1${separator}$2`).replace(/([A-Z]+)([A-Z][a-z])/g, `$1${separator}$2`);

/** At the end of a word, if there is one. */
function shorten(name: string): string {
  if (name.length <= LONGEST_SUGGESTION) return name;
  const start = name.slice(0, LONGEST_SUGGESTION);
  const end = start.lastIndexOf('-');
  return (end > 0 ? start.slice(0, end) : start).replace(/[-._]+$/, '');
}

function uniqueName(name: string, existing: readonly string[]): string {
  // Only the existing names need lowering, as a suggestion is in lower case already.
  const taken = new Set(existing.map((other) => other.toLowerCase()));
  let unique = name;
  for (let number = 2; taken.has(unique); number += 1) {
    // Each try starts from the plain name, so "x-2" is followed by "x-3". The number's room comes
    // out of the limit: "-2" leaves 46 characters for the name.
    unique = `${name.slice(0, LONGEST_SUGGESTION - String(number).length - 1)}-${number}`;
  }
  return unique;
}

/**
 * Counted in UTF-16 units, as `slice` and `length` do.
 */
const LONGEST_BRANCH_NAME = 100;

/** What stays of a typed name. */
export const branchNameAsTyped = (typed: string): string =>
  typed
    .replace(/\s+|[/\\]/g, '-')
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N}_.-]/gu, '')
    .replace(/^[^\p{L}\p{N}]+/u, '')
    .slice(0, LONGEST_BRANCH_NAME);

/**
 * An empty name fails, since the first character has to be a letter or a number.
 */
export const isBranchName = (name: string): boolean =>
  /^[\p{L}\p{N}][\p{L}\p{M}\p{N}_.-]*$/u.test(name) && name.length <= LONGEST_BRANCH_NAME;
