/** How many pictures a model takes, as far as the studio has seen. Nobody tells beforehand. */
import type { CorvalenHostedModel } from '../../../common/account/settings.ts';
import { settings } from '../../workspace/settings.ts';
import { isTooLarge } from '../checks/agent-error.ts';
import { countPictures } from './pictures.ts';
import type { RefusedQuestion } from './refused-questions.ts';

export interface Sight {
  /** The most that it has ever taken with one question. */
  taken: number;
  /** It has refused a question for its pictures: it gets no more than it has taken. */
  isLimited: boolean;
}

export const unknownSight = (): Sight => ({ taken: 0, isLimited: false });

export const mostPictures = ({ taken, isLimited }: Sight): number => (isLimited ? taken : Number.POSITIVE_INFINITY);

/** After an answer. What was only too much for one question says nothing of the next. */
export function noteSight(sight: Sight, { messages, leftOut, refusal }: RefusedQuestion): void {
  sight.taken = Math.max(sight.taken, countPictures(messages));
  if ((leftOut === 'pictures' || leftOut === 'older pictures') && !isTooLarge(refusal)) sight.isLimited = true;
}

const sights = new Map<string, Sight>();

/** That of the model in use, until the studio is closed. */
export function sightInUse(tier?: CorvalenHostedModel): Sight {
  const { provider, baseUrl, model } = settings.get();
  const key = [provider, baseUrl, model, tier].join(' ');
  const sight = sights.get(key) ?? unknownSight();
  sights.set(key, sight);
  return sight;
}
