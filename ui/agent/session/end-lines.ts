/** The lines in the studio's own words that a run leaves in the conversation. Work orders don't keep them. */
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { ownWords } from '../../../common/agent/own-words.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import { failedChecks, lastChecks } from '../checks/audit-items.ts';
import { cutOffBy } from './cut-off.ts';
import type { AgentRun, ChatMessage } from './session-state.ts';

const line = (text: string): ChatMessage => ({ role: 'studio', text });

/** What the lines are made from. The token generator runs no commands. */
type EndedRun = Pick<AgentRun, 'hasWritten'> & Partial<Pick<AgentRun, 'chatMessages' | 'commandRequests'>>;

const CHANGED = 'It had already changed files.';

function changesOf({ hasWritten, chatMessages = [], commandRequests = [] }: EndedRun): string {
  if (hasWritten) return CHANGED;
  const begin = chatMessages.findLastIndex((message) => message.role === 'user' || isBreak(message));
  // Nobody knows what a command does to the files.
  return commandRequests.some(({ status, afterMessage }) => status === 'approved' && afterMessage > begin)
    ? 'Its command may have changed files.'
    : 'No files were changed.';
}

/** For a conversation that has no notice of it. */
export function linesWhenCutOff(stopReason: string): ChatMessage[] {
  const cutOff = cutOffBy(stopReason);
  return cutOff ? [line(`${cutOff.headline} ${cutOff.goesOn ? 'Ask the agent to go on.' : cutOff.hint}`)] : [];
}

const STOPPED = 'You stopped the agent.';
const FAILED = 'The agent couldn’t finish.';
const isBreak = ({ role, text }: ChatMessage) =>
  role === 'studio' && (text.startsWith(STOPPED) || text.startsWith(FAILED));

export const lineWhenStopped = (run: EndedRun): ChatMessage => line(`${STOPPED} ${changesOf(run)}`);

/** A tool that had begun before the stop has written after it. */
export function correctStopLine({ chatMessages }: AgentRun): Pick<AgentRun, 'chatMessages'> {
  const place = chatMessages.findLastIndex(({ role, text }) => role === 'studio' && text.startsWith(STOPPED));
  return { chatMessages: place === -1 ? chatMessages : chatMessages.with(place, line(`${STOPPED} ${CHANGED}`)) };
}

/** Each plugin is told of once in a conversation, however often the agent is asked without it. */
export function linesOfLostPlugins(names: readonly string[], { chatMessages }: AgentRun): ChatMessage[] {
  return names
    .map((name) =>
      line(`The plugin “${name}” has stopped and didn’t start again: the agent works without its tools. See Settings.`),
    )
    .filter(({ text }) => !chatMessages.some((said) => said.text === text));
}

export type PicturesLeftOut = AgentEvent & { type: 'pictures_left_out' };

/** The designer may have said "as in this picture". */
export function lineOfUnseenPictures({ unseen, seen }: PicturesLeftOut): ChatMessage {
  const what =
    seen > 0
      ? `The model takes only the last of your ${unseen + seen} pictures.`
      : `The model can’t see the ${unseen === 1 ? 'picture' : `${unseen} pictures`} that you attached.`;
  return line(`${what} Say in words what matters, or choose another model in Settings.`);
}

export const lineWhenFailed = (run: EndedRun): ChatMessage => line(`${FAILED} ${changesOf(run)}`);

/** The request was broken off and is sent again: it stands there already, and the new run goes on below. */
export function isSentAgain({ text }: ChatMessage, said: readonly ChatMessage[]): boolean {
  const end = said.at(-1);
  const before = said.findLast(({ role }) => role === 'user');
  return end !== undefined && isBreak(end) && ownWords(before?.text ?? '') === ownWords(text);
}

/** A model may call its work ready with a check that still fails. A run that checked nothing says nothing new of it. */
export function linesWhenDone(
  { earlierChecks, events, chatMessages }: AgentRun,
  { component }: Pick<Artifact, 'component'>,
): ChatMessage[] {
  const failed = failedChecks([...earlierChecks, ...events], component);
  if (failed.length === 0) return [];
  const end = line(`Done, but not everything passed: ${failed.map(({ label }) => label).join(', ')}. See Checks.`);
  const isSaid = chatMessages.findLast(({ role }) => role === 'studio')?.text === end.text;
  return isSaid && lastChecks(events).length === 0 ? [] : [end];
}
