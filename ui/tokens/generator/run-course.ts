import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import type { TokenAgentState, TokenChatMessage } from './agent-state.ts';

const REPAIR_TO_COME = { isRunning: true, activityLabel: 'Starting automatic token repair...' };

/**
 * Follows a run by its events, and answers what each changes on the screen. With `isRepaired`, a failure that is left at
 * the end gets a run of its own, and the screen doesn't come to rest in between.
 */
export function createCourse(isRepaired: boolean) {
  /** The model's answers that have come whole, and the one that still comes. */
  let answers: string[] = [];
  let answer = '';
  let notes: string[] = [];
  /** Only a build that succeeds after it takes it away. */
  let failure: string | null = null;

  function takeWords(): TokenChatMessage[] {
    const text = [...answers, answer.trim()].filter(Boolean).join('\n\n');
    answers = [];
    answer = '';
    return text ? [{ role: 'assistant', text }] : [];
  }

  function afterResult({ name, result, is_error }: ToolResultEvent): Partial<TokenAgentState> {
    if (is_error) {
      failure = result;
      return { error: result, activityLabel: 'Validation found issues — correcting…' };
    }
    switch (name) {
      case 'present_questionnaire':
        return { activityLabel: 'Questionnaire completed.', pendingQuestionnaire: null };
      case 'rebuild_tokens':
        failure = null;
        notes.push('Rebuilt the token CSS.');
        return { error: null, activityLabel: 'Build succeeded.' };
      case 'write_token_layer':
        notes.push(result || 'Wrote a token layer.');
        // A write is checked and built, too: what went wrong before it is mended as far as the designer can see.
        return { error: null, activityLabel: 'Token layer written.' };
      case 'write_token':
      case 'delete_token':
        notes.push(result || 'Updated a token.');
        return { error: null, activityLabel: name === 'write_token' ? 'Token written.' : 'Token deleted.' };
      default:
        return { activityLabel: null };
    }
  }

  function atTheEnd(): Partial<TokenAgentState> & { said: TokenChatMessage[] } {
    const isPending = isRepaired && failure !== null;
    const words = takeWords();
    const changes = [...new Set(notes)].map((note) => `• ${note}`);
    notes = [];
    const summary: TokenChatMessage = { role: 'assistant', text: ['Applied changes:', ...changes].join('\n') };
    return {
      ...(isPending ? REPAIR_TO_COME : { isRunning: false, activityLabel: null }),
      hasGenerated: true,
      said: words.length === 0 && changes.length > 0 && !isPending ? [summary] : words,
    };
  }

  return {
    failure: () => failure,
    /** `said` joins the conversation. */
    follow(event: AgentEvent): Partial<TokenAgentState> & { said?: TokenChatMessage[] } {
      switch (event.type) {
        case 'tool_use_start':
          return { activityLabel: STARTS[event.name] ?? `Calling ${event.name}...` };
        case 'tool_result':
          return afterResult(event);
        case 'text_delta':
          answer += event.text;
          return { activityLabel: null };
        case 'usage':
        case 'usage_unavailable':
          answers.push(answer.trim());
          answer = '';
          return {};
        case 'retry':
        case 'rate_limit': {
          // The answer comes once more, from its beginning.
          answer = '';
          const reason = event.type === 'retry' ? 'Connection problem' : 'Rate limited';
          const activityLabel = `${reason}. Retrying in ${event.retryAfterSeconds}s...`;
          return { activityLabel, error: null, isRunning: true };
        }
        case 'turn_complete':
          return atTheEnd();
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

const STARTS: Record<string, string | undefined> = {
  present_questionnaire: 'Preparing questionnaire...',
  rebuild_tokens: 'Building tokens...',
  write_token_layer: 'Writing token layer...',
};
