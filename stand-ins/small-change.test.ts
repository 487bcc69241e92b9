/*
 * Plays two runs of the agent loop against a project of two components, with `smallChange`
 * answering each request where a provider would stand. The messages that the first run returns go
 * into the second, so both form one conversation. The stylesheet is read after each run, since the
 * model adds its line where it is missing and removes it where it finds it.
 */
import { expect, it } from 'vitest';
import type { ModelMessage } from '../common/agent/model-messages.ts';
import { openInPage } from '../e2e/harness/page-services.ts';
import { runAgent } from '../ui/agent/loop/run-agent.ts';
import { componentAgentTools } from '../ui/agent/tools/catalogue.ts';
import { answerEvents } from './model-answers.ts';
import { smallChange } from './small-change.ts';

it('changes the component that is spoken of, and takes it back when asked again', async () => {
  const folder = 'platforms/react/ds-lib/src/components';
  const project = await openInPage({
    [`${folder}/Badge/Badge.tsx`]: '',
    [`${folder}/Card/Card.tsx`]: '',
    [`${folder}/Card/Card.css`]: '.card {\n  top: 0;\n}\n',
  });
  const tools = componentAgentTools.map(({ definition }) => definition);
  const ask = (userMessage: string, existingMessages: ModelMessage[] = []) =>
    runAgent({
      system: '',
      userMessage,
      existingMessages,
      tools,
      onEvent: () => {},
      async createStreamResponse(_, messages) {
        const { words, end } = answerEvents('messages', smallChange({ body: { tools, messages } }));
        return new Response([...words, ...end].map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
      },
    });
  const told = await ask('Give the card a shadow');
  expect(await project.text(`${folder}/Card/Card.css`)).toBe('.card {\n  letter-spacing: 0.08em;\n  top: 0;\n}\n');
  expect(JSON.stringify(told.at(-1))).toContain('**Card**');
  // No component is named here, so the choice falls back on the card of the first question in
  // `told`.
  await ask('More of it', told);
  expect(await project.text(`${folder}/Card/Card.css`)).toBe('.card {\n  top: 0;\n}\n');
});
