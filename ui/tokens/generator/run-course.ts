import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import { type ChatMessage, lineOfUnseenPictures, linesWhenCutOff } from '../../agent/token-run.ts';
import type { TokenAgentState } from './agent-state.ts';

const REPAIR_TO_COME = { isRunning: true, activityLabel: 'Repairing the tokens…' };

/**
 * Follows a run by its events, and answers what each changes on the screen beside the activity. With `isRepaired`, a failure that is left at
 * the end gets a run of its own, and the screen doesn't come to rest in between.
 */
export function createCourse(isRepaired: boolean) {
  /** The model's answers that have come whole, and the one that still comes. */
  let answers: string[] = [];
  let answer = '';
  let notes: string[] = [];
  /** Only a build that succeeds after it takes it away. */
  let failure: string | null = null;

  function takeWords(): ChatMessage[] {
    const text = [...answers, answer.trim()].filter(Boolean).join('\n\n');
    answers = [];
    answer = '';
    return text ? [{ role: 'assistant', text }] : [];
  }

  function afterResult({ name, result, is_error }: ToolResultEvent): Partial<TokenAgentState> {
    if (is_error) {
      failure = result;
      return { error: result, activityLabel: 'Correcting what the check has found…' };
    }
    switch (name) {
      case 'present_questionnaire':
        return { pendingQuestionnaire: null };
      case 'rebuild_tokens':
        failure = null;
        notes.push('Rebuilt the token CSS.');
        return { error: null };
      case 'write_token_layer':
        // The custom properties that follow are for the model.
        notes.push(result.split('\n', 1)[0] || 'Wrote a token layer.');
        // A write is checked and built, too: what went wrong before it is mended as far as the designer can see.
        return { error: null };
      case 'write_token':
      case 'delete_token':
        notes.push(result || 'Updated a token.');
        return { error: null };
      default:
        return {};
    }
  }

  function atTheEnd(stopReason: string): Partial<TokenAgentState> & { said: ChatMessage[] } {
    const isPending = isRepaired && failure !== null;
    const words = takeWords();
    const changes = [...new Set(notes)].map((note) => `• ${note}`);
    notes = [];
    const summary: ChatMessage = { role: 'assistant', text: ['Applied changes:', ...changes].join('\n') };
    return {
      ...(isPending ? REPAIR_TO_COME : { isRunning: false, activityLabel: null }),
      hasGenerated: true,
      said: [
        ...(words.length === 0 && changes.length > 0 && !isPending ? [summary] : words),
        ...linesWhenCutOff(stopReason),
      ],
    };
  }

  return {
    failure: () => failure,
    /** `said` joins the conversation. */
    follow(event: AgentEvent): Partial<TokenAgentState> & { said?: ChatMessage[] } {
      switch (event.type) {
        case 'tool_result':
          return afterResult(event);
        case 'text_delta':
          answer += event.text;
          return {};
        case 'text_was_thought':
          answer = '';
          return {};
        case 'usage':
        case 'usage_unavailable':
          answers.push(answer.trim());
          answer = '';
          return {};
        case 'retry':
        case 'rate_limit':
        case 'asked_again':
          // The answer comes once more, from its beginning.
          answer = '';
          return { error: null, isRunning: true };
        case 'pictures_left_out':
          return { said: [lineOfUnseenPictures(event)] };
        case 'turn_complete':
          return atTheEnd(event.stop_reason);
        case 'error':
          failure = event.error;
          return {
            error: event.error,
            ...(isRepaired ? REPAIR_TO_COME : { isRunning: false, activityLabel: null }),
            said: takeWords(),
          };
        default:
          return {};
      }
    },
  };
}
