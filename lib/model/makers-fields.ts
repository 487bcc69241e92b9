import type { MakersFields } from '../../common/agent/model-messages.ts';
import { isRecord } from '../../common/values/records.ts';

/** Gathers from the pieces of an answer what its maker wants back. */
export class MakersFieldsOfAnswer {
  readonly #fields: MakersFields = {};

  /** Null where nothing came that anybody wants back. */
  get all(): MakersFields | null {
    return Object.keys(this.#fields).length > 0 ? this.#fields : null;
  }

  /** An empty text is wanted back, too. */
  take({ reasoning_content: text, reasoning_details: details }: Record<string, unknown>): void {
    const fields = this.#fields;
    if (typeof text === 'string') fields.reasoning_content = (fields.reasoning_content ?? '') + text;
    if (!Array.isArray(details)) return;
    fields.reasoning_details ??= [];
    for (const detail of details) addDetail(fields.reasoning_details, detail);
  }

  /** `place` is that of the call in the answer. */
  takeOfCall(place: number, extra: unknown): void {
    if (extra === undefined || extra === null) return;
    this.#fields.ofCalls = { ...this.#fields.ofCalls, [place]: extra };
  }
}

/** A thought comes in pieces, of which only the last is signed. All other details come whole. */
function addDetail(details: unknown[], detail: unknown): void {
  const last = details.at(-1);
  const isThought = (one: unknown) => isRecord(one) && one.type === 'reasoning.text';
  if (!isRecord(detail) || !isRecord(last) || !isThought(detail) || !isThought(last)) {
    details.push(detail);
    return;
  }
  const filled = Object.entries(detail).filter(([, value]) => value !== null && value !== undefined);
  const text = `${last.text ?? ''}${detail.text ?? ''}`;
  details[details.length - 1] = { ...last, ...Object.fromEntries(filled), text };
}
