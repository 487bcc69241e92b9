/**
 * What a model asks the designer, as a screen can show it. Models leave things out, write options as bare texts and name
 * defaults that aren't among them.
 */
import { filledText } from '../../../common/text/filled-text.ts';
import { isRecord } from '../../../common/values/records.ts';
import type { PlanProposal, QuestionnaireField, QuestionnaireRequest, QuestionnaireValue } from './questions.ts';

type Loose = Readonly<Record<string, unknown>>;
type Option = NonNullable<QuestionnaireField['options']>[number];

export function readQuestionnaire({ title, description, sections }: Loose): QuestionnaireRequest {
  const taken = new Set<string>();
  // Models number the questions of each section anew. Under one id, the answer to one would be the other's too.
  const withOwnId = (field: QuestionnaireField) => {
    let { id } = field;
    if (taken.has(id)) id = field.label;
    while (taken.has(id)) id += '*';
    taken.add(id);
    return { ...field, id };
  };
  return {
    title: filledText(title) ?? 'A few questions',
    ...member('description', description),
    sections: listOf(sections)
      .filter(isRecord)
      .map(({ heading, fields }) => ({
        ...member('heading', heading),
        fields: listOf(fields)
          .flatMap((field) => (isRecord(field) && readField(field)) || [])
          .map(withOwnId),
      })),
  };
}

/** Null for a field that asks nothing. */
export function readField(field: Loose): QuestionnaireField | null {
  const label = filledText(field.label) ?? filledText(field.id);
  if (!label) return null;
  const options = listOf(field.options).flatMap((option) => readOption(option) ?? []);
  const type = readType(field.type, options);
  const preset = readDefault(type, options, field.default);
  return {
    id: filledText(field.id) ?? label,
    type,
    label,
    ...member('description', field.description),
    ...(type.endsWith('_select') && { options }),
    ...(preset !== undefined && { default: preset }),
  };
}

/** Each step keeps its place: the model reports its progress by number. */
export function readPlan({ title, steps }: PlanProposal): PlanProposal {
  const readStep = (step: unknown, index: number) => {
    const { title: name, detail } = isRecord(step) ? step : { title: step };
    return { title: filledText(name) ?? `Step ${index + 1}`, detail: filledText(detail) ?? '' };
  };
  return { title, steps: steps.map(readStep) };
}

/** A question without choices is answered in words. */
function readType(type: unknown, options: readonly Option[]): QuestionnaireField['type'] {
  if (type === 'boolean') return type;
  return (type === 'single_select' || type === 'multi_select') && options.length > 0 ? type : 'text';
}

function readOption(option: unknown): Option | null {
  const { value, label } = isRecord(option) ? option : { value: option, label: option };
  const key = filledText(value) ?? filledText(label);
  return key === null ? null : { value: key, label: filledText(label) ?? key };
}

function readDefault(
  type: QuestionnaireField['type'],
  options: readonly Option[],
  given: unknown,
): QuestionnaireValue | undefined {
  if (type === 'text') return filledText(given) ?? undefined;
  if (type === 'boolean') return typeof given === 'boolean' ? given : undefined;
  const chosen = listOf(given).flatMap(
    (one) => options.find((option) => Object.values(option).includes(one as string)) ?? [],
  );
  const values = chosen.map(({ value }) => value);
  return type === 'multi_select' ? values : values[0];
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : value == null ? [] : [value]);

function member<Name extends string>(name: Name, value: unknown): Partial<Record<Name, string>> {
  const text = filledText(value);
  return (text ? { [name]: text } : {}) as Partial<Record<Name, string>>;
}
