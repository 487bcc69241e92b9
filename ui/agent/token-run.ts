import type { ModelMessage } from '../../common/agent/model-messages.ts';
import type { AgentRunOptions } from './loop/run-agent.ts';
import { historyAfterFailure } from './session/after-failure.ts';

export { withMissed } from './prompts/requests.ts';
export type { QuestionnaireAnswer, QuestionnaireRequest, QuestionnaireValue } from './tools/questions.ts';

export type TokenRunOptions = Omit<AgentRunOptions, 'tools'>;

/** A run of the agent that can do nothing but work on tokens. It has a conversation of its own. */
export async function runOnTokens(options: TokenRunOptions): Promise<ModelMessage[]> {
  const [{ runAgent }, { tokenAgentTools }] = await Promise.all([
    import('./loop/run-agent.ts'),
    import('./tools/catalogue.ts'),
  ]);
  let error: string | null = null;
  const messages = await runAgent({
    ...options,
    tools: tokenAgentTools,
    onEvent(event) {
      if (event.type === 'error') error = event.error;
      options.onEvent(event);
    },
  });
  return error === null ? messages : historyAfterFailure(messages, error);
}
