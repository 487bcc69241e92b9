import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import { buildGenerationPrompt } from '../prompts/generation.ts';
import { buildIterationPrompt } from '../prompts/iteration.ts';
import { generationRequest, restatedChange, resumedRequest } from '../prompts/requests.ts';
import type { CurrentRun } from './current-run.ts';
import { runExplorationPrepass } from './exploration.ts';
import type { RunLists } from './run-lists.ts';
import type { RunServices } from './run-services.ts';
import type { AgentRun } from './session-state.ts';

export type Show = (event: AgentEvent, change?: Partial<AgentRun>) => void;

/** What the model is told at the beginning of a run. */
export async function openingOf(
  run: CurrentRun,
  { skills }: RunLists,
  exploring: readonly ToolDefinition[],
  show: Show,
  services: RunServices,
): Promise<{ system: string; userMessage: string }> {
  const { kind, text, history } = run;
  const profile = { ...run.options.platform, skills };
  if (kind === 'generation') {
    const brief = await explore(run, exploring, show, services);
    return { system: buildGenerationPrompt(profile), userMessage: generationRequest(text, brief) };
  }
  if (history.length > 0) return { system: buildIterationPrompt(profile), userMessage: text };
  const inHand = run.artifact.get();
  if (!inHand.componentName) {
    return { system: buildGenerationPrompt(profile), userMessage: resumedRequest(run.state.get().chatMessages) };
  }
  const current = await asOnDisk(inHand, services);
  return { system: buildIterationPrompt(profile), userMessage: restatedChange(text, current) };
}

/** Only the hosted provider has a model that is fast enough to be worth the wait. */
async function explore(
  run: CurrentRun,
  tools: readonly ToolDefinition[],
  show: Show,
  services: RunServices,
): Promise<string | null> {
  const settings = await services.getSettings().catch(() => null);
  if (settings?.provider !== 'corvalen') return null;
  run.state.set({ activityLabel: 'Exploring project context...' });
  const onEvent = (event: AgentEvent) => {
    run.options.recorder?.onAgentEvent?.(event);
    show(event, event.type === 'tool_use_start' ? { activityLabel: `Exploring: ${event.name}...` } : {});
  };
  return runExplorationPrepass({ description: run.text, tools, signal: run.signal, onEvent }, services);
}

/** Others may have edited the files since they were opened, and the model builds on what it is told. */
async function asOnDisk(inHand: Artifact, { readComponent, readRecipe }: RunServices): Promise<Artifact> {
  const read = inHand.artifactKind === 'recipe' ? readRecipe : readComponent;
  const texts = await read(inHand.componentName).catch(() => null);
  if (!texts?.tsx) return inHand;
  const { tsx, css, stories, spec } = texts;
  return { ...inHand, component: { tsx, css, stories }, spec };
}
