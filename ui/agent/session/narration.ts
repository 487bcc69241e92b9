import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { StateOf } from './current-run.ts';
import type { AgentRun, ChatMessage } from './session-state.ts';

/** Gathers what the model says in `buffer` and answers it as soon as something else follows. */
export function takeNarration(event: AgentEvent, buffer: { text: string }): string | null {
  switch (event.type) {
    case 'text_delta':
      buffer.text += event.text;
      return null;
    case 'text_was_thought':
    case 'retry':
    case 'rate_limit':
    case 'asked_again':
      buffer.text = '';
      return null;
    case 'tool_use_start':
    case 'turn_complete': {
      const said = buffer.text.trim();
      buffer.text = '';
      return said || null;
    }
    default:
      return null;
  }
}

/**
 * Puts what the model says into the conversation while its answer still comes. An answer that breaks off after that is
 * asked for again, and then says the same once more: what the first one said is taken back. `record` gets a message only
 * once that can't happen any more.
 */
export function createNarrator(state: StateOf<AgentRun>, record: (message: ChatMessage) => void) {
  const buffer = { text: '' };
  let unsettled: ChatMessage[] = [];
  let count = 0;
  let endedWithWords = false;

  const say = (text: string) => {
    const message: ChatMessage = { role: 'assistant', text };
    unsettled.push(message);
    state.set({ chatMessages: [...state.get().chatMessages, message], answer: '' });
  };
  const takeBack = () => {
    if (unsettled.length === 0) return;
    count -= unsettled.length;
    state.set({ chatMessages: state.get().chatMessages.filter((message) => !unsettled.includes(message)) });
    unsettled = [];
  };
  const settle = () => {
    for (const message of unsettled.splice(0)) record(message);
  };
  /** An answer that is broken off for good stays, as far as it came. */
  const end = () => {
    const text = buffer.text.trim();
    buffer.text = '';
    if (text) say(text);
    settle();
  };
  return {
    hear(event: AgentEvent): void {
      if (['retry', 'rate_limit', 'asked_again'].includes(event.type)) takeBack();
      const text = takeNarration(event, buffer);
      if (text) {
        count += 1;
        say(text);
      } else {
        state.set({ answer: buffer.text });
      }
      if (event.type === 'turn_complete') endedWithWords = text !== null;
      if (event.type === 'usage' || event.type === 'usage_unavailable' || event.type === 'turn_complete') settle();
    },
    /** For a model that ended without a word. */
    sayInstead(text: string): void {
      if (text) say(text);
      settle();
    },
    hasSpoken: () => count > 0,
    endedWithWords: () => endedWithWords,
    end,
  };
}
