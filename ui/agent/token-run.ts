import type { ModelMessage } from '../../common/agent/model-messages.ts';
import type { AgentRunOptions } from './loop/run-agent.ts';
import { withoutRefusedImages } from './session/refused-images.ts';

export type { QuestionnaireAnswer, QuestionnaireRequest, QuestionnaireValue } from './tools/questions.ts';

export type TokenRunOptions = Omit<AgentRunOptions, 'tools'>;

/** A run of the agent that can do nothing but work on tokens. It has a conversation of its own. */
export async function runOnTokens(options: TokenRunOptions): Promise<ModelMessage[]> {
  const [{ runAgent }, { tokenAgentTools }] = await Promise.all([
    import('./loop/run-agent.ts'),
    import('./tools/catalogue.ts'),
  ]);
  let hasFailed = false;
  const messages = await runAgent({
    ...options,
    tools: tokenAgentTools,
    onEvent(event) {
      if (event.type === 'error') hasFailed = true;
      options.onEvent(event);
    },
  });
  return hasFailed ? withoutRefusedImages(messages) : messages;
}
