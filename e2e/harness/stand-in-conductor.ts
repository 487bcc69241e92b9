/*
 * Lets the real conductor and agent loop run whole while the model's replies come from a list
 * written ahead. The conductor's own services are fixed stubs, and the tools' services are built
 * from what the caller passes. Each request to the model is noted in the returned list before its
 * answer is made, so a test can hold what was asked against what the run did.
 */
import { answerEvents, type ModelAnswer } from '../../stand-ins/model-answers.ts';
import { runAgent } from '../../ui/agent/loop/run-agent.ts';
import { createConductor } from '../../ui/agent/session/conductor.ts';
import type { ToolServices } from '../../ui/agent/tools/services.ts';
import { standInServices } from '../../ui/agent/tools/stand-in-services.ts';

/** Carries runs out whole, with a model that gives these answers, and tells what it was asked. */
export function standInConductor(answers: ModelAnswer[], services: Partial<ToolServices> = {}) {
  const asked: { system: string; last: string; tools: string[] }[] = [];
  const { conduct } = createConductor({
    listPlugins: async () => [{ name: 'Acme', lost: true }, { name: 'Near' }],
    listPluginTools: async () => [],
    listEnabledSkills: async () => [],
    readFile: async () => ({ content: '{}' }),
    listScripts: async () => [],
    figmaAuthStatus: async () => ({ mcp: { available: false } }),
    getSettings: async () => ({ provider: 'corvalen' }),
    readComponent: () => Promise.reject(new Error('not there')),
    readRecipe: () => Promise.reject(new Error('not there')),
    recordComponentConformance: async () => {},
    // Never settles, so what waits for this sleep never goes on. The agent loop below gets another
    // one that ends at once.
    sleep: () => new Promise(() => {}),
    runAgent: (options) =>
      runAgent(
        {
          ...options,
          async createStreamResponse(system, messages, tools) {
            asked.push({ system, last: JSON.stringify(messages.at(-1)), tools: tools.map(({ name }) => name) });
            // Takes answers off the front of the caller's own array, which shrinks with each
            // request. Once it is empty, each further request is answered with "Done."
            const { words, end } = answerEvents('messages', answers.shift() ?? { text: 'Done.' });
            return new Response([...words, ...end].map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
          },
        },
        { services: standInServices(services), now: Date.now, sleep: async () => {} },
      ),
  });
  return { conduct, asked };
}
