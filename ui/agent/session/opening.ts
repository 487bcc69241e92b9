import type { ComponentFiles } from '../../../common/components/components.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import { buildGenerationPrompt } from '../prompts/generation.ts';
import { buildIterationPrompt } from '../prompts/iteration.ts';
import type { AgentPlatformProfile } from '../prompts/platform-profile.ts';
import { generationRequest, restatedChange } from '../prompts/requests.ts';
import { rememberComponent } from '../tools/component-files.ts';
import { remember } from '../tools/known-files.ts';
import type { CurrentRun } from './current-run.ts';
import type { RunServices } from './run-services.ts';

/** What the model is told at the beginning of a run. `brief` is what was found out before it. */
export async function openingOf(
  run: CurrentRun,
  request: string,
  profile: AgentPlatformProfile,
  brief: string | null,
  services: RunServices,
): Promise<{ system: string; userMessage: string }> {
  const { kind, history, questions, known, specs = {} } = run;
  const isNew = kind === 'generation';
  const system = (isNew ? buildGenerationPrompt : buildIterationPrompt)(profile);
  for (const [name, text] of Object.entries(specs)) remember({ callbacks: { known } }, ['spec', name], text);
  if (history.length > 0) {
    // What the model has seen of them may be an older state.
    const current = Object.values(specs).map((text) => `\n\n=== Current spec ===\n${text}`);
    return { system, userMessage: request + current.join('') };
  }
  if (questions === null) return { system, userMessage: request };
  if (isNew) return { system, userMessage: generationRequest(request, brief) };
  const { artifact, files } = await asOnDisk(run, services);
  return { system, userMessage: restatedChange(request, artifact, profile.yaml, files) };
}

/** Others may have edited the files since they were opened, and the model builds on what it is told. */
async function asOnDisk(
  { artifact, known }: CurrentRun,
  services: RunServices,
): Promise<{ artifact: Artifact; files?: Partial<ComponentFiles> }> {
  const inHand = artifact.get();
  const { artifactKind, componentName: name } = inHand;
  const isRecipe = artifactKind === 'recipe';
  const texts = await (isRecipe ? services.readRecipe(name) : services.readComponent(name)).catch(() => null);
  const told = { callbacks: { known } };
  if (isRecipe) remember(told, ['recipe', name], texts);
  else rememberComponent(told, name, texts as ComponentFiles | null);
  if (!texts?.tsx) return { artifact: inHand };
  const { tsx, css, stories, spec } = texts;
  return { artifact: { ...inHand, component: { tsx, css, stories }, spec }, files: texts };
}
