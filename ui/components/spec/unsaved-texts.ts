/*
 * Compares the text of the session with that of the file and gives a reason for each field that
 * differs. Both are first turned into flat records with the same labels, so the comparison is one
 * of plain strings.
 */
import { createContext } from 'react';
import { parseSpecForDisplay } from '../../../common/specs/spec-source.ts';
import { toDisplayText } from '../../../common/specs/value-text.ts';
import type { UnsavedSpec } from '../spec-saving.ts';
import { filledList, normalizeDecision } from './spec-values.ts';

/** Why the file doesn't hold a text, by the label of the field that edits it. */
export const UnsavedTexts = createContext<Record<string, string | undefined>>({});

export function unsavedTexts(source: string, { base, reason, hasClash }: Omit<UnsavedSpec, 'text'>) {
  const inFile = textsOf(base);
  const why = (label: string) => {
    if (!hasClash) return reason;
    return inFile[label] ? `In the file it says: "${inFile[label].trim()}"` : 'In the file it is gone.';
  };
  // Only labels of the session's text are visited, so a decision that exists just in the file gets
  // no entry.
  const labels = Object.entries(textsOf(source)).flatMap(([label, text]) => (text === inFile[label] ? [] : [label]));
  return Object.fromEntries(labels.map((label) => [label, why(label)]));
}

/**
 * Decisions are labelled from 1, so the first gives `decision 1` and `rationale for decision 1`. A
 * text that can't be parsed gives no labels.
 */
function textsOf(source: string): Record<string, string> {
  const parsed = parseSpecForDisplay(source);
  if (!parsed.ok) return {};
  const { description, intent, decisions } = parsed.spec;
  const ofDecisions = (filledList(decisions) ?? []).map(normalizeDecision).flatMap(({ decision, rationale }, index) => [
    [`decision ${index + 1}`, decision],
    [`rationale for decision ${index + 1}`, rationale],
  ]);
  return {
    description: toDisplayText(description),
    intent: toDisplayText(intent),
    ...Object.fromEntries(ofDecisions),
  };
}
