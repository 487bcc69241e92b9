import { BROKEN_OFF } from '../stream/read-message-stream.ts';

/** An answer that isn't whole. */
export interface CutOff {
  headline: string;
  hint: string;
  /** The model can take it up again where it stopped. */
  goesOn: boolean;
}

const GOES_ON = { hint: 'The agent can go on from there.', goesOn: true };
const FILTERED: CutOff = {
  headline: 'The AI provider stopped this answer.',
  hint: 'Its filter doesn’t let through what was asked or said. Put your request in other words, or choose another model in Settings.',
  goesOn: false,
};

const BY_REASON: Readonly<Record<string, CutOff>> = {
  max_tokens: { headline: 'This answer is cut off: it was too long for the model.', ...GOES_ON },
  model_context_window_exceeded: {
    headline: 'This answer is cut off: the conversation is too long for the model.',
    hint: 'Begin a new one, or choose a model that takes in more.',
    goesOn: false,
  },
  refusal: FILTERED,
  content_filter: FILTERED,
  [BROKEN_OFF]: { headline: 'This answer may be incomplete: the connection ended in mid-sentence.', ...GOES_ON },
};

/** By why the model stopped; null for an answer that came to its end. */
export const cutOffBy = (stopReason: string): CutOff | null =>
  Object.hasOwn(BY_REASON, stopReason) ? (BY_REASON[stopReason] as CutOff) : null;
