import { saysNoCredit } from '../../../common/agent/account-credit.ts';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { errorStatus, isKeyRefused } from '../../../common/agent/error-status.ts';
import { fixedLimit } from '../../../common/agent/fixed-limit.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { saysSessionEnded } from '../../../common/agent/session-ended.ts';
import { isTooLarge, knowsNoTools, namesSettings } from '../checks/agent-error.ts';
import { countPictures, withNewestPictures, withoutThoughts } from './pictures.ts';

/** A question that begins anew, from what was said and the files. */
export interface FreshStart {
  messages: readonly ModelMessage[];
  /** The model has taken it: the conversation goes on from there. */
  onTaken(): void;
}

/** Makes one after a refusal. Only the first question of a request has it, and only where there is a history to leave behind. */
export type StartAnew = (refusal: string) => Promise<FreshStart>;

/** What of a refused question may be why. */
export type LeftOut = (AgentEvent & { type: 'asked_again' })['without'];

interface Repeat {
  without: LeftOut;
  /** Whether such a refusal may be about it. */
  mayHelp(refusal: string): boolean;
  /** The question without it; what has none of it stays as it is. */
  shorten(messages: readonly ModelMessage[]): readonly ModelMessage[];
}

const mayBeAboutPictures = (refusal: string) =>
  [400, 404, 413, 415, 422].includes(errorStatus(refusal)) || isTooLarge(refusal) || saysPictures(refusal);

/** Providers have a word of their own for every reason, so what may be the reason is left out by turns, the least first. */
const REPEATS: readonly Repeat[] = [
  {
    without: 'thoughts',
    mayHelp: (refusal) => errorStatus(refusal) === 400,
    shorten: (messages) => unlessSame(messages, withoutThoughts(messages)),
  },
  {
    without: 'older pictures',
    mayHelp: mayBeAboutPictures,
    shorten: (messages) => (countPictures(messages) > 1 ? withNewestPictures(messages, 1) : messages),
  },
  {
    without: 'pictures',
    mayHelp: mayBeAboutPictures,
    shorten: (messages) => (countPictures(messages) > 0 ? withNewestPictures(messages, 0) : messages),
  },
];

const unlessSame = (messages: readonly ModelMessage[], changed: readonly ModelMessage[]) =>
  changed.some((message, at) => message !== messages[at]) ? changed : messages;

const saysPictures = (refusal: string) => /\b(?:images?|image_url|pictures?|vision|multi-?modal)\b/i.test(refusal);

/** No other question would be taken either. */
const isForAll = (refusal: string) =>
  [isKeyRefused, saysNoCredit, saysSessionEnded, knowsNoTools, namesSettings].some((says) => says(refusal)) ||
  fixedLimit(refusal) === 0;

/**
 * Follows a question from one refusal to the next. After all else it begins anew, and what may still be wrong with that is
 * left out in the same order.
 */
export class RefusedQuestion {
  messages: readonly ModelMessage[];
  leftOut: LeftOut | null = null;
  refusal = '';
  #next = 0;
  #startAnew: StartAnew | undefined;
  #fresh: FreshStart | null = null;

  constructor(messages: readonly ModelMessage[], startAnew?: StartAnew) {
    this.messages = messages;
    this.#startAnew = startAnew;
  }

  /** Whether there is another way to ask. `mayPass` says that the same question may be taken in a moment. */
  async shorten(refusal: string, mayPass: boolean): Promise<boolean> {
    if (isForAll(refusal) || (mayPass && !saysPictures(refusal))) return false;
    for (const { without, mayHelp, shorten } of REPEATS.slice(this.#next)) {
      this.#next += 1;
      const shorter = mayHelp(refusal) ? shorten(this.messages) : this.messages;
      if (shorter !== this.messages) return this.#goOn(without, refusal, shorter);
    }
    if (!this.#startAnew || mayPass) return false;
    this.#fresh = await this.#startAnew(refusal);
    this.#startAnew = undefined;
    this.#next = 0;
    return this.#goOn('history', refusal, this.#fresh.messages);
  }

  onTaken(): void {
    this.#fresh?.onTaken();
  }

  #goOn(leftOut: LeftOut, refusal: string, messages: readonly ModelMessage[]): true {
    Object.assign(this, { leftOut, refusal, messages });
    return true;
  }
}
