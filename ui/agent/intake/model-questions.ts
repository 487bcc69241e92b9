/** What the intake asks the model before the designer's work begins. */
import { filledText } from '../../../common/text/filled-text.ts';
import { fieldsOf, isRecord, recordsOf } from '../../../common/values/records.ts';
import { focusLabel } from '../intake-prompt.ts';
import type { QuestionnaireField, QuestionnaireRequest } from '../tools/questions.ts';
import { readField, readQuestionnaire } from '../tools/read-questions.ts';
import { askForJson } from './ask-for-json.ts';

/**
 * The reason is an empty string when the model gave none, whereas an entry without a usable name
 * is dropped.
 */
export interface ComponentSuggestion {
  name: string;
  reason: string;
}

/**
 * Stated in the request and enforced again on the answer, since a model may name more.
 */
const MOST_SUGGESTIONS = 6;
/**
 * Counted in characters; a longer spec loses its end.
 */
const LONGEST_SPEC = 4000;

/**
 * The JSON shape at the end has to match what suggestMissingComponents reads: a list under
 * "suggestions" whose entries have a name and a reason. Renaming a key here alone would leave no
 * suggestions.
 */
export const COVERAGE_SYSTEM_PROMPT = `You advise on what a design system covers: you name the components that its library most obviously lacks.

- Only name components that a design system is expected to have.
- When you are told what the system is for, favour what that kind of product needs most: a dashboard needs a table before a marketing hero, a marketing site the reverse.
- Never repeat a component that is there already, in any casing or spelling.
- Most important first. Each reason is one short sentence that names what the component unblocks.

Answer with JSON only, without prose and without a code fence:
{ "suggestions": [{ "name": "DatePicker", "reason": "Booking forms have no way to choose a day." }] }`;

/** The components that a library lacks, most important first. `purpose` says what the system is for. */
export async function suggestMissingComponents(
  existing: readonly string[],
  signal: AbortSignal,
  purpose = '',
  ask = askForJson,
): Promise<ComponentSuggestion[]> {
  const request =
    existing.length > 0
      ? `The library has these components: ${existing.join(', ')}. What is it missing? Name at most ${MOST_SUGGESTIONS}.`
      : `The library is empty. Which ${MOST_SUGGESTIONS} components should it start with?`;
  // A blank purpose makes this an empty string, so the message is the request alone; otherwise a
  // blank line parts the two.
  const about = purpose.trim() && `What follows is what the system is for, from its DESIGN.md.\n${purpose.trim()}\n\n`;
  const answer = await ask(COVERAGE_SYSTEM_PROMPT, about + request, signal);
  // Holds compared spellings, not names, and grows with each accepted suggestion, so one check
  // catches both what the library has and what the model repeats. With Date Picker in the library,
  // "date-picker" becomes "datepicker" and is skipped.
  const known = new Set(existing.map(spelling));
  const suggestions: ComponentSuggestion[] = [];
  for (const { name, reason } of recordsIn(answer, 'suggestions')) {
    const named = filledText(name);
    if (!named || known.has(spelling(named))) continue;
    known.add(spelling(named));
    suggestions.push({ name: named, reason: filledText(reason) ?? '' });
  }
  // Cut after the filtering, so that skipped entries take no place: eight entries with two
  // duplicates still give six.
  return suggestions.slice(0, MOST_SUGGESTIONS);
}

/** "Date picker" and "DatePicker" are the same component. */
const spelling = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');

/**
 * Stands in both the questionnaire and the follow-up prompt, so a change here alters both kinds of
 * question.
 */
const FIELD_RULES = `Field types are "text", "single_select", "multi_select" and "boolean". Prefer a select with sensible options to free text. Use plain language: never the words prop, variant enum, API or component contract.`;

/**
 * The limits on questions and sections are requests to the model: generateIntakeQuestionnaire
 * counts neither and only wants at least one field.
 */
export const INTAKE_QUESTIONNAIRE_PROMPT = `You write a short intake questionnaire for someone who is about to have a design-system component built or changed. They may not be a developer.

- Only ask what changes what gets built.
- At most 8 questions in all; fewer are better.
- 2 to 3 sections of at most 4 questions, each with a short heading. They are shown one at a time, so each stands alone.
- The most decisive question comes first.
- Give selects sensible options and a default.
- Every field has a unique id and a label, and a select has options.
- ${FIELD_RULES}

Answer with JSON only, without prose and without a code fence:
{ "title": "…", "description": "…", "sections": [{ "heading": "…", "fields": [{ "id": "size", "type": "single_select", "label": "…", "options": [{ "value": "small", "label": "Small" }], "default": "small" }] }] }`;

export interface IntakeSubject {
  existing: readonly string[];
  /** The designer's own words. */
  detail?: string;
}

/** What has to be known before something new is built; null when that is nothing. */
export async function generateIntakeQuestionnaire(
  mode: 'new' | 'recipe',
  name: string,
  { existing, detail = '' }: IntakeSubject,
  signal: AbortSignal,
  ask = askForJson,
): Promise<QuestionnaireRequest | null> {
  const library = existing.length > 0 ? existing.join(', ') : 'none yet';
  // The first text opens the message and the second closes it, with the designer's words and the
  // library between them. The recipe pair says outright that there is no API, to keep the
  // questions on sections and content.
  const [what, question] =
    mode === 'new'
      ? [`They want a new component: ${name}.`, 'What must be known before building it?']
      : [
          `They want a new recipe: ${name}. A recipe is an example of a page, screen, flow or layout, composed from the library's existing components and shown in Storybook only. It is no reusable component and has no API.`,
          'What must be known before composing it? Ask which sections or states it shows, what sample content, and which of the existing components it features, not about props or an API.',
        ];
  const message = [what, ...inTheirWords(detail), `The library's existing components: ${library}.`, question];
  const answer = await ask(INTAKE_QUESTIONNAIRE_PROMPT, message.join('\n'), signal);
  // A failed question and an answer that is no object both end as null, on which the intake goes
  // straight to its "why" step.
  const questionnaire = isRecord(answer) ? readQuestionnaire(answer) : null;
  // One section with a field is enough; empty sections beside it are not removed here. If all are
  // empty, there is nothing to ask.
  return questionnaire?.sections.some(({ fields }) => fields.length > 0) ? questionnaire : null;
}

/**
 * The null reply is a normal result: askFollowUpQuestion returns null for it, just as it does for
 * a failed question.
 */
export const FOLLOW_UP_SYSTEM_PROMPT = `You decide whether one more question is worth asking before work starts on a change to a design-system component. The person who answers may not be a developer.

Only ask when the answer would change what gets built and can't reasonably be assumed. Asking nothing is a valid and common answer: then reply exactly { "field": null }.

Otherwise answer with JSON only, without prose and without a code fence:
{ "field": { "id": "tone", "type": "single_select", "label": "…", "options": [{ "value": "calm", "label": "Calm" }], "default": "calm" } }

${FIELD_RULES}`;

/** The one question that is worth asking before a change, if there is one. */
export async function askFollowUpQuestion(
  name: string,
  focus: string,
  detail: string,
  spec: string | null,
  signal: AbortSignal,
  ask = askForJson,
): Promise<QuestionnaireField | null> {
  // Without a spec its heading is left out too. The empty entry becomes a blank line once the
  // parts are joined.
  const message = [
    `The component is ${name}. What they want to change: ${focusLabel(focus)}.`,
    ...inTheirWords(detail),
    ...(spec ? ['', 'Its current spec:', spec.slice(0, LONGEST_SPEC)] : []),
    'Is there one question worth asking before work starts?',
  ];
  const answer = await ask(FOLLOW_UP_SYSTEM_PROMPT, message.join('\n'), signal);
  const field = isRecord(answer) ? answer.field : null;
  // Both id and label are checked before readField gets the field, so one that has an id but no
  // label counts as no question.
  return isRecord(field) && filledText(field.id) && filledText(field.label) ? readField(field) : null;
}

/**
 * Gives a list for the callers to spread: blank words add no line at all, others add one, trimmed.
 */
const inTheirWords = (detail: string) => (detail.trim() ? [`In their words: ${detail.trim()}`] : []);

/**
 * Takes the answer unchecked: null gives no records, so a failed question ends as an empty list of
 * suggestions.
 */
const recordsIn = (answer: unknown, key: string) => recordsOf(fieldsOf(answer)[key]);
