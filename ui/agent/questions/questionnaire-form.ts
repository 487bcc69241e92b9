/*
 * Turns a request into the answers that its form begins with and the pages that it is shown on.
 */
import type { QuestionnaireField, QuestionnaireRequest, QuestionnaireValue } from '../tools/questions.ts';

export type Answers = Record<string, QuestionnaireValue>;

export interface QuestionnairePage {
  heading?: string | undefined;
  fields: QuestionnaireField[];
}

/**
 * Questions to a page when sections are cut up; a section that stays whole may have twice as many.
 */
const PAGE_SIZE = 4;

/**
 * `??` keeps a default of `false` or an empty text. Were two fields to share an id, the later one
 * would win.
 */
export function questionnaireDefaults({ sections }: QuestionnaireRequest): Answers {
  return Object.fromEntries(
    sections.flatMap(({ fields }) => fields.map((field) => [field.id, field.default ?? withoutDefault(field)])),
  );
}

function withoutDefault({ type, options }: QuestionnaireField): QuestionnaireValue {
  if (type === 'boolean') return false;
  if (type === 'multi_select') return [];
  return type === 'single_select' ? (options?.[0]?.value ?? '') : '';
}

/** A section a page where that makes pages to answer at a glance, else the questions a few at a time. */
export function questionnairePages({ sections }: QuestionnaireRequest): QuestionnairePage[] {
  const kept = sections.filter(({ fields }) => fields.length > 0);
  // Sections of 5 and 3 stay as two pages; one section of 6 doesn't, and becomes 4 and 2.
  if (kept.length > 1 && kept.every(({ fields }) => fields.length <= 2 * PAGE_SIZE)) return kept;
  const fields = kept.flatMap((section) => section.fields);
  const pageCount = Math.max(1, Math.ceil(fields.length / PAGE_SIZE));
  return Array.from({ length: pageCount }, (_, page) => ({
    fields: fields.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE),
  }));
}
