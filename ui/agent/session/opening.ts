import type { EnabledSkill } from '../../../common/skills.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import { buildGenerationPrompt } from '../prompts/generation.ts';
import { buildIterationPrompt } from '../prompts/iteration.ts';
import { generationRequest, restatedChange, resumedRequest } from '../prompts/requests.ts';
import type { CurrentRun } from './current-run.ts';
import type { RunServices } from './run-services.ts';

/** What the model is told at the beginning of a run. `brief` is what was found out before it. */
export async function openingOf(
  run: CurrentRun,
  skills: readonly EnabledSkill[],
  brief: string | null,
  services: RunServices,
): Promise<{ system: string; userMessage: string }> {
  const { kind, text, history } = run;
  const profile = { ...run.options.platform, skills };
  if (kind === 'generation') {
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

/** Others may have edited the files since they were opened, and the model builds on what it is told. */
async function asOnDisk(inHand: Artifact, { readComponent, readRecipe }: RunServices): Promise<Artifact> {
  const read = inHand.artifactKind === 'recipe' ? readRecipe : readComponent;
  const texts = await read(inHand.componentName).catch(() => null);
  if (!texts?.tsx) return inHand;
  const { tsx, css, stories, spec } = texts;
  return { ...inHand, component: { tsx, css, stories }, spec };
}
