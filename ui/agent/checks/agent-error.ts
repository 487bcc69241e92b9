import { saysNoCredit } from '../../../common/agent/account-credit.ts';
import { errorStatus, isKeyRefused } from '../../../common/agent/error-status.ts';
import { fixedLimit } from '../../../common/agent/fixed-limit.ts';
import { saysSessionEnded } from '../../../common/agent/session-ended.ts';
import { counted } from '../../../common/text/counted.ts';

export interface ClassifiedError {
  headline: string;
  hint?: string;
  /** The settings of the provider may hold the cure. */
  isAboutProvider?: boolean;
  /** Logging in is the cure. */
  needsLogin?: boolean;
}

/** What the browser, Node and the system say of a connection that there is none of, or that broke. */
const UNREACHABLE =
  /fetch failed|network|socket hang up|timed out|\bE(?:CONNREFUSED|CONNRESET|NOTFOUND|TIMEDOUT|AI_AGAIN|PIPE|HOSTUNREACH)\b/i;

const STARTS_ANEW = 'Send your request again: the agent goes on from the files as they are now.';

/** Stands behind the refusal of a request that was too large by itself, without any earlier conversation. */
export const WITHOUT_HISTORY = '(Nothing was sent of an earlier conversation.)';

/** The providers' words for a conversation that doesn't fit into the model any more. */
const TOO_LONG =
  /(?:prompt|input) is too long|context.length|context (?:window|size)|token count.*exceeds|maximum prompt length|reduce the length of the messages|exceeded model token limit/i;

/** Nothing of it but its length was wrong. */
export const isTooLarge = (error: string): boolean =>
  TOO_LONG.test(error) || errorStatus(error) === 413 || Boolean(fixedLimit(error));

/**
 * In tokens: what the agent is told before a request, the files that it reads for one component, and its answer. Measured, with
 * some room for a second component.
 */
const WINDOW_NEEDED = 64_000;
const tokens = (count: number) => `${count.toLocaleString('en-US')} tokens`;

/** `isNearby` says that the model runs on this machine or in the own network, where somebody has chosen its window. */
function lengthError(text: string, isNearby: boolean): ClassifiedError {
  const limit = fixedLimit(text);
  if (!text.endsWith(WITHOUT_HISTORY)) {
    const what = errorStatus(text) === 413 ? 'The request was too large to send.' : TOO_LONG_BY_NOW;
    return { headline: what, hint: STARTS_ANEW };
  }
  if (limit) {
    return {
      headline: `The limit of ${tokens(limit)} at the AI provider is too small for the agent.`,
      hint: `It needs about ${tokens(WINDOW_NEEDED)} at once. Have the limit raised there, or choose another model in Settings.`,
      isAboutProvider: true,
    };
  }
  if (isNearby) {
    return {
      headline: 'The model’s context window is too small for the agent.',
      hint: `It needs ${tokens(WINDOW_NEEDED)}. Set that where the model is loaded, load it again, and send your request once more.`,
    };
  }
  return {
    headline: 'The request is too long for this model.',
    hint: 'Shorten it, or choose a model in Settings that takes in more.',
    isAboutProvider: true,
  };
}

const TOO_LONG_BY_NOW = 'The conversation has become too long for the model.';

/** Of a model, or of the server that it was loaded with. Nothing that could be left out of a question changes that. */
export const knowsNoTools = (error: string): boolean =>
  /\b(?:not|that) support (?:tool|function)|\b(?:tools?|calling)\b[^.]{0,9} not supported|\btools? \w+ requires -/i.test(
    error,
  );

const FILTERED = /content.?(?:filter|management policy|policy)|(?:usage|safety) (?:policy|policies|system)|flagged/i;

/** Some filters look at the question and refuse it as a whole. */
export const saysFiltered = (error: string): boolean =>
  [400, 403, 422].includes(errorStatus(error)) && FILTERED.test(error);

/** The studio itself names the cure, for what no provider has looked at. */
export const namesSettings = (error: string): boolean => /\b(?:Open|in) Settings\b/.test(error);

/** What a run's failure means to the designer, in a sentence and what helps. */
export function classifyAgentError(raw: string, isNearby = false): ClassifiedError {
  const text = raw.trim();
  if (/preflight validation failed/i.test(text)) return validationError(text);
  if (saysNoCredit(text)) {
    return {
      headline: 'The account at the AI provider has no credit.',
      hint: 'Add credit there, or choose another provider in Settings.',
      isAboutProvider: true,
    };
  }
  if (saysSessionEnded(text)) {
    return {
      headline: 'Your session has ended.',
      hint: 'Your request is kept: log in, and send it again.',
      needsLogin: true,
    };
  }
  const status = errorStatus(text);
  if (isKeyRefused(text)) {
    return {
      headline: 'The AI provider rejected the API key.',
      hint: 'Your request is kept: send it again once the key is right.',
      isAboutProvider: true,
    };
  }
  if (saysFiltered(text)) {
    return {
      headline: 'The AI provider’s filter refused the request.',
      hint: 'Put it in other words, or choose another model in Settings.',
      isAboutProvider: true,
    };
  }
  if (status === 403) {
    const reason = text.replace(/^.*?403:?\s*/, '');
    return { headline: cut(`The AI provider refused the request: ${reason}`), isAboutProvider: true };
  }
  if (knowsNoTools(text)) {
    return {
      headline: 'This model can’t use tools, and the agent works with them.',
      hint: isNearby
        ? 'Load it with tool calls switched on, if it knows them, or choose another model in Settings.'
        : 'Choose another model in Settings.',
      isAboutProvider: true,
    };
  }
  if (fixedLimit(text) === 0) {
    return {
      headline: 'Your account at the AI provider can’t use this model: its limit there is 0.',
      hint: 'Choose another model in Settings, or have the limit raised at the provider.',
      isAboutProvider: true,
    };
  }
  if (isTooLarge(text)) return lengthError(text, isNearby);
  if (status === 429) {
    const hint = 'It retries automatically — no action needed.';
    return { headline: 'The AI provider is rate-limiting requests.', hint };
  }
  if (status >= 500) return { headline: 'The AI service is temporarily unavailable.', hint: 'Try again in a moment.' };
  if (/error rebuilding tokens|reference errors|style.?dictionary/i.test(text)) {
    return { headline: 'The token build failed.', hint: 'Full build output is in the activity log.' };
  }
  if (/provider sent no stream/i.test(text)) {
    return {
      headline: "The AI provider's answer can't be read.",
      hint: 'Check its address in Settings.',
      isAboutProvider: true,
    };
  }
  if (UNREACHABLE.test(text)) {
    const hint = 'Check your connection and try again.';
    return { headline: "Couldn't reach the AI service.", hint, isAboutProvider: true };
  }
  // By then the question was also asked without all that could have been left out of it.
  const isAboutProvider = status >= 400 || namesSettings(text);
  return { headline: cut(text), ...(isAboutProvider && { isAboutProvider }) };
}

function cut(text: string): string {
  const [line = ''] = text.split(/\r?\n/);
  return line.length > 160 ? `${line.slice(0, 157)}…` : line;
}

function validationError(text: string): ClassifiedError {
  const codes = countIssueCodes(text);
  const references = codes.get('reference_not_found');
  if (references && codes.size === 1) {
    return {
      headline: `Validation caught ${counted(references, 'token reference')} pointing at values that don't exist yet.`,
      hint: 'This happens mid-generation while layers are being rewritten — full details are in the activity log.',
    };
  }
  const issues = [...codes.values()].reduce((sum, count) => sum + count, 0) || 1;
  return {
    headline: `Validation caught ${counted(issues, 'issue')} in the generated tokens.`,
    hint: 'Full details are in the activity log.',
  };
}

/** How often each code in square brackets stands in the text. */
export function countIssueCodes(text: string): Map<string, number> {
  const counts = new Map<string, number>();
  for (const [, code = ''] of text.matchAll(/\[([a-z0-9_]+)\]/g)) counts.set(code, (counts.get(code) ?? 0) + 1);
  return counts;
}
