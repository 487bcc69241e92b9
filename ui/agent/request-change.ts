/** What the studio has worded itself, as a request to the agent on the artifact in hand. */
import { type EditIntent, requestWork } from '../branches/work-gate.ts';
import { requestPanel } from '../studio/panel-request.ts';
import { artifact } from '../workspace/artifact.ts';
import { iterate } from './run.ts';
import type { RunManner } from './session/current-run.ts';

/** A request that the studio has worded, and what the designer has said with it. */
export interface WordedRequest {
  text: string;
  words: string;
}

/** Has the agent change what is in hand, once the designer may edit. `words` says in short what was asked. */
export function requestChange(text: string, words?: string): void {
  requestWork(changeInHand(words ?? text), () => void makeChange(text, { words }));
}

/** For whoever has more to do around the change than to ask for it. */
export function changeInHand(prompt: string): EditIntent {
  const name = artifact.get().componentName;
  return { kind: 'change', ...(name && { name }), prompt };
}

export type MakeChange = (text: string, manner?: RunManner) => Promise<boolean>;

/** The change itself. Answers, when the run is over, whether it went well. A failure brings up the conversation. */
export const makeChange: MakeChange = async (text, manner) => {
  const { how } = await iterate(text, [], manner);
  if (how === 'failed') requestPanel('agent');
  return how === 'finished';
};
